import { isChinese } from '../companion/normalize-request'
import { isBareWish, ordersHer } from './order-form'
import { clausesSaid } from './said-clauses'
import { sentenceOf } from './sentence'

const ZH_MARKS = /[,.;!?，。；！？]+ */

/**
 * Whether a line of a call has the form of something that she is asked for. What a microphone that stays open hears is
 * mostly talk, and talk is full of clothes and of people who sit down. She acts by herself only on an order or a wish.
 * The voice model hands her whatever else is one.
 */
export function asksHer(text: string): boolean {
  const line = sentenceOf(text)
  if (!line) return false
  if (isChinese(line)) {
    const clauses = line.split(ZH_MARKS)
    return clauses.some(ordersHer) || isBareWish(clauses[0]!)
  }
  return clausesSaid(line).some(({ asks, text: clause }) => asks && ordersHer(clause)) || isBareWish(line)
}
