import type { WrittenPoseSpec, WrittenSide } from '../../src/poses/written/written-pose'

type Side = 'left' | 'right'
type Mend = (pose: WrittenPoseSpec, found: readonly string[]) => WrittenPoseSpec

/** Degrees that a limb gives way for each centimetre that it is in something. */
const AWAY = 2
/** What is left of a lean, a bend or a tilt that she would fall with. */
const STEADIER = 0.7

/** What to change about a pose for each thing that can be wrong with it. */
const MENDS: readonly (readonly [wrong: RegExp, mend: Mend])[] = [
  [
    /^(left|right) (.+) was asked (\d+) degrees past/,
    (pose, [side, joint, by]) => eased(pose, side as Side, joint, Number(by)),
  ],
  [
    /^the (left|right) hand goes ([\d.]+) cm into/,
    (pose, [side, depth]) => handOff(pose, side as Side, Number(depth)),
  ],
  [
    /^the (left|right) (?:foot|shin|thigh) goes ([\d.]+) cm into/,
    (pose, [side, depth]) =>
      limb(pose, side as Side, ({ hip }) => ({
        hip: { ...hip, abduction: (hip?.abduction ?? 3) + AWAY * Number(depth) },
      })),
  ],
  [
    /^the (left|right) (?:forearm|upper arm) goes ([\d.]+) cm into/,
    (pose, [side, depth]) =>
      limb(pose, side as Side, ({ shoulder }) => ({
        shoulder: { ...shoulder, raise: (shoulder?.raise ?? 9) + AWAY * Number(depth) },
      })),
  ],
  [
    /^the (.+) could not reach the/,
    (pose, [part]) => ({
      ...pose,
      contacts: pose.contacts?.filter((touch) => touch.part !== part.replaceAll(' ', '_')),
    }),
  ],
  [/^she would fall over/, steadier],
  [/^part of her is .+ under the floor/, steadier],
]

/** The same pose for a body that can't take it as it was written. `problems` says what is wrong with it there. */
export function revised(previous: WrittenPoseSpec, problems: string): WrittenPoseSpec {
  let pose = previous
  for (const problem of problems.split('; ')) {
    for (const [wrong, mend] of MENDS) {
      const [said, ...found] = wrong.exec(problem) ?? []
      if (said) pose = mend(pose, found)
    }
  }
  return pose
}

const limb = (
  pose: WrittenPoseSpec,
  side: Side,
  change: (own: WrittenSide) => WrittenSide,
): WrittenPoseSpec => {
  const own = pose[side] ?? {}
  return { ...pose, [side]: { ...own, ...change(own) } }
}

/** Takes a joint back by so many degrees towards rest. */
function eased(pose: WrittenPoseSpec, side: Side, joint: string, by: number): WrittenPoseSpec {
  const less = (angle = 0) => angle - Math.sign(angle) * (by + 1)
  return limb(pose, side, ({ hip = {}, knee, shoulder = {}, elbow }) => {
    switch (joint) {
      case 'hip flexion':
        return { hip: { ...hip, flexion: less(hip.flexion) } }
      case 'hip abduction':
        return { hip: { ...hip, abduction: less(hip.abduction) } }
      case 'hip rotation':
        return { hip: { ...hip, rotation: less(hip.rotation) } }
      case 'knee':
        return { knee: less(knee) }
      case 'shoulder elevation':
        return { shoulder: { ...shoulder, raise: less(shoulder.raise) } }
      case 'shoulder rotation':
        return { shoulder: { ...shoulder, rotation: less(shoulder.rotation) } }
      case 'elbow':
        return { elbow: less(elbow) }
      default:
        return {}
    }
  })
}

/** A hand that lies on her stays so much farther off; a free one goes out. */
function handOff(pose: WrittenPoseSpec, side: Side, depth: number): WrittenPoseSpec {
  const isIts = ({ part }: { readonly part: string }) => part === `${side}_hand` || part === `${side}_finger`
  if (pose.contacts?.some(isIts)) {
    const contacts = pose.contacts.map((touch) =>
      isIts(touch) ? { ...touch, gap_cm: (touch.gap_cm ?? 0) + Math.ceil(depth) } : touch,
    )
    return { ...pose, contacts }
  }
  return limb(pose, side, ({ shoulder }) => ({
    shoulder: { ...shoulder, raise: (shoulder?.raise ?? 9) + AWAY * depth },
  }))
}

function steadier({ body = {}, spine = {}, ...pose }: WrittenPoseSpec): WrittenPoseSpec {
  const less = (angle = 0) => STEADIER * angle
  return {
    ...pose,
    body: { ...body, lean: less(body.lean), tilt: less(body.tilt) },
    spine: { ...spine, bend: less(spine.bend), side: less(spine.side) },
  }
}
