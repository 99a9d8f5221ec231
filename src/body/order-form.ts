import { isChinese } from '../companion/normalize-request'
import { oneOf } from '../companion/phrases'

const BEGINS =
  '(?:(?:ok|okay|alright|right|now|then|and|but|so|please|pls|hey|hi|hello|oh|ooh+|ah|um+|uh+|hmm+|well|yes|yeah|yep|no|nope|nah|actually|maybe|perhaps|just|great|good|nice|perfect|lovely|beautiful|brilliant|cheers|thanks|thank you|wait|sorry|come on|go on|quick(?:ly)?|lol|honey|babe|baby|darling|dear|love|sweetie|instead|also|first|next|today|tonight|for a change|this time|rather|go and|go ahead and),? )*'

/** What she can be told to do. */
const DO = [
  'put(?! my (?!favou?rite))|wear|dress|undress|get(?! (?:this|that|it|them|told|a lot)\\b)|be|go|change|switch|swap|try|slip|throw|pull|kick|take|lose|remove|ditch|drop|add|use|keep|leave|save|undo',
  "give|gimme|show|surprise|wow (?:me|us)|let me|let's|lets|pick|choose|find|grab|snap|bring|style|dye|paint|colou?r|tie|open|close|button|zip|cover|tone|suit up",
  'sit|lie|lay|stand|kneel|crouch|squat|lean|crawl|bow|curtsy|salute|propose|stretch|relax|rest|settle|chill|loosen|freeze|hold|stay|stop|strike|pose|model|look(?= \\w)(?! (?:i|it|you|we|he|she)\\b)|act|pretend|play|make',
  'cross|uncross|fold|raise|lift|lower|spread|extend|place|bend|tilt|turn|spin|twirl|point|wave|clap|nod|shake|shrug|dance|jump|hop|kick|punch|run|walk|come|step|move|smile|laugh|wink|blow|hug|kiss|touch|scratch|repeat',
  'up (?:you|we) (?:get|go|come)|do(?! (?:people|men|women|girls|guys|kids|they|we|i|you|all|any)\\b)|have an?|feel free|feet up|hands|arms|chin|head|back|on (?:the|your)|like (?:a|that|this|before)',
].join('|')
/** "Dress codes are silly" orders nothing, "sit how you were" does. */
const TOLD =
  "(?! (?!(?:how|what|where|like|as)\\b)(?:[\\w'-]+ ){0,3}(?:is|are|was|were|has|have|had|isn't|aren't|makes|made)\\b)"
const ASKS = [
  // "Can you hear me" asks for no deed.
  "(?:can|could|would|will|won't|can't|couldn't)(?: we| i)?(?: please)? (?:you|u|ya|try|see|have|get|take)\\b(?! (?:believe|imagine|guess|tell|hear|feel|talk|speak|understand|remember|know|like)\\b)",
  '(?:do|would) you (?:want|wanna|mind|fancy|care|feel like|have|know how|like to)|wanna|mind \\w+ing|fancy|feel like \\w+ing|shall we|may i|any chance',
  "why (?:don't|not)|how(?:'s)? about|what (?:about|if)|is there|are there|have you got|got any|does it come",
  'what (?:else )?(?:should|would|could|can|do) you (?:[a-z]+ly )?(?:wear|put|change|choose|pick|try)',
].join('|')
const WANTS = oneOf(
  "(?:i|we)(?:'d| would)(?: (?:really|just|also|still|kinda))* (?:prefer|like|love|choose|pick|take)\\b(?! (?:\\w+ing|to (?!see))\\b)",
  // "I like that" is praise.
  '(?:i|we)(?: (?:really|just|also|still|kinda))* (?:want|prefer|like|love|choose|pick|take)\\b(?! (?:\\w+ing|to (?!see)|it|that|this|those|these|them|how|when|your?)\\b)',
  "(?:i|we)(?:'ll| will) (?:take|have)|(?:i|we)(?: \\w+)? (?:wanna|want to|need to|'d love to|'d like to) see",
  "(?:i|we|my [\\w-]+|everyone)\\b.*\\b(?:wants?|need|like|love|think|bet|wish|dare|hope|say|asks?|got)(?:d|ed)?\\b.*\\byou(?:'d\\b| (?:to|should|could|would|can|in|with)\\b)",
)
const ADVISES = oneOf(
  // "You must be tired" is no advice, and "you can talk" no order.
  `(?:you|u)(?: (?:should|could|can|may|might|must|need to|have to|ought to|better)|'d better|'ll need to)(?: (?:just|also|please|really|always))* (?!be\\b|have\\b)(?:${DO})\\b|you'd look|you would look`,
  'you (?:sit|lie|stand|put|wear|take|go|look (?:cold|hot|tired|stiff|uncomfortable).*\\b(?:put|sit|take|lie|change|wear))\\b',
  "(?!(?:i|he|she|they|we|it|that|this|my|his|her|our|their)\\b)[\\w' -]+ (?:would|might|could|will) (?:suit|look|be (?:nice|lovely|great|better|good|cute|perfect))\\b",
)
const ORDER = new RegExp(`^${BEGINS}(?:(?:${DO})\\b${TOLD}|${ASKS}|${WANTS}|${ADVISES})`, 'i')

/** "The black boots", "something warmer", "a bit darker": said with no verb, they can only be a wish. */
const NOT_BARE = new RegExp(
  [
    "\\b(?:i|you|he|she|they|we|it|my|our|his|their|him|them|us|me|nobody|everyone|everybody|someone|somebody|people|there|who|which|because|when|if)\\b(?!-)|['’](?:s|re|m|ve|ll|d)\\b",
    "|\\b(?:is|are|was|were|am|be|been|has|have|had|do|does|did|got|gets?|went|goes|can|can't|could|will|would|should|might|never|always|said|says|makes?|made|took|takes|wore|wears|came|comes|looks|feels?|felt|costs?|means)\\b",
    '|\\b(?:yesterday|tomorrow|last|ago|anymore|at (?:work|school|the [a-z]+))\\b|^(?:what|how|such|bit of) ',
    // "Walked home without a jacket" is told by somebody who leaves himself out.
    '|^(?!(?:red|striped|fitted|ripped|flared|pleated|cropped|colou?red|relaxed)\\b)[a-z]{2,}ed\\b',
    // "Sitting here with a cup of tea".
    '|^(?!(?:\\w+thing|evening|morning|wedding|matching)\\b)[a-z]{2,}ing(?: [^ ]+){3,}$',
    '|^(?:sat|stood|went|fell|ran|slept|woke|lost|met|saw|ate|spent|broke|left|felt|told|knelt|half|two|three)\\b',
  ].join(''),
  'i',
)
const LONGEST_BARE = 60 // characters

const ZH_BEGINS =
  '(?:好[的吧啊呀]?|那就?|嗯+|呃+|哦|啊|快|先|再|然后|接着|不[,， ]|现在|也|就|还是|要不|不如|麻烦|请|可不?可以|能不能|能|会不会|帮我|给我|让我|宝贝|亲爱的|赶紧|来|你(?!的|是|有|今天|昨天|们|喜欢|觉得|平时))*'
const ZH_ORDER = new RegExp(
  `^(?!(?!把).*了$|.*[痛累疼酸])${ZH_BEGINS}(?:[把穿换试坐躺跪站蹲趴靠倚摆做跳转挥招比举抬放拍脱摘戴化卸扎梳留染加添变改扮装像假表演盘单双伸弯鞠爬走过退离叉抱托指看笑眨亲歇休放起保存选挑展回]|[吧看一]|$)(?![了过])|^(?:我们?|那我)(?:还是|更|最|就|也|好)?(?:想(?=.*你|要|看)|要(?!去|是|穿|换|买)|希望|喜欢|选)`,
)
const ZH_NOT_BARE = /[我他她它咱]|[了过痛累疼酸]|是|有|在|昨|今天|明天|上次/

/** Whether a clause orders or asks something by its own words, wherever it stands. */
export const ordersHer = (clause: string): boolean => (isChinese(clause) ? ZH_ORDER : ORDER).test(clause)

/** Whether a clause only leads over to the next: "okay, great". */
export const opensOnly = (clause: string): boolean => ONLY_OPENS.test(`${clause} `)
const ONLY_OPENS = new RegExp(`^${BEGINS}$|^(?:好的?|嗨|嘿) $`, 'i')

/** Whether a line is nothing but what is wanted. */
export const isBareWish = (line: string): boolean =>
  isChinese(line) ? !ZH_NOT_BARE.test(line) : line.length < LONGEST_BARE && !NOT_BARE.test(line)
