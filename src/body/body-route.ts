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
