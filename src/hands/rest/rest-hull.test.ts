/*
 * Measures a plain tube, whose distances can be worked out by hand, through the hull's own queries
 * and through the lattice made from it. The tube gets one point in the middle of each cell, except
 * in sectors left open to try the gap filling.
 */
import { Vector3 } from 'three'
import { expect, it } from 'vitest'
import { HullField } from './hull-field'
import { RestHull } from './rest-hull'

const GRID = { y0: 0.5, dy: 0.01, bands: 40, sectors: 120, cx: 0.01, cz: -0.02 }

/** A point of the surface in the middle of a sector. */
const onRing = (sector: number, radius: number, y: number) => {
  const angle = ((sector + 0.5) * Math.PI) / 60
  return new Vector3(GRID.cx + radius * Math.cos(angle), y, GRID.cz + radius * Math.sin(angle))
}

/** A tube of 15 cm about the hull's axis, with the given sectors left open. */
function tube(open: readonly number[] = []): RestHull {
  const hull = new RestHull(GRID)
  for (let band = 0; band < GRID.bands; band++) {
    for (let k = 0; k < GRID.sectors; k++) {
      if (!open.includes(k)) hull.add(onRing(k, 0.15, GRID.y0 + (band + 0.5) * GRID.dy))
    }
  }
  return hull.fill()
}

it('tells how far a point is from her, inside, beside, above and far away', () => {
  const hull = tube()
  const distance = (radius: number, y: number) => {
    // Sector -31 lies at -91.5 degrees, so the lookup has to wrap round to sector 89.
    const { x, z } = onRing(-31, radius, y)
    return hull.distance(x, y, z)
  }
  expect(distance(0.13, 0.7)).toBeCloseTo(-0.02, 4)
  expect(distance(0.18, 0.7)).toBeCloseTo(0.03, 3)
  expect(distance(0.1, 0.93)).toBeCloseTo(0.03, 4)
  // The rings end at 0.5 + 40 * 0.01 = 0.9: 3 cm out and 4 cm up make 5 cm.
  expect(distance(0.18, 0.94)).toBeCloseTo(0.05, 3)
  expect(distance(0.5, 0.7)).toBe(0.08)
})

it('closes gaps between vertices, and no slit in a skirt', () => {
  const radiusAt = (open: readonly number[]) => tube(open).radiusAt(0.7, (10.5 * Math.PI) / 60)
  expect(radiusAt([9, 10, 11])).toBeCloseTo(0.15, 4)
  // Here the ends, sectors 7 and 12, are five apart; fill bridges four at most.
  expect(radiusAt([8, 9, 10, 11])).toBe(0)
})

it('is read as well from its lattice', () => {
  const hull = tube()
  const field = new HullField(hull)
  for (const at of [onRing(3, 0.17, 0.61), onRing(50, 0.14, 0.72), onRing(90, 0.19, 0.88)]) {
    expect(field.distance(at.x, at.y, at.z)).toBeCloseTo(hull.distance(at.x, at.y, at.z), 2)
  }
  // With cx at 0.01 the tube reaches from x = -0.14 to 0.16.
  expect(field.front(0.2, 'l')).toBeCloseTo(0.04, 3)
  expect(field.front(-0.2, 'r')).toBeCloseTo(0.06, 3)
})
