import { addressOf } from '../renderer/web-address'
import { isRecord } from '../skeleton/record'
import { isNames, isText, soundFields, type Test } from '../skeleton/sound-fields'
import type { PreparedClip } from './clip'

/** The face that goes with a clip: moods and face channels, each 0 to 1. */
export interface ClipFace {
  smile?: number
  sad?: number
  surprise?: number
  anger?: number
  channels?: Record<string, number>
  /** When the channels show, clip seconds; all through the clip unless told. */
  spans?: readonly { readonly from: number; readonly to: number }[]
}

/** One clip as the library file lists it. */
export interface LibraryClip {
  id: string
  /** The clip file's address, relative to the library file. */
  file: string
  label?: string
  /** Menu group. */
  category?: string
  /** Other words for the clip. */
  aliases?: string[]
  loop?: boolean
  expression?: ClipFace
  /** Kinds of reaction that the clip answers. */
  reactions?: string[]
  /** Authored hand poses put on the clip's fingers. */
  hands?: string
  leftHand?: string
  rightHand?: string
  /** A greeting with one arm; its file carries a gesture. */
  portraitGesture?: boolean
  /** Not for a reaction while she holds a prop. */
  requiresFreeHands?: boolean
  /** Seconds. */
  duration?: number
  /** When she is fast asleep in it, clip seconds. Woken then, she goes on from the end of that. */
  sleeps?: { readonly from: number; readonly to: number }
}

/** A character's motions, as `library.json` has them. */
export interface MotionLibrary {
  version: 1
  /** At most 96. */
  clips: LibraryClip[]
  /** Unprompted faces; the idle face reads and checks it. */
  idleFace?: unknown
}

/** One clip as the player holds it. Others only read it. */
export interface ClipEntry extends LibraryClip {
  /** The clip file's full address. */
  url: string
  ready: PreparedClip | null
  loading: Promise<PreparedClip> | null
  /** The count of preparations when it was last asked for. */
  used: number
}

const isSpan: Test = (value) => isRecord(value) && Number.isFinite(value.from) && Number.isFinite(value.to)

/** What a clip may lack: a wrong one is left out. */
const OPTIONAL: Readonly<Record<string, Test>> = Object.freeze({
  label: isText,
  category: isText,
  aliases: isNames,
  reactions: isNames,
  expression: isRecord,
  hands: isText,
  leftHand: isText,
  rightHand: isText,
  sleeps: isSpan,
})

const MOST_CLIPS = 96
const CLIP_ID = /^[a-z0-9_-]{1,40}$/

/** Clips that older libraries still list. They reach no menu and cannot be played. */
const RETIRED: ReadonlySet<string> = new Set(['indoor-swing', 'cardio-dance', 'jazz-hands'])

/** Reads a library file that came from `address`. Every clip must lie on the library's host. */
export function readMotions(file: unknown, address: URL): { clips: ClipEntry[]; idleFace: unknown } {
  const library = (file ?? {}) as Partial<MotionLibrary>
  if (library.version !== 1 || !Array.isArray(library.clips) || library.clips.length > MOST_CLIPS) {
    throw new Error('Invalid motion library')
  }
  const clips = library.clips.flatMap((clip) => {
    if (typeof clip?.id !== 'string' || !CLIP_ID.test(clip.id)) throw new Error('Invalid motion name')
    if (RETIRED.has(clip.id)) return []
    const url = localAddress(String(clip.file), address)
    if (!url) throw new Error('Motion clip must be local')
    const sound = soundFields(clip, OPTIONAL, `${clip.id}.`, (what) => {
      console.warn('3D motions, left out:', what)
    })
    return { ...sound, url: url.href, ready: null, loading: null, used: 0 }
  })
  return { clips, idleFace: library.idleFace ?? null }
}

/** An address resolved against another, when both are on one host. */
export function localAddress(address: string, base: URL): URL | null {
  const url = addressOf(address, base)
  return url?.protocol === base.protocol && url.host === base.host ? url : null
}
