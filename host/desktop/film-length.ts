/** Elements of a WebM file: the head of what it is about, and its length in that. */
const INFO = [0x15, 0x49, 0xa9, 0x66]
const DURATION = [0x44, 0x89]
/** The head stands within the first bytes of a file. */
const HEAD = 4096 // bytes

/**
 * A recorded WebM film with its length (ms) written into it. The browser writes the head before it knows the length, so
 * that players show none and can't be moved through. A film of another kind comes back as it is.
 */
export async function withLength(film: Blob, length: number): Promise<Blob> {
  if (!film.type.startsWith('video/webm')) return film
  const head = new Uint8Array(await film.slice(0, HEAD).arrayBuffer())
  const at = head.findIndex((_, start) => INFO.every((byte, i) => head[start + i] === byte))
  const size = at < 0 ? null : sizeAt(head, at + INFO.length)
  if (!size) return film
  const content = head.subarray(size.end, size.end + size.value)
  if (content.some((byte, i) => byte === DURATION[0] && content[i + 1] === DURATION[1])) return film
  const duration = new Uint8Array([...DURATION, 0x88, ...new Array(8).fill(0)])
  new DataView(duration.buffer).setFloat64(3, length)
  const info = new Uint8Array([...INFO, ...sizeOf(content.length + duration.length)])
  const parts = [head.subarray(0, at), info, duration, film.slice(size.end)]
  return new Blob(parts, { type: film.type })
}

/** A size as the format writes it: as many bytes as its first one has leading zeros, and one. */
function sizeAt(bytes: Uint8Array, at: number): { value: number; end: number } | null {
  const length = Math.clz32(bytes[at]) - 23
  if (length > 4) return null
  let value = bytes[at] & (0xff >> length)
  for (let i = 1; i < length; i++) value = value * 256 + bytes[at + i]
  return { value, end: at + length }
}

const sizeOf = (value: number): number[] =>
  [0x10 | (value >> 24), value >> 16, value >> 8, value].map((byte) => byte & 0xff)
