/*
 * Moves the head or chest of a long-haired rig and checks where the clearance layer then puts each
 * lock. A helper makes the layer while the rig is at rest, and its returned function draws one
 * frame. Results are read as drawn vertices, after any shift or lift.
 */
import { Vector3 } from 'three'
import { expect, it } from 'vitest'
import { carried, longHaired, TORSO } from '../../../test/fixtures/long-hair'
import { AvatarHairClearance } from './avatar3d-hair-clearance'

/** What the air about her skin adds to its depth. */
const SURFACE = TORSO.depth + 0.008

function clearing(locks: readonly Vector3[], turn = 0) {
  const her = longHaired(locks, turn)
  const layer = new AvatarHairClearance(her)
  const drawn = () => {
    // The layer reads the chest's world matrix, so the matrices have to be current first.
    her.model.updateMatrixWorld(true)
    layer.update()
    return her.drawn()
  }
  return { hair: her.hair, head: her.bones.head!, chest: her.bones.chest!, drawn }
}

const behind = new Vector3(0, 1.2, -0.12)
/**
 * Lies 1 cm within the surface at which hair is held, and may stay that deep.
 */
const nestled = new Vector3(0, 1.2, -SURFACE + 0.01)
const before = new Vector3(0, 1.2, 0.12)
const beside = new Vector3(0.2, 1.2, -0.12)
const above = new Vector3(0, 1.57, -0.12)
const nape = new Vector3(0, 1.44, -0.12)
const LOCKS = [behind, nestled, before, beside, above, nape]

it.each([0, 1])('keeps each lock on its side of her torso, turned by %s', (turn) => {
  const { head, drawn } = clearing(LOCKS, turn)
  const at = drawn()
  LOCKS.forEach((lock, i) => {
    expect(at[i].distanceTo(lock)).toBeLessThan(1e-6)
  })
  // All the way through her: what comes out in front has to go back behind.
  head.position.z = 0.25
  // The first lock would go from -0.12 to 0.13, out in front, and is called back to the rear
  // surface.
  const back = drawn()
  expect(back[0].z).toBeCloseTo(-SURFACE, 5)
  expect(back[1].z).toBeCloseTo(-SURFACE + 0.01, 5)
  expect(back[2].z).toBeCloseTo(before.z + 0.25, 5)
  expect(back[3].z).toBeCloseTo(beside.z + 0.25, 5)
  expect(back[4].z).toBeCloseTo(above.z + 0.25, 5)
  // This one fell past her neck.
  expect(back[5].z).toBeCloseTo(nape.z + 0.25, 5)
  head.position.z = -0.25
  expect(drawn()[2].z).toBeCloseTo(SURFACE, 5)
})

it('follows her chest, also between frames, and hair that is drawn with another geometry', () => {
  const { chest, hair, drawn } = clearing([behind])
  drawn()
  chest.position.z = -0.05
  chest.updateMatrixWorld(true)
  // No layer update comes before this: reading a vertex has to notice the moved chest by itself.
  expect(hair.getVertexPosition(0, new Vector3()).z).toBeCloseTo(-SURFACE - 0.05, 5)
  // Sides are kept per geometry, so the next draw has to supply them for this one.
  hair.geometry = carried([before], 3)
  chest.position.z = 0.05
  expect(drawn()[0].z).toBeCloseTo(SURFACE + 0.05, 5)
})

it('lays hair on the floor that would hang through it, and the deepest of it still lowest', () => {
  const { head, drawn } = clearing([1.2, 1.23, 1.35].map((y) => new Vector3(0.3, y, -0.12)))
  // The locks would drop to -0.05, -0.02 and 0.1, so only the first two need lifting.
  head.position.y -= 1.25
  const [deepest, deep, over] = drawn().map(({ y }) => y)
  expect(deepest).toBeGreaterThan(0)
  expect(deep).toBeGreaterThan(deepest)
  expect(deep).toBeLessThan(0.005)
  expect(over).toBeCloseTo(0.1, 5)
})
