/** How much of her body talks. "off" is the talk layer switched off. */
export const MODES = Object.freeze(['off', 'subtle', 'expressive'] as const)
export type TalkMode = (typeof MODES)[number]
export const DEFAULT_MODE: TalkMode = 'expressive'

/** How strongly a mode plays each of the things that talking adds, 0 to 1. */
export interface Strength {
  /** A talking clip played on over her stance. */
  readonly clip: number
  /** A talking clip played phrase by phrase, which is then all that moves her arms. */
  readonly phrases: number
  /** A gesture with a meaning. */
  readonly meaning: number
}

export const STRENGTH: Readonly<Record<Exclude<TalkMode, 'off'>, Strength>> = Object.freeze({
  subtle: Object.freeze({ clip: 0.38, phrases: 0.6, meaning: 0.8 }),
  expressive: Object.freeze({ clip: 0.72, phrases: 0.95, meaning: 1 }),
})
