import { PIECE, ZH_PIECE } from '../looks/garment-wishes'

/** So long after a piece was spoken of, "them" means it. */
const STANDS = 60_000 // ms

const THEIRS = '(?<!\\b(?:my|his|our|their) (?:[\\w-]+ )?)'
const NAMED = new RegExp(`${THEIRS}\\b(?:${PIECE}|earrings)\\b|${ZH_PIECE}|耳环`, 'gi')
/** "Save it" and "I like it" are about all of her. */
const CHANGED = '(?<=\\b(?:make|turn|paint|dye|take|lose|remove|swap|change) )'
const MANY = new RegExp(`${CHANGED}(?:them|those|these)\\b(?! \\w+s\\b)`, 'i')
const ONE = new RegExp(`${CHANGED}(?:it|that)\\b`, 'i')

/** The piece of her clothes that the user spoke of last, whoever answered: "I like your shoes. Make them white". */
export class SpokenOf {
  private thing = ''
  private at = 0

  constructor(private readonly now: () => number) {}

  hear(line: string): void {
    const thing = line.match(NAMED)?.at(-1)
    if (!thing) return
    this.thing = thing.toLowerCase()
    this.at = this.now()
  }

  /** A line with that piece in the place of "them" or "it", where they are to change. */
  named(line: string): string {
    const { thing, at } = this
    if (!thing || this.now() - at > STANDS || line.search(NAMED) >= 0) return line
    return line.replace(/(?<!s)s$/.test(thing) ? MANY : ONE, `the ${thing}`)
  }
}
