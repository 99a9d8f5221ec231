import { isRecord } from '../../skeleton/record'

/** An entry for the app's keeping, with the time when it was made: apps give entries back in whatever order. */
export const dated = <Entry extends object>(entry: Entry): Entry & { readonly at: number } => ({
  ...entry,
  at: Date.now(),
})

/** Entries that the app has kept, the newest first. Those without a time stay in the app's order, behind the others. */
export const newestFirst = <Entry>(entries: readonly Entry[]): Entry[] =>
  entries.toSorted((a, b) => timeOf(b) - timeOf(a))

const timeOf = (entry: unknown): number => (isRecord(entry) && Number(entry.at)) || 0
