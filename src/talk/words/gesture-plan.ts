import { type GestureId, isGesture, localGesture } from '../gestures/meaning-gestures'
import { type Languages, languagesOf } from '../lists/list-languages'
import type { ListMarker } from '../lists/list-marker'
import { type ListStanding, listMarker, type MarkerOptions } from '../lists/list-markers'
import { type Clause, clauses } from './clauses'

/** How many clauses may pass after a count. */
export const LIST = Object.freeze({
  near: 3,
  open: 12,
  /** While fewer items were counted than announced. */
  announced: 24,
})

/** A list as it goes on over the sentences of one reply. Planning a clause changes it. */
export interface CountedList {
  /** The last item counted; 0 before any. */
  n: number
  /** Clauses since the last count. */
  since: number
  /** The hand she counts on. */
  side: 'l' | 'r'
  /** How many items it has, once she has said so or come to the last one; 0 until then. */
  total: number
  /** The decision service takes it for a list, too. */
  confirmed: boolean
  /** What the reply was spoken in so far. */
  langs?: Languages
}

/** What one clause gives her hands to do. */
export interface ClauseGesture {
  readonly gesture: GestureId
  /** The number shown, from 1. */
  readonly count?: number
  readonly side?: 'l' | 'r'
  readonly marker?: Pick<ListMarker, 'at' | 'len' | 'strong' | 'kind'>
  /** It may yet turn out to be no item. */
  readonly unsure?: true
}

export type ClausePlan = Clause & ClauseGesture

/** The decision service's choice for each clause of a text, and the list place it gives it, 1 to 5. */
export interface GestureAnswer {
  readonly gestures: readonly (string | null | undefined)[]
  readonly items?: readonly (number | null | undefined)[]
}

export interface PlanOptions extends Pick<MarkerOptions, 'langs'> {
  readonly run?: Clause['run'] | null
  /** The clause's place in its text. */
  readonly index?: number
  readonly list?: CountedList
  /** The decision service's gesture and list place for the clause. */
  readonly chosen?: string | null
  readonly item?: number | null
}

export function newList(side: 'l' | 'r' = 'r'): CountedList {
  return { n: 0, since: 9, side, total: 0, confirmed: false }
}

/** Whether she has counted as many items as the list has. */
export function isComplete({ n, total }: CountedList): boolean {
  return total > 0 && n >= total
}

/** A list whose length nobody knows never ends; it fades as clauses pass without a count. */
export function listState(list: CountedList): ListStanding {
  if (isComplete(list)) return { near: false, open: false, sure: false }
  const { n, since, total, confirmed } = list
  const near = since < LIST.near
  const announced = total > n && since < LIST.announced
  const open = near || (n > 0 && since < LIST.open) || announced
  return { near, open, sure: open && (n >= 2 || announced || confirmed) }
}

/** Plans every clause of a text. */
export function planClauses(
  text: string,
  chosen: GestureAnswer | null = null,
  list: CountedList = newList(),
): ClausePlan[] {
  const found = languagesOf(text)
  // An English sentence says nothing against the language of those before.
  if (found && (found.size > 0 || !list.langs)) list.langs = found
  const langs = found ?? list.langs ?? null
  return clauses(text, { max: Number.POSITIVE_INFINITY, langs }).map((clause, index) => ({
    ...clause,
    ...planClause(clause.text, {
      ...{ index, list, langs, run: clause.run },
      ...{ chosen: chosen?.gestures[index], item: chosen?.items?.[index] },
    }),
  }))
}

/** Plans one clause, and moves its list on. */
export function planClause(text: string, options: PlanOptions = {}): ClauseGesture {
  const { index = 0, list = newList(), run, langs, item } = options
  const { near, open, sure } = listState(list)
  const heard = listMarker(text, { listing: near, open, sure, run, langs })
  let chosen = isGesture(options.chosen) ? options.chosen : null
  const counted = chosen === 'count' ? (heard ?? listCandidate(text, { run, langs })) : null
  // It may see a list where the clause itself has no word of one.
  if (chosen === 'count' && !counted) chosen = null
  const marker = counted ?? heard
  if (counted && ruloConfirms(list, counted, item)) list.confirmed = true
  if (!marker || !(marker.strong || !chosen || chosen === 'count' || sure)) {
    list.since++
    return { gesture: chosen ?? localGesture(text, { index, listing: near, langs }) }
  }
  const follows = list.n > 0 && near && marker.n === list.n + 1
  return {
    gesture: 'count',
    count: count(list, marker),
    side: list.side,
    marker: { at: marker.at, len: marker.len, strong: marker.strong, kind: marker.kind },
    ...(!marker.strong && !sure && !counted && !follows && { unsure: true }),
  }
}

/** Moves the list on to the marker's item and gives the number she shows. */
function count(list: CountedList, marker: ListMarker): number {
  const shown = localIndex(marker, list)
  const announces = marker.kind === 'announce'
  list.n = announces ? 0 : shown
  if (announces || marker.kind === 'last') list.total = shown
  list.since = 0
  return shown
}

/** The list word that would count if the list were beyond doubt. */
export function listCandidate(
  text: string,
  { langs, run }: Pick<MarkerOptions, 'langs' | 'run'> = {},
): ListMarker | null {
  return listMarker(text, { listing: true, open: true, sure: true, langs, run })
}

/** The number that a marker shows in this list. */
export function localIndex({ n }: Pick<ListMarker, 'n'>, list: CountedList): number {
  return n > 0 ? n : list.n + 1
}

/** Whether the decision service's count tells that this is a list. Agreeing with an explicit word tells nothing. */
export function ruloConfirms(
  list: CountedList,
  marker: Pick<ListMarker, 'n' | 'strong'> | null | undefined,
  item: number | null | undefined,
): boolean {
  if (!marker || marker.strong) return false
  return !Number.isInteger(item) || item === localIndex(marker, list)
}

/** The fingers that a counting clause shows after `previous`. */
export function countOf(text: string, previous = 0): number {
  return listMarker(text, { listing: previous > 0 })?.n || previous + 1
}
