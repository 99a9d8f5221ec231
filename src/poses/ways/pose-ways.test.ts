import { type Matrix4, Vector3 } from 'three'
import { expect, it, vi } from 'vitest'
import { imbalance } from '../../../test/fixtures/balance'
import { faultsOf } from '../../../test/fixtures/move-faults'
import { MovingSarah } from '../../../test/fixtures/moving-sarah'
import { segmentDistance } from '../body/segment-distance'

/** Her hips are so far below where she stands when she sits on the floor, metres. */
const SEATED = -0.7

it.each([
  // From one leg onto the other.
  ['tree-pose', 'running'],
  ['running', 'tree-pose'],
  // Up from one knee, and on into a wide stance without a halt.
  ['superhero-landing', 'warrior-two'],
  // Round on both feet, and up onto one.
  ['legs-out-lean-back', 'tree-pose'],
  // Round, and down to the floor.
  ['over-shoulder', 'lie-back'],
  // Out of crossed legs onto her side.
  ['cross-legged', 'side-propped'],
  ['side-propped', 'hug-knees'],
])('gets from "%s" to "%s" with no leg through the other one, and without a leap', async (from, to) => {
  const sarah = new MovingSarah()
  await sarah.record({ pose: from })
  const faults = faultsOf(sarah.options.bones, await sarah.record({ pose: to }))
  for (const what of ['leaps', 'sinks', 'shins too near'] as const) expect(faults.get(what)).toBeUndefined()
})

it.each([
  ['proposal', 'wave'],
  ['proposal', 'chair'],
  ['chair', 'proposal'],
  // She sits back on her heels.
  ['kneel', 'seiza'],
  // Out of a wide stance, with one long step.
  ['disco', 'proposal'],
])('slides neither a foot nor a knee on its way from "%s" to "%s"', async (from, to) => {
  const sarah = new MovingSarah()
  await sarah.record({ pose: from })
  const faults = faultsOf(sarah.options.bones, await sarah.record({ pose: to }))
  for (const what of ['foot slides', 'knee slides'] as const) expect(faults.get(what)).toBeUndefined()
})

it('keeps her forearm whole as she sets out from a stance with both hands up', async () => {
  const sarah = new MovingSarah()
  await sarah.record({ stance: 'Ps012.stand' })
  const names = ['c_forearm_stretch.l', 'hand.l', 'c_forearm_twist.l']
  const bones = names.map((name) => sarah.options.bones.findIndex((bone) => bone.name === name))
  const offLine = (await sarah.goOn({ pose: 'cross-legged' }, 1500)).map((moment) => {
    const [elbow, wrist, twist] = bones.map((i) => new Vector3().setFromMatrixPosition(moment.bones[i]))
    return twist!.sub(elbow!).cross(wrist!.sub(elbow!).normalize()).length()
  })
  expect(Math.max(...offLine)).toBeLessThan(0.001)
})

it('lifts her feet over the floor while she sits, from "cross-legged" to "lie-back"', async () => {
  const sarah = new MovingSarah()
  await sarah.record({ pose: 'cross-legged' })
  const faults = faultsOf(sarah.options.bones, await sarah.record({ pose: 'lie-back' }))
  expect(faults.get('foot slides')?.metres ?? 0).toBeLessThan(0.01)
})

it.each([
  ['Ps004.sit', 'hands-on-hips'],
  ['Ps008.kneel', 'legs-out-lean-back'],
  // She turns round on her seat, off the hand behind her.
  ['Ps005.sit', 'superhero-landing'],
])('gets from her stance "%s" into the pose "%s" without a leap', async (stance, pose) => {
  const sarah = new MovingSarah()
  await sarah.record({ stance })
  const faults = faultsOf(sarah.options.bones, await sarah.record({ pose }))
  for (const what of ['leaps', 'sinks'] as const) expect(faults.get(what)).toBeUndefined()
})

it.each([
  ['Ps008.kneel', { stance: 'Ps005.sit' }, 1890, 'cross-legged'],
  // A hand comes down while she still turns towards its place.
  ['Ps005.sit', { pose: 'side-propped' }, 2645, 'proposal'],
])('keeps her limbs whole when she is called off the way from "%s" to %o', async (stance, to, ms, pose) => {
  const sarah = new MovingSarah()
  await sarah.record({ stance })
  const begun = await sarah.goOn(to as { pose: string }, ms)
  const moments = [...begun.slice(-1), ...(await sarah.goOn({ pose }))]
  const faults = faultsOf(sarah.options.bones, moments)
  for (const what of ['leaps', 'sinks'] as const) expect(faults.get(what)).toBeUndefined()
})

it.each([1020, 1110])(
  'keeps her leg folded when she is called up %i ms after she began to sit down',
  async (ms) => {
    const sarah = new MovingSarah()
    await sarah.record({ stance: 'natural' })
    await sarah.goOn({ stance: 'Ps008.kneel' }, 2045)
    const begun = await sarah.goOn({ stance: 'Ps004.sit' }, ms)
    const moments = [...begun.slice(-1), ...(await sarah.goOn({ stance: 'Ps010.stand' }, 800))]
    expect(faultsOf(sarah.options.bones, moments).get('leaps')).toBeUndefined()
  },
)

it.each([
  ['wave', { pose: 'proposal' }, 1300, { pose: 'hand-on-heart' }],
  ['proposal', { stance: 'Ps007.stand' }, 1360, { stance: 'natural' }],
])(
  'keeps her hips where they are when she is cut short on a knee, coming from "%s"',
  async (from, to, ms, next) => {
    const sarah = new MovingSarah()
    vi.spyOn(performance, 'now').mockImplementation(() => sarah.now)
    await sarah.record({ pose: from })
    if ('stance' in to) sarah.director.release()
    const begun = await sarah.goOn(to, ms)
    const hips = sarah.options.bones.findIndex(({ name }) => name === 'root.x')
    const places = [...begun.slice(-1), ...(await sarah.goOn(next, 100))].map(({ bones }) =>
      new Vector3().setFromMatrixPosition(bones[hips]),
    )
    expect(fastest(places)).toBeLessThan(0.02)
  },
)

it.each(['cross-legged', 'side-propped', 'legs-out-lean-back'])(
  'has a foot on the floor all the way up from "%s"',
  async (pose) => {
    const sarah = new MovingSarah()
    await sarah.record({ pose })
    const { bones } = sarah.options
    const height = (name: string, { elements }: Matrix4) =>
      elements[13] - bones.find((bone) => bone.name === name)!.world.elements[13]
    for (const moment of await sarah.record({ pose: 'wave' })) {
      const [hips, ...feet] = ['root.x', 'foot.l', 'foot.r'].map((name) =>
        height(name, moment.bones[bones.findIndex((bone) => bone.name === name)]),
      )
      if (hips > SEATED) expect(Math.min(...feet)).toBeLessThan(0.04)
    }
  },
)

it.each([
  // Her knee straightens as a long step lands.
  ['wave', 'over-shoulder', 'c_leg_stretch.l', 0.03],
  // She has leant on that hand behind her.
  ['proposal', 'cross-legged', 'index3.l', 0.08],
  // Nobody drops onto her back.
  ['cross-legged', 'lie-back', 'head.x', 0.018],
  // As she sits aside, bending its leg hardly lifts this foot.
  ['lie-back', 'kneel', 'foot.l', 0.05],
  // Her weight goes from one foot far behind the other to that one, and on to between them.
  ['lunge', 'shy', 'root.x', 0.018],
  // That foot lands far behind her once her hips are low enough.
  ['arms-crossed', 'proposal', 'foot.r', 0.05],
  // The foot below it takes her weight where it is.
  ['hug-knees', 'wave', 'c_leg_stretch.l', 0.027],
  // That foot hung behind her at the end of a stretched leg.
  ['lunge', 'running', 'c_leg_stretch.r', 0.04],
  // On its tips behind her, it has its own heading until it is up.
  ['lunge', 'tree-pose', 'c_leg_stretch.l', 0.025],
  // Her skirt lies over it.
  ['seiza', 'hug-knees', 'c_leg_stretch.r', 0.027],
  // Off the floor behind her, and up.
  ['legs-out-lean-back', 'superhero-landing', 'middle3.r', 0.07],
])('moves gently from "%s" to "%s": "%s" by no more than %f m a frame', async (from, to, joint, most) => {
  const sarah = new MovingSarah()
  await sarah.record({ pose: from })
  const bone = sarah.options.bones.findIndex(({ name }) => name === joint)
  const places = (await sarah.record({ pose: to })).map(({ bones }) =>
    new Vector3().setFromMatrixPosition(bones[bone]),
  )
  expect(fastest(places)).toBeLessThan(most)
})

/** Metres a frame. */
const fastest = (places: readonly Vector3[]): number =>
  Math.max(...places.slice(1).map((place, i) => place.distanceTo(places[i])))

it.each([
  // A hand beside the thigh that steps past it.
  ['lunge', 'running', 0.08, ['hand.r', 'middle3.r', 'c_thigh_twist.r', 'c_leg_stretch.r']],
  // The hand behind her leaves the floor before she lies down on the other one.
  ['proposal', 'side-propped', 0.08, ['c_forearm_stretch.r', 'hand.r', 'c_thigh_twist.r', 'c_leg_stretch.r']],
  // One foot over the other shin, while both are lifted over the floor.
  ['cross-legged', 'hug-knees', 0.045, ['foot.r', 'toes_01.r', 'c_leg_stretch.l', 'foot.l']],
] as const)(
  'keeps two limbs apart that pass each other from "%s" to "%s"',
  async (from, to, least, names) => {
    const sarah = new MovingSarah()
    await sarah.record({ pose: from })
    const { bones } = sarah.options
    const places = names.map((name) => bones.findIndex((bone) => bone.name === name))
    const apart = (await sarah.record({ pose: to })).map((moment) => {
      const [a, b, c, d] = places.map((i) => new Vector3().setFromMatrixPosition(moment.bones[i]))
      return segmentDistance(a, b, c, d).d
    })
    expect(Math.min(...apart)).toBeGreaterThan(least)
  },
)

it.each([
  ['arms-crossed', 'proposal'],
  // Back onto her heels.
  ['point-at-viewer', 'seiza'],
  ['lunge', 'shy'],
  ['warrior-two', 'hands-behind-head'],
  // Off the tips of one foot.
  ['running', 'contrapposto'],
  ['contrapposto', 'lunge'],
  ['lunge', 'hug-knees'],
])(
  'has her weight over the foot that stands while the other one steps from "%s" to "%s"',
  async (from, to) => {
    const sarah = new MovingSarah()
    await sarah.record({ pose: from })
    const off = imbalance(sarah.director.anatomy.problem!.volumes, await sarah.record({ pose: to }))
    expect(off.filter((metres) => (metres ?? 0) > 0.15).length).toBeLessThan(15)
    expect(off).not.toContain(null)
  },
)

it.each([
  ['wave', 'hug-knees'],
  ['wave', 'lie-back'],
  ['wave', 'legs-out-lean-back'],
  ['wave', 'superhero-landing'],
  ['superhero-landing', 'legs-out-lean-back'],
  ['proposal', 'hug-knees'],
])(
  'has a hand on the floor before it bears her, on her way from "%s" down to "%s" and up again',
  async (from, pose) => {
    const sarah = new MovingSarah()
    await sarah.record({ pose: from })
    for (const to of [pose, from]) {
      const moments = await sarah.record({ pose: to })
      const off = imbalance(sarah.director.anatomy.problem!.volumes, moments).map((metres) => metres ?? 0)
      // For a frame as her seat leaves the floor, her feet don't count yet.
      expect(off.filter((metres) => metres > 0.25).length).toBeLessThan(2)
    }
  },
)

it('gets onto one leg where it stands, and lifts the other foot in one go', async () => {
  const sarah = new MovingSarah('dress')
  const moments = await sarah.record({ pose: 'tree-pose' })
  const [bears, rises] = ['foot.r', 'foot.l'].map((name) => {
    const bone = sarah.options.bones.findIndex((each) => each.name === name)
    return moments.map(({ bones }) => new Vector3().setFromMatrixPosition(bones[bone]))
  })
  expect(bears[bears.length - 1].distanceTo(bears[0])).toBeLessThan(0.03)
  const falls = rises.slice(1).map(({ y }, i) => rises[i].y - y)
  expect(Math.max(...falls)).toBeLessThan(0.002)
  expect(fastest(rises)).toBeLessThan(0.02)
})

it.each([
  // Getting up, her shoes beside each other.
  ['legs-out-lean-back', 'wave', 'toes_01.l', 'toes_01.r', 0.1, 1],
  // Off one knee onto the floor: the leg before her stays bent.
  ['proposal', 'cross-legged', 'c_thigh_twist.l', 'foot.l', 0.1, 0.77],
  // Both knees come up together.
  ['seiza', 'hug-knees', 'c_leg_stretch.l', 'c_leg_stretch.r', 0.08, 0.42],
  // Nor do they part in her squat, for her belly or for the hand that reaches over them.
  ['side-propped', 'wave', 'c_leg_stretch.l', 'c_leg_stretch.r', 0.08, 0.36],
])('from "%s" to "%s" has "%s" and "%s" between %f and %f m apart', async (from, to, a, b, least, most) => {
  const sarah = new MovingSarah()
  await sarah.record({ pose: from })
  const places = [a, b].map((name) => sarah.options.bones.findIndex((bone) => bone.name === name))
  const apart = (await sarah.record({ pose: to })).map(({ bones }) => {
    const [here, there] = places.map((i) => new Vector3().setFromMatrixPosition(bones[i]))
    return here.distanceTo(there)
  })
  expect(Math.min(...apart)).toBeGreaterThan(least)
  expect(Math.max(...apart)).toBeLessThan(most)
})

it.each(['cross-legged', 'legs-out-lean-back'])(
  'lifts the knee that she was on no higher than the other one as she sits down to "%s": it would throw up her skirt',
  async (pose) => {
    const sarah = new MovingSarah('dress')
    await sarah.record({ pose: 'proposal' })
    const [other, knee] = ['c_leg_stretch.l', 'c_leg_stretch.r'].map((name) =>
      sarah.options.bones.findIndex((bone) => bone.name === name),
    )
    const above = (await sarah.record({ pose })).map(
      ({ bones }) => bones[knee].elements[13] - bones[other].elements[13],
    )
    expect(Math.max(...above)).toBeLessThan(0.02)
  },
)

it('bends no knee the wrong way as the foot behind her comes up', async () => {
  const sarah = new MovingSarah('dress')
  await sarah.record({ pose: 'chair' })
  await sarah.record({ pose: 'proposal' })
  const { bones } = sarah.options
  const [thigh, shin, foot] = ['c_thigh_twist.r', 'c_leg_stretch.r', 'foot.r'].map((name) =>
    bones.findIndex((bone) => bone.name === name),
  )
  const forwards = new Vector3(0, 0, 1).transformDirection(bones[thigh].world.clone().invert())
  const bends = (await sarah.record({ pose: 'wave' })).map((moment) => {
    const [hip, knee, ankle] = [thigh, shin, foot].map((i) =>
      new Vector3().setFromMatrixPosition(moment.bones[i]),
    )
    const ahead = forwards.clone().transformDirection(moment.bones[thigh])
    return knee.sub(hip).projectOnPlane(ankle.sub(hip).normalize()).dot(ahead)
  })
  expect(Math.min(...bends)).toBeGreaterThan(-0.01)
})
