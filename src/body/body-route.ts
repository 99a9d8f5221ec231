import type { LookPreview } from '../looks/look-preview'
import type { MyPoseEntry, PoseStudio } from '../poses/pose-studio'
import type { Decide, Stylist } from './stylist'

/** What a sentence asks of her body, as the page writes it; the route fills in more. */
export interface BodyPlan {
  readonly kind: string
  readonly text?: string
  readonly prompt?: string
  readonly source?: 'rules' | 'rulo' | 'both' | 'agent' | 'menu'
  /** The kind is certain. */
  readonly explicit?: boolean
}

export interface BodyResult {
  readonly handled: true
  readonly kind?: string
  readonly ok?: boolean
  /** Begins "Done: " or "Not done: ". */
  readonly text?: string
  readonly cancelled?: boolean
}

/** Turns one sentence into one deed: a look, a pose, an act, a photo or a show. One plan a turn. */
export interface BodyRoute {
  heardPartial(
    segment: string,
    words: string,
    options: { readonly continues: boolean; readonly ahead: boolean },
  ): Promise<void>
  /** True when the words were about her body. */
  heard(
    line: { readonly id: string; readonly text: string; readonly continues: boolean },
    options: { readonly others: boolean },
  ): boolean
  /** Null when the words are not about her body. */
  handOff(turn: { readonly turnId: string }, words: string): Promise<BodyResult | null> | null
  plan(words: string): Promise<BodyPlan | null>
  run(
    plan: BodyPlan,
    options: { readonly turn: string; readonly via: 'typed' | 'pushed' | 'live' },
  ): Promise<boolean>
  resultFor(turn: string): BodyResult | null
  readonly turns: {
    kind(turn: string): string | null
    claim(turn: string, kind: string): boolean
    /** The latest claim was made in that user turn. */
    about(userTurn: number): boolean
  }
  readonly ahead: { settle(turn: string, plan: BodyPlan | null): void }
}

/** How a plan under way was asked for. */
export interface PlanVoice {
  readonly spoken: boolean
  readonly pushed: boolean
}

interface Named {
  readonly id: string
  readonly label: string
}

export interface BodyRouteOptions {
  readonly stylist: Stylist
  readonly looks: LookPreview
  readonly poses: PoseStudio
  readonly decide: Decide
  /** The decision service may be asked. */
  rulo(): boolean
  /** Local rules alone. */
  before(): boolean
  clips(): readonly Named[]
  /** She holds a made pose that words may change. */
  holding(): boolean
  /** Pose id to description. */
  readonly poseLibrary: Readonly<Record<string, string>>
  poseChoices(): {
    readonly presets: readonly Named[]
    readonly mine: readonly MyPoseEntry[]
    readonly current: string
  }
  /** Says a text to the voice model; false when no call is on. */
  tellHer(text: string): boolean
  /** Her line outside a call. */
  answer(text: string): void
  /** The user's turns so far. */
  count(): number
  /** Null when the plan ends. */
  speaking(how: PlanVoice | null): void
  done(): void
  /** A look or a pose is about to be made. */
  changed(): void
  /** Milliseconds. */
  now(): number
  weight(text: string): number
  uuid(): string
}
