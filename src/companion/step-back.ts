/** What happened to her last. It decides what a bare "go back" means. */
export type LastChange = 'move' | 'look'

export interface AskedWalk {
  /** "back", "closer", "come", "follow", "stay", "walk-around", "run-around", or "go-" and a place. */
  readonly action: string
  /** She was asked not to. */
  readonly negated: boolean
}

/** The words for stepping back and for her other walks. */
export interface StepBackWords {
  stepBack(line: string, context: { readonly last: LastChange | null }): 'back' | null
  /** The line ends on a "don't", which turns the next one around. */
  negated(line: string): boolean
  /** `prior` is the line that this one continues, or the empty text. */
  walkAsked(
    line: string,
    context: { readonly last: LastChange | null; readonly prior: string },
  ): AskedWalk | null
  /** What she is doing on such a walk, as words: "stepping back". */
  walking(action: string): string
}
