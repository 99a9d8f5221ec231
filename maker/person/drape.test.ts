/*
 * Drapes simple cylinders of cloth over legs made of a few cones, and checks where the joints come
 * to rest. Each case hands its sheets, innermost first, and a wearer to `draped`, which runs the
 * whole fall, and then turns the flat joint arrays into points. Since those stay in rows from the
 * waist down, the last `columns` of them are the hem.
 */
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
    // At share 0 the knee is straight below the hip, at height 0.16; at share 1 it is level with
    // it, 0.44 ahead.
    const angle = (share * Math.PI) / 2
    ;[0.09, -0.09].forEach((x, side) => {
      const knee = [x, HIP - KNEE * Math.cos(angle), KNEE * Math.sin(angle)]
      cones.set([x, HIP, 0, THICK, ...knee, THICK], 8 * side)
    })
  },
  knees: [],
  // A height of 0.94 on the uncut sheet is her hip, so the sheet's upper edge at 1 comes to 0.66.
  stand: ([x, y, z]) => [x, y - 0.94 + HIP, z],
  middle: [0, HIP, 0],
  shins: [0, -1, 0],
  folded: [1, 1],
}

const LOW = 0.1

/** On the floor with both knees drawn up. */
const HUGGING: Wearer = {
  size: 40,
  pose: (share, cones) => {
    const [thigh, shin] = [2.6 * share, 0.44 * share]
    // The pelvis comes last, from number 32 on: each leg before it takes 16, thigh and then shin.
    cones.set([-0.06, LOW + 0.02, 0, 0.11, 0.06, LOW + 0.02, 0, 0.11], 32)
    ;[0.09, -0.09].forEach((x, side) => {
      const knee = [x, LOW - KNEE * Math.cos(thigh), KNEE * Math.sin(thigh)] as const
      // Fully folded, the knee is at about 0.48 high and 0.23 ahead, the ankle at 0.08 and 0.41.
      const ankle = [x, knee[1] - KNEE * Math.cos(shin), knee[2] + KNEE * Math.sin(shin)]
      cones.set([x, LOW, 0, THICK, ...knee, THICK, ...knee, THICK, ...ankle, THICK / 2], 16 * side)
    })
  },
  knees: [],
  stand: ([x, y, z]) => [x, y - 0.94 + LOW, z],
  middle: [0, LOW, 0],
  shins: [0, -0.9, 0.42],
  folded: [1, 1],
  hem: 0.05,
}

const sheet = (open: number, hem = 0.4) => {
  // The angle starts in front, at positive z, so a gap of twice `open` is left there, half on each
  // side. The cloth reaches from `hem` up to 1.
  const cloth = new CylinderGeometry(0.19, 0.22, 1 - hem, 40, 14, true, open, 2 * (Math.PI - open))
  cloth.translate(0, (1 + hem) / 2, 0)
  const spec = { garment: '', top: 0.95, hem, fitted: [0.8, 0.92], open, held: 1 } as const
  return new ClothSheet(spec, [...cloth.attributes.position.array])
}

const placesOf = (joints: Float32Array): Vec3[] =>
  Array.from(
    { length: joints.length / 4 },
    (_, i) => [...joints.subarray(4 * i, 4 * i + 3)] as unknown as Vec3,
  )

it('lays a skirt over folded thighs, from where it hangs down', () => {
  const cut = sheet(0)
  // Two rows are held and never move; the third, just below them, is left out as well.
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
    // 0.16 from the middle is the outer side of a thigh.
    expect(Math.abs(front[0])).toBeGreaterThan(0.09 + THICK)
    expect(front[1]).toBeLessThan(HIP)
  }
})

it('draws a skirt down to her feet over both shins, and spreads a coat behind her with its lining down', () => {
  const [skirt, coat] = [sheet(0, 0.27), sheet(0.28, 0.6)]
  const [drawn, spread] = draped([skirt, coat], HUGGING).map(placesOf)
  const before = drawn!.slice(-skirt.columns).filter(([x, , z]) => z > 0.3 && Math.abs(x) < 0.12)
  expect(before.length).toBeGreaterThan(3)
  for (const [, y] of before) expect(y).toBeLessThan(0.12)
  // Round her, and in to her waist: across both is up.
  const { columns } = coat
  const faces = Array.from({ length: columns - 8 }, (_, i) => {
    const at = spread!.length - columns + 4 + i
    const [[ax, , az], [bx, , bz], [cx, , cz]] = [spread![at]!, spread![at + 1]!, spread![at - columns]!]
    // The upward part of the cross product of the way round and the way up the cloth. As the sheet
    // is wound, that product points out of it, so above 0 the lining is down.
    return (bz - az) * (cx - ax) - (bx - ax) * (cz - az)
  })
  expect(faces.filter((up) => up > 0).length).toBeGreaterThan(0.9 * faces.length)
})

it('lets a skirt fall between parted knees', () => {
  const parted: Wearer = {
    ...SITTING,
    pose: (share, cones) => {
      const angle = (share * Math.PI) / 2
      ;[0.09, -0.09].forEach((x, side) => {
        // The knees end 0.252 to each side instead of 0.09.
        const knee = [x * (1 + 1.8 * share), HIP - KNEE * Math.cos(angle), KNEE * Math.sin(angle)]
        cones.set([x, HIP, 0, THICK, ...knee, THICK], 8 * side)
      })
    },
  }
  const midway = (wearer: Wearer) =>
    placesOf(draped([sheet(0)], wearer)[0]!).filter(
      ([x, , z]) => Math.abs(x) < 0.03 && z > 0.3 && z < KNEE + THICK + 0.05,
    )
  const highest = (places: readonly Vec3[]) => Math.max(...places.map(([, y]) => y))
  expect(highest(midway(parted))).toBeGreaterThan(HIP + THICK - 0.02)
  // The same legs, but now the folds before her may open to four times their width, and the cloth
  // sinks between her thighs.
  expect(highest(midway({ ...parted, falls: true, opens: 4 }))).toBeLessThan(HIP)
})

it('lays what is too long of a skirt on the floor about her as she kneels', () => {
  const kneeling: Wearer = {
    ...SITTING,
    pose: (_, cones) => {
      for (const [side, x] of [0.09, -0.09].entries())
        cones.set([x, KNEE + THICK, 0, THICK, x, THICK, 0, THICK], 8 * side)
    },
    // The hem, cut at 0.27, would hang at -0.16: that much has to find room on the floor.
    stand: ([x, y, z]) => [x, y - 0.94 + KNEE + THICK, z],
    middle: [0, KNEE + THICK, 0],
    folded: [0, 0],
    falls: true,
    pools: true,
  }
  const skirt = sheet(0, 0.27)
  const [laid] = draped([skirt], kneeling)
  const hem = placesOf(laid!).slice(-skirt.columns)
  for (const [x, y, z] of hem) {
    expect(y).toBeLessThan(0.03)
    expect(Math.hypot(x, z)).toBeGreaterThan(0.2)
  }
})
