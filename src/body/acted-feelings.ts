import { oneOf, phrases } from '../companion/phrases'

const BEST = '(?:了?奖|到奖|[到了]?第一|[到了]?冠军)'

/** The feelings that she acts out, in the order in which they are looked for. */
const FEELINGS = Object.freeze({
  surprised: {
    pose: 'surprised',
    words: phrases('surprised|shocked|amazed|astonished|stunned', '惊讶|吃惊|震惊|惊喜'),
  },
  triumphant: {
    pose: 'victory',
    words: phrases(
      oneOf(
        'just won|won (?:the|an?)|winner|champion|victory|victorious|triumphant|nailed it',
        'got the (?:award|prize|trophy|medal)',
      ),
      `赢|获胜|夺冠|冠军|拿${BEST}|得奖|胜利`,
    ),
  },
  thoughtful: {
    pose: 'hand-to-chin',
    words: phrases(
      "thoughtful|thinking|pondering|deep in thought|contemplat\\w*|like you'?re wondering",
      '思考|若有所思|沉思|想事情',
    ),
  },
  shy: {
    pose: 'shy',
    words: phrases('shy|bashful|embarrassed|coy|timid', '害羞|腼腆|不好意思|羞涩'),
  },
  proud: {
    pose: 'hands-on-hips',
    words: phrases('proud|confident|like a boss|pleased with yourself', '骄傲|自信|得意'),
  },
  scared: {
    pose: 'scared',
    words: phrases('scared|afraid|frightened|terrified|startled|spooked', '害怕|吓到|吓坏|恐惧|惊恐'),
  },
  sad: {
    pose: 'hug-knees',
    // "Sit down" is no feeling.
    words: phrases('sad|upset|heartbroken|lonely|feel(?:ing)? down', '伤心|难过|悲伤|失落'),
  },
  excited: {
    pose: 'victory',
    words: phrases('excited|thrilled|overjoyed|ecstatic|over the moon', '兴奋|激动|开心极了'),
  },
  cool: {
    pose: 'arms-crossed',
    words: phrases('unimpressed|nonchalant|too cool', '酷酷的|高冷|不屑'),
  },
  sleepy: {
    pose: 'side-propped',
    words: phrases('sleepy|tired|bored|exhausted|drowsy', '困(?!难)|累了|无聊|疲惫'),
  },
  loving: {
    pose: 'hand-on-heart',
    words: phrases('in love|loving|lovestruck|sincere|grateful', '深情|感激|爱意'),
  },
  cheeky: {
    pose: 'over-shoulder',
    words: phrases('cheeky|playful|flirty|mischievous|sassy', '调皮|俏皮|撒娇'),
  },
})

export type Feeling = keyof typeof FEELINGS

const ALL = Object.keys(FEELINGS) as readonly Feeling[]

/** The library pose of each feeling. */
export const ACT_POSE: ReadonlyMap<string, string> = new Map(
  ALL.map((feeling) => [feeling, FEELINGS[feeling].pose]),
)

/** The feeling that a text speaks of; empty without one. */
export const actOf = (text: string): Feeling | '' =>
  ALL.find((feeling) => FEELINGS[feeling].words.test(text)) ?? ''

/** She is asked to act. "Play a sad song" and "that would be sad" ask for nothing of hers. */
const ACT_FRAME = phrases(
  oneOf(
    // "You look tired" is a remark.
    'act|acting|pretend|pose like|(?<!(?<!\\b(?:can|could|will|would|make) )\\byou )look(?! (?:up|for|into)\\b)|show me (?:how you look when|your)',
    '(?<!\\b(?:would|will|must|might|may|should|could|can|to) )be',
    'play(?!.*\\b(?:songs?|music|playlist|videos?|movies?|film|games?|tracks?)\\b)',
    'do your best|give me your best|strike a|(?:make|do) a(?! (?:list|note)\\b)',
  ),
  '(?<!你)看起来|像|装作|假装|表现得|表演|做出|摆出|一副|来个|给我|的样子',
)
const DRESSED = /\b(?:wear|outfit|clothes|dress)\b|穿|衣服/i

/** The feeling that a sentence asks her to act out; empty without one. */
export const askedToAct = (sentence: string): Feeling | '' =>
  ACT_FRAME.test(sentence) && !DRESSED.test(sentence) ? actOf(sentence) : ''

const ABOUT_THEMSELVES = /^(?:(?:i|my|we|our)\b|我)/i
const ABOUT_HER = /you|pose|pretend|act|show me|dance|celebrate with me|[你摆]|姿势|表演|装作/i

/** Whether the user tells of a feeling of their own: news, and no request. */
export function personalFeeling(text: string): boolean {
  const said = text.trim()
  return ABOUT_THEMSELVES.test(said) && !ABOUT_HER.test(said) && actOf(said) !== ''
}

/** "Make a sad face": the rest of her stays as it is. */
const FACE_ONLY =
  /\b(?:make|pull|show me|do|give me|put on|see) (?:like )?(?:an?|your|the|that|another) (?:[\w-]+ ){0,3}(?:face|expression)\b|表情|[鬼哭笑]脸/i
export const asksForFace = (sentence: string): boolean => FACE_ONLY.test(sentence)
