/** What an order begins with that is told and said back as easily. */
export const VERBS: ReadonlySet<string> = new Set(
  `act bend blow bounce bow change clap come cross dance do dress fold get give go hold hop hug jump kick kneel lean lie lift
  look lower make move nod pose put raise relax roll run show shrug sit smile spin squat stand step stop stretch strike swap
  switch take touch try turn twirl walk wave wear wink`.split(/\s+/),
)

/**
 * Pairs are cut at a comma and whatever blank follows it, so the list may run over a line break.
 * `past` looks here first: without "put put" its rule would give "putted".
 */
const PAST = new Map(
  `blow blew,come came,do did,get got,give gave,go went,hold held,kneel knelt,lie lay,make made,put put,run ran,sit sat,
  spin spun,stand stood,strike struck,take took,wear wore`
    .split(/,\s*/)
    .map((pair) => pair.split(' ') as [string, string]),
)

/** "Sitting", "waving", "lying". */
export const ongoing = (verb: string): string =>
  `${doubled(verb)
    .replace(/ie$/, 'y')
    .replace(/([^e])e$/, '$1')}ing`

/** "Sat", "waved". */
export const past = (verb: string): string => PAST.get(verb) ?? `${doubled(verb).replace(/e$/, '')}ed`

/** "Sits", "touches". */
export const present = (verb: string): string => `${verb}${/(?:s|sh|ch|o)$/.test(verb) ? 'es' : 's'}`

/**
 * Doubles the last letter after a single vowel, in words of one syllable: "hop" gives "hopp",
 * hence "hopping" and "hopped". "Lean" has two vowels, "lift" ends in two consonants, and the w of
 * "bow" isn't among the letters, so these stay.
 */
const doubled = (verb: string): string =>
  /^[^aeiou]*[aeiou][bdglmnpt]$/.test(verb) ? verb + verb.at(-1) : verb
