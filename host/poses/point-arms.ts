import type { WrittenSide } from '../../src/poses/written/written-pose'
import type { PosePart } from './read-poses'

const DEG = Math.PI / 180
/** Leaning back by more she lies (degrees). */
const LIES = -60
/** Farther back a head doesn't go (degrees). */
const HEAD_BACK = -45
/** Nor her back (degrees). */
const HOLLOW = -15

/** A part for the pose that it is laid over: her arms point and her face looks up where they are told to, however she bends there. */
export function pointing(told: PosePart, { body, spine }: PosePart): PosePart {
  const bent = (body?.lean ?? 0) + (spine?.bend ?? 0)
  const over = bent > 0 && !told.body ? facingUp(told, bent, spine?.bend) : told
  if (over.contacts?.length || bent < LIES) return over
  return { ...over, sides: armsFor(over.sides, bent) }
}

/** Arms told for her upright, as they are by a trunk that is bent forwards by so many degrees. */
export function armsFor({ left, right }: PosePart['sides'], bent: number): PosePart['sides'] {
  const [cos, sin] = [Math.cos(bent * DEG), Math.sin(bent * DEG)]
  const turned = (side: WrittenSide): WrittenSide => {
    if (!side.shoulder) return side
    const [forward, up, out] = wayOf(side)
    const way = [forward * cos - up * sin, forward * sin + up * cos, out] as const
    return { ...side, shoulder: { ...side.shoulder, ...shoulderTo(way) } }
  }
  return { left: turned(left), right: turned(right) }
}

/** A direction from her shoulder, by her own trunk. */
export type ArmWay = readonly [forward: number, up: number, out: number]

/** Where an upper arm points. */
export function wayOf({ shoulder: { raise = 0, dir = 90 } = {} }: WrittenSide): ArmWay {
  const across = Math.sin(raise * DEG)
  return [across * Math.cos(dir * DEG), -Math.cos(raise * DEG), across * Math.sin(dir * DEG)]
}

/** Where a hand is from its shoulder, in lengths of the arm. */
export function handOf(side: WrittenSide): ArmWay {
  const { raise = 0, dir = 90, rotation = 0 } = side.shoulder ?? {}
  const [bent, turned, up, plane] = [side.elbow ?? 0, rotation - dir, raise, dir].map((angle) => angle * DEG)
  // Her lower arm while the upper one hangs: towards where that is raised to, down, and square to both.
  const [towards, down, beside] = [
    Math.sin(bent) * Math.cos(turned),
    Math.cos(bent),
    Math.sin(bent) * Math.sin(turned),
  ]
  const away = towards * Math.cos(up) + down * Math.sin(up)
  const rise = towards * Math.sin(up) - down * Math.cos(up)
  const [x, y, z] = wayOf(side)
  return [
    (x + away * Math.cos(plane) - beside * Math.sin(plane)) / 2,
    (y + rise) / 2,
    (z + away * Math.sin(plane) + beside * Math.cos(plane)) / 2,
  ]
}

/** How a shoulder points its arm that way. */
const shoulderTo = ([forward, up, out]: ArmWay): WrittenSide['shoulder'] => ({
  raise: Math.atan2(Math.hypot(forward, out), -up) / DEG,
  // Above her shoulders no arm goes back.
  dir: Math.atan2(out, up > 0 ? Math.max(0, forward) : forward) / DEG,
})

/** What her neck alone can't do of a look up from a bend, her back does. */
function facingUp(told: PosePart, bent: number, bend = 0): PosePart {
  const { head } = told
  if (!head?.nod || head.nod > 0) return told
  const nod = head.nod - bent
  const spine = nod < HEAD_BACK ? { bend: Math.max(HOLLOW, bend + nod - HEAD_BACK) } : undefined
  return { ...told, head: { ...head, nod: Math.max(HEAD_BACK, nod) }, ...(spine && { spine }) }
}
