const MARKS = /[.!?,，。！？\s]+$/

/** Ways of asking before an English request, the first of them that fits. */
const LEAD_IN = new RegExp(
  `^(?:${[
    '(?:(?:hey|hi|hello) )?zov\\b[,，:]? ',
    '(?:please|pls|plz|ok|okay|and|then|now|so|well(?! done)|just|maybe|perhaps),? ',
    "(?:can|could|would|will)(?:n't| not)? (?:you|u) (?!mind\\b)|can't (?:you|u) |why (?:don't you|not) ",
    "(?:i want|i need|i would like|i'd (?:like|love))(?: for)? (?:you|her|zov) to ",
    '(?:have|make) (?:zov|her) ',
  ].join('|')})`,
)
const SIGN_OFF = /(?:[,，]? (?:please|pls|plz|thanks|thank you|zov))+$/

/** "Would you mind coming closer": the verb of what follows stands in another form. */
const MIND = /^(?:do|would|will) (?:you|u) mind (?:just )?(\w+)ing\b/
/** A verb's plain form, from what is left without "-ing": com-, stepp-, wav-. */
export const verbOf = (stem: string): string =>
  /(?:[^aeiou][aeiou][kv]|com|danc|smil)$/.test(stem) ? `${stem}e` : stem.replace(/([bdgmnprt])\1$/, '$1')

/** The same before a Chinese one; it goes with the marks after it, and never alone. */
const CHINESE_LEAD_IN = new RegExp(
  `^(?:${[
    '嗯+|呃+|哦|啊|那么|那就|那|好的|好啊|好呀|好|行|请|麻烦|帮我|给我|替我|为我|给你|为你|替你',
    // 你能 alone would leave the refusal 不能 of 你能不能. Asked for with 不能…吗 it is none either.
    '你?(?:能不能|会不会|可不可以|能否|可否|不能(?=.+吗$)|可以|能(?!不能)|会(?!不会))|你|来|快点|快|现在',
    '一?[个段支曲]|做一?[个下次]',
  ].join('|')})[,，、。!！ ]*(?=[^,，、。!！ ])`,
)
const CHINESE_TAG =
  /(?:好吗|好不好|可以吗|行吗|行不行|可不可以|怎么样|给我看看|给我看|给你看看|给你看|让我看看|来看看|看看)$/
const PARTICLES = /[吧呀呢啊哦嘛吗啦呗哈嘿]+$/
/** 挥挥手 asks for the same as 挥手. */
const DOUBLED = /([挥跳比打摆])\1(?=手|舞|心|招呼)/g

const HESITATION = /\b(?:uh+|um+|er|erm|hmm+)\b[.,…]*|…|\.{2,}/gi

/** A single Chinese character makes a text Chinese. */
export const isChinese = (text: string): boolean => /[\u3400-\u9fff]/.test(text)

/** A text with one kind of apostrophe and single blanks. */
export const plain = (text: string): string =>
  text.normalize('NFKC').replace(/[‘’]/g, "'").replace(/\s+/g, ' ').trim()

/** A spoken line without its "um", "er…" and pauses. */
export const withoutHesitation = (line: string): string => plain(plain(line).replace(HESITATION, ' '))

/** A line may end on one of these before her name: "come closer Sarah". "Good job Sarah" orders nothing. */
const ENDINGS = 'down|up|closer|back|again|now|me|here|please|it|that|over'

/** A line without her name where she is spoken to: "hey Sarah, come closer". In "who is Sarah" it stays. */
export function withoutName(line: string, name: string): string {
  const called = name.toLowerCase().replace(/[^\p{L}\d ]/gu, '')
  if (!called) return line
  return line
    .replace(new RegExp(`^\\s*(?:(?:hey|hi|hello|ok|okay|oh) )?${called}\\b[,!.]* (?=\\S)`, 'iu'), '')
    .replace(new RegExp(`(?:,|( (?:${ENDINGS})),?) ${called}(?=[.!?]*$)`, 'iu'), '$1')
}

/** A line reduced to what it asks for: lower case, without politeness and the words that only ask. */
export function normalizeRequest(text: string): string {
  let line = plain(text).toLowerCase().replace(MARKS, '')
  line = repeat(line, 5, (rest) => rest.replace(LEAD_IN, ''))
  line = line.replace(MIND, (_, stem: string) => verbOf(stem))
  line = line
    .replace(SIGN_OFF, '')
    // What a transcript makes of them.
    .replace(/\bcusor\b|\bcurser\b/g, 'cursor')
    .replace(/\bkong[ -]?fu\b/g, 'kung fu')
  line = repeat(line, 6, (rest) => rest.replace(CHINESE_LEAD_IN, ''))
  line = repeat(line, 3, (rest) => rest.replace(CHINESE_TAG, '').replace(PARTICLES, '').replace(MARKS, ''))
  return line.replace(DOUBLED, '$1')
}

function repeat(line: string, most: number, step: (line: string) => string): string {
  for (let i = 0; i < most; i++) line = step(line)
  return line
}
