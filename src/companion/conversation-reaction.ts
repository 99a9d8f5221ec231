import { normalizeRequest } from './normalize-request'
import { phrases } from './phrases'

/** The kinds of body language that the decision service may name, besides "none". */
const FROM_SERVICE: ReadonlySet<string> = new Set([
  'affection',
  'celebration',
  'amusement',
  'greeting',
  'agreement',
  'gratitude',
  'curiosity',
  'empathy',
])

const GRAVE =
  /\b(?:died|death|grief|grieving|mourning|funeral|heartbroken|cancer|devastated|terrified|heart attack)\b|\bsuicid|去世|葬礼|悲痛|自杀|癌症/
const NO_CHEER =
  /\b(?:not happy|unhappy|not celebrating|(?:don't|do not) celebrate|not funny|isn't funny|stop reacting)\b|别庆祝|不开心|别跳舞/

/** A request to cheer up, and a reply that does. */
const CHEER_UP = /^(?:be (?:more )?(?:happy|cheerful|playful)|cheer up|开心一?点)$/
const CHEERFUL = /cheerful|upbeat|brighten|happy|celebrat|开心|快乐/

const AFFECTION = phrases(
  "love you|you mean (?:a lot|so much) to me|sending (?:you )?(?:a hug|love)|(?:you're|you are)(?: so)? (?:sweet|kind)",
  '爱你|给你一个拥抱|你真贴心',
)
/** What precedes a greeting without being one: emoji and what joins them. */
const GREETING =
  /^(?:\s|\p{Extended_Pictographic}|\p{Emoji_Modifier}|\ufe0f|\u200d)*(?:(?:hi|hello|hey|good morning|good evening|welcome back)\b|你好|早上好|欢迎回来)/u

/** What a reply feels, by its words alone. The first that fits holds. */
const REPLY_RULES: readonly (readonly [kind: string, said: RegExp])[] = [
  [
    'celebration',
    phrases(
      [
        "congratulations|congrats|(?:we|you) did it|happy birthday|let's celebrate|that's wonderful news",
        'so (?:proud of|happy for) you|well done|you nailed it',
        "that's (?:great|fantastic|amazing|wonderful)(?: news)?",
      ].join('|'),
      '恭喜|生日快乐|太棒了|为你骄傲',
    ),
  ],
  ['amusement', /\b(?:haha(?:ha)?|hehe|hilarious|made me laugh)\b|哈哈|笑出声/],
  ['greeting', GREETING],
  [
    'gratitude',
    phrases('thank you so much|really appreciate (?:you|your help)|thanks for being', '非常感谢|谢谢你的'),
  ],
  ['agreement', phrases("you're right|you are right|i agree|exactly right", '你说得对|我同意')],
  [
    'confusion',
    phrases(
      "(?:i'm|i am) (?:not sure|confused)|i (?:don't|do not) know|i wonder|let me think",
      '我不确定|我不知道|让我想想',
    ),
  ],
  [
    'disagreement',
    phrases("i disagree|that's not right|that isn't right|i don't think so", '我不同意|不是这样的'),
  ],
  [
    'encouragement',
    phrases("you've got this|you can do it|keep going|don't give up|believe in you", '你可以的|加油|别放弃'),
  ],
  [
    'empathy',
    phrases(
      "(?:i'm|i am) here for you|that sounds (?:hard|difficult)|i understand how you feel",
      '我在听|理解你的感受',
    ),
  ],
  [
    'explanation',
    phrases(
      "let me explain|here's how|here is how|for example|first of all|the reason is",
      '我来解释|举个例子|首先',
    ),
  ],
]

const READ = 6000 // characters

/**
 * The mood of her reply as a kind of body language, or null. `service` is the kind that the decision
 * service named, "none" included; without it the words decide.
 */
export function conversationReaction(user: string, reply: string, service: string | null): string | null {
  const said = clean(reply)
  const both = `${clean(user)} ${said}`
  if (!said.trim() || service === 'none' || GRAVE.test(both) || NO_CHEER.test(both)) return null
  if (CHEER_UP.test(normalizeRequest(user)) && CHEERFUL.test(said)) return 'celebration'
  if (service && FROM_SERVICE.has(service)) return service
  if (AFFECTION.test(both)) return 'affection'
  return REPLY_RULES.find(([, rule]) => rule.test(said))?.[0] ?? null
}

const clean = (text: string): string =>
  text
    .slice(0, READ)
    .normalize('NFKC')
    .replace(/[‘’]/g, "'")
    .replace(/```.*?```/gs, '')
    .toLowerCase()
