import { verbOf } from './normalize-request'

/** What she says that she does now, in her words. */
export interface Promised {
  readonly words: string
  /** She imagines, reports or teaches it, or makes it depend on something. */
  readonly unreal: boolean
}

const VERBS = [
  'show|demonstrate|perform|try|do|give|smile|laugh|dance|wave|wiggle|sway|groove|spin|twirl|bounce|boogie',
  'shimmy|follow|go|head|walk|run|jog|wander|stroll|roam|step|move|come|sit|stand|stop|stay|make|turn',
  'enable|disable|nod|clap|bow|kneel|cheer|shrug|blow|jump(?! (?:right |straight )?(?:in|into|on|to)\\b)|hop|kick|shake|scratch|pump',
  'take(?= (?:a|my) (?:seat|bow|step|breath|nap)\\b)|get(?= (?:up|down|closer)\\b)',
].join('|')
/** A clause that ends in a question promises nothing. */
const CLAUSE_END = '(?:[.!]|$)'

const INTENTION = new RegExp(
  `\\b(?:i(?:'ll| will| am going to|'m going to)|let me|let's)(?: (?:just|now|also|quickly))? ((?:${VERBS})\\b[^.!?]*)${CLAUSE_END}`,
  'i',
)
const CONTINUATION = /\b(i'll|i will|let me) (?:keep|continue) (walk|run|mov|follow)(?:n?ing)\b/gi

const PRESENTATION = new RegExp(
  `\\bhere(?:'s| is) (?:(?:a|my|the) )?(?:(?:quick|little) )?((?:dance|wave|heart|kiss|bow|nod|shrug|jump|kick|back ?flip|spin|twirl|kung fu|punch|demonstration)\\b[^.!?]*)${CLAUSE_END}`,
  'i',
)

const YES = '(?:(?:sure|okay|ok|of course|absolutely)[,!]? )?'
const DOING =
  '(stand(?=ing up)|sitt(?=ing down)|danc|wav|runn|walk|com|mov|stepp|go|head|follow|perform|show)ing(?:(?<=standing) up|(?<=sitting) down)?'
/** Without an "I'm" these are subjects as often: "Taking a bow is polite". */
const DOING_HERSELF = [
  '(jump|hopp|kick|clapp|nodd|bow|kneel|cheer|shrugg|shak|scratch|pump|turn|spinn|twirl|blow|mak|tak|giv|stopp|stay',
  'smil|laugh|gett(?=ing (?:up|closer)\\b))ing',
].join('|')
const REST = `\\b(?! (?:is|was|can|has|makes|helps)\\b)([^.!?]*)${CLAUSE_END}`
const PRESENT = [
  `(?:(?:^|[.!] )${YES}(?:(?:i'm|i am) )?|, (?:i'm|i am) )${DOING}${REST}`,
  `(?:^|[.!?,] )${YES}(?:(?:then|now|and|so) )?(?:i'm|i am) (?:(?:just|now|already) )?${DOING_HERSELF}${REST}`,
].map((form) => new RegExp(form, 'i'))

const CHINESE = [
  // 我来跳…, 我给你比…
  /(?:我来|我会|我这就|这就|那我|让我|我给你|给你)((?:表演|来|跳|做|展示|挥|比|坐|站|走|跑|打|练|秀|给你|为你|一?[个段支曲])[^。!?,;；]*)/,
  // 我往后…, 马上走近…
  /(?:我|这就|马上|现在)再?((?:[往向朝][前后]|走近|靠近|走过来|后退|退后|倒退|退回|走回|回去|退远|站远|离你[近远])[^。!?,;；~]*)/,
  /(?:我|这就|马上)(停(?:下来?)?|不动|别动)/,
  // 我先退一步
  /我(?:就|再|先|马上|这就)?((?:往后退|向后退|退后|后退|往后站|退一步|靠近|走近)(?:一点儿?|点儿?|一些|一下|一步)?)/,
  // 好呀，来个…！ Its end is asked for, so that an offer in a question is none.
  /(?:^|[。!,;；~ ])(?:(?:好的?|好[呀啊嘞]|行|可以|没问题|当然|那就|那|嗯)[,!~、 ]*)*(?:我们|咱们?)?(来(?:一?[个段支曲下]|点)[^。!?,;；]+)(?=[。!,;；]|$)/,
]

/** She will, but not now. */
const CONDITION = 'when|unless|as soon as'
const LATER_CN = '以后|明天|下次|改天'

const UNREAL_WORDS = new RegExp(
  `\\b(?:${[
    'if|would|could|might|imagine|pretend|in my head|explain|describe|history|meaning|write|teach|learn',
    'tutorial|movie|video|example|how to|about|code|script|tests|terminal|program|server',
    `later|tomorrow|tonight|soon|some ?(?:day|time)|one day|this weekend|(?:next|another) (?:time|day|week)|${CONDITION}`,
  ].join('|')})\\b|假如|想象|解释|历史|教程|${LATER_CN}`,
  'i',
)
const UNREAL_LEAD = new RegExp(
  `\\b(?:if|would|could|might|imagine|pretend|said|says|wrote|quoted|tomorrow|${CONDITION})\\b|如果|假如|要是|除非|想象|${LATER_CN}|说[,:]? ?$`,
  'i',
)

/**
 * Finds her promise in a reply, which must have one kind of apostrophe, half-width marks and single blanks.
 * Null when she promises nothing.
 */
export function findPromise(reply: string): Promised | null {
  // "I'll keep running" promises to run.
  const going = reply.replace(CONTINUATION, (_, who, verb) => `${who} ${verb === 'mov' ? 'move' : verb}`)
  const found =
    promised(going, INTENTION.exec(going)) ??
    promised(reply, PRESENTATION.exec(reply)) ??
    present(reply) ??
    null
  if (found) return found
  for (const form of CHINESE) {
    const promise = promised(reply, form.exec(reply))
    if (promise) return promise
  }
  return null
}

function promised(reply: string, match: RegExpExecArray | null, words = match?.[1]): Promised | null {
  if (!match || !words) return null
  const before = reply.slice(0, match.index)
  const lead = before.split(/[.!。]/).at(-1) ?? ''
  return { words, unreal: UNREAL_WORDS.test(words) || UNREAL_LEAD.test(lead) || opensQuote(before) }
}

/** What follows is somebody's words, and not hers. */
const opensQuote = (before: string): boolean =>
  before.split('"').length % 2 === 0 || /[“「『][^”」』]*$/.test(before)

function present(reply: string): Promised | null {
  for (const form of PRESENT) {
    const match = form.exec(reply)
    const promise = promised(reply, match, match ? verbOf(match[1].toLowerCase()) + match[2] : '')
    if (promise) return promise
  }
  return null
}
