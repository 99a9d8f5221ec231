/** A piece of a line that may be an order by itself. */
export interface Clause {
  readonly text: string
  /** Where in the line it stands. */
  readonly from: number
  readonly to: number
  /** It is to follow what stands before it: "and then". A mere "and" may only add to that. */
  readonly isAfter: boolean
}

/** "What would you wear then for the beach" is one question. */
const THEN =
  ',? ?\\b(?:and then|then(?! (?:for|with|to|if|please)\\b)|after that)\\b,? ?|[,，、]? ?(?:然后|接着|再(?![来见近远])) ?'
const AND = ',? and |[,;.!?]+ +|[，。；！？、] ?'
const BETWEEN = new RegExp(`(${THEN})|${AND}`, 'gi')

/** "Wave, come closer and then sit down" in its three clauses. */
export function clausesOf(line: string): readonly Clause[] {
  const clauses: Clause[] = []
  let from = 0
  let isAfter = false
  const end = (to: number) => {
    const text = line.slice(from, to).trim()
    if (text) clauses.push({ text, from, to, isAfter })
    // "Wave. Then sit down" has two marks between them.
    isAfter = text === '' && isAfter
  }
  for (const { 0: mark, 1: then, index } of line.matchAll(BETWEEN)) {
    end(index)
    from = index + mark.length
    isAfter ||= then !== undefined
  }
  end(line.length)
  return clauses
}
