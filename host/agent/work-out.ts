import { type Language, worded } from '../../src/body/sentence'

const NUMBERS: readonly (readonly string[])[] = [
  'zero one two three four five six seven eight nine ten eleven twelve'.split(' '),
  [...'零一二三四五六七八九十'],
]
/** "Fifteen percent of eighty" as "15/100*80". */
const IN_FIGURES: readonly (readonly [RegExp, string])[] = [
  ...NUMBERS.flatMap((words) =>
    words.map((word, i) => [new RegExp(/\w/.test(word) ? `\\b${word}\\b` : word, 'gi'), `${i}`] as const),
  ),
  [/(?<=\d),(?=\d{3})/g, ''],
  // "Half four" is a time.
  [/(?:\bhalf of|(?<=\bwhat(?:['’]?s| is) )half) (?=\d)/gi, '1/2*'],
  [/ ?(?:%|per ?cent) of /gi, '/100*'],
  [/ times | multiplied by |(?<=\d) ?[x×乘]以? ?(?=\d)/gi, '*'],
  [/ divided by |(?<=\d) ?[÷除]以? ?(?=\d)/gi, '/'],
  [/ plus |(?<=\d) ?加上? ?(?=\d)/gi, '+'],
  [/ (?:minus|take away) |(?<=\d) ?减去? ?(?=\d)/gi, '-'],
]
/** "Thirty five" and "two hundred" are left alone: half a number would make a wrong sum. */
const SUM = /(?<!(?:hundred|thousand|million|[nrfxh]ty).*)\d+(?:\.\d+)?(?: ?[-+*/] ?\d+(?:\.\d+)?)+/
/** What binds least comes first. */
const STEPS: readonly (readonly [string, (a: number, b: number) => number])[] = [
  ['+', (a, b) => a + b],
  ['-', (a, b) => a - b],
  ['*', (a, b) => a * b],
  ['/', (a, b) => a / b],
]
const resultOf = (sum: string, [step, ...closer] = STEPS): number =>
  step
    ? sum
        .split(step[0])
        .map((part) => resultOf(part, closer))
        .reduce(step[1])
    : Number(sum)

/** Her answer to a sum; empty when a line asks for none. */
export function sumIn(line: string, lang: Language): string {
  const text = IN_FIGURES.reduce((figures, [words, marks]) => figures.replace(words, marks), line)
  const [sum] = SUM.exec(text) ?? []
  const result = sum ? resultOf(sum) : Number.NaN
  const said = result.toLocaleString('en-GB', { maximumFractionDigits: 2 })
  return Number.isFinite(result) ? worded(lang, `That makes ${said}.`, `等于${said}。`) : ''
}

const ZONES = Intl.supportedValuesOf('timeZone')
const cityOf = (zone: string): string => zone.split('/').at(-1)!.replaceAll('_', ' ').toLowerCase()

/** Her answer to a question about the time, here or in a large city, or about the day; empty where she can't tell. */
export function timeIn(line: string, lang: Language, now = new Date()): string {
  const locale = lang === 'zh' ? 'zh-CN' : 'en-GB'
  const timeZone = ZONES.find((zone) => line.toLowerCase().includes(` in ${cityOf(zone)}`))
  const time = now.toLocaleTimeString(locale, { timeStyle: 'short', timeZone })
  // A place that she doesn't know has another time than here.
  if (timeZone || /\btime\b(?!.* in (?!the\b|there\b))|^(?:请问|现在|是)*几点/i.test(line))
    return worded(lang, `It’s ${time}.`, `${time}。`)
  if (!/day\b|\b(?:date|year)\b|星期|周几|几[月号]|哪年/i.test(line)) return ''
  const day = new Date(now)
  day.setDate(now.getDate() + Number(/tomorrow|明天/i.test(line)) - Number(/yesterday|昨天/i.test(line)))
  const date = day.toLocaleDateString(locale, { dateStyle: 'full' })
  return worded(lang, `That’s ${date}.`, `${date}。`)
}

const WORD = "(\\p{L}[\\p{L}'’-]*)"
/** What a name follows: "he's called Biscuit". */
const CALLED = new RegExp(`\\b(?:called|named|name(?:['’]?s| is)) ${WORD}`, 'iu')
const OWN = new RegExp(
  `\\b(?:my name(?:['’]?s| is)|call me|I['’]?m(?= \\p{Lu})|[Ii]t['’]?s(?= \\p{Lu})) ${WORD}`,
  'u',
)
/** Whose name a question is about: "what's my hamster's name". */
const WHOSE = /\bmy (\w+?)(?:['’]?s)? (?:name|called)\b|\bmy (name)\b/i

/** "He's called Bryn" is about whom the lines before spoke of. */
const LEANS = /\b(?:s?he|it|they)(?:['’]?s|['’]?re| is| are) (?:called|named)\b/i
const BEFORE = 2 // lines

/** The name that a question asks for, of the user or of whom he has told about; empty where he hasn't said it. */
export function nameIn(question: string, told: readonly string[]): string {
  const [, whose, own] = WHOSE.exec(question) ?? []
  if (!whose && !own) return ''
  const named = new RegExp(`\\b${whose}\\b`, 'i')
  const beside = new RegExp(`\\b${whose},? (?=\\p{Lu})${WORD}`, 'u')
  const names = told.flatMap((line, i) => {
    if (own) return OWN.exec(line)?.[1] ?? []
    const about = LEANS.test(line) ? told.slice(Math.max(0, i - BEFORE), i + 1) : [line]
    return about.some((one) => named.test(one)) ? ((CALLED.exec(line) ?? beside.exec(line))?.[1] ?? []) : []
  })
  return (names.at(-1) ?? '').replace(/^./u, (first) => first.toUpperCase())
}
