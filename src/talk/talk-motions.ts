import { deepFreeze } from '../options/artist-gate'
import { wholeOk } from '../options/hand-behind-back'

/** The ways she may talk with her body. */
export const STYLES = Object.freeze(['procedural', 'motion', 'clips'] as const)
export type TalkStyle = (typeof STYLES)[number]
export const DEFAULT_STYLE: TalkStyle = 'motion'

export type Tone = 'calm' | 'excited' | 'angry'

/** What a clause does, by which clips are matched to her words. */
export type ClauseKind =
  | 'explaining'
  | 'calm'
  | 'listing'
  | 'offering'
  | 'agreeing'
  | 'thinking'
  | 'emphasising'
  | 'excited'
  | 'angry'
  | 'unsure'
  | 'pleading'

export interface TalkingMotion {
  /** The clauses it suits, best first. */
  readonly kinds: readonly ClauseKind[]
  readonly tone: Tone
  /** It says something by itself, so it plays for no other clause. */
  readonly only?: true
  readonly label: string
  /** What it looks like, for whoever chooses by description. */
  readonly about: string
  /** The user may choose it; nothing else does. */
  readonly byDefault?: false
  /** Stretches that are no talking, clip seconds. */
  readonly blocked?: readonly (readonly [start: number, end: number])[]
}

/** The clips that show a person talking, by clip id. Which of them she has is her library's affair. */
export const TALK_MOTIONS: Readonly<Record<string, TalkingMotion>> = deepFreeze<
  Record<string, TalkingMotion>
>({
  'talk-with-hands-open': {
    kinds: ['explaining', 'calm', 'listing'],
    tone: 'calm',
    label: 'Talk with Hands Open',
    about: 'both hands open, palms up, moving as she explains or describes',
  },
  'talk-with-right-hand-open': {
    kinds: ['explaining', 'calm', 'offering'],
    tone: 'calm',
    label: 'Talk with Right Hand Open',
    about: 'her right hand opening towards the listener, calm and friendly; now and then behind her back',
  },
  'talk-with-left-hand-raised': {
    kinds: ['explaining', 'listing', 'emphasising'],
    tone: 'calm',
    label: 'Talk with Left Hand Raised',
    about: 'her left hand raised to make a point or go through items, the right one resting',
  },
  'stand-and-chat': {
    kinds: ['calm', 'explaining', 'agreeing'],
    tone: 'calm',
    label: 'Stand and Chat',
    about: 'relaxed small talk: small, easy hand movements',
  },
  'talk-with-left-hand-on-hip': {
    kinds: ['calm', 'thinking', 'explaining'],
    tone: 'calm',
    label: 'Talk with Left Hand on Hip',
    about: 'her left hand on her hip, casual and confident, thinking aloud',
  },
  'talk-passionately': {
    kinds: ['excited', 'emphasising', 'explaining'],
    tone: 'excited',
    label: 'Talk Passionately',
    about: 'big, lively, emphatic hand movements: enthusiasm, excitement, conviction',
  },
  'discuss-while-moving': {
    kinds: ['excited', 'explaining'],
    tone: 'excited',
    label: 'Discuss While Moving',
    about: 'lively explaining while she steps about',
  },
  'stand-talking-angry': {
    kinds: ['angry', 'emphasising'],
    tone: 'angry',
    only: true,
    label: 'Stand Talking Angry',
    about: 'sharp, angry gestures: annoyed, complaining, scolding',
  },
  'agree-gesture': {
    kinds: ['agreeing', 'calm'],
    tone: 'calm',
    label: 'Agree Gesture',
    about: 'nodding and gesturing agreement: yes, exactly, I agree',
  },
  'listening-gesture': {
    kinds: ['thinking', 'calm'],
    tone: 'calm',
    label: 'Listening Gesture',
    about: 'thoughtful, gentle gestures: considering, empathising, replying softly',
  },
  'proclaim-address': {
    kinds: ['emphasising', 'excited'],
    tone: 'excited',
    only: true,
    label: 'Proclaim',
    about: 'a grand sweeping arm: announcing or declaring something',
    byDefault: false,
  },
  'finger-wag-no': {
    kinds: ['angry', 'emphasising'],
    tone: 'angry',
    only: true,
    label: 'Finger Wag (No)',
    about: 'wagging a finger: no, a warning, disapproval',
  },
  shrug: {
    kinds: ['unsure'],
    tone: 'calm',
    only: true,
    label: 'Shrug',
    about: 'a shrug: not sure, maybe, who knows',
  },
})

/** All of them, in catalogue order. */
export const MOTION_IDS: readonly string[] = Object.freeze(Object.keys(TALK_MOTIONS))

/** What she uses until the user chooses. */
export const DEFAULT_MOTIONS: readonly string[] = Object.freeze(
  MOTION_IDS.filter((id) => wholeOk(id) && TALK_MOTIONS[id].byDefault !== false),
)

/** The known ids of a list, once each, in catalogue order. */
export function cleanMotions(list: unknown): string[] {
  return Array.isArray(list) ? MOTION_IDS.filter((id) => list.includes(id)) : []
}

/** What she talks with: the chosen ones that are installed, else the usual ones, else any. */
export function enabledMotions(chosen: unknown, installed: readonly string[] = MOTION_IDS): string[] {
  const sets = [cleanMotions(chosen), DEFAULT_MOTIONS, MOTION_IDS]
  const here = sets.map((set) => set.filter((id) => installed.includes(id)))
  return here.find((set) => set.length > 0) ?? []
}

/** The kind of a clause, by its meaning gesture and how it is said. */
export function clauseKind(
  gesture: string | null | undefined,
  tone: Tone = 'calm',
  question = false,
): ClauseKind {
  const lively = tone === 'excited'
  if (tone === 'angry') return 'angry'
  if (gesture === 'count') return 'listing'
  if (gesture === 'shrug') return 'unsure'
  if (gesture === 'firm' || gesture === 'point') return lively ? 'excited' : 'emphasising'
  if (gesture === 'pinch') return 'emphasising'
  if (question) return 'thinking'
  if (gesture === 'chest') return 'calm'
  return lively ? 'excited' : 'explaining'
}

/** How well a clip suits a clause, about -1 to 4; null when it would say something else. */
export function clipFit(id: string, kind: ClauseKind, tone: Tone = 'calm'): number | null {
  const motion = Object.hasOwn(TALK_MOTIONS, id) ? TALK_MOTIONS[id] : undefined
  const place = motion?.kinds.indexOf(kind) ?? -1
  if (motion?.only && place < 0) return null
  const easy = motion?.kinds.includes('calm') && kind !== 'angry'
  const fit = place >= 0 ? 3 - 0.6 * place : easy ? 1.4 : 0.4
  return fit + toneFit(motion?.tone, tone)
}

function toneFit(clip: Tone | undefined, clause: Tone): number {
  if (clip === clause) return 0.6
  if (clause === 'angry') return -1
  return clip === 'angry' ? -0.8 : 0
}

/** Chance decides between clips whose fits are closer than this. */
const JITTER = 0.5
/** The score of a clip that doesn't suit the clause. */
const UNFIT = -9

/**
 * The candidates in order of preference: those that the decision service ranked, then the others
 * by how well they suit the clause.
 */
export function rankClips(
  candidates: readonly string[],
  {
    rulo,
    kind = 'explaining',
    tone = 'calm',
    random,
  }: { rulo?: readonly string[] | null; kind?: ClauseKind; tone?: Tone; random: () => number },
): string[] {
  const ids = new Set(candidates)
  const head = new Set((Array.isArray(rulo) ? rulo : []).filter((id) => ids.has(id)))
  const tail = [...ids]
    .filter((id) => !head.has(id))
    .map((id) => ({ id, score: (clipFit(id, kind, tone) ?? UNFIT) + random() * JITTER }))
    .sort((a, b) => b.score - a.score)
  return [...head, ...tail.map(({ id }) => id)]
}

/** Whole clips, one after another. */
export const CLIPS = Object.freeze({
  /** From one into the next, and the least time before the next may start, seconds. */
  blend: 0.5,
  /** The share of a clip that must have played before a new clause may end it. */
  least: 0.6,
  /** How long a clip goes on after her last word, seconds. */
  silence: 1.5,
  /** The most times that one clip plays running. */
  repeat: 2,
  /** How far ahead the coming clause is looked up, seconds. */
  lead: 0.3,
})

/** The next whole clip: the best ranked, unless it has played too often running. `played` is oldest first. */
export function nextClip(
  ranking: readonly string[],
  played: readonly string[] = [],
  repeat: number = CLIPS.repeat,
): string | null {
  const [top, ...others] = ranking
  if (top === undefined) return null
  const running = played.length - 1 - played.findLastIndex((id) => id !== top)
  return running >= repeat ? (others.find((id) => id !== top) ?? top) : top
}

export const PREVIEW = Object.freeze({
  prefix: 'talk-preview:',
  /** Her voice must have been silent this long before a waiting preview plays, ms. */
  quiet: 1500,
  /** The longest that a preview waits, ms. */
  wait: 30_000,
  inCall: 'In a call: plays when she stops talking',
  missing: 'This character has no such motion',
  queued: (label: string) => `Preview of ${label}: when she stops talking`,
})

/** The action by which a desktop menu asks for a preview. */
export const previewAction = (id: string): string => `${PREVIEW.prefix}${id}`

/** The talking motion that such an action asks for, or the empty text. */
export function previewOf(action: unknown): string {
  if (typeof action !== 'string' || !action.startsWith(PREVIEW.prefix)) return ''
  const id = action.slice(PREVIEW.prefix.length)
  return MOTION_IDS.includes(id) ? id : ''
}

/** Whether a preview would play into her talking. */
export function previewWaits({
  call = false,
  speaking = false,
  quietFor = Number.POSITIVE_INFINITY,
}: {
  readonly call?: boolean
  readonly speaking?: boolean
  /** Milliseconds since she was last heard. */
  readonly quietFor?: number
} = {}): boolean {
  return call && (speaking || quietFor < PREVIEW.quiet)
}

/** Holds the one preview that waits until she stops talking: the newest. Times are ms of the caller's clock. */
export class PreviewQueue {
  private waiting: { readonly id: string; readonly at: number } | null = null

  ask(id: string, now: number, waits: boolean): 'play' | 'queued' {
    this.waiting = waits ? { id, at: now } : null
    return waits ? 'queued' : 'play'
  }

  /** The motion to play now, or the empty text. */
  take(now: number, waits: boolean): string {
    if (!this.waiting) return ''
    const { id, at } = this.waiting
    const late = now - at > PREVIEW.wait
    if (waits && !late) return ''
    this.waiting = null
    return late ? '' : id
  }
}
