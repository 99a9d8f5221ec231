import type { FootPlace, Triple } from '../../src/poses/body/body-numbers'
import { DEG } from '../../src/poses/body/joint-angles'
import { FINGER_SHAPES } from '../../src/poses/body/pose-edit'
import type { ArmMeasures, BodyMeasures } from '../../src/poses/written/body-measures'
import { stanceNumbers } from '../../src/poses/written/body-stances'
import type { GenerationState } from '../../src/poses/written/fit-numbers'
import type { ArmNumbers, GeneratedGeometry } from '../../src/poses/written/pose-in-numbers'

/** How far one wish goes: lengths of her leg or of an arm, and degrees. */
const STEP = Object.freeze({
  feet: 0.07,
  knees: 0.15,
  hips: 0.06,
  lean: 12,
  turn: 14,
  elbows: 0.2,
})

const AMOUNTS = [
  [/\b(little|bit|slightly|a touch|tad)\b/, 0.5],
  [/\b(lot|much|far|way)\b/, 2],
] as const

/** Degrees, lengths of her leg, and of an arm that counts as hanging. */
const BEND = Object.freeze({ angle: 50, back: 0.12, hangs: -0.8 })

/** How much of that bend a crouch has, how far her hips go down (lengths of her leg), and her face up (degrees). */
const CROUCH = Object.freeze({ over: 0.8, drop: 0.36, head: 25 })

/** Her wrists against the skin over her chest, and her elbows against her shoulders, in lengths of an arm. */
const PRAYER = Object.freeze({ apart: 0.035, up: -0.12, ahead: 0.12, tilt: 0.25, elbow: [0.2, -0.5, 0.05] })

/** Where crossed feet are before a seat, in lengths of her leg. */
const CROSSED = { front: [-0.06, 0, 0.62], behind: [0.06, 0, 0.34] } as const

type Change = (geometry: GeneratedGeometry, amount: number, measures: BodyMeasures) => GeneratedGeometry

const plus = (at: Triple, by: Triple): Triple => [at[0] + by[0], at[1] + by[1], at[2] + by[2]]

const hips =
  (...by: Triple): Change =>
  (geometry, amount) => {
    const [x, y, z] = by.map((way) => way * amount * STEP.hips)
    return { ...geometry, pelvis: plus(geometry.pelvis, [x, y, z]) }
  }

const torso =
  (...by: Triple): Change =>
  (geometry, amount) => {
    const [x, y, z] = by.map((way) => way * amount)
    return { ...geometry, torso: plus(geometry.torso, [x, y, z]) }
  }

const feet =
  (apart: number): Change =>
  (geometry, amount) => {
    const moved = (foot: FootPlace, out: number): FootPlace => ({
      ...foot,
      position: plus(foot.position, [out * apart * amount * STEP.feet, 0, 0]),
      // Her knees go with her feet.
      kneeOut: Math.max(0, foot.kneeOut + apart * amount * STEP.knees),
    })
    return { ...geometry, leftFoot: moved(geometry.leftFoot, 1), rightFoot: moved(geometry.rightFoot, -1) }
  }

const elbows =
  (out: number, ahead: number): Change =>
  (geometry, amount) => {
    const moved = (arm: ArmNumbers, k: number): ArmNumbers => ({
      ...arm,
      elbow: plus(arm.elbow, [k * out * amount * STEP.elbows, 0, ahead * amount * STEP.elbows]),
    })
    return { ...geometry, leftArm: moved(geometry.leftArm, 1), rightArm: moved(geometry.rightArm, -1) }
  }

/** Her hips bend, and she keeps her balance over them; arms that hung go on hanging. */
const over = (geometry: GeneratedGeometry, amount: number): GeneratedGeometry => {
  const angle = BEND.angle * amount
  const hang = (arm: ArmNumbers): ArmNumbers => {
    if (arm.wrist[1] > BEND.hangs) return arm
    const plumb = ([x, y, z]: Triple): Triple => {
      const [cos, sin] = [Math.cos(angle * DEG), Math.sin(angle * DEG)]
      return [x, y * cos + z * sin, z * cos - y * sin]
    }
    return {
      ...arm,
      wrist: plumb(arm.wrist),
      elbow: plumb(arm.elbow),
      fingers: plumb(arm.fingers),
      palm: plumb(arm.palm),
    }
  }
  return {
    ...geometry,
    pelvis: plus(geometry.pelvis, [0, 0, -BEND.back * amount]),
    torso: plus(geometry.torso, [angle, 0, 0]),
    leftArm: hang(geometry.leftArm),
    rightArm: hang(geometry.rightArm),
  }
}

/** Low over her feet, her back bent forwards; she still looks ahead. */
const crouch: Change = (geometry, amount) => {
  const bent = over(geometry, CROUCH.over * amount)
  return {
    ...bent,
    pelvis: plus(bent.pelvis, [0, -CROUCH.drop * amount, 0]),
    head: plus(bent.head, [CROUCH.head * amount, 0, 0]),
  }
}

/** Palms together before her chest. */
const pray: Change = (geometry, _, { arms }) => {
  const before = (arm: ArmNumbers, { landmarks }: ArmMeasures, k: number): ArmNumbers => ({
    ...arm,
    wrist: plus(landmarks.chestFront, [k * PRAYER.apart, PRAYER.up, PRAYER.ahead]),
    elbow: [k * PRAYER.elbow[0], PRAYER.elbow[1], PRAYER.elbow[2]],
    fingers: [0, 1, PRAYER.tilt],
    palm: [-k, 0, 0],
    curl: FINGER_SHAPES.open,
  })
  return {
    ...geometry,
    leftArm: before(geometry.leftArm, arms.left, 1),
    rightArm: before(geometry.rightArm, arms.right, -1),
  }
}

/** Ankles one before the other, for whoever sits. */
const crossAnkles: Change = (geometry) => {
  const { leftFoot, rightFoot } = geometry
  const foot = (at: FootPlace, place: Triple): FootPlace => ({ ...at, position: place, kneeOut: 0.3 })
  return {
    ...geometry,
    leftFoot: foot(leftFoot, CROSSED.front),
    rightFoot: foot(rightFoot, CROSSED.behind),
  }
}

const uncrossAnkles: Change = (geometry) => {
  const { leftFoot, rightFoot } = stanceNumbers('seated')
  return { ...geometry, leftFoot, rightFoot }
}

const faceAhead: Change = ({ torso: [pitch, , roll], ...geometry }) => ({
  ...geometry,
  torso: [pitch, 0, roll],
})

/** Wishes about how she stands or sits that are a matter of more or less. */
const WISHES: readonly (readonly [RegExp, Change])[] = [
  [/\belbows\b.*\bback\b/, elbows(0, -1)],
  [/\belbows\b.*\b(out|apart|wide)\b/, elbows(1, 0)],
  [/\belbows\b.*\b(in|closer|together)\b/, elbows(-1, 0)],
  [/\buncross\w*\b.*\b(ankles?|feet|legs?)\b/, uncrossAnkles],
  [/\bcross\w*\b.*\b(ankles?|feet|legs?)\b/, crossAnkles],
  [/\b(spread|open)\b.*\b(feet|legs|knees)\b/, feet(2)],
  [/\b(feet|legs|knees|stand|squat|spread)\b.*\b(further apart|apart|wider)\b|\bwider stance\b/, feet(1)],
  [/\b(feet|legs|knees|stand|squat|spread)\b.*\b(closer|narrower)\b|\bnarrower stance\b/, feet(-1)],
  [/^bend (over|down|forwards?)\b/, over],
  [/\bpray(ing)?\b|\bpalms together\b/, pray],
  [/^(face|turn (back )?to(wards)?) me\b/, faceAhead],
  [/\blean\b.*\bback(wards?)?\b/, torso(-STEP.lean, 0, 0)],
  [/\blean\b.*\b(forwards?|towards me)\b/, torso(STEP.lean, 0, 0)],
  [/\blean\b.*\bleft\b/, torso(0, 0, -STEP.lean)],
  [/\blean\b.*\bright\b/, torso(0, 0, STEP.lean)],
  [/\bturn\b.*\b(body|chest|shoulders)\b.*\bleft\b/, torso(0, STEP.turn, 0)],
  [/\bturn\b.*\b(body|chest|shoulders)\b.*\bright\b/, torso(0, -STEP.turn, 0)],
  [/^turn (a (little|bit) )?(to (the |your )?)?left\b/, torso(0, 2 * STEP.turn, 0)],
  [/^turn (a (little|bit) )?(to (the |your )?)?right\b/, torso(0, -2 * STEP.turn, 0)],
  [/\b(hips|weight)\b.*\bleft\b/, hips(1, 0, 0)],
  [/\b(hips|weight)\b.*\bright\b/, hips(-1, 0, 0)],
  [/\b(sit|stand|get|go|bend|squat|crouch|lunge)\b.*\blower\b|\bbend your knees\b/, hips(0, -1, 0)],
  [
    /\b(sit|stand|get|bend|squat|crouch|lunge)\b.*\bhigher\b|^(go|bend|squat|crouch|lunge) (a (bit|little) )?up\b(?! on\b)/,
    hips(0, 1, 0),
  ],
  [/\bcrouch\b/, crouch],
]

/** How to carry out what a line wishes of her pose in numbers, so many times; null for a line that wishes nothing of them. */
export function numbersWish(
  line: string,
  times = timesIn(line),
): ((state: GenerationState) => GeneratedGeometry) | null {
  const wish = WISHES.find(([pattern]) => pattern.test(line))
  return wish ? ({ current, measurements }) => wish[1](current, times, measurements) : null
}

/** How far a line wants something to go: 1 unless it says so. */
export const timesIn = (line: string): number => AMOUNTS.find(([pattern]) => pattern.test(line))?.[1] ?? 1
