import type { LookRecord } from '../looks/look-record'
import type { Feeling } from './acted-feelings'
import type { Studio } from './body-intent'

/** What became of one request. */
export interface StyleResult {
  readonly ok: boolean
  /** Her line about it. */
  readonly text: string
  /** A newer request came first: there is nothing to say. */
  readonly cancelled?: true
  /** Her line asks whether to save this. */
  readonly asks?: Studio
  /** The look on show. */
  readonly look?: LookRecord
  /** The titles of a show's looks. */
  readonly show?: readonly string[]
  readonly act?: Feeling
  /** The library pose of a photo, and the id that the photo is kept under. */
  readonly pose?: string
  readonly photo?: string
  /** The style that she offers to change into. */
  readonly offer?: string
}

export const done = (text: string, more: Partial<StyleResult> = {}): StyleResult => ({
  ok: true,
  text,
  ...more,
})
export const failed = (text: string): StyleResult => ({ ok: false, text })
export const CANCELLED: StyleResult = Object.freeze({ ok: false, text: '', cancelled: true })
