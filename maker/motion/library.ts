import type { MadeFile, Progress } from '../recipe'
import { bake, type Motion } from './bake'
import { faults } from './check'
import type { Flesh } from './flesh'
import { clipFile } from './pack'
import { type Puppet, PuppetRig } from './puppet'

/** A clip: its motion, what menus, reactions and the spoken word know it by, and the face that goes with it. */
export interface Clip<Parts extends string = string> {
  readonly id: string
  readonly label: string
  /** The menu's group. */
  readonly category: string
  readonly aliases: readonly string[]
  readonly face?: Face
  /** What it answers: "greeting", "affection", "agreement", "gratitude". */
  readonly reactions?: readonly string[]
  readonly motion: Motion<Parts>
}

/** 0 to 1 each; `channels` are face channels by name. */
export interface Face {
  readonly smile?: number
  readonly surprise?: number
  readonly channels?: Readonly<Record<string, number>>
}

export interface MotionSet {
  readonly puppet: Puppet
  /** The bones under pose control, by name. */
  readonly bones: readonly string[]
  readonly flesh: readonly Flesh[]
  readonly clips: readonly Clip[]
  /** Small faces she makes unprompted, as the page reads them. */
  readonly idleFace?: object
}

/** A character's motion library and its clip files. Throws with every fault that a viewer would see. */
export function motionFiles(set: MotionSet, progress: Progress): MadeFile[] {
  const rig = new PuppetRig(set.puppet)
  const found: string[] = []
  const files = set.clips.map(({ id, motion }) => {
    progress(id)
    const baked = bake(rig, motion, set.flesh)
    found.push(...faults(id, rig, motion, baked, set.flesh))
    return json(`${id}.json`, clipFile(id, rig, motion, baked, set.bones, set.flesh))
  })
  if (found.length) throw new Error(`Clips that can't be shown:\n${found.join('\n')}`)
  const library = { version: 1, clips: set.clips.map(entry), idleFace: set.idleFace }
  return [json('library.json', library), ...files]
}

function entry({ id, label, category, aliases, face, reactions, motion }: Clip): object {
  const loop = motion.loop ?? false
  return { id, file: `${id}.json`, label, category, aliases, loop, expression: face, reactions }
}

function json(name: string, value: object): MadeFile {
  return { path: `runtime/motions/${name}`, bytes: new TextEncoder().encode(JSON.stringify(value)) }
}
