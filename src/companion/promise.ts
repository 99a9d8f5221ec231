/** What she says that she does now, in her words. */
export interface Promised {
  readonly words: string
  /** She imagines, reports or teaches it, or makes it depend on something. */
  readonly unreal: boolean
}

const VERBS = [
  'show|demonstrate|perform|try|do|give|smile|laugh|dance|wave|wiggle|sway|groove|spin|twirl|bounce|boogie',
  'shimmy|follow|go|head|walk|run|jog|wander|stroll|roam|step|move|come|sit|stand|stop|stay|make|turn',
  'enable|disable|nod|clap|bow|kneel|cheer|shrug|blow|take(?= (?:a|my) (?:seat|bow|step|breath)\\b)|get(?= (?:up|down|closer)\\b)',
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

const PRESENT: ReadonlyMap<string, string> = new Map([
  ['standing up', 'stand'],
  ['sitting down', 'sit'],
  ['waving', 'wave'],
  ['dancing', 'dance'],
  ['running', 'run'],
  ['walking', 'walk'],
  ['coming', 'come'],
  ['moving', 'move'],
  ['stepping', 'step'],
  ['going', 'go'],
  ['heading', 'head'],
  ['following', 'follow'],
  ['performing', 'perform'],
  ['showing', 'show'],
])
const PRESENT_ACTION = new RegExp(
  `(?:(?:^|[.!] )(?:(?:sure|okay|ok|of course|absolutely)[,!]? )?(?:(?:i'm|i am) )?|, (?:i'm|i am) )(${[...PRESENT.keys()].join('|')})\\b(?! (?:is|was|can|has|makes|helps)\\b)([^.!?]*)${CLAUSE_END}`,
  'i',
)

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
  const match = PRESENT_ACTION.exec(reply)
  const verb = match && PRESENT.get(match[1].toLowerCase())
  return verb ? promised(reply, match, verb + match[2]) : null
}
