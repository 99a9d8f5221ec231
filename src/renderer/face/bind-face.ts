import type { Mesh } from 'three'
import type { Avatar3D } from '../avatar3d'
import {
  CHANNEL_ALIASES,
  type ChannelTarget,
  type FaceChannel,
  VISEME_ALIASES,
  VISEMES,
  visemeChannel,
} from './face-channels'
import { VISEME_RECIPES } from './mouth'

const MOST_SPELLINGS = 16
const LONGEST_SPELLING = 160 // characters

/** Finds the morphs behind every face channel and viseme, and notes how well the rig can speak. */
export function resolveChannels(avatar: Avatar3D): void {
  const { channels, bones } = avatar
  const morphs = indexMorphs(avatar.morphMeshes)
  const bind = (channel: string, spellings: readonly string[]): boolean => {
    const found = [...authoredSpellings(avatar, channel), ...spellings]
      .map((spelling) => morphs.get(spelling.toLowerCase()))
      .find((targets) => targets !== undefined)
    if (found) channels.set(channel, found)
    return found !== undefined
  }

  for (const channel of Object.keys(CHANNEL_ALIASES) as FaceChannel[]) bind(channel, CHANNEL_ALIASES[channel])
  for (const { weights = {} } of avatar.authoredExpressions) {
    for (const name of Object.keys(weights)) {
      const own = morphs.get(name.toLowerCase())
      if (own) channels.set(name, own)
    }
  }
  const { direct, recipe, missing } = avatar.coverage
  for (const viseme of VISEMES) {
    if (bind(visemeChannel(viseme), VISEME_ALIASES[viseme])) direct.push(viseme)
    else if (viseme === 'sil' || Object.keys(VISEME_RECIPES[viseme]).some((name) => channels.has(name))) {
      recipe.push(viseme)
    } else missing.push(viseme)
  }
  avatar.coverage.blink = channels.has('eyeBlinkLeft') || channels.has('blink')
  avatar.coverage.gaze = channels.has('eyeLookOutLeft') || bones.eye.l !== null
  avatar.coverage.head = bones.head !== null
}

/** Lets the shapes of a garment that came after the load move with those of the same name on her. */
export function joinChannels(
  { channels, drivenMorphs }: Pick<Avatar3D, 'channels' | 'drivenMorphs'>,
  mesh: Mesh,
): void {
  for (const [name, index] of Object.entries(mesh.morphTargetDictionary ?? {})) {
    const targets = channels.get(name)
    if (!targets || targets.some((target) => target.mesh === mesh)) continue
    const target = { mesh, index }
    targets.push(target)
    driveMorph(drivenMorphs, target)
  }
}

/** Has the face write a morph in every frame from now on. */
export function driveMorph(drivenMorphs: Avatar3D['drivenMorphs'], { mesh, index }: ChannelTarget): void {
  const driven = drivenMorphs.get(mesh) ?? new Set()
  drivenMorphs.set(mesh, driven.add(index))
}

/** Every morph target by its name in lower case; one name may lie on several meshes. */
function indexMorphs(meshes: readonly Mesh[]): Map<string, ChannelTarget[]> {
  const morphs = new Map<string, ChannelTarget[]>()
  for (const mesh of meshes) {
    for (const [name, index] of Object.entries(mesh.morphTargetDictionary ?? {})) {
      const key = name.toLowerCase()
      morphs.set(key, [...(morphs.get(key) ?? []), { mesh, index }])
    }
  }
  return morphs
}

/** The character's own spellings of a channel. They come from her file: an unusable list is ignored. */
function authoredSpellings({ authoredChannels }: Avatar3D, channel: string): readonly string[] {
  const spellings: unknown = Object.hasOwn(authoredChannels, channel) ? authoredChannels[channel] : []
  const usable =
    Array.isArray(spellings) &&
    spellings.length <= MOST_SPELLINGS &&
    spellings.every((spelling) => typeof spelling === 'string' && spelling.length <= LONGEST_SPELLING)
  return usable ? spellings : []
}
