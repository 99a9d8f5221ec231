/** Matches English phrases as whole words and Chinese ones anywhere. Both are sources of patterns; case never counts. */
export const phrases = (english: string, chinese = ''): RegExp =>
  new RegExp(`\\b(?:${english})\\b${chinese && `|${chinese}`}`, 'i')

/** The source of a pattern that matches one of several, each a pattern itself. */
export const oneOf = (...patterns: readonly string[]): string => `(?:${patterns.join('|')})`
