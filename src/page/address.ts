import { isRecord } from '../skeleton/record'
import { type Quality, renderingQuality } from '../stage/quality'

/** A look as somebody proposes it. What of it she can show, her options library decides. */
export type ProposedLook = Readonly<Record<string, unknown>>

/** What the app says in the page's address. */
export interface PageAddress {
  /** The character's folder. */
  readonly slug: string
  /** The look the app kept for her, or null. */
  readonly look: ProposedLook | null
  readonly quality: Quality
  /** The display's refresh rate; 0 when the app gives none. */
  readonly hz: number
  readonly countFrames: boolean
}

const SLUG = /^[a-z0-9_-]{1,40}$/
const BUILT_IN = 'puppy'

/** Reads the address; whatever can't be used counts as missing. */
export function readAddress(search: string): PageAddress {
  const parameters = new URLSearchParams(search)
  const slug = parameters.get('character') ?? ''
  const hz = Number(parameters.get('hz'))
  return {
    slug: SLUG.test(slug) ? slug : BUILT_IN,
    look: readLook(parameters.get('look')),
    quality: renderingQuality(parameters.get('quality')),
    hz: Number.isNaN(hz) ? 0 : Math.min(240, Math.max(0, hz)),
    countFrames: parameters.has('frames'),
  }
}

function readLook(text: string | null): ProposedLook | null {
  try {
    const look: unknown = JSON.parse(text ?? 'null')
    return isRecord(look) ? look : null
  } catch {
    return null
  }
}
