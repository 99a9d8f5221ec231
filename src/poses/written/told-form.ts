import { type PoseLibraryEntry, poseById } from './pose-library'
import { solverForm, type WrittenPoseSpec, type WrittenSide } from './written-pose'

/** Poses of the library in which both hands do the same, by what each is called with one of them. */
const WITH_ONE_HAND: ReadonlyMap<string, string> = new Map([
  ['hands-on-hips', 'Hand on hip'],
  ['hands-behind-head', 'Hand behind head'],
  ['arms-overhead', 'One arm up'],
  ['over-shoulder', 'Over the shoulder'],
])
/** An arm that has nothing to do. */
const HANGS: WrittenSide = Object.freeze({ shoulder: { raise: 12, dir: 70 } })
/** Her back to the viewer, and her face where her back lets it be (degrees). */
const AWAY = Object.freeze({ turn: 176 })

/** How a pose of the library is to be taken, where that isn't as it stands there. */
export interface ToldForm {
  /** With this hand alone. */
  readonly hand?: 'left' | 'right' | null
  /** With her back to the viewer. */
  readonly isAway?: boolean
}

/** A pose of the library as it was asked for. Null when there is none with this id. */
export function toldForm(id: string, { hand, isAway }: ToldForm): PoseLibraryEntry | null {
  const entry = poseById(id)
  const name = hand && WITH_ONE_HAND.get(id)
  if (!entry || (!name && !isAway)) return entry
  const alone = name ? withOneHand({ ...entry.spec, name }, hand) : entry.spec
  const spec = isAway ? turnedAway(alone) : alone
  return { ...entry, spec, solve: solverForm(spec) }
}

function withOneHand(pose: WrittenPoseSpec, hand: 'left' | 'right'): WrittenPoseSpec {
  const idle = hand === 'left' ? 'right' : 'left'
  const { hip, knee, ankle, foot } = pose[idle] ?? {}
  return {
    ...pose,
    [idle]: { ...HANGS, hip, knee, ankle, foot },
    contacts: pose.contacts?.filter(({ part }) => part !== `${idle}_hand`),
  }
}

const turnedAway = (pose: WrittenPoseSpec): WrittenPoseSpec => ({
  ...pose,
  name: 'Back to you',
  body: { ...pose.body, ...AWAY },
})
