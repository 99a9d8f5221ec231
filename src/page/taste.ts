import type { TasteEntry, TasteMemory } from '../body/stylist'
import { dated, newestFirst } from '../poses/studio/kept'
import { isRecord } from '../skeleton/record'
import { type StoreReply, store } from './bridge'

const KEPT = 24 // entries of each kind

/** What the user liked and passed over for this character. The app keeps it; the page has a copy. */
export class Taste implements TasteMemory {
  private liked: readonly TasteEntry[] = []
  private passed: readonly TasteEntry[] = []

  constructor(private readonly slug: string) {}

  /** Reads the app's memory. Never fails: refused, the copy stays as it is. */
  async load(): Promise<void> {
    const reply: StoreReply = await store({ method: 'taste-get', slug: this.slug })
    if (!reply.ok || !isRecord(reply.value)) return
    this.liked = entries(reply.value.liked)
    this.passed = entries(reply.value.passed)
  }

  recent(): { liked: string[]; passed: string[] } {
    return { liked: this.liked.flatMap(inWords), passed: this.passed.flatMap(inWords) }
  }

  add(kind: 'liked' | 'passed', entry: TasteEntry): void {
    this[kind] = [entry, ...this[kind]].slice(0, KEPT)
    store({ method: 'taste-add', slug: this.slug, kind, entry: dated(entry) })
  }
}

const entries = (value: unknown): TasteEntry[] =>
  Array.isArray(value) ? newestFirst(value.filter(isRecord)) : []

function inWords({ description, title }: TasteEntry): string[] {
  const words = description || title
  return words ? [words] : []
}
