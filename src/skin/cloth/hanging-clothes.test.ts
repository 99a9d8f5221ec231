/*
 * Runs HangingClothes frame by frame on a small rig of bones and checks where the points of a
 * skirt end up, in metres. Each test gets a model, a skirt and a clock of its own from `skirted`,
 * turns hips and knees with what that returns, lets time pass and compares places with limits
 * worked out from the sizes below. Points are told apart by their index, so a place in a result
 * and the cut in the geometry's `position` belong together, and tests rely on that attribute
 * staying as cut. Bones turned by hand count only from the next pass on.
 */
import {
  Bone,
  CylinderGeometry,
  Euler,
  Float32BufferAttribute,
  Group,
  Line3,
  Matrix4,
  Skeleton,
  SkinnedMesh,
  Vector3,
} from 'three'
import { expect, it } from 'vitest'
import type { ClearanceCapsule, HangingSpec } from './clearance-config'
import { ClothSheet } from './cloth-sheet'
import { type DrapedPose, packed, pelvisIn } from './draped-poses'
import { HangingClothes } from './hanging-clothes'
import type { LegJoints } from './leg-carriers'

/**
 * Heights at rest: a thigh is 0.94 - 0.5 = 0.44 long, and the hem hangs 0.1 below the knees.
 */
const HIP = 0.94
const KNEE = 0.5
/**
 * With the thighs' middles 0.09 to either side, they reach out to 0.16 and leave a gap of 0.04
 * between them. The skirt is at least 0.19 wide from its middle, so it touches neither while she
 * stands.
 */
const THICK = 0.07
const [TOP, HEM] = [0.95, 0.4]

/**
 * Both ends go with the hip bone, so a thigh turns with her hip and bending a knee leaves it where
 * it is. Ends are given as they lie at rest in the model, not from the bone.
 */
const limb = (side: 'l' | 'r', x: number): ClearanceCapsule => ({
  boneA: `hip.${side}`,
  boneB: `hip.${side}`,
  a: [x, HIP, 0],
  b: [x, KNEE, 0],
  radiusA: THICK,
  radiusB: THICK,
})

/** Wider than her skirt, and only there while she wears it. */
const BOOT: ClearanceCapsule = {
  ...limb('l', 0.09),
  a: [0.09, 0.48, 0],
  b: [0.09, 0.42, 0],
  radiusA: 0.2,
  radiusB: 0.2,
  worn: 'boots',
}

/**
 * No shins are among the shapes that cloth keeps off, and no poses are known: tests that need
 * poses or arms hand them to `skirted`.
 */
const SPEC: HangingSpec = {
  sheets: [
    {
      garment: 'skirt',
      top: TOP,
      hem: HEM,
      fitted: [0.8, 0.92],
      open: 0,
      held: 1.5,
    },
  ],
  pelvis: 'pelvis',
  legs: { l: ['hip.l', 'knee.l', 'ankle.l'], r: ['hip.r', 'knee.r', 'ankle.r'] },
  body: [limb('l', 0.09), limb('r', -0.09), BOOT],
  arms: [],
}

/**
 * Left before right, as `pelvisIn` takes them. Their hip joints' middle is (0, 0.94, 0), so a pose
 * with its hips at 0.94 and no lean gives a pelvis that moves nothing.
 */
const LEGS = [0.09, -0.09].map((x) => [HIP, KNEE, 0].map((y) => new Vector3(x, y, 0)) as unknown as LegJoints)

/** Two thighs in a round skirt that her pelvis carries, on a clock of its own. `open` is half of its open front, radians. */
function skirted(
  arms: readonly ClearanceCapsule[] = [],
  ground = 0,
  open = 0,
  draped: Partial<HangingSpec> = {},
) {
  const model = new Group()
  const bones = new Map<string, Bone>()
  // Places are told from the parent. The order in which bones are made is kept by the map and
  // becomes their order in the skeleton, so the pelvis has to come first.
  const bone = (name: string, parent: Group | Bone, x: number, y: number) => {
    const made = Object.assign(new Bone(), { name })
    made.position.set(x, y, 0)
    parent.add(made)
    bones.set(name, made)
    return made
  }
  const pelvis = bone('pelvis', model, 0, HIP)
  // The innermost call runs first, so each parent is there before its child. Steps of -0.44 and
  // -0.5 from the hips at 0.94 put the knees at 0.5 and the ankles at 0.
  for (const [side, x] of [['l', 0.09], ['r', -0.09]] as const) // biome-ignore format: a row
    bone(`ankle.${side}`, bone(`knee.${side}`, bone(`hip.${side}`, pelvis, x, 0), 0, KNEE - HIP), 0, -KNEE)
  // It is 0.6 high and reaches from 0.4 to 1 once moved up, 0.05 above where the sheet begins.
  // That makes 15 rows, the top one first, about 0.043 apart, with 41 points each; without an open
  // front the first and last of a row share a place. Column 0 is in front and column 10 at her
  // left.
  const cloth = new CylinderGeometry(0.19, 0.22, TOP + 0.05 - HEM, 40, 14, true, open, 2 * (Math.PI - open))
  cloth.translate(0, (TOP + 0.05 + HEM) / 2, 0)
  const { count } = cloth.attributes.position
  // Four numbers for each point, of which only the first is set: bone 0, the pelvis, carries each
  // point with its whole weight.
  const first = (value: number) => Array.from({ length: count * 4 }, (_, i) => (i % 4 ? 0 : value))
  cloth.setAttribute('skinIndex', new Float32BufferAttribute(first(0), 4))
  cloth.setAttribute('skinWeight', new Float32BufferAttribute(first(1), 4))
  const skirt = Object.assign(new SkinnedMesh(cloth), { name: 'skirt' })
  model.add(skirt)
  // The skeleton notes how its bones stand at rest from their world matrices, so these have to be
  // up to date before it is made.
  model.updateMatrixWorld(true)
  skirt.bind(new Skeleton([...bones.values()]))
  // It has no points: all that matters of it is whether it is visible, which tells if the shape
  // worn with it counts.
  const boots = new SkinnedMesh()
  boots.visible = false
  // What `draped` holds comes last and replaces the sheets whole, so `open` is then told by those
  // sheets alone.
  const clothes = new HangingClothes(
    { ...SPEC, arms, sheets: [{ ...SPEC.sheets[0], open }], ...draped },
    (garment) => [garment === 'boots' ? boots : skirt],
    bones,
    new Matrix4(),
    new Matrix4(),
    ground,
  )
  let now = 0
  // The bones are brought up to date once, then hold still for all frames of the pass. A part of a
  // frame counts as a whole one: 0.1 seconds are 6 frames, and the shortest pass is still one.
  const pass = (seconds: number) => {
    model.updateMatrixWorld(true)
    for (const end = now + seconds * 1000; now < end; now += 1000 / 60) clothes.update(now)
    return Array.from({ length: count }, (_, i) => skirt.getVertexPosition(i, new Vector3()))
  }
  /** Draws her once more at the moment of the last frame. */
  const redraw = () => clothes.update(now - 1000 / 60)
  /** Over so many seconds. */
  const fold = (to: number, seconds = 0.5) => {
    // Both legs start from where the left one is. A negative angle leads ahead: at -π/2 a thigh
    // that hung down points along z, with its knee at 0.44.
    const hips = [bones.get('hip.l')!, bones.get('hip.r')!]
    const from = hips[0].rotation.x
    for (let i = 1; i <= 30; i++) {
      for (const hip of hips) hip.rotation.x = from + ((to - from) * i) / 30
      pass(seconds / 30)
    }
  }
  /** Swings her legs to angles of their own, forward and out, in so many seconds; `seen` is told of each frame. */
  const kick = (
    angles: readonly (readonly [number, number])[],
    seconds: number,
    seen: (at: Vector3[]) => void,
  ) => {
    // Unlike in `fold`, each leg starts from its own angles. Out is positive for the left leg and
    // negative for the right. 0.15 seconds make 9 frames, and 1/60 makes a single one, in which
    // the legs leap all the way.
    const hips = [bones.get('hip.l')!, bones.get('hip.r')!]
    const from = hips.map(({ rotation }) => [rotation.x, rotation.z])
    const frames = Math.round(60 * seconds)
    for (let i = 1; i <= frames; i++) {
      hips.forEach(({ rotation }, side) => {
        rotation.x = from[side][0] + ((angles[side][0] - from[side][0]) * i) / frames
        rotation.z = from[side][1] + ((angles[side][1] - from[side][1]) * i) / frames
      })
      // A little less than a frame, so that just one is drawn. With 1/60 rounding could leave the
      // clock short of the end and let a second one through.
      seen(pass(1 / 61))
    }
  }
  /** Bends both knees by so much, radians. */
  const bend = (by: number) => {
    // A positive angle takes the shin back, so a knee bent by as much as the thigh is raised
    // leaves the shin upright.
    for (const side of 'lr') bones.get(`knee.${side}`)!.rotation.x = by
  }
  return { skirt, boots, pass, redraw, fold, kick, bend }
}

const farthest = (places: readonly Vector3[], cut: SkinnedMesh): number =>
  Math.max(
    ...places.map((at, i) =>
      at.distanceTo(new Vector3().fromBufferAttribute(cut.geometry.attributes.position, i)),
    ),
  )

it('hangs as it was cut while she stands', () => {
  const { skirt, pass } = skirted()
  expect(farthest(pass(1), skirt)).toBeLessThan(0.003)
})

it('hangs over her boots while she wears them', () => {
  const { boots, pass } = skirted()
  boots.visible = true
  const widest = () => Math.max(...pass(2).map(({ x }) => x))
  // The boot reaches out to 0.09 + 0.2 = 0.29, the hem as cut only to 0.22. So the first limit is
  // met only if the boot pushes it, the second only if it has come back.
  expect(widest()).toBeGreaterThan(0.28)
  boots.visible = false
  expect(widest()).toBeLessThan(0.23)
})

it('goes along, seated too, where a shape of its own moves it with her hips', () => {
  const { skirt, pass, fold } = skirted()
  const sway = new Vector3(-0.024, 0, 0)
  const { count } = skirt.geometry.attributes.position
  const offsets = Array.from({ length: count }, () => sway.toArray()).flat()
  skirt.geometry.morphAttributes.position = [new Float32BufferAttribute(offsets, 3)]
  skirt.geometry.morphTargetsRelative = true
  // The mesh was made before its geometry had such a shape, so it has no list of influences until
  // this call.
  skirt.updateMorphTargets()
  for (const angle of [0, -Math.PI / 2]) {
    fold(angle)
    skirt.morphTargetInfluences![0] = 0
    const before = pass(3)
    skirt.morphTargetInfluences![0] = 1
    // What is left once the sway is taken off: cloth that stayed behind would be 0.024 away. It
    // has only 6 frames to come along.
    const strays = pass(0.1).map((at, i) => at.sub(before[i]!).distanceTo(sway))
    expect(Math.max(...strays)).toBeLessThan(0.008)
  }
})

it('lies over her thighs when she sits, is drawn in under them, and hangs as before when she has stood up', () => {
  const { skirt, pass, fold } = skirted()
  // Long enough to fall asleep.
  pass(1)
  fold(-Math.PI / 2)
  const seated = pass(3)
  // The middle stretch of her thighs, which now lead from z = 0 to 0.44 at the height of her hips.
  // Seen along them, each is a circle round x = 0.09 or -0.09, which gives the distance below.
  const over = seated.filter(({ y, z }) => y > HIP && z > 0.24 && z < 0.38)
  for (const { x, y } of over) {
    const off = Math.hypot(Math.abs(x) - 0.09, y - HIP)
    // Between its joints it may sink in a little: it keeps off by so much at them.
    expect(off).toBeGreaterThan(THICK - 0.012)
  }
  // This also fails if nothing lay there at all, in which case the loop above would have checked
  // nothing.
  expect(over.some(({ y }) => y > HIP + THICK)).toBe(true)
  expect(Math.min(...seated.map(({ y }) => y))).toBeGreaterThan(HIP - 0.3)
  const later = pass(0.5)
  expect(Math.max(...seated.map((at, i) => at.distanceTo(later[i]!)))).toBeLessThan(0.001)
  fold(0)
  expect(farthest(pass(3), skirt)).toBeLessThan(0.02)
})

it('stays over her shins as she draws up her knees at once', () => {
  const { skirt, pass, fold, kick, bend } = skirted()
  bend(1.2)
  fold(-1.2)
  pass(2)
  kick([[-1.9, 0], [-1.9, 0]], 0.2, () => {}) // biome-ignore format: a row
  const { position } = skirt.geometry.attributes
  let highest = 0
  for (let i = 0; i < 20; i++) {
    // Points are picked by where they were cut, the front of the lowest row, and measured where
    // they are now.
    const hem = pass(1 / 61).filter((_, k) => position.getY(k) < HEM + 0.01 && position.getZ(k) > 0.15)
    highest = Math.max(highest, ...hem.map(({ y }) => y))
  }
  // At 1.9 her thighs point 0.33 above level, so her knees are at 0.94 + 0.44 * 0.32 = 1.08. The
  // hem may not fly higher than 1.15, the top of them.
  const knee = HIP + (HIP - KNEE) * Math.sin(1.9 - Math.PI / 2)
  expect(highest).toBeLessThan(knee + THICK)
})

it('stays on her knees however long she squats', () => {
  // Her pelvis stays where it is, and the floor comes up to 0.59 instead, which puts her as low
  // over it as a squat does.
  const { pass, kick, bend } = skirted([], HIP - 0.35)
  bend(2.1)
  kick([[-1.7, 0.6], [-1.7, -0.6]], 0.5, () => {}) // biome-ignore format: a row
  const arrived = pass(1.5)
  const later = pass(6)
  expect(Math.max(...arrived.map((at, i) => at.distanceTo(later[i])))).toBeLessThan(0.05)
})

it('falls to the floor behind her as she squats', () => {
  const ground = HIP - 0.35
  const { skirt, pass, kick, bend } = skirted([], ground)
  bend(2.1)
  kick([[-1.7, 0.2], [-1.7, -0.2]], 0.5, () => {}) // biome-ignore format: a row
  const { position } = skirt.geometry.attributes
  const behind = pass(3).filter((_, i) => position.getZ(i) < -0.15 && position.getY(i) < HEM + 0.01)
  expect(Math.max(...behind.map(({ y }) => y))).toBeLessThan(ground + 0.1)
})

it('spans from thigh to thigh while she sits with them side by side', () => {
  const { skirt, fold, pass } = skirted()
  fold(-Math.PI / 2)
  const lap = pass(2).filter((_, i) => {
    const { x, y, z } = new Vector3().fromBufferAttribute(skirt.geometry.attributes.position, i)
    return Math.abs(x) < 0.02 && z > 0 && y > 0.6 && y < 0.75
  })
  // The tops of her thighs are at 1.01, and the cloth over the gap between them has to stay above
  // 1.02 rather than sag into it.
  expect(Math.min(...lap.map(({ y }) => y))).toBeGreaterThan(HIP + THICK + 0.01)
})

it('falls open over her lap where it is open in front', () => {
  const { pass, kick } = skirted([], 0, 0.28)
  kick([[-1.5, 0], [-1.5, 0]], 0.5, () => {}) // biome-ignore format: a row
  // Above her knees, in a row of 41: her thighs lead ahead from 0.09 beside her middle.
  const row = pass(3).slice(8 * 41, 9 * 41)
  // In this row the edges were cut about 0.057 beside her middle, so each has to slide outward to
  // pass.
  for (const edge of [row[0], row[40]]) expect(Math.abs(edge.x)).toBeGreaterThan(0.1)
})

it('has an even hem as she sits on a chair', () => {
  const { pass, kick, bend } = skirted()
  // Her shins stay about 0.1 from upright, as 1.5 at the knees nearly makes up for 1.4 at the
  // hips.
  bend(1.5)
  kick([[-1.4, 0.05], [-1.4, -0.05]], 0.5, () => {}) // biome-ignore format: a row
  const hem = pass(3)
    .slice(-41)
    .map(({ y }) => y)
  expect(Math.max(...hem) - Math.min(...hem)).toBeLessThan(0.04)
})

it('falls beside a leg that she raises without sitting down', () => {
  const { pass, kick } = skirted()
  kick([[-1.5, 0], [0, 0]], 0.5, () => {}) // biome-ignore format: a row
  const [beside] = pass(3).slice(-41 + 10)
  // The point of the hem at her left, over the raised thigh's side. Carried up with the thigh it
  // would be near 0.94.
  expect(beside.y).toBeLessThan(HIP - 0.2)
})

it('sinks in between thighs that lead apart', () => {
  const { pass, kick } = skirted()
  kick([[-1.5, 0.8], [-1.5, -0.8]], 0.5, () => {}) // biome-ignore format: a row
  const hem = pass(3).filter(({ x, z }) => Math.abs(x) < 0.03 && z > 0.42)
  // Stretched from one to the other it lay above their middles.
  expect(Math.min(...hem.map(({ y }) => y))).toBeLessThan(HIP - 0.008)
})

it('keeps its hem behind her under her lap as she sits with her knees apart', () => {
  const { skirt, pass, kick, bend } = skirted([], HIP - 0.1)
  bend(1.9)
  kick([[-1.7, 1.1], [-1.7, -1.1]], 0.5, () => {}) // biome-ignore format: a row
  const { position } = skirt.geometry.attributes
  const midway = pass(3).flatMap((at, i) =>
    Math.abs(position.getX(i)) < 0.03 && position.getY(i) < 0.7
      ? [{ at, isBehind: position.getZ(i) < 0 }]
      : [],
  )
  const lap = midway.filter(({ isBehind }) => !isBehind)
  // Pairs that lie within 0.03 of each other seen from above, one cut in front and one behind. A
  // gap below zero means that the back has come out over the lap.
  const gaps = midway
    .filter(({ isBehind }) => isBehind)
    .flatMap(({ at }) =>
      lap
        .filter((over) => Math.hypot(over.at.x - at.x, over.at.z - at.z) < 0.03)
        .map((over) => over.at.y - at.y),
    )
  expect(Math.min(...gaps)).toBeGreaterThan(0)
})

it('lies under a hand on her lap', () => {
  // The hand's lower side, at 0.995, is already below the top of her thigh at 1.01, so the cloth
  // is held to the hand's middle line at 1.02. It goes with the pelvis and stays put as her thighs
  // come up.
  const [x, y, z] = [0.09, HIP + THICK + 0.01, 0.24]
  const hand: ClearanceCapsule = {
    boneA: 'pelvis',
    boneB: 'pelvis',
    a: [x, y, z - 0.05],
    b: [x, y, z + 0.05],
    radiusA: 0.025,
    radiusB: 0.025,
  }
  const { pass, fold } = skirted([hand])
  fold(-Math.PI / 2)
  const about = pass(3).filter((at) => Math.abs(at.x - x) < 0.02 && Math.abs(at.z - z) < 0.05 && at.y > HIP)
  // The greatest of an empty list is minus infinity, which would pass the next check.
  expect(about.length).toBeGreaterThan(0)
  expect(Math.max(...about.map((at) => at.y))).toBeLessThan(y)
})

it('lies under a hand that is pressed on her thigh, though that leaves it no room', () => {
  const hand: ClearanceCapsule = {
    boneA: 'pelvis',
    boneB: 'pelvis',
    a: [0.09, HIP + THICK - 0.005, 0.2],
    b: [0.09, HIP + THICK - 0.005, 0.3],
    radiusA: 0.025,
    radiusB: 0.025,
  }
  const seated: DrapedPose = {
    hips: HIP,
    leans: 0,
    tilts: 0,
    lines: [[0, 0, 1], [0, 0, 1], [0, 0, 1], [0, 0, 1]], // biome-ignore format: a row
  }
  // This one only lends its geometry, to cut the sheet from; the skirt that is tested is made
  // further down with the pose.
  const { skirt } = skirted()
  const [sheet] = SPEC.sheets
  const cut = new ClothSheet(sheet, [...skirt.geometry.attributes.position.array])
  // Straight ahead over her thighs from where it hung before them.
  const joints = cut.rest.map((v, i, all) => {
    // Height becomes distance ahead, read from the rest and not from what is being written. A
    // joint at y = 0.6 in front goes to y = 1.02 and z = 0.34, one behind to y = 0.86, under her.
    if (i % 4 === 1) return HIP + (all[i + 1] > 0 ? 1 : -1) * (THICK + 0.01)
    return i % 4 === 2 ? HIP - all[i - 1] : v
  })
  const draped = { columns: cut.columns, places: [packed(joints, cut, pelvisIn(seated, LEGS))] }
  const { pass, kick } = skirted([hand], 0, 0, { poses: [seated], sheets: [{ ...sheet, draped }] })
  kick([[-Math.PI / 2, 0], [-Math.PI / 2, 0]], 0.5, () => {}) // biome-ignore format: a row
  const under = pass(2).filter(({ x, y, z }) => Math.abs(x - 0.09) < 0.02 && z > 0.2 && z < 0.3 && y > HIP)
  expect(under.length).toBeGreaterThan(0)
  // The hand's middle is at 1.005, within the thigh, whose top is at 1.01: the cloth has to give
  // way to the hand rather than to the leg.
  expect(Math.max(...under.map(({ y }) => y))).toBeLessThan(hand.a[1])
})

it('lies over her thighs at once when she puts it on seated', () => {
  const { skirt, pass, fold } = skirted()
  skirt.visible = false
  fold(-Math.PI / 2)
  skirt.visible = true
  const front = pass(1).filter((_, i) => skirt.geometry.attributes.position.getZ(i) > 0.18)
  // All that was cut in front has to be in front still, and the next check wants some of it above
  // her thighs.
  expect(Math.min(...front.map(({ z }) => z))).toBeGreaterThan(0)
  expect(Math.max(...front.map(({ y }) => y))).toBeGreaterThan(HIP + THICK)
})

it('lies in layers on the floor, one above the other', () => {
  const ground = 0.83
  const { pass, fold } = skirted([], ground)
  fold(-0.4)
  // Rows of 41.
  const lying = pass(3).flatMap((at, i) => (at.y < ground + 0.03 ? [{ at, row: Math.floor(i / 41) }] : []))
  // Rows next to each other are close anyway, so only those at least three apart count as layers.
  // Asking for later rows alone takes each pair once.
  const gaps = lying.flatMap(({ at, row }) =>
    lying
      .filter((other) => other.row > row + 2 && Math.hypot(other.at.x - at.x, other.at.z - at.z) < 0.02)
      .map((other) => Math.abs(other.at.y - at.y)),
  )
  expect(gaps.length).toBeGreaterThan(50)
  expect(Math.min(...gaps)).toBeGreaterThan(0.0005)
})

it('spreads from her on the floor', () => {
  const { pass, fold } = skirted([], 0.75)
  fold(-0.7)
  // How far each point is from the upright line through her middle. Each point of the hem is then
  // held against the one three rows above it in its column.
  const off = pass(3).map(({ x, z }) => Math.hypot(x, z))
  // Rows of 41, of which the last is the hem's.
  const outward = off.slice(-41).filter((hem, i) => hem > off[off.length - 4 * 41 + i])
  // Folded in under her, it was four.
  expect(outward.length).toBeGreaterThan(20)
})

it('falls in folds where it lies, not in creases', () => {
  const { pass, fold } = skirted([], 0.75)
  fold(-1.2)
  const at = pass(3)
  // Rows of 41.
  const ways = at.slice(1).map((next, i) => next.clone().sub(at[i]))
  // Row ends are left out: the way from index 40 leads to the next row, so the last turn in a row
  // is the one between ways 38 and 39.
  const turns = ways.flatMap((way, i) => (i % 41 < 39 ? [way.angleTo(ways[i + 1])] : []))
  // With crumpled edges it was 1.6.
  expect(Math.max(...turns)).toBeLessThan(1.2)
})

it('is laid on her anew however slowly she has moved', () => {
  const { pass, fold } = skirted()
  fold(-1.5)
  const plain = pass(2)
  fold(-1.2, 4)
  pass(2)
  fold(-1.5, 4)
  // The same angle, reached slowly by way of another, has to give the same folds as when she sat
  // down in half a second.
  expect(Math.max(...pass(2).map((at, i) => at.distanceTo(plain[i])))).toBeLessThan(0.002)
})

it('stays as it lies when she is drawn again at the same moment', () => {
  const { pass, redraw, fold } = skirted()
  fold(-1.5)
  const lying = pass(4)
  redraw()
  expect(Math.max(...pass(1).map((at, i) => at.distanceTo(lying[i])))).toBeLessThan(1e-5)
})

it('is laid on her as she is when she puts it on again, not as it last hung', () => {
  const { skirt, pass, fold } = skirted()
  pass(1)
  skirt.visible = false
  fold(-0.9)
  skirt.visible = true
  // The single frame has to be drawn before the three seconds, and the list is worked out in that
  // order.
  const [first, last] = [pass(1 / 60), pass(3)]
  expect(Math.max(...first.map((at, i) => at.distanceTo(last[i])))).toBeLessThan(0.05)
})

it('has no leg through it in the first picture after the page was held up', () => {
  const farOut: ClearanceCapsule = {
    boneA: 'hip.r',
    boneB: 'hip.r',
    a: [-2.5, HIP, 0],
    b: [-2.5, HIP, 0.1],
    radiusA: 0.02,
    radiusB: 0.02,
  }
  // It sits 2.4 from the hip and never comes near the cloth, but a turn of 0.25 takes it about 0.6
  // in the one frame that the kick lasts.
  const { pass, kick } = skirted([farOut])
  pass(2)
  let first: Vector3[] = []
  kick([[-0.4, 0.3], [0, -0.25]], 1 / 60, (at) => { first = at }) // biome-ignore format: a row
  const last = pass(3)
  expect(Math.max(...first.map((at, i) => at.distanceTo(last[i])))).toBeLessThan(0.11)
})

it('is never stretched by more than its folds give, however wildly she kicks', () => {
  const { skirt, kick } = skirted()
  const { position } = skirt.geometry.attributes
  // Rows of 41, of which the first is held.
  const edges = Array.from({ length: position.count - 41 }, (_, i) => [i, i + 41] as const).filter(
    ([i]) => i > 41,
  )
  // Lengths down the columns as cut, to which each frame's are compared, so that 1 means not
  // stretched.
  const cut = edges.map(([a, b]) =>
    new Vector3().fromBufferAttribute(position, a).distanceTo(new Vector3().fromBufferAttribute(position, b)),
  )
  let seed = 3
  const random = () => {
    // The same row of numbers in each run, so a failure can be repeated. The product stays far
    // below 2 ** 53 and is exact; a seed of 0 would give nothing but 0.
    seed = (seed * 16_807) % 2_147_483_647
    return seed / 2_147_483_647
  }
  let longest = 0
  for (let i = 0; i < 30; i++) {
    // From 0.5 back to 1.9 ahead, and up to 1 outward on either side.
    const angles = [1, -1].map((out) => [0.5 - 2.4 * random(), out * random()] as const)
    kick(angles, 0.2 + 0.3 * random(), (at) => {
      edges.forEach(([a, b], k) => {
        longest = Math.max(longest, at[a].distanceTo(at[b]) / cut[k])
      })
    })
  }
  expect(longest).toBeLessThan(1.9)
})

it('falls in folds round legs that she draws up lying on her side, and is no sack over them', () => {
  const { skirt, pass, kick } = skirted()
  /** All round its hem. */
  const widthOf = (at: readonly Vector3[]) =>
    at.slice(-40).reduce((sum, point, i) => sum + point.distanceTo(at[at.length - 41 + i]), 0)
  const cut = widthOf(pass(0.1))
  const [pelvis] = skirt.skeleton.bones
  // Her left side is up now, with her pelvis 0.2 above the floor.
  pelvis.rotation.z = Math.PI / 2
  pelvis.position.y = 0.2
  kick([[-1.6, 0], [0.4, 0]], 1, () => {}) // biome-ignore format: a row
  expect(widthOf(pass(3)) / cut).toBeLessThan(1.6)
})

it('comes back round a leg that went through it', () => {
  const { skirt, pass, kick } = skirted()
  // Each leg's angles, forward and out: found among random ones. Its hem was left behind a thigh after either.
  const ways = [
    [[[-1.68, 0.29], [0.31, -0.73]], [[-0.59, 0.33], [-1.21, -0.76]]],
    [[[-0.5, 0.36], [-1.1, -0.12]], [[0.45, 0.89], [-1.62, -0.91]]],
  ] as const // biome-ignore format: a table
  for (const [one, other] of ways) {
    // The skirt isn't made anew between the two ways: the second starts from where the first left
    // it, once she stands.
    for (const angles of [one, other, [[0, 0], [0, 0]] as const]) kick(angles, 0.15, () => {}) // biome-ignore format: a row
    expect(farthest(pass(1.5), skirt)).toBeLessThan(0.02)
  }
})

it('lies on her as she sits the same way wherever she came from', () => {
  const sit = (angles: readonly (readonly [number, number])[]) => {
    const { pass, kick } = skirted()
    kick(angles, 0.15, () => {})
    // However she got here, 18 frames take her to the same seat, and each run has a skirt of its
    // own, so only the way differs.
    kick([[-1.4, 0.2], [-1.4, -0.2]], 0.3, () => {}) // biome-ignore format: a row
    return pass(2)
  }
  const plain = sit([[0, 0], [0, 0]]) // biome-ignore format: a row
  for (const angles of [[[-1.31, 0.57], [-1.79, -0.23]], [[-0.32, 0.15], [-1.13, -0.63]]] as const) // biome-ignore format: a table
    expect(Math.max(...sit(angles).map((at, i) => at.distanceTo(plain[i])))).toBeLessThan(0.001)
})

it('goes round her legs, not through them, as it changes to how it was laid anew', () => {
  const { pass, kick } = skirted()
  // Found among random ones: a thigh went through it.
  const ways = [[[0.5, -0.22], [0.06, -0.04]], [[0.44, 0.8], [-0.99, 0.02]], [[-0.23, 0.96], [-0.77, -0.99]]] as const // biome-ignore format: a row
  for (const angles of ways) kick(angles, 0.12, () => {})
  kick([[-1.4, 0.2], [-1.4, -0.2]], 0.2, () => {}) // biome-ignore format: a row
  const thighs = [1, -1].map(
    (side) =>
      new Line3(
        new Vector3(0, -0.12, 0)
          .applyEuler(new Euler(-1.4, 0, side * 0.2))
          .add(new Vector3(side * 0.09, HIP, 0)),
        new Vector3(0, KNEE - HIP, 0)
          .applyEuler(new Euler(-1.4, 0, side * 0.2))
          .add(new Vector3(side * 0.09, HIP, 0)),
      ),
  )
  const near = new Vector3()
  // Only points more than 0.02 beneath the thigh's surface count.
  const isWithin = (at: Vector3) =>
    thighs.some((thigh) => thigh.closestPointToPoint(at, true, near).distanceTo(at) < THICK - 0.02)
  let most = 0
  // The worst single frame of 90 counts, not the sum, since the cloth may only pass through on its
  // way.
  for (let i = 0; i < 90; i++) most = Math.max(most, pass(1 / 61).filter(isWithin).length)
  // Between its joints it may still cut a corner: straight through, it was twice as many.
  expect(most).toBeLessThan(20)
})

it('lies as it was laid on her in a pose, and in its mirror image, and hangs again when she stands', () => {
  const pose: DrapedPose = {
    hips: HIP,
    leans: 0,
    tilts: 0,
    // Her left thigh is raised.
    lines: [[0, 0, 1], [0, -1, 0], [0, 0, 1], [0, -1, 0]], // biome-ignore format: a row
  }
  const { skirt } = skirted()
  const [sheet] = SPEC.sheets
  const cut = new ClothSheet(sheet, [...skirt.geometry.attributes.position.array])
  // Nothing would fall like this by itself: all of it drawn out to her left, at one height.
  const joints = cut.rest.map((v, i) => (i % 4 === 0 ? v + 0.5 : i % 4 === 1 ? 0.7 : v))
  // Packing limits a step to 0.127 from one row to the next and goes on from what it wrote, so the
  // 0.5 to her left is reached after about four rows and the hem gets all of it.
  const draped = { columns: cut.columns, places: [packed(joints, cut, pelvisIn(pose, LEGS))] }
  const { pass, kick } = skirted([], 0, 0, { poses: [pose], sheets: [{ ...sheet, draped }] })
  const hem = (places: readonly Vector3[]) => places.slice(-41).reduce((sum, { x }) => sum + x / 41, 0)
  // Only the left thigh's pose is given. For the right one, the same places are unpacked and
  // flipped to her other side, so the hem's mean x changes its sign.
  for (const side of [1, -1]) {
    const raised = [[-Math.PI / 2, 0], [0, 0]] as const // biome-ignore format: a row
    kick(side > 0 ? raised : [raised[1], raised[0]], 0.5, () => {})
    expect(side * hem(pass(1))).toBeGreaterThan(0.4)
  }
  kick([[0, 0], [0, 0]], 0.5, () => {}) // biome-ignore format: a row
  expect(farthest(pass(3), skirt)).toBeLessThan(0.02)
})
