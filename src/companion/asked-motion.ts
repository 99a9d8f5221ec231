import { avatarIntent } from './avatar-intent'
import {
  type ClipTable,
  hasMotionWords,
  longestName,
  motionNames,
  motionWords,
  wordsBeside,
} from './motion-names'
import { normalizeRequest, plain, withoutHesitation } from './normalize-request'

/** Lines that quote, deny, put off or teach a move. */
const TALK_ABOUT = new RegExp(
  `\\b(?:${[
    "not|don't|dont|never|stop|avoid|instead of|later|tomorrow",
    'said|says|told|wrote|quote|explain|describe|history|meaning',
    'write|teach|learn|tutorial|recipe|movie|video|song|lyrics',
  ].join('|')})\\b|不要|别跳|别做|不能|解释|历史|教程|电影|视频|歌词`,
)
const QUOTED = /^["'“”‘’`>]|```/

const OPENING = /^(?:do|play|show|perform|try|demonstrate)(?: me)?\b(?: (?:the|a|an|some)\b)? ?/
const KIND = / ?\b(?:motion|animation|gesture|pose)$/

/** Ways to invite her to a move, on the words and on the line as it was said: folding takes some openers away. */
const INVITING_WORDS = new RegExp(
  `^(?:(?:${[
    '(?:do|did) (?:you|u) know(?: how to)?',
    '(?:are|r) (?:you|u) (?:able to|good at)',
    "know|show|demonstrate|perform|try|do|play|let's|lets|(?:what|how) about",
  ].join('|')})\\b|你会|你能|会不会|能不能|来个|来一段|给我|给 ?me|表演|展示|试试|请)`,
)
const INVITING_LINE = new RegExp(
  `^(?:(?:can|could|would|will) (?:you|u)\\b|[ ,，。嗯呃哦啊那好的呀]*(?:${[
    '你会|你能|你可以|会不会|能不能|可不可以|来个|来一段|给我|给 ?me|帮我|表演|展示|试试|请|麻烦',
    '跳一?[个段支曲]|再[来做跳]',
  ].join('|')}))`,
  'i',
)

const EXACT = 2
const BARE = 1

/** "Stand up and wave" asks for the wave. */
const RISING = /^(?:please,? )?(?:stand|get) up(?:,? and(?: then)?|,? then|,) /i
/** "And wave", after whatever was asked before. */
export const GOING_ON =
  /^(?:(?:and|then|now|ok|okay|yes|great|so|first(?: of all)?|firstly|finally),? )+|^(?:首?先|最后)(?=[^来])/i
const GET_UP = /\b(?:(?:stand|get)(?: back)? up|up you get)\b(?! (?:for|to|comedy)\b)|站起来|起立/i

/** "Stop sitting around and dance". */
const UNSEATED =
  /\b(?:stop|quit|enough|no more) (?:sitting|kneeling|crouching|lying (?:down|around|there))\b|别[坐躺跪蹲]/i

/** Whether a line asks her to get up, whatever else it asks: afterwards she doesn't sit down again. */
export const asksToStand = (line: string): boolean =>
  UNSEATED.test(line) || (GET_UP.test(line) && !TALK_ABOUT.test(line.toLowerCase()))

/** The clip that a line asks for: "clip:" and its id. */
export function motionIntent(line: string, clips: ClipTable): string | null {
  const words = motionWords(line)
  if (!words || QUOTED.test(normalizeRequest(line)) || TALK_ABOUT.test(words)) return null
  const bare = words.replace(OPENING, '').replace(KIND, '')
  const invites = INVITING_WORDS.test(words) || INVITING_LINE.test(plain(line))
  let best = { id: '', score: 0 }
  for (const clip of clips.values()) {
    for (const name of motionNames(clip)) {
      const match = name === words ? EXACT : name === bare ? BARE : 0
      if (!match && !(invites && hasMotionWords(words, name))) continue
      const score = 1000 * match + name.length
      if (score > best.score) best = { id: clip.id, score }
    }
  }
  return best.id ? `clip:${best.id}` : null
}

/** Words that only ask, and may stand beside a clip's name. */
export const ASKING: ReadonlySet<string> = new Set(
  [
    "can could would will you u do did know how to are r able good at show demonstrate perform try play give let's lets let us",
    'what about me the a an some your little quick short big nice another one more time once again for with please now right too also just',
    'motion animation gesture pose move moves ok okay yes yeah leg legs arm arms hand hands fist finger shoulders hips',
  ].flatMap((words) => words.split(' ')),
)
const ASKING_ZH = new RegExp(
  [
    '做一?[个下次]|跳一?[个段支曲]|你会|你能|会不会|能不能|来个|来一段|来一个|给我|给(?= ?me\\b)',
    '表演|展示|试试|请|一下|一个|一次|再|吗|吧|呢|啊|呀',
  ].join('|'),
  'g',
)

/** The same, but only when the line asks for the clip and nothing more: "can you work out the total" doesn't. */
export function soleMotion(line: string, clips: ClipTable): string | null {
  const asked = motionIntent(line, clips)
  const clip = asked && clips.get(asked.slice('clip:'.length))
  if (!clip) return null
  const words = motionWords(line)
  const name = longestName(words, clip)
  if (!name) return null
  const beside = wordsBeside(words, name).replace(ASKING_ZH, ' ').split(' ')
  return beside.every((word) => !word || ASKING.has(word) || /^\d+$/.test(word)) ? asked : null
}

/** What she does and is done with, among the actions. */
const PASSING: ReadonlySet<string> = new Set([
  ...['wave', 'heart', 'dance', 'random-dance', 'random-motion'],
  ...['come', 'closer', 'back'],
])

/** "Sit down and wave", "坐下然后挥挥手": one order after another. */
const AND_THEN = /^(.+?)(?:,? (?:and|then)(?: then)? |[,，]?(?:然后|再))(.+)$/i

/** The first order of a line that goes on with another one, and what follows it. */
export const ordersIn = (line: string): readonly [first: string, rest: string] | null => {
  const [, first, rest] = AND_THEN.exec(line) ?? []
  return rest ? [first, rest] : null
}

/** The motion that a line asks for before something else: "wave and then sit down". */
export function motionBefore(line: string, clips: ClipTable): string | null {
  const orders = ordersIn(withoutHesitation(line))
  const first = orders && askedMotion(orders[0], clips)
  return first && (first.startsWith('clip:') || PASSING.has(first)) ? first : null
}

/** The motion that a line asks for after something else. */
export function motionAfter(line: string, clips: ClipTable): string | null {
  const orders = ordersIn(withoutHesitation(line))
  return orders && (askedMotion(orders[1], clips) ?? motionAfter(orders[1], clips))
}

const ENCORE = /(?: (?:it|that|this))?,? (?:again|one more time|once more)$/i
const REPEAT = new RegExp(
  [
    '^(?:(?:(?:can|could|would|will) (?:you|u)|please|ok|okay|yes|yeah|now|and),? )*',
    '(?:(?:do|play|show|try|perform) (?:it|that|this|the same(?: one)?) )?',
    '(?:again|one more time|once more|encore)(?:,? please)?$',
    '|^再[来跳做翻](?:一[次遍个下])?[吧呀啊嘛]?$',
  ].join(''),
  'i',
)

/** The newest earlier line that a mere "do it again" means, or the line itself. `earlier` begins with the newest. */
export function lineMeant(line: string, clips: ClipTable, earlier: readonly string[]): string {
  if (!REPEAT.test(withoutHesitation(line).replace(/[.!?,，。！？ ]+$/, ''))) return line
  return earlier.find((before) => askedMotion(before, clips) ?? motionAfter(before, clips)) ?? line
}

/**
 * What a line asks of her body when it asks for that and nothing more: an action such as "dance",
 * or "clip:" and an id. "Again" refers to the earlier lines, newest first.
 */
export function askedMotion(line: string, clips: ClipTable, earlier: readonly string[] = []): string | null {
  const said = withoutHesitation(line).replace(/[.!?,，。！？ ]+$/, '')
  if (!said) return null
  const named = (words: string) => avatarIntent(words) ?? soleMotion(words, clips)
  const once = said.replace(GOING_ON, '').replace(ENCORE, '').replace(RISING, '')
  const asked = named(said) ?? (once !== said ? named(once) : null)
  if (asked || !REPEAT.test(said) || earlier.length === 0) return asked
  return askedMotion(earlier[0], clips, earlier.slice(1))
}
