import { readFileSync } from 'node:fs'

/** A word of a line, as what it says of a pose. */
interface Word {
  readonly text: string
  /** The word that stands for all that mean the same; empty for one that tells nothing. */
  readonly means: string
  /** How much parts it from the word before. */
  readonly parted: number
  /** It may add nothing: "point at me with your left hand", "look away to the left", "hold your arm up". */
  readonly isAdded: boolean
}

/** What a run of words in a line tells; `of` is null for words that nobody knows. */
export interface Told<Of> {
  readonly words: string
  readonly of: Of | null
  /** How many of its words tell what no phrase does. */
  readonly strangers: number
  /** It goes on with what was said before it, without as much as an "and". */
  readonly goesOn: boolean
}

const [, , , ...LINES] = readFileSync(new URL('same-words.txt', import.meta.url), 'utf8')
  .trim()
  .split('\n')
const SAME: ReadonlyMap<string, string> = new Map(
  LINES.filter((line) => !line.includes(' = ')).flatMap((line) => {
    const [meant, ...others] = line.split(' ')
    return [meant, ...others].map((word) => [word === meant ? word : stem(word), meant] as const)
  }),
)
/** Words that mean something else together. */
const TOGETHER = LINES.filter((line) => line.includes(' = ')).map((line) => {
  const [phrase, means] = line.split(' = ')
  return { phrase: new RegExp(`\\b${phrase}\\b`, 'g'), means }
})
/** Holds them together while a line is read. */
const TIE = '_'
const NOTHING = '-'
const LIGHT = '~'

/** What she has on either side: before one of these, left and right say which; elsewhere they say where to. */
const PAIRED =
  /^(?:hand|arm|fist|finger|fingertip|thumb|palm|wrist|elbow|forearm|shoulder|leg|foot|feet|knee|thigh|shin|ankle|heel|toe|hip|ear|eye|cheek|temple|side)s?$/
/** What tells nothing by itself, as her limbs don't. */
const WAYS = /^(?:up|down|forward|back|side|behind|over|look|me|floor|sky|head|chin|face|neck|body|in|out)$/
const PLAIN = /^(?:on|in|at|of|an?|the|little|big|old)$/
const MARK = /^[,;.:!?]$/
const JOINT = /^(?:and|while|then|but)$/

/** What it costs to read across a mark or an "and", to begin another part, and to leave out a word. */
const COST = { mark: 8, joint: 2, with: 0.4, part: 1, word: 3, light: 0.1, stranger: 4 }
const LONGEST = 14 // words

/** A word without its ending. */
function stem(word: string): string {
  return word
    .replace(/^feet$/, 'foot')
    .replace(/(?<=\w{2})s$/, '')
    .replace(/(?<=\w{3})(?:ed|ing|e)$/, '')
    .replace(/([bdgmnprt])\1$/, '$1')
}

function meantBy(text: string): string {
  const words = text.replaceAll(TIE, ' ')
  const together = words === text ? undefined : TOGETHER.find(({ phrase }) => words.search(phrase) === 0)
  return together?.means ?? SAME.get(text) ?? SAME.get(stem(text)) ?? stem(text)
}

function wordsOf(line: string): readonly Word[] {
  const tied = TOGETHER.reduce(
    (told, { phrase }) => told.replace(phrase, (words) => words.replace(/[ -]/g, TIE)),
    line.toLowerCase(),
  )
  const said = tied.match(/[\p{L}\p{N}'’_]+|[,;.:!?]/gu) ?? []
  return said.flatMap((text, i) => {
    if (MARK.test(text)) return []
    const isSide = /^(?:left|right|other|front|back)$/.test(text) && PAIRED.test(said[i + 1] ?? '')
    const means = isSide ? NOTHING : meantBy(text)
    const joint = JOINT.test(text) ? COST.joint : text === 'with' ? COST.with : 0
    const parted = MARK.test(said[i - 1] ?? '') ? COST.mark : joint
    const isLast = !said[i + 1] || MARK.test(said[i + 1]) || JOINT.test(said[i + 1])
    const isWith =
      isLast && /^(?:hand|arm|finger)$/.test(means) && said.slice(Math.max(0, i - 3), i).includes('with')
    return [
      {
        text: text.replaceAll(TIE, ' '),
        means,
        parted,
        isAdded: isWith || /^(?:left|right|hold|holding)$/.test(text),
      },
    ]
  })
}

const tells = ({ means }: Pick<Word, 'means'>): boolean => means !== NOTHING && means !== LIGHT

/** What words tell, whichever they are and in whichever order: "place both your hands on the ground" is "floor hand". */
function gistOf(words: readonly Word[]): string {
  const told = [...new Set(words.map(({ means }) => means))]
  const kept = told.filter((means) => tells({ means })).sort()
  // "Arms out" and "squat" say something, and "arms" nothing.
  return kept.length === 1 && words.length > 1 && told.includes(LIGHT)
    ? `${kept[0]} ${LIGHT}`
    : kept.join(' ')
}

/** Finds what is known in a line by the gists of phrases. */
export class Gists<Of> {
  private readonly known: ReadonlyMap<string, Of>
  private readonly words = new Set<string>()

  constructor(phrases: readonly (readonly [phrase: string, of: Of])[]) {
    const all = new Map<string, Of[]>()
    for (const [phrase, of] of phrases) {
      const words = wordsOf(phrase)
      for (const { means } of words) this.words.add(means)
      const gist = gistOf(words)
      const [{ text = '' } = {}, ...others] = words.filter((word) => !PLAIN.test(word.text))
      const isOne = others.length === 0 && !WAYS.test(text) && !PAIRED.test(text)
      if (gist && (gist.includes(' ') || isOne)) all.set(gist, [...(all.get(gist) ?? []), of])
    }
    const countIn = (ofs: readonly Of[]) => (of: Of) => ofs.filter((other) => other === of).length
    this.known = new Map(
      [...all].map(([gist, ofs]) => {
        const times = countIn(ofs)
        return [gist, ofs.reduce((most, next) => (times(next) > times(most) ? next : most))]
      }),
    )
  }

  private find(words: readonly Word[]): Of | undefined {
    return this.known.get(gistOf(words))
  }

  /** The line part by part, with as few parts and as few words left out as can be. */
  read(line: string): readonly Told<Of>[] {
    const words = wordsOf(line)
    const best: { readonly cost: number; readonly from: number; readonly of: Of | null }[] = [
      { cost: 0, from: 0, of: null },
    ]
    for (let to = 1; to <= words.length; to++) {
      const { means } = words[to - 1]
      const left = tells(words[to - 1]) ? COST.word : means === LIGHT ? COST.light : 0
      let least = { cost: best[to - 1].cost + left, from: to - 1, of: null as Of | null }
      let across = 0
      for (let from = to - 1; from >= Math.max(0, to - LONGEST); from--) {
        const run = words.slice(from, to)
        // "One arm up, the other arm down" are two things.
        const own = run.filter(tells).map(({ means }) => means)
        if (across > COST.with && new Set(own).size < own.length) break
        const known = run.filter(({ means }) => this.words.has(means))
        const of = this.find(known) ?? this.find(known.filter(({ isAdded }) => !isAdded))
        const cost = best[from].cost + COST.part + across + COST.stranger * (run.length - known.length)
        // "Your right" before "arm" belongs to it.
        if (of && (cost < least.cost || (least.of === of && cost === least.cost))) least = { cost, from, of }
        across += words[from].parted
      }
      best.push(least)
    }
    const told: Told<Of>[] = []
    let after = ''
    for (let to = words.length; to > 0; ) {
      const { of } = best[to]
      let { from } = best[to]
      // What is left out between two parts belongs together.
      while (!of && from > 0 && !best[from].of) from = best[from].from
      const run = words.slice(from, to)
      const text = run.map((word) => word.text).join(' ')
      const telling = run.filter(tells)
      const strangers = telling.filter(({ means }) => !of || !this.words.has(means)).length
      const goesOn = !run[0].parted
      // "A little" tells nothing by itself, and belongs to what was said before it.
      const isTold = of || telling.length > 0
      if (isTold) told.unshift({ words: text + after, of, strangers, goesOn })
      after = isTold ? '' : ` ${text}${after}`
      to = from
    }
    return told
  }
}
