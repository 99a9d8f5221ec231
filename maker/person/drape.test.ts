import { CylinderGeometry } from 'three'
import { expect, it } from 'vitest'
import { ClothSheet } from '../../src/skin/cloth/cloth-sheet'
import type { Vec3 } from '../forms/vec3'
import { draped, type Wearer } from './drape'

const [HIP, KNEE, THICK] = [0.6, 0.44, 0.07]

/** Two thighs that fold ahead, with nothing below the knee. */
const SITTING: Wearer = {
  size: 16,
  pose: (share, cones) => {
    const angle = (share * Math.PI) / 2
    ;[0.09, -0.09].forEach((x, side) => {
      const knee = [x, HIP - KNEE * Math.cos(angle), KNEE * Math.sin(angle)]
      cones.set([x, HIP, 0, THICK, ...knee, THICK], 8 * side)
    })
  },
  knees: [],
  stand: ([x, y, z]) => [x, y - 0.94 + HIP, z],
  middle: [0, HIP, 0],
  shins: [0, -1, 0],
  folded: [1, 1],
}

const sheet = (open: number) => {
  const cloth = new CylinderGeometry(0.19, 0.22, 0.6, 40, 14, true, open, 2 * (Math.PI - open))
  cloth.translate(0, 0.7, 0)
  const spec = { garment: '', top: 0.95, hem: 0.4, fitted: [0.8, 0.92], open, held: 1 } as const
  return new ClothSheet(spec, [...cloth.attributes.position.array])
}

const placesOf = (joints: Float32Array): Vec3[] =>
  Array.from(
    { length: joints.length / 4 },
    (_, i) => [...joints.subarray(4 * i, 4 * i + 3)] as unknown as Vec3,
  )

it('lays a skirt over folded thighs, from where it hangs down', () => {
  const cut = sheet(0)
  const [skirt] = draped([cut], SITTING)
  // About her waist it goes with her skin.
  const places = placesOf(skirt!).slice(3 * cut.columns)
  for (const [x, y, z] of places)
    if (z > 0.05 && z < KNEE)
      expect(Math.hypot(Math.abs(x) - 0.09, y - HIP), `${[x, y, z]}`).toBeGreaterThan(THICK)
  const lap = places.filter(([x, y, z]) => Math.abs(x) < 0.15 && y > HIP && z > 0.15)
  expect(lap.length).toBeGreaterThan(20)
})

it('opens a coat over them: its fronts fall to her sides', () => {
  const open = sheet(0.28)
  const [, coat] = draped([sheet(0), open], SITTING)
  const places = placesOf(coat!)
  const hem = places.slice(-open.columns)
  for (const front of [hem[0]!, hem.at(-1)!]) {
    expect(Math.abs(front[0])).toBeGreaterThan(0.09 + THICK)
    expect(front[1]).toBeLessThan(HIP)
  }
})
