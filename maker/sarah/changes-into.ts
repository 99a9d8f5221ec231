import type { Matrix4 } from 'three'
import { matrix } from '../../src/skeleton/frames'
import { Poser, type Stance } from '../person/posing'
import { FACING } from './hands'
import { POSED_JOINTS } from './posed-joints'
import { SKELETON } from './skeleton'

const POSER = new Poser(POSED_JOINTS, FACING)

/** What a stance does to each joint of her skeleton, from rest, in the model's space. */
export function changesInto(stance: Stance): Matrix4[] {
  const deltas = POSER.deltas(stance)
  const changes = new Map<string | null, Matrix4>()
  return SKELETON.map(({ name, parent }) => {
    const delta = deltas[name]
    const change = delta ? matrix(delta) : changes.get(parent)!
    changes.set(name, change)
    return change
  })
}
