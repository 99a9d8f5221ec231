import type { MadeFile, Progress } from '../recipe'
import { type Baked, bake, type Motion } from './bake'
import { faults } from './check'
import { encodeMotionClip } from './compact'
import type { Flesh } from './flesh'
import { type Eyes, hiddenEyes } from './hidden-eyes'
import { clipFile, type Played } from './pack'
import { cutOff, type Picture } from './picture'
import { type Figure, type Puppet, PuppetRig } from './puppet'

/** A clip: its motion, what menus, reactions and the spoken word know it by, and the face that goes with it. */
export interface ClipOf<M> {
  readonly id: string
  readonly label: string
  /** The menu's group. */
  readonly category: string
  readonly aliases: readonly string[]
  readonly face?: Face
  /** What it answers: "greeting", "affection", "agreement", "gratitude". */
  readonly reactions?: readonly string[]
  /** Nothing to react with while she holds something. */
  readonly requiresFreeHands?: boolean
  /** When she is fast asleep in it, seconds. Woken then, she goes on from the end of that. */
  readonly sleeps?: { readonly from: number; readonly to: number }
  readonly motion: M
}

export type Clip<Parts extends string = string> = ClipOf<Motion<Parts>>

/** 0 to 1 each; `channels` are face channels by name. */
export interface Face {
  readonly smile?: number
  readonly surprise?: number
  readonly anger?: number
  readonly channels?: Readonly<Record<string, number>>
  /** The seconds of the clip in which the channels show; all of it unless told. */
  readonly spans?: readonly { readonly from: number; readonly to: number }[]
}

/** What a motion library is made of, whoever moves. */
interface Repertoire<M> {
  /** The bones under pose control, by name. */
  readonly bones: readonly string[]
  readonly flesh: readonly Flesh[]
  readonly clips: readonly ClipOf<M>[]
  /** Small faces she makes unprompted, as the page reads them. */
  readonly idleFace?: object
}

export interface MotionSet extends Repertoire<Motion> {
  readonly puppet: Puppet
  /** Clips that don't fit into it are refused. */
  readonly picture: Picture
  /** So are those in which a limb hides an eye. */
  readonly eyes: Eyes
}

export interface ActorSet<M> extends Repertoire<M> {
  readonly figure: Figure
  readonly play: (motion: M) => Baked
  /** Clips that are downloaded are written in the compact form. */
  readonly compact: boolean
  /** Looks for mistakes that only this kind of figure can make; each line names the clip. */
  readonly inspect?: (id: string, baked: Baked) => readonly string[]
  /** How her hips lie where a clip bends them far; the page needs it from one clip only. */
  readonly hips?: (id: string, baked: Baked) => object | undefined
}

/** The motion library of a puppet and its clip files. Throws with every fault that a viewer would see. */
export function motionFiles({ puppet, picture, eyes, ...set }: MotionSet, progress: Progress): MadeFile[] {
  const rig = new PuppetRig(puppet)
  const play = (motion: Motion) => bake(rig, motion, set.flesh)
  const inspect = (id: string, baked: Baked) => [
    ...cutOff(id, rig, baked, picture),
    ...hiddenEyes(id, rig, baked, picture.from, eyes),
  ]
  return clipFiles({ ...set, figure: rig, play, inspect, compact: false }, progress)
}

/** The same for any figure that can play motions. */
export function clipFiles<M extends Played>(set: ActorSet<M>, progress: Progress): MadeFile[] {
  const { figure, flesh, bones, compact } = set
  const found: string[] = []
  const files = set.clips.map(({ id, motion }) => {
    progress(id)
    const baked = set.play(motion)
    found.push(...faults(id, figure, motion, baked, flesh), ...(set.inspect?.(id, baked) ?? []))
    const hipCorrective = set.hips?.(id, baked)
    const pack = { ...clipFile(id, figure, motion, baked, bones, flesh), hipCorrective }
    return compact ? file(`${id}.cmo`, encodeMotionClip(pack)) : json(`${id}.json`, pack)
  })
  if (found.length) throw new Error(`Clips that can't be shown:\n${found.join('\n')}`)
  const clips = set.clips.map((clip) => entry(clip, compact ? 'cmo' : 'json'))
  return [json('library.json', { version: 1, clips, idleFace: set.idleFace }), ...files]
}

function entry<M extends Played>({ id, motion, face, ...rest }: ClipOf<M>, form: string): object {
  const { label, category, aliases, reactions, requiresFreeHands, sleeps } = rest
  const loop = motion.loop ?? false
  const file = `${id}.${form}`
  return { id, file, label, category, aliases, loop, expression: face, reactions, requiresFreeHands, sleeps }
}

const json = (name: string, value: object) => file(name, new TextEncoder().encode(JSON.stringify(value)))

const file = (name: string, bytes: Uint8Array): MadeFile => ({ path: `runtime/motions/${name}`, bytes })
