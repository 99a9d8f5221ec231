import { list, text } from './clean-input'

/** One line of the conversation. */
export interface HistoryRow {
  /** "assistant" for her; anything else is the user. */
  readonly role: string
  readonly text: string
}

/** How much of each text the service reads, in characters. */
export const LIMITS = Object.freeze({ character: 40, earlier: 400, user: 1200, reply: 2000 })

/** The last turns as a question tells them, oldest first. */
export const earlierTurns = (history: readonly HistoryRow[] | undefined, most: number) =>
  list(history)
    .slice(-most)
    .map((row) => ({
      speaker: row.role === 'assistant' ? 'assistant' : 'user',
      said: text(row.text, LIMITS.earlier),
    }))
