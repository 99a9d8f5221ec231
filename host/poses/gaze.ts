import { type Quaternion, Vector3 } from 'three'
import { compose3, decompose3, type JointAxes } from '../../src/poses/body/joint-turns'
import type { WrittenPoseSpec } from '../../src/poses/written/written-pose'
import { clamp } from '../../src/skeleton/easing'

const DEG = Math.PI / 180
/** What a turn, a lean and a tilt go about: up, to her left, and back, as the viewer sees her stand. */
const AXES: JointAxes = [new Vector3(0, 1, 0), new Vector3(1, 0, 0), new Vector3(0, 0, -1)]
/** How far her neck goes at ease (degrees). */
const NECK = { turn: 66, nod: 42, tilt: 30 }

type Trunk = Pick<WrittenPoseSpec, 'body' | 'spine'>

/** Where a face is turned: to the viewer's right, and up (degrees). Her own left when she faces the viewer. */
export interface Gaze {
  readonly aside: number
  readonly up: number
}

const turnOf = (turn = 0, lean = 0, tilt = 0) => compose3(AXES, turn * DEG, lean * DEG, tilt * DEG)

/** How her chest is turned. */
const chestOf = ({ body, spine }: Trunk): Quaternion =>
  turnOf(body?.turn, body?.lean, body?.tilt).multiply(turnOf(spine?.twist, spine?.bend, spine?.side))

/** How she holds her head to look somewhere, upright however she bends, as far as her neck goes. */
export function headTowards(
  { aside, up }: Gaze,
  trunk: Trunk,
  tilt = 0,
): NonNullable<WrittenPoseSpec['head']> {
  const neck = chestOf(trunk)
    .invert()
    .multiply(turnOf(aside, -up, tilt))
  const [turn, nod, roll] = decompose3(neck, AXES).map((angle) => angle / DEG)
  return {
    nod: clamp(nod, -NECK.nod, NECK.nod),
    turn: clamp(turn, -NECK.turn, NECK.turn),
    tilt: clamp(roll, -NECK.tilt, NECK.tilt),
  }
}
