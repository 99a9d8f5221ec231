import type { BufferAttribute, InterleavedBufferAttribute } from 'three'

/** The numbers behind an attribute. Asking it for each one takes ten times as long, and a character has a million. */
export interface AttributeNumbers {
  readonly values: ArrayLike<number>
  readonly start: number
  /** From one vertex to the next. */
  readonly stride: number
  /** From a stored number to its value. */
  readonly scale: number
}

export function numbersOf(attribute: BufferAttribute | InterleavedBufferAttribute): AttributeNumbers {
  const { array: values } = attribute
  const scale = attribute.normalized ? 1 / largest(values) : 1
  if (!('data' in attribute)) return { values, start: 0, stride: attribute.itemSize, scale }
  return { values, start: attribute.offset, stride: attribute.data.stride, scale }
}

/** What stands for 1. */
function largest(values: ArrayBufferView & { readonly BYTES_PER_ELEMENT: number }): number {
  const isSigned = values instanceof Int8Array || values instanceof Int16Array || values instanceof Int32Array
  return 2 ** (8 * values.BYTES_PER_ELEMENT - Number(isSigned)) - 1
}
