/** Whom one can be with, by the name of her folder. */
export const CHARACTERS: ReadonlyMap<string, string> = new Map([
  ['puppy', 'Puppy'],
  ['sarah', 'Sarah'],
])

export const nameOf = (slug: string): string =>
  CHARACTERS.get(slug) ?? slug.charAt(0).toUpperCase() + slug.slice(1)
