/** A bone that turns with a segment, and the share it takes of the segment's twist about its length. */
export type MemberShare = readonly [bone: string, share: number]

export interface SegmentEntry {
  readonly name: string
  readonly parent: string | null
  /** The bone whose rest position is the segment's joint. */
  readonly pivot: string
  readonly members: readonly MemberShare[]
}

const TRUNK: readonly SegmentEntry[] = [
  { name: 'pelvis', parent: null, pivot: 'root.x', members: [['root.x', 1]] },
  ...[1, 2, 3, 4, 5].map((n) => ({
    name: `spine${n}`,
    parent: n === 1 ? 'pelvis' : `spine${n - 1}`,
    pivot: `spine_0${n}.x`,
    members: spineMembers(n),
  })),
  {
    name: 'neck',
    parent: 'spine5',
    pivot: 'neck.x',
    members: [
      ['neck.x', 1],
      ['subneck_twist_1.x', 0.5],
    ],
  },
  { name: 'head', parent: 'neck', pivot: 'head.x', members: [['head.x', 1]] },
]

/**
 * The body as segments, every parent before its children. A twist bone near a joint takes little
 * of the twist and one far from it most, so that a shoulder or a wrist doesn't wring.
 */
export const LAYOUT: readonly SegmentEntry[] = Object.freeze([...TRUNK, ...limbs('l'), ...limbs('r')])

/** A limb's lower segment also takes some of the twist of the hand or foot at its end. */
export const CARRIES: Readonly<
  Record<string, { readonly end: string; readonly shares: readonly MemberShare[] }>
> = Object.freeze({ ...carries('l'), ...carries('r') })

/** Where each limb segment's length points: the segment whose joint is at its far end. */
export const NEXT_JOINT: Readonly<Record<string, string>> = Object.freeze({
  ...nextJoints('l'),
  ...nextJoints('r'),
})

/**
 * The layout for a rig with these bones. Rigs have three to five spine bones and the uppermost
 * is always the chest, which every layer knows as "spine5".
 */
export function layoutFor(has: (bone: string) => boolean): SegmentEntry[] {
  const spine: SegmentEntry[] = []
  for (let n = 1; n <= 5; n++) {
    const pivot = spineMembers(n).find(([bone]) => has(bone))?.[0]
    if (pivot) spine.push({ name: `spine${n}`, parent: null, pivot, members: spineMembers(n) })
  }
  const chain = spine.map((entry, i) => ({
    ...entry,
    name: i === spine.length - 1 ? 'spine5' : entry.name,
    parent: spine[i - 1]?.name ?? 'pelvis',
  }))
  const [pelvis, ...rest] = LAYOUT.filter((entry) => !entry.name.startsWith('spine'))
  return [pelvis, ...chain, ...rest]
}

function spineMembers(n: number): MemberShare[] {
  return [
    [`spine_0${n}.x`, 1],
    [`c_spine_0${n}_bend.x`, 1],
  ]
}

function limbs(side: string): SegmentEntry[] {
  const entry = (name: string, parent: string, ...members: MemberShare[]): SegmentEntry => ({
    name: `${name}.${side}`,
    parent: parent === 'spine5' || parent === 'pelvis' ? parent : `${parent}.${side}`,
    pivot: `${members[0][0]}.${side}`,
    members: members.map(([bone, share]) => [`${bone}.${side}`, share]),
  })
  return [
    entry('clavicle', 'spine5', ['shoulder', 1]),
    entry('upperArm', 'clavicle', ['c_arm_twist', 0.15], ['c_arm_twist_2', 0.55], ['c_arm_stretch', 1]),
    entry('forearm', 'upperArm', ['c_forearm_stretch', 1], ['c_forearm_twist_2', 1], ['c_forearm_twist', 1]),
    entry('hand', 'forearm', ['hand', 1]),
    entry('thigh', 'pelvis', ['c_thigh_twist', 0.2], ['c_thigh_twist_2', 0.6], ['c_thigh_stretch', 1]),
    entry('shin', 'thigh', ['c_leg_stretch', 1], ['c_leg_twist_2', 1], ['c_leg_twist', 1]),
    entry('foot', 'shin', ['foot', 1]),
  ]
}

function carries(side: string) {
  return {
    [`forearm.${side}`]: {
      end: `hand.${side}`,
      shares: [
        [`c_forearm_twist_2.${side}`, 0.45],
        [`c_forearm_twist.${side}`, 0.85],
      ] as MemberShare[],
    },
    [`shin.${side}`]: {
      end: `foot.${side}`,
      shares: [
        [`c_leg_twist_2.${side}`, 0.4],
        [`c_leg_twist.${side}`, 0.8],
      ] as MemberShare[],
    },
  }
}

function nextJoints(side: string) {
  return {
    [`upperArm.${side}`]: `forearm.${side}`,
    [`forearm.${side}`]: `hand.${side}`,
    [`thigh.${side}`]: `shin.${side}`,
    [`shin.${side}`]: `foot.${side}`,
  }
}
