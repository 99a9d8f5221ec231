import { type Quaternion, Vector3 } from 'three'
import { compose3, decompose3, type JointAxes } from '../../src/poses/body/joint-turns'
import type { WrittenPoseSpec, WrittenSide } from '../../src/poses/written/written-pose'
import { clamp } from '../../src/skeleton/easing'
import { both } from './limbs'
import type { PosePart } from './read-poses'

const DEG = Math.PI / 180
/** Leaning back by more she lies (degrees). */
const LIES = -60
/** Farther back a head doesn't go, nor her back (degrees). */
const BACK = { head: -45, spine: -15 }
/** What a turn, a lean and a tilt go about: up, to her left, and back, as the viewer sees her stand. */
const AXES: JointAxes = [new Vector3(0, 1, 0), new Vector3(1, 0, 0), new Vector3(0, 0, -1)]
/** How far her neck goes at ease (degrees). */
const NECK = { turn: 66, nod: 42, tilt: 30, down: 32 }
/** From a shoulder to its hand, and to her eyes (metres). */
const ARM = 0.55
const EYES = { above: 0.22, inside: 0.16 }
/** A hand as far off by the floor plan, or farther, is looked at squarely (metres). */
const FAR = 0.4
/** Turned by more she shows her back, or her side on purpose (degrees). */
const ASIDE = 60

type Head = WrittenPoseSpec['head']

/** A part for the pose that it is laid over: her arms point and her face looks up where they are told to, however she bends there. */
export function pointing(told: PosePart, { body, spine }: PosePart): PosePart {
  const bent = (body?.lean ?? 0) + (spine?.bend ?? 0)
  const over = bent > 0 && !told.body ? facingUp(told, bent, spine?.bend) : told
  if (over.contacts?.length || bent < LIES) return over
  return { ...over, sides: armsFor(over.sides, bent) }
}

/** What her neck alone can't do of a look up from a bend, her back does. */
function facingUp(told: PosePart, bent: number, bend = 0): PosePart {
  const { head } = told
  if (!head?.nod || head.nod > 0) return told
  const nod = head.nod - bent
  const spine = nod < BACK.head ? { bend: Math.max(BACK.spine, bend + nod - BACK.head) } : undefined
  return { ...told, head: { ...head, nod: Math.max(BACK.head, nod) }, ...(spine && { spine }) }
}

/** Arms told for her upright, as they are by a trunk that is bent forwards by so many degrees. */
export function armsFor(sides: PosePart['sides'], bent: number): PosePart['sides'] {
  const [cos, sin] = [Math.cos(bent * DEG), Math.sin(bent * DEG)]
  return both((side) => {
    const { shoulder } = sides[side]
    if (!shoulder) return sides[side]
    const [forward, up, out] = wayOf(sides[side])
    const [ahead, above] = [forward * cos - up * sin, forward * sin + up * cos]
    const raise = Math.atan2(Math.hypot(ahead, out), -above) / DEG
    // Above her shoulders no arm goes back.
    const dir = Math.atan2(out, above > 0 ? Math.max(0, ahead) : ahead) / DEG
    return { ...sides[side], shoulder: { ...shoulder, raise, dir } }
  })
}

/** A direction from her shoulder, by her own trunk. */
type ArmWay = readonly [forward: number, up: number, out: number]

/** Where an upper arm points. */
function wayOf({ shoulder: { raise = 0, dir = 90 } = {} }: WrittenSide): ArmWay {
  const across = Math.sin(raise * DEG)
  return [across * Math.cos(dir * DEG), -Math.cos(raise * DEG), across * Math.sin(dir * DEG)]
}

/** Where a hand is from its shoulder, in lengths of the arm. */
function handOf(side: WrittenSide): ArmWay {
  const { raise = 0, dir = 90, rotation = 0 } = side.shoulder ?? {}
  const [bent, turned, up, plane] = [side.elbow ?? 0, rotation - dir, raise, dir].map((angle) => angle * DEG)
  // Her lower arm while the upper one hangs: towards where that is raised to, down, and square to both.
  const [towards, down] = [Math.sin(bent) * Math.cos(turned), Math.cos(bent)]
  const beside = Math.sin(bent) * Math.sin(turned)
  const away = towards * Math.cos(up) + down * Math.sin(up)
  const [x, y, z] = wayOf(side)
  return [
    (x + away * Math.cos(plane) - beside * Math.sin(plane)) / 2,
    (y + towards * Math.sin(up) - down * Math.cos(up)) / 2,
    (z + away * Math.sin(plane) + beside * Math.cos(plane)) / 2,
  ]
}

/** How she holds her head to look where she is told to: at a hand, at the viewer, or past him. */
export function gazeOf(pose: PosePart): Head {
  const { head, body, spine, looksAt, looksHere, looksAside } = pose
  if (looksHere) return headTowards(0, 0, pose)
  if (looksAside !== undefined) {
    const turned = (body?.turn ?? 0) + (spine?.twist ?? 0)
    // With her back to the viewer she looks to her own side.
    return headTowards(looksAside + (Math.abs(turned) > ASIDE ? turned : 0), -(head?.nod ?? 0), pose)
  }
  if (!looksAt) return head
  const [forward, up, out] = handOf(pose.sides[looksAt])
  const [ahead, above, aside] = [ARM * forward, ARM * up - EYES.above, ARM * out + EYES.inside]
  const away = Math.hypot(ahead, aside)
  // To a hand above her she throws back her head rather than turn it.
  const turn = (Math.min(1, away / FAR) * Math.atan2(aside, Math.max(0, ahead))) / DEG
  return {
    ...head,
    turn: Math.min(turn, NECK.turn) * (looksAt === 'left' ? 1 : -1),
    nod: clamp(-Math.atan2(above, away) / DEG, -NECK.nod, NECK.down),
  }
}

const turnOf = (turn = 0, lean = 0, tilt = 0): Quaternion =>
  compose3(AXES, turn * DEG, lean * DEG, tilt * DEG)

/** Her head upright and turned so far to the viewer's right, and up (degrees), however she bends, as far as her neck goes. */
function headTowards(aside: number, up: number, { body, spine }: PosePart): Head {
  const chest = turnOf(body?.turn, body?.lean, body?.tilt)
  chest.multiply(turnOf(spine?.twist, spine?.bend, spine?.side))
  const [turn, nod, tilt] = decompose3(chest.invert().multiply(turnOf(aside, -up)), AXES).map(
    (angle) => angle / DEG,
  )
  return {
    nod: clamp(nod, -NECK.nod, NECK.nod),
    turn: clamp(turn, -NECK.turn, NECK.turn),
    tilt: clamp(tilt, -NECK.tilt, NECK.tilt),
  }
}
