/** An address, or null when a text is none. Older phones can't tell without trying. */
export function addressOf(text: string, base?: URL): URL | null {
  try {
    return new URL(text, base)
  } catch {
    return null
  }
}
