/*
 * Poses bodies built on fixture rigs and measures where their segments and bones end up. Angles
 * become joint frames through `frames` and come back through `read`, while tests that need only
 * the segments go through `fk`. Two rigs share the first tests, so that a pose can't come to
 * depend on how the bones are arranged. The later tests pin the sign of single angles, the blend
 * between two poses, twist near half a turn, and rigs with lacking, renamed or added joints.
 */
import { MathUtils, Quaternion, Vector3 } from 'three'
import { describe, expect, it } from 'vitest'
import { chainRig, flatRig } from '../../../test/fixtures/anatomy'
import { parts } from '../../skeleton/frames'
import { SIDES } from '../../skeleton/sides'
import { angleDistance, type JointAngles, lerpAngles, zeroAngles } from './joint-angles'
import { type BodyJoint, PoseBody } from './pose-body'
import { clampToROM } from './pose-rom'

/**
 * Frames at rest in the joints' own order, which `frames` needs as its template for joints that
 * the angles don't drive.
 */
const restFrames = (body: PoseBody) => body.joints.map(({ rest }) => parts(rest))

/** A pose anywhere within the ranges, the same one for the same number. */
function anyPose(seed: number): JointAngles {
  // A state of zero would stay zero at each step, so seed 0 starts from 1. The product stays below
  // 2^53 and is therefore exact.
  let state = seed + 1
  const draw = () => {
    state = (state * 48271) % 2147483647
    // Spreads the state over -140 to 140: seed 0 first gives a state of 48271 and so a draw just
    // above -140.
    return (state / 2147483647 - 0.5) * 280
  }
  const angles = zeroAngles()
  // The clamp leaves the body's lean as it is, so dividing by 4 is what keeps it small, within 35
  // degrees either way.
  Object.assign(angles.body, { turn: draw(), lean: draw() / 4, tilt: draw() / 4 })
  for (const part of [angles.spine, angles.neck, ...SIDES.flatMap((side) => Object.values(angles[side]))])
    for (const axis of Object.keys(part)) Object.assign(part, { [axis]: draw() })
  angles.root = [draw() / 100, draw() / 100, draw() / 100]
  // Raw draws go beyond what joints can do, and the round trip is only asked to hold for poses
  // within the ranges.
  return clampToROM(angles).angles
}

describe.each([
  ['side by side', flatRig()],
  ['in chains', chainRig()],
])('a body on bones that lie %s', (_, joints) => {
  const body = new PoseBody(joints)
  const rest = restFrames(body)

  it('reads back any pose it shows, and never stretches a limb', () => {
    const length = (of: readonly Vector3[], from: string, to: string) => {
      // A segment stands where its primary joint is, so a length runs from one joint to the next.
      const at = (name: string) => of[body.byName.get(name)!.primary]
      return at(from).distanceTo(at(to))
    }
    const places = (frames: ReturnType<typeof restFrames>) =>
      body.model(frames).map((matrix) => new Vector3().setFromMatrixPosition(matrix))
    const atRest = places(rest)
    for (let seed = 0; seed < 100; seed++) {
      const pose = anyPose(seed)
      const frames = body.frames(pose, rest)
      const read = body.read(frames)
      expect(angleDistance(read, pose)).toBeLessThan(0.1)
      // The root is a place and not an angle, so it gets its own check, in metres.
      expect(new Vector3(...read.root).distanceTo(new Vector3(...pose.root))).toBeLessThan(1e-6)
      const posed = places(frames)
      for (const [from, to] of [
        ['forearm.l', 'hand.l'],
        ['shin.r', 'foot.r'],
      ])
        expect(length(posed, from, to)).toBeCloseTo(length(atRest, from, to), 4)
      // `read` may pass while an elbow or knee bends sideways, so the worst bend off the hinge is
      // bounded as well (degrees).
      expect(Math.max(...Object.values(body.hingeError(frames)))).toBeLessThan(0.1)
    }
  })

  it('stands with all angles zero: arms down, palms to the thighs, legs straight, soles as at rest', () => {
    const pose = body.fk(zeroAngles())
    for (const side of SIDES) {
      const at = (name: string) => pose.at.get(`${name}.${side}`)!
      const hand = body.byName.get(`hand.${side}`)!
      // Her left is towards +x, so the left palm faces -x and the right one +x.
      const inwards = side === 'l' ? -1 : 1
      const down = new Vector3(0, -1, 0)
      for (const [from, to] of [
        ['upperArm', 'forearm'],
        ['forearm', 'hand'],
        ['thigh', 'shin'],
        ['shin', 'foot'],
      ])
        expect(at(to).clone().sub(at(from)).normalize().dot(down)).toBeCloseTo(1, 6)
      // The z axis of the hand's rest frame comes out of the palm. `Frest` takes it to where it
      // points at rest, then `D` turns it from rest into the pose.
      const palm = new Vector3(0, 0, 1).applyQuaternion(hand.Frest).applyQuaternion(pose.D.get(hand.name)!)
      expect(palm.x).toBeCloseTo(inwards, 6)
      // A quaternion with w = 1 is no turn at all. Six digits leave room for about a tenth of a
      // degree.
      expect(pose.D.get(`foot.${side}`)!.w).toBeCloseTo(1, 6)
    }
  })
})

describe('a positive angle', () => {
  const body = new PoseBody(flatRig())
  // Opposite ways lie equally far from the middle, where the empty word stands for no movement.
  // `wayOf` relies on this order.
  const WAYS = ['in', 'down', 'back', '', 'forward', 'up', 'out']

  /** Where the far end of a segment goes, on the left and on the right. */
  function wayOf(segment: string, from: PartOfSide, to: PartOfSide): string[] {
    // The same segment end is taken in both poses, so a change that needs a bent joint to show can
    // start from one.
    const ends = [from, to].map((change) => {
      const angles = zeroAngles()
      for (const side of SIDES)
        for (const joint of Object.keys(change) as (keyof PartOfSide)[])
          Object.assign(angles[side][joint], change[joint])
      const pose = body.fk(angles)
      return SIDES.map((side) => {
        const { end } = body.byName.get(`${segment}.${side}`)!
        return body.carried(pose, `${segment}.${side}`, end)
      })
    })
    // The largest step names the way. A foot end that moves by y = 0.1 and z = -0.03 has `most` =
    // 1 and a positive sign, which gives 3 + 1 * (3 - 1) = 5, 'up'.
    return SIDES.map((side, i) => {
      const { x, y, z } = ends[1][i].clone().sub(ends[0][i])
      // Turning x round on the right makes outwards positive on both sides, so one word can be
      // expected for both.
      const steps = [side === 'l' ? x : -x, y, z]
      const most = steps.reduce((best, step, at) => (Math.abs(step) > Math.abs(steps[best]) ? at : best), 0)
      return WAYS[3 + Math.sign(steps[most]) * (3 - most)]
    })
  }

  type PartOfSide = { [Joint in keyof JointAngles['l']]?: Partial<JointAngles['l'][Joint]> }
  // With a straight elbow or knee, turning the limb about its own length would hardly move its far
  // end. A right angle makes the turn visible.
  const bent = { elbow: { flex: 90 } }
  const kneeling = { knee: { flex: 90 } }

  it.each<[string, string, PartOfSide, PartOfSide, string]>([
    ['raises an arm ahead', 'forearm', {}, { shoulder: { raise: 60, plane: 0 } }, 'forward'],
    ['raises an arm aside', 'forearm', {}, { shoulder: { raise: 60, plane: 90 } }, 'out'],
    ['turns an arm outwards', 'forearm', bent, { ...bent, shoulder: { rot: 45 } }, 'out'],
    ['folds an elbow', 'forearm', {}, { elbow: { flex: 60 } }, 'forward'],
    ['lifts a shoulder', 'clavicle', {}, { clavicle: { elev: 20 } }, 'up'],
    ['brings a shoulder forward', 'clavicle', {}, { clavicle: { prot: 20 } }, 'forward'],
    ['bends a hand to its palm', 'hand', {}, { wrist: { flex: 40 } }, 'in'],
    ['bends a hand to its thumb', 'hand', {}, { wrist: { dev: 15 } }, 'forward'],
    ['turns a palm back', 'hand', { wrist: { flex: 60 } }, { wrist: { flex: 60, pron: 45 } }, 'back'],
    ['raises a thigh', 'thigh', {}, { hip: { flex: 45 } }, 'forward'],
    ['spreads a leg', 'shin', {}, { hip: { abd: 30 } }, 'out'],
    ['turns a thigh outwards', 'shin', kneeling, { ...kneeling, hip: { rot: 30 } }, 'in'],
    ['folds a knee', 'shin', {}, kneeling, 'back'],
    ['lifts toes', 'foot', {}, { ankle: { dorsi: 20 } }, 'up'],
    ['turns toes out', 'foot', {}, { ankle: { abd: 20 } }, 'out'],
  ])('%s, on both sides', (_, segment, from, to, way) => {
    expect(wayOf(segment, from, to)).toEqual([way, way])
  })
})

// Both poses have the arm raised by 90, so blending raise and plane as plain numbers would keep it
// at 90 and swing it out sideways. Halfway it has to hang down, with raise at 0.
it('takes an arm from in front to behind past her side, not through the air beside her', () => {
  const ahead = zeroAngles()
  const behind = zeroAngles()
  Object.assign(ahead.l.shoulder, { raise: 90, plane: 0 })
  Object.assign(behind.l.shoulder, { raise: 90, plane: 180 })
  expect(lerpAngles(ahead, behind, 0.5).l.shoulder.raise).toBeCloseTo(0, 6)
  expect(angleDistance(ahead, behind)).toBeCloseTo(180, 6)
})

it('turns no twist bone over where a thigh passes half a turn', () => {
  const body = new PoseBody(flatRig())
  const turns = Array.from({ length: 31 }, (_, i) => {
    const angles = zeroAngles()
    // Runs from 150 to 210 in steps of 2 degrees, crossing 180 at i = 15.
    angles.l.hip.rot = 150 + 2 * i
    const model = body.model(body.frames(angles, restFrames(body)))
    return model.map((matrix) => new Quaternion().setFromRotationMatrix(matrix))
  })
  // `turns[i]` is the pose before `after`, because the slice dropped the first. A bone that takes
  // a share of an angle wrapped at 180 would leap here, far beyond the 10 degrees allowed for a
  // step of 2.
  const steps = turns.slice(1).flatMap((after, i) => after.map((turn, bone) => turn.angleTo(turns[i][bone])))
  expect(Math.max(...steps)).toBeLessThan(10 * MathUtils.DEG2RAD)
})

describe('an unusual rig', () => {
  // The joint is renamed and not removed, since parents are given as indices that would shift.
  const without = (part: RegExp) =>
    chainRig().map((joint) => (part.test(joint.name) ? { ...joint, name: 'x' } : joint))

  it.each([/LeftFoot$/, /Head$/])('has no body without %s, and says what is missing', (part) => {
    const body = new PoseBody(without(part))
    expect(body.supported).toBe(false)
    expect(body.missing).toHaveLength(1)
  })

  it('finds the same body under other spellings of a prefix', () => {
    for (const prefix of ['', 'mixamorig_', 'mixamorig1:'])
      expect(new PoseBody(chainRig(prefix)).supported).toBe(true)
  })

  it('carries a second skeleton and a skirt along with the segments they lie on', () => {
    const at = (joint: BodyJoint, name: string): BodyJoint => ({ ...joint, name })
    const joints = flatRig()
    const thigh = joints.find(({ name }) => name === 'c_thigh_stretch.l')!
    // Added at the end, so the indices of the rig's own joints still hold and `slice(-2)` finds
    // the two copies.
    const body = new PoseBody([...joints, at(thigh, 'armour:c_thigh_stretch.l'), at(thigh, 'skirt_1')])
    const pose = zeroAngles()
    pose.l.hip.flex = 80
    const frames = body.frames(pose, restFrames(body))
    const [armour, skirt] = frames.slice(-2)
    const leg = frames[joints.indexOf(thigh)]
    expect(armour.p.distanceTo(leg.p)).toBeLessThan(1e-9)
    // The part of the thigh's turn by which the skirt stays behind: with a leg turned by 80
    // degrees, 32 to 40 of them.
    const lag = skirt.q.angleTo(leg.q) / leg.q.angleTo(parts(thigh.rest).q)
    expect(lag).toBeGreaterThan(0.4)
    expect(lag).toBeLessThan(0.5)
  })
})
