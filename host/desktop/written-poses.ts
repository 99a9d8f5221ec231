import { normalizeRequest } from '../../src/companion/normalize-request'
import { poseById } from '../../src/poses/written/pose-library'
import type { WrittenPoseSpec, WrittenSide } from '../../src/poses/written/written-pose'
import { handsIn } from './hand-words'
import { find, type Words } from './line-words'

/** How she bends down to a place that her hands don't reach upright (degrees). */
interface Bend {
  readonly said: string
  readonly part: 'knee' | 'shin' | 'foot'
  readonly lean: number
  readonly spine: number
  readonly arms: number
  readonly hips: number
  readonly knees: number
  readonly nod: number
}

const BENDS: readonly Bend[] = [
  { said: 'knees?', part: 'knee', lean: 35, spine: 20, arms: 50, hips: 60, knees: 35, nod: -25 },
  { said: 'shins?', part: 'shin', lean: 65, spine: 40, arms: 90, hips: 85, knees: 12, nod: -10 },
  {
    said: 'toes|foot|feet|ankles?',
    part: 'foot',
    lean: 75,
    spine: 55,
    arms: 110,
    hips: 95,
    knees: 12,
    nod: -10,
  },
]

const READ = BENDS.map((bend) => ({
  ...bend,
  asked: new RegExp(
    `^(?:touch|grab|hold|reach(?: down)?(?: for| to)|.*\\bhands?(?: down)? (?:on|to)) (?:both )?(?:your |the )?(?:(left|right) )?(?:${bend.said})(?: with (?:your |the )?(?:left |right |both )?hands?)?$`,
  ),
}))

/** Crossed arms hold her as well, once she bends over them. */
const HUG: WrittenPoseSpec = {
  ...poseById('arms-crossed')!.spec,
  name: 'Hugging herself',
  reply: 'Like this?',
  spine: { bend: 12 },
  head: { nod: 10, tilt: 12 },
}

const WHOLE: Words<WrittenPoseSpec> = [
  [/^(?:hug yourself|(?:wrap|put) your arms around yourself)$/, HUG],
  [
    /\bdeep squat\b|\b(?:squat|crouch)\b.*\b(?:all the way|deep|deeply|very low)\b/,
    poseById('deep-squat')!.spec,
  ],
  [/^sit (?:down )?on the (?:floor|ground)$/, poseById('cross-legged')!.spec],
]

/** The pose that a line means whatever she is in. Null for any other line. */
export const wholePose = (said: string): WrittenPoseSpec | null => find(WHOLE, normalizeRequest(said)) ?? null

/** The whole pose of a line that small steps don't lead to, as she stands. Null for any other line. */
export const writtenPose = (said: string): WrittenPoseSpec | null =>
  wholePose(said) ?? bendingPose(normalizeRequest(said))

/** Puts her hands on her knees or further down. */
function bendingPose(line: string): WrittenPoseSpec | null {
  for (const { asked, part, lean, spine, arms, hips, knees, nod } of READ) {
    const match = asked.exec(line)
    if (!match) continue
    const [place, side] = match
    const told = handsIn(place)
    const one = side ?? (/\b(?:knee|shin|toe|foot|ankle)\b/.test(place) ? 'right' : null)
    const hands = told === 'bothHands' && one ? `${one}Hand` : told
    const limbs: WrittenSide = {
      shoulder: { raise: arms, dir: 5 },
      elbow: 10,
      hip: { flexion: hips },
      knee: knees,
    }
    return {
      mode: 'new',
      name: `Down to her ${part === 'foot' ? 'toes' : `${part}s`}`,
      reply: 'Like this?',
      body: { lean },
      spine: { bend: spine },
      head: { nod },
      left: limbs,
      right: limbs,
      contacts: ['left', 'right']
        .filter((hand) => hands === 'bothHands' || hands === `${hand}Hand`)
        .map((hand) => ({ part: `${hand}_hand`, on: `${side ?? hand}_${part}` })),
    }
  }
  return null
}
