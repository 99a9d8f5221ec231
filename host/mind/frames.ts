import { isChinese } from '../../src/companion/normalize-request'
import { bare } from './features'
import type { Examples } from './read-examples'
import { ongoing, past, present, VERBS } from './verbs'

/** How many orders are tried in each sentence that has room for one. */
const TRIED = 30
/** From one order to the next that is tried: far enough that they want different things of her. */
const STEP = 7919
/** How long an order may be that fits anywhere. */
const SHORT = { words: 6, signs: 6 }

/** What is said to her alone. */
const TO_HER = /\b(?:you|your|yourself|please|me)\b|[你请吧吗我了]/
/** What is left of an order is a thing: "a red dress", "a backflip". */
const THINGS: Readonly<Record<string, RegExp>> = {
  wear: /^(?:put on|wear|try on) (?=(?:an?|some|the) )/,
  thing: /^(?:do|perform|strike|take) (?=an? )/,
}

/**
 * Sentences with all sorts of orders in them, for those with room for one: "my doctor told me to {do}". Those of "ask" are
 * still for what the order is for.
 */
export function filledIn(frames: Examples, orders: Examples): Examples {
  const all = Object.entries(orders).flatMap(([want, said]) =>
    said.map((order) => ({ want, order: bare(order) })).filter(({ order }) => fits(order)),
  )
  const filled: Record<string, string[]> = {}
  let tried = 0
  for (const [option, sentences] of Object.entries(frames)) {
    for (const sentence of sentences) {
      const [room, form] = /\{(\w+)\}/.exec(sentence) ?? ['', '']
      const fillers = all.filter(
        ({ order }) => isChinese(order) === isChinese(sentence) && (THINGS[form]?.test(order) ?? true),
      )
      for (const end = tried + TRIED; tried < end; tried++) {
        const { want, order } = fillers[(tried * STEP) % fillers.length]
        const meant = option === 'ask' ? want : option
        filled[meant] ??= []
        filled[meant].push(sentence.replace(room, inForm(form, order)))
      }
    }
  }
  return filled
}

function fits(order: string): boolean {
  const words = order.split(' ')
  if (TO_HER.test(order)) return false
  return isChinese(order) ? order.length <= SHORT.signs : VERBS.has(words[0]) && words.length <= SHORT.words
}

function inForm(form: string, order: string): string {
  if (THINGS[form]) return order.replace(THINGS[form], '')
  const inflected = { doing: ongoing, did: past, does: present }[form]
  return inflected ? order.replace(/^\w+/, inflected) : order
}
