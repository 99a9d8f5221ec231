/** What words stand for, the first that fits a line. */
export type Words<T> = readonly (readonly [RegExp, T])[]

export const find = <T>(words: Words<T>, line: string): T | undefined =>
  words.find(([pattern]) => pattern.test(line))?.[1]

export const AMOUNTS: Words<string> = [
  [/\b(little|bit|slightly|a touch|tad)\b/, 'little'],
  [/\b(lot|much|far|high|way)\b/, 'lot'],
]

/** How far a line sends a part. So little is seen of a hand or her head that they go one size further than said. */
export function amountOf(line: string, part = ''): string | undefined {
  const said = find(AMOUNTS, line)
  if (!/Hand|head/.test(part)) return said
  return said === 'little' ? 'some' : 'lot'
}

const WAYS: Words<string> = [
  [/\b(raise|lift|higher|up|bend)\b/, 'up'],
  [/\b(lower|drop|down)\b/, 'down'],
  [/\b(forwards?|front|ahead)\b/, 'forward'],
  [/\b(back|backwards?)\b/, 'back'],
  [/\b(out|outwards?|wider|apart|away|spread|open|sideways|side)\b/, 'out'],
  [/\b(in(?! (the|front|your))|inwards?|closer|together)\b/, 'in'],
]

const SIDEWAYS = /\b(left|right)\b(?! (?:hand|arm|palm|fist|elbow|foot|leg|knee|heel)s?\b)/

/** The way that a line sends a hand or a foot: for the left one, to the left is out. */
export function wayOf(line: string, part = ''): string | undefined {
  const [, side] = SIDEWAYS.exec(line) ?? []
  const [, own] = /^(left|right)/.exec(part) ?? []
  return find(WAYS, line) ?? (side && own && (side === own ? 'out' : 'in'))
}

/** Where her head or her torso turns. */
export const TURNS: Words<string> = [
  [/\b(tilt|lean|bend)\b.*\bleft\b/, 'tiltLeft'],
  [/\b(lean|bend)\b.*\b(right|side)\b/, 'tiltRight'],
  [/\btilt\b(?!.*\b(back|forward|up|down))/, 'tiltRight'],
  [/\bleft\b/, 'left'],
  [/\bright\b/, 'right'],
  [/\b(chest out|raise|lift|higher|up|arch|straighten|(?<!your )back|backwards?|sky|ceiling)\b/, 'up'],
  [
    /\b(slouch|hunch|tuck|bow|lower|drop|down|forwards?|over(?! (there|your|the)\b)|floor|ground|feet|toes)\b/,
    'down',
  ],
]
