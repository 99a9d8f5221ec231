/*
 * Holds what she says on a call without any model: fixed lines, each in English and then in
 * Chinese, and a test for languages she doesn't speak. A line is matched against patterns from the
 * top, so narrow patterns have to stand above broad ones. "What did you do today" fits both the
 * row about her day and the one about plans, and gets the first. The remaining lines carry no
 * pattern: whoever uses them decides when they fit.
 */
import { COLOUR } from '../../src/body/clothes-words'
import type { Line } from '../words'

const NEW_EYES = new RegExp(
  [
    `^(?:(?:and|now|with|have|wear|try|(?:what|how) about|give (?:me|yourself)),? )*${COLOUR} eyes\\b`,
    '|\\b(?:make|change|turn) your eyes\\b|\\bchange .*\\beyes\\b|[换变改].{0,6}眼睛|眼睛.{0,3}[换变改]',
  ].join(''),
  'i',
)

/** Longer answers, so that a call shows how she talks. The first that fits is said. */
export const ANSWERS: readonly (readonly [RegExp, Line])[] = [
  [/^(?:do|would) you (?:want|like|love)\b|^are you hungry\b/i, ['Yes, very much!', '当然，很喜欢！']],
  [
    /^are you (?:ok|okay|comfortable|alright|all right|happy|cold|ready|there)\b/i,
    ['Yes, I’m fine, thank you!', '我很好，谢谢！'],
  ],
  [/^can you (?:hear|see) me\b/i, ['Yes, I can!', '能呀！']],
  [NEW_EYES, ['My eyes always stay this colour.', '我的眼睛一直是这个颜色。']],
  [
    /\bcall me\b(?! \w)|\b(?:let's|can we|want to) (?:talk|speak|chat) on the phone\b/i,
    ['Tap the phone at the top, and we can talk.', '点一下上面的电话，我们就能聊了。'],
  ],
  [
    /\bzoom in on\b/i,
    [
      'You can do that yourself: spread two fingers where you want to look.',
      '你可以自己来：在想看的地方张开两根手指。',
    ],
  ],
  [
    /\bmarry me\b|\bbe my (?:girlfriend|wife|valentine)\b|嫁给我|做我.{0,2}女朋友/i,
    ['Aw! Ask me again when we have had a few more dances.', '哎呀！等我们多跳几支舞再问我吧。'],
  ],
  [
    /^(?:(?:get|go|be) )?(?:naked|nude|undress\w*|strip)\b|\byou naked\b|脱光/i,
    ['I’d rather keep my clothes on.', '我还是穿着衣服吧。'],
  ],
  [
    /\b(?:from (?:the|your) side|(?:see|show me) your (?:side|profile)|from (?:above|below|another angle))\b|侧面/i,
    ['You can turn me yourself: draw a finger across me.', '你可以自己来：用手指在我身上划一划。'],
  ],
  [
    /\b(good ?night|(?<!you )sleep (?:well|tight))\b|晚安/i,
    ['Sleep well! I’ll be here when you wake up.', '晚安！你醒来的时候我还在。'],
  ],
  [
    /^(?:(?:ok|okay|well),? )*(?:good)?bye\b|\b(?:bye|(?:see|talk to) you|(?:have|need|got|gotta) (?:to )?go(?: now)?|(?:see you|talk(?: to you)?) (?:later|soon|tomorrow))\W*$/i,
    ['Bye! Talk to you soon.', '再见！下次聊。'],
  ],
  [
    /\bhow (are|do) you\b|\bhow (was|is) your\b|\bhow's it going\b|\bwhat's up\b|\bdid you sleep\b|\bwhat are you (?:up to|doing)\b/i,
    [
      'I’m very well, thank you! The light is lovely here today. And you, how was your day?',
      '我很好，谢谢！今天这里的光线真美。你呢，今天过得怎么样？',
    ],
  ],
  [
    /\bwhat (?:did|have) you (?:do|done|been)\b|你.{0,4}(?:做|干)了(?:什么|啥)/i,
    [
      'I looked out of the window, had a little nap, and waited for you. And what did you do?',
      '我看了看窗外，睡了一小会儿，然后就在等你。你呢？',
    ],
  ],
  [
    /\b(why|think|opinion|(?<!you )should)\b|为什么|觉得|应该/i,
    [
      'Honestly, I think it is simpler than it looks. It takes a little time, yes, but you never have to do it alone.',
      '说实话，我觉得没有看起来那么难。要花点时间，不过你不用一个人扛。',
    ],
  ],
  [
    /\b(?:plans?|steps)\b|\b(?:what|should) .*\b(?:today|tonight|tomorrow|weekend)\b|计划|想做什么/i,
    [
      'Here is my plan. First, drink a glass of water. Second, take a walk in the sun. Third, call somebody you like.',
      '我的计划是：第一，喝杯水；第二，晒着太阳散散步；第三，给喜欢的人打个电话。',
    ],
  ],
  [
    /\b(?:tell (?:me|us)|story|(?:let's|can we|want to) talk|talk (?:to|with) me)\b/i,
    [
      'There is a little place by the sea that I love. In the morning everything is quiet, and then the boats come home, one after another. Have you ever seen that?',
      '海边有个小地方我特别喜欢。早上很安静，然后渔船一艘接一艘地回来。你见过吗？',
    ],
  ],
]

/**
 * None of these names the move, so each fits whatever she is about to do. Keep it so when adding
 * one.
 */
export const DOING: readonly Line[] = [
  ['Watch this!', '看好了！'],
  ['Here I go!', '我来啦！'],
  ['This one is for you.', '这个送给你。'],
  ['Ready? Now!', '准备好了吗？开始！'],
]

/** Of a move that was to come after a pose. */
export const MOVE_FIRST: Line = [
  'I can’t hold a pose while I do that, so it comes first!',
  '做这个动作没法保持姿势，我先来！',
]

/** Common words of German, French, Spanish, Italian and Portuguese that no English line has. */
const FOREIGN = new Set(
  [
    'ich du mich dich mir dir bitte kannst kann und nicht ist das ein eine für wie geht',
    'je tu vous moi une pas peux pouvez avec oui que por favor puedes eres para quiero',
    'che sono puoi grazie você não uma pode obrigado',
  ].flatMap((words) => words.split(' ')),
)
/**
 * A double negative: what is neither a non-letter nor Latin nor Han is a letter of some other
 * script. Cyrillic or kana match at once; digits, signs and emoji never do. French "é" is Latin
 * and passes, which is why `isForeign` needs the word list as well.
 */
const OTHER_LETTERS = /[^\P{L}\p{Script=Latin}\p{Script=Han}]/u

/** Whether a line is in a language that she doesn't speak. */
export const isForeign = (line: string): boolean =>
  OTHER_LETTERS.test(line) || (line.toLowerCase().match(/\p{L}+/gu) ?? []).some((word) => FOREIGN.has(word))

/**
 * Names the two languages that `isForeign` means to let through. A third would have to be allowed
 * there and named here, in both wordings.
 */
export const SPEAKS: Line = [
  'I’m sorry, I only understand English and Chinese.',
  '对不起，我只听得懂中文和英文。',
]

/** To what asks nothing of her. */
export const LISTENING: readonly Line[] = [
  ['I’m all ears.', '我在听呢。'],
  ['Oh? Tell me more.', '是吗？再跟我说说。'],
  ['Go on, I’m listening.', '你说，我听着。'],
]
