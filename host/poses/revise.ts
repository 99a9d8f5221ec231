import type { WrittenPoseSpec, WrittenSide } from '../../src/poses/written/written-pose'

/** Degrees that a limb gives way for each centimetre that it is in something. */
const AWAY = 2
/** What is left of a lean, a bend or a tilt that she would fall with. */
const STEADIER = 0.7

/** The same pose for a body that can't take it as it was written. `problems` says what is wrong with it there. */
export function revised(previous: WrittenPoseSpec, problems: string): WrittenPoseSpec {
  let pose = previous
  for (const problem of problems.split('; ')) {
    const [, far] = /^the (.+) could not reach the/.exec(problem) ?? []
    const [, side, limb, depth] = /^the (left|right) (.+) goes ([\d.]+) cm into/.exec(problem) ?? []
    if (far) pose = without(pose, far.replaceAll(' ', '_'))
    else if (side) pose = away(pose, side as 'left' | 'right', limb, Number(depth))
    else if (/^(?:she would fall over|part of her is)/.test(problem)) pose = steadier(pose)
  }
  return pose
}

const without = (pose: WrittenPoseSpec, touching: string): WrittenPoseSpec => ({
  ...pose,
  contacts: pose.contacts?.filter(({ part }) => part !== touching),
})

/** A hand that lies on her stays so much farther off; any other limb goes out. */
function away(pose: WrittenPoseSpec, side: 'left' | 'right', limb: string, depth: number): WrittenPoseSpec {
  const isIts = ({ part }: { readonly part: string }) => limb === 'hand' && part.startsWith(`${side}_`)
  if (pose.contacts?.some(isIts)) {
    const farther = (gap = 0) => gap + Math.ceil(depth)
    const contacts = pose.contacts.map((touch) =>
      isIts(touch) ? { ...touch, gap_cm: farther(touch.gap_cm) } : touch,
    )
    return { ...pose, contacts }
  }
  const own: WrittenSide = pose[side] ?? {}
  const { shoulder = {}, hip = {} } = own
  const moved = /foot|shin|thigh/.test(limb)
    ? { hip: { ...hip, abduction: (hip.abduction ?? 3) + AWAY * depth } }
    : { shoulder: { ...shoulder, raise: (shoulder.raise ?? 9) + AWAY * depth } }
  return { ...pose, [side]: { ...own, ...moved } }
}

function steadier({ body = {}, spine = {}, ...pose }: WrittenPoseSpec): WrittenPoseSpec {
  const less = (angle = 0) => STEADIER * angle
  return {
    ...pose,
    body: { ...body, lean: less(body.lean), tilt: less(body.tilt) },
    spine: { ...spine, bend: less(spine.bend), side: less(spine.side) },
  }
}
