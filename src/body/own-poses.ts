import { poseBlocked } from '../options/hand-behind-back'
import { conceptsOf } from './pose-concepts'

/** One of her own body poses, as her menu lists it. */
export interface OwnPose {
  readonly id: string
  readonly label?: string
}

const MOST = 16 // options of one question
const KEY_LENGTH = 40 // characters
const KEY = /^[a-z][a-z0-9-]+$/
/** Poses with weapons are taken by name only. */
const WEAPON = /pistol|rifle|gun|revolver|weapon/i

const DESCRIBE: ReadonlyMap<string, string> = new Map([
  ['sit', 'Sitting'],
  ['crawl', 'Crawling on hands and knees on the floor'],
  ['stand', 'Standing'],
  ['kneel', 'Kneeling'],
  ['lie', 'Lying down'],
  ['heart', 'Making a heart shape with both hands'],
  ['squat', 'Squatting'],
])

/** Her own poses that may be chosen, in the order of her menu. */
export const usablePoses = (presets: readonly OwnPose[]): readonly OwnPose[] =>
  presets.filter(({ id }) => id && !poseBlocked(id))

/** A pose's label as it is said: "Sitting · 1" is Sitting 1. */
export const saidName = ({ id, label }: OwnPose): string => (label || id).replace(/\s*·\s*/g, ' ').trim()

/** What a pose of hers is, by its label and its id. */
export function conceptsOfOwn({ id, label = '' }: OwnPose): readonly string[] {
  const name = id.slice(id.indexOf('.') + 1).replace(/[._-]+/g, ' ')
  return conceptsOf(`${label} ${name}`)
}

/** The key under which the decision service may choose a pose of hers. */
export const presetKey = (pose: OwnPose): string =>
  `her-${saidName(pose)
    .toLowerCase()
    .replace(/[^a-z0-9]+/g, '-')
    .replace(/^-|-$/g, '')}`.slice(0, KEY_LENGTH)

/** Her own poses as options of a question: key to description. */
export function presetOptions(presets: readonly OwnPose[]): Readonly<Record<string, string>> {
  const options: Record<string, string> = {}
  for (const pose of usablePoses(presets)) {
    const key = presetKey(pose)
    if (WEAPON.test(`${pose.label ?? ''} ${pose.id}`) || !KEY.test(key) || key in options) continue
    if (Object.keys(options).length === MOST) break
    const posture = conceptsOfOwn(pose).flatMap((id) => DESCRIBE.get(id) ?? [])[0]
    options[key] =
      `${posture ? `${posture}: ` : ''}her own built-in pose "${saidName(pose)}" from her Poses tab`
  }
  return options
}

/** The pose that the decision service chose by its key. Null for a key of the pose library. */
export const presetFromKey = (key: string, presets: readonly OwnPose[]): OwnPose | null =>
  (key.startsWith('her-') && usablePoses(presets).find((pose) => presetKey(pose) === key)) || null
