import type { RunNumber } from './count-runs'
import { ruleMarkers } from './english-chinese-lists'
import { lexMarkers } from './lex-markers'
import type { Languages } from './list-languages'
import type { FoundMarker, ListMarker } from './list-marker'

export interface ListStanding {
  /** An item was counted a moment ago. */
  readonly near: boolean
  /** Items may still follow. */
  readonly open: boolean
  /** It is a list beyond doubt. */
  readonly sure: boolean
}

export interface MarkerOptions {
  /** The list is near, open and sure. */
  readonly listing?: boolean
  readonly open?: boolean
  readonly sure?: boolean
  /** Found from the text when left out. */
  readonly langs?: Languages
  /** The clause is one number of a count that is said as it goes. */
  readonly run?: Pick<RunNumber, 'at' | 'len' | 'n'> | null
}

/** What makes a clause part of a spoken list: the list word nearest its start, if any. */
export function listMarker(text: string, options: MarkerOptions = {}): ListMarker | null {
  const { listing = false, open = listing, sure = false, langs, run } = options
  const standing: ListStanding = { near: listing, open, sure }
  const found = [...ruleMarkers(text), ...lexMarkers(text, langs)].filter((marker) =>
    admitted(marker, standing, text),
  )
  const markers: ListMarker[] = found.map(({ kind, n, at, len, strong, ends }) => ({
    ...{ kind, n, at, len, strong, ...(ends && { ends }) },
  }))
  if (run) markers.push({ kind: 'item', n: run.n, at: run.at, len: run.len, strong: true })
  if (markers.length === 0) return null
  const best = markers.reduce((best, marker) => (beats(marker, best) ? marker : best))
  const { at, len } = best
  const ends = markers.some((other) => other.ends && other.at < at + len && at < other.at + other.len)
  return ends ? { ...best, ends } : best
}

const pause = /^\s*[,:，：、،]/

/** Words that go on with a list or end it are common elsewhere. */
function admitted(marker: FoundMarker, { near, open, sure }: ListStanding, text: string): boolean {
  if (!marker.within) return true
  if (!open) return false
  if (marker.sure) return sure || near
  if (marker.kind !== 'next') return true
  return near || sure || pause.test(text.slice(marker.at + marker.len))
}

function beats(marker: ListMarker, best: ListMarker): boolean {
  if (marker.at !== best.at) return marker.at < best.at
  if (marker.strong !== best.strong) return marker.strong
  return marker.len > best.len
}
