import type { FoundMarker, MarkerKind } from './list-marker'

const NUMBERS = ['one', 'two', 'three', 'four', 'five', 'six', 'seven', 'eight', 'nine', 'ten']
const ORDINALS = [
  ...['first', 'second', 'third', 'fourth', 'fifth'],
  ...['sixth', 'seventh', 'eighth', 'ninth', 'tenth'],
]
export const NUMERALS = '一二三四五六七八九十'
const CIRCLED = '①②③④⑤⑥⑦⑧⑨⑩'

export const ONE_TO_TEN = NUMBERS.join('|')
/** As a Chinese ordinal or amount is written. */
export const COUNT = `(?:[${NUMERALS}两]{1,3}|\\d{1,2})`

const pronounAfter = new RegExp(
  `\\b(?:${ORDINALS.join('|')}|last|next|other|only|this|that|which|no|any|every|each|some)\\s*$`,
  'iu',
)

/** Whether the next word from a character on is a "one" that counts nothing, as in "the fourth one". */
export function isPronoun(text: string, at: number): boolean {
  return /^\s*one\b/iu.test(text.slice(at, at + 8)) && pronounAfter.test(text.slice(Math.max(0, at - 12), at))
}

const NOUN_CN =
  '建议|意见|原因|理由|方面|方法|步骤|事情|事|要点|问题|办法|好处|原则|技巧|因素|目标|部分|想法|注意事项|特点|优点|缺点|重点|习惯|秘诀|阶段|点'
const NOUN_EN =
  'things|reasons|ways|steps|points|options|ideas|tips|questions|rules|parts|tricks|suggestions|benefits|problems|lessons|mistakes|habits|factors|stages|kinds|types|facts|secrets'
const NOUN_LAST = 'one|thing|point|step|tip|idea|reason|option|rule|question|way|part|item|lesson'

/** What a clause may open with before its list word. */
const LEAD = '\\s*(?:(?:and|so|now|okay|ok|well|also)[\\s,]+|(?:那么|好|而|那|嗯|还有|另外|接下来)[，,\\s]*)?'
const AND = '\\s*(?:and\\s+)?'

/** "Also at the weekend" adds to an item; it is none of its own. */
const PLACING = 'after|as|at|because|before|by|during|for|from|if|in|on|to|when|while|with|without'

/** What makes of 第 a day, a time or a floor instead of an item. A numeral here means that the number goes on. */
const NO_ITEM = `[次天名年眼时期代届手季集章页位层排行秒分号批轮场周月声句课节部本张任${NUMERALS}]|印象`

interface Rule {
  readonly kind: MarkerKind
  /** Its first group is what comes before the marker, the second the marker itself. */
  readonly regex: RegExp
  /** The number, where the marker doesn't say it. */
  readonly n?: number
  readonly weak?: boolean
  /** It counts only inside a list, */
  readonly within?: boolean
  /** or only in one that is sure. */
  readonly sure?: boolean
  /** It may end what has arrived. */
  readonly ends?: boolean
}

type Traits = Omit<Rule, 'kind' | 'regex'>

const en = (kind: MarkerKind, pattern: string, traits?: Traits): Rule => ({
  ...{ kind, regex: new RegExp(pattern, 'iu'), ...traits },
})
/** These know the English leads in small letters only. */
const cn = (kind: MarkerKind, pattern: string, traits?: Traits): Rule => ({
  ...{ kind, regex: new RegExp(pattern, 'u'), ...traits },
})

const RULES: readonly Rule[] = [
  // Not after 第: "the second question" doesn't say that there are two.
  cn('announce', `(^|[^\\d第两${NUMERALS}])(${COUNT})\\s*[个件条种步项大]小?(?:${NOUN_CN})`),
  cn('announce', '([有说讲这]|以下|下面)([两二三四五六七八九十])点(?![钟半多])'),
  en('announce', `(^|[^\\w.])(${ONE_TO_TEN}|\\d{1,2})\\s+(?:[a-z]+\\s+)?(?:${NOUN_EN})\\b`),
  cn('item', `^(\\s*)([${CIRCLED}])`),
  cn('item', `^(\\s*[(（])(\\d{1,2}|[${NUMERALS}])[)）]`),
  cn('item', '^(\\s*)(\\d{1,2})[.)）、:：](?!\\d)'),
  cn('item', `^(\\s*)([${NUMERALS}])[、．.，,：:。！？!?](?!\\d)`),
  cn('item', `^(${LEAD}第)(${COUNT})(?:[个点条步件种项是呢，、,：:\\s]|方面)`),
  cn('item', `(第)(${COUNT})(?:[点条步项，、,：:]|个?方面)`),
  cn('item', `^(${LEAD}第)(${COUNT})(?=[\\u3400-\\u9fff])(?!${NO_ITEM})`),
  cn('item', `^(${LEAD}第)(${COUNT})\\s*$`, { within: true, ends: true }),
  cn('last', '()(最后)一[点个条步项件]'),
  cn('item', '()(首)先', { n: 1 }),
  cn('item', '()(其)次', { n: 2 }),
  cn('item', `(其)([${NUMERALS}])[是，、,：:\\s]`),
  cn('item', `^(${LEAD})([${NUMERALS}])是`),
  cn('item', `^(${LEAD})(再次)[，,：:、\\s]`, { within: true, n: 3 }),
  cn('last', `^(${LEAD})(最后)`, { within: true }),
  en('item', `(\\bnumber\\s+)(${ONE_TO_TEN}|\\d{1,2})\\b`),
  en('item', `^(${AND})(${ONE_TO_TEN})\\s*(?:[:,.)–!?;…]|-(?!\\w)|$)`),
  en('last', '()\\b(lastly|last but not least|last of all)\\b'),
  en('last', `^(${AND})(finally)\\b`, { within: true }),
  en('last', `^(${AND}(?:(?:the|my)\\s+)?)(last)(?:\\s*[,:]|\\s+(?:${NOUN_LAST})\\b)`, { within: true }),
  en(
    'next',
    `^(${AND})(then|next|also(?!\\s+(?:${PLACING})\\b)|another|plus|after that|besides|on top of that|the next one|the other one)\\b`,
    { within: true, weak: true },
  ),
  cn('next', '^(\\s*)(然后|接着|接下来|另外|此外|还有|再者|再就是)', { within: true, weak: true }),
  en('item', `^(${AND})(${ONE_TO_TEN})\\s+(?:is|was|would be|could be|will be)\\b`, {
    ...{ within: true, sure: true, weak: true },
  }),
]

/** Every list word that English and Chinese rules find in a clause, in the order in which they count. */
export function ruleMarkers(text: string): FoundMarker[] {
  return RULES.flatMap((rule) => markerOf(rule, text) ?? []).concat(ordinalMarker(text) ?? [])
}

function markerOf(
  { kind, regex, n, weak, within = false, sure = false, ends }: Rule,
  text: string,
): FoundMarker | null {
  const match = regex.exec(text)
  if (!match) return null
  const [, before, word] = match
  const number = kind === 'next' || kind === 'last' ? 0 : (n ?? valueSaid(word))
  if (kind === 'announce' && number < 2) return null
  const place = { at: match.index + before.length, len: word.length }
  return { kind, n: number, ...place, strong: !weak, within, sure, ...(ends && { ends }) }
}

const MONTHS = 'january|february|march|april|may|june|july|august|september|october|november|december'
const ordinal = new RegExp(
  `\\b(first(?:ly|\\s+of\\s+all|\\s+off)?|(?:second|third|fourth|fifth)(?:ly)?|${ORDINALS.slice(5).join('|')})\\b`,
  'giu',
)
const notAfter = new RegExp(
  `^(?:[-‐]|\\s+(?:times?|hand|sight|place|floor|half|grade|class|language|nature|world|date|name|person|impression|love|glance|look|of\\s+(?:${MONTHS}))\\b)`,
  'iu',
)
const notBefore = /(?:^|\W)(?:at|a|one|per|each|every|split|in\s+a)\s+$/iu
const leadOnly = new RegExp(`^${LEAD}$`, 'iu')
const leadAndArticle = new RegExp(`^${LEAD}(?:the|my)\\s+$`, 'iu')
const listNoun = /^\s+(?:thing|point|reason|step|one|tip|idea|option|rule|part|question|way|lesson)\b/iu

/** The first English ordinal that is no time, place, date or moment. */
function ordinalMarker(text: string): FoundMarker | null {
  for (const { 0: word, index: at } of text.matchAll(ordinal)) {
    const after = text.slice(at + word.length, at + word.length + 40)
    if (notAfter.test(after) || notBefore.test(text.slice(Math.max(0, at - 40), at))) continue
    const before = text.slice(0, at)
    const told = /^\s+is\b/iu.test(after) && leadAndArticle.test(before)
    const strong = told || leadOnly.test(before) || listNoun.test(after)
    return { kind: 'item', n: valueSaid(word), at, len: word.length, strong, within: false, sure: false }
  }
  return null
}

/** The number that a word, a Chinese count or figures say; 0 for anything else. */
function valueSaid(word: string): number {
  if (/^\d+$/.test(word)) return Number(word)
  const circled = CIRCLED.indexOf(word)
  if (circled >= 0) return circled + 1
  const english = word.toLowerCase().replace(/ly$|\s+of\s+all$|\s+off$/, '')
  return Math.max(NUMBERS.indexOf(english), ORDINALS.indexOf(english)) + 1 || chineseValue(word)
}

function chineseValue(word: string): number {
  const [first, second, third] = [...word].map((numeral) =>
    numeral === '两' ? 2 : NUMERALS.indexOf(numeral) + 1,
  )
  if (second === undefined) return first
  if (first === 10) return 10 + second
  return second === 10 ? 10 * first + (third ?? 0) : 0
}
