import type { PreparedClip } from './clip'

/** The face that goes with a clip: moods and face channels, each 0 to 1. */
export interface ClipFace {
  smile?: number
  sad?: number
  surprise?: number
  anger?: number
  channels?: Record<string, number>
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
  /** When it was last asked for, in preparations. */
  used?: number
}
