import { isRecord } from '../src/skeleton/record'

type Entry = Record<string, unknown>

/**
 * An entry of the browser's storage, or null where there is none. One that can't be used is put aside, and `told`
 * hears of it: it would keep her away at every start.
 */
export function keptEntry(
  key: string,
  told: () => void,
  isSound: (entry: Entry, text: string) => boolean = () => true,
): Entry | null {
  const text = localStorage.getItem(key)
  if (text === null) return null
  const entry = parsed(text)
  if (isRecord(entry) && isSound(entry, text)) return entry
  localStorage.removeItem(key)
  localStorage.setItem(`damaged:${key}`, text)
  told()
  return null
}

function parsed(text: string): unknown {
  try {
    return JSON.parse(text)
  } catch {
    return null
  }
}
