import type { AskInstinct, DecisionResult } from '../../companion/decisions'
import { clauses } from './clauses'
import type { GestureAnswer } from './gesture-plan'

/** Clauses in one question. */
const RULO_CLAUSES = 8
/** Answers kept. */
const KEPT = 40
/** Characters of the conversation that go with a question, and those that tell two questions apart. */
const CONTEXT = Object.freeze({ asked: 400, key: 120 })
const TEXT_KEY = 600
/** The most that she counts on one hand. */
const FINGERS = 5

/** One text that the decision service was asked about. */
interface Question {
  readonly answer: Promise<GestureAnswer | null>
  /** The answer once it is there. */
  known: GestureAnswer | null
  /** Her talking clips in the order in which they suit the text; empty when it doesn't say. */
  readonly ranking: Promise<readonly string[]>
}

export interface QuestionOptions {
  readonly decide: AskInstinct
  /** The decision service may be asked. */
  rulo(): boolean
  /** The talking clips that it may choose from now. */
  motions(): readonly string[]
}

/**
 * Asks the decision service what the clauses of a text mean for her hands. Its answer is a hint that
 * nobody waits for: the local rules have chosen already.
 */
export class GestureQuestions {
  private readonly asked = new Map<string, Question>()

  constructor(private readonly options: QuestionOptions) {}

  /** The answer for a text; null when the local rules decide. The same text is asked once. */
  async ask(text: string, context = ''): Promise<GestureAnswer | null> {
    if (!this.options.rulo()) return null
    const key = this.key(text, context)
    const known = this.asked.get(key)
    if (known) return known.answer
    const parts = this.put(text, context)
    if (!parts) return null
    const question: Question = {
      answer: parts.then(answerOf),
      known: null,
      ranking: parts.then((results) => rankingOf(results, this.options.motions())),
    }
    question.answer.then((answer) => {
      question.known = answer
    })
    this.asked.set(key, question)
    for (const oldest of this.asked.keys()) {
      if (this.asked.size <= KEPT) break
      this.asked.delete(oldest)
    }
    return question.answer
  }

  /** What an earlier question about the text brought, without waiting. */
  known(text: string): GestureAnswer | null {
    return this.asked.get(this.key(text, ''))?.known ?? null
  }

  /** Her clips in order of preference for a text that was asked about; empty without a word on them. */
  async ranking(text: string, context = ''): Promise<readonly string[]> {
    return this.asked.get(this.key(text, context))?.ranking ?? []
  }

  private key(text: string, context: string): string {
    const choice = this.options.motions().length > 0 ? 'motions' : ''
    return [choice, text.slice(0, TEXT_KEY), context.slice(-CONTEXT.key)].join('\0')
  }

  /** All parts at once; null for a text without clauses. */
  private put(text: string, context: string): Promise<Part[]> | null {
    const said = clauses(text, { max: Number.POSITIVE_INFINITY }).map((clause) => clause.text)
    if (!said.length) return null
    const motions = this.options.motions()
    const before = context.slice(-CONTEXT.asked)
    const parts: Promise<Part>[] = []
    for (let from = 0; from < said.length; from += RULO_CLAUSES) {
      const part = said.slice(from, from + RULO_CLAUSES)
      const earlier = [before, ...said.slice(0, from)].join(' ').trim()
      const asked = this.decide({
        kind: 'gestures',
        clauses: part,
        ...(motions.length > 0 && { motions }),
        ...(earlier && { context: earlier }),
      })
      parts.push(asked.then((decision) => ({ clauses: part.length, decision })))
    }
    return Promise.all(parts)
  }

  private async decide(request: Parameters<AskInstinct>[0]): Promise<Part['decision']> {
    try {
      const decision = (await this.options.decide(request))?.decision
      return decision?.kind === 'gestures' ? decision : null
    } catch {
      return null
    }
  }
}

type GestureDecision = Extract<NonNullable<DecisionResult['decision']>, { kind: 'gestures' }>

interface Part {
  readonly clauses: number
  readonly decision: GestureDecision | null
}

function answerOf(parts: readonly Part[]): GestureAnswer | null {
  if (!parts.some(({ decision }) => decision?.gestures)) return null
  const each = <T>(pick: (decision: GestureDecision | null, i: number) => T): T[] =>
    parts.flatMap(({ clauses, decision }) => Array.from({ length: clauses }, (_, i) => pick(decision, i)))
  return {
    gestures: each((decision, i) => decision?.gestures?.[i] ?? null),
    items: each((decision, i) => placeInList(decision?.items?.[i])),
  }
}

function placeInList(item: unknown): number | null {
  return Number.isInteger(item) && Number(item) >= 1 && Number(item) <= FINGERS ? Number(item) : null
}

/** The first ranking that names any of the clips offered. */
function rankingOf(parts: readonly Part[], offered: readonly string[]): readonly string[] {
  for (const { decision } of parts) {
    const ids = (decision?.motions ?? []).filter((id) => offered.includes(id))
    if (ids.length > 0) return ids
  }
  return []
}
