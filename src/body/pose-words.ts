import { isChinese } from '../companion/normalize-request'
import { oneOf, phrases } from '../companion/phrases'
import { namesManner } from './pose-manners'

/** How a sentence speaks of a pose, besides what the pose is. */

/** A pose that doesn't exist yet. */
export const CREATE = phrases(
  oneOf(
    'create|invent|design|generate|compose|craft|come up with|make up|build',
    'make (?:(?:me|us) )?an? (?:brand[- ]new|new|original)|brand[- ]new',
  ),
  '(?:创造|创建|设计|生成|发明|[编做想]|自创)(?:一?个|一种)?全?新的?|(?:创造|创建|设计|生成|发明|编)(?:一?个|一种)?.{0,8}(?:姿势|动作)|自创',
)

const FEW_WORDS = '(?:[\\w-]+ ){0,3}'

/** One of My Poses. */
export const MINE = phrases(
  oneOf(
    `my (?:(?:own|saved|favou?rite|custom) )?${FEW_WORDS}(?:pose|one|posture)s?`,
    [
      `(?:the|that|this) ${FEW_WORDS}(?:pose|one) (?:you|we|i) `,
      '(?:made|created|designed|saved|kept|came up with|invented|did (?:before|earlier|last time|the other day))',
    ].join(''),
    'the one (?:you|we|i) (?:made|created|designed|saved|kept)',
    '(?:from|in) my poses|saved (?:[\\w-]+ )?pose',
  ),
  [
    '我(?:的|保存的|存的|收藏的).{0,6}(?:姿势|姿态|坐姿|站姿|那个)',
    '|(?:你|我们)(?:之前|上次|刚才|那天)?(?:做|摆|创造|设计|编)过?的(?:那[个种样]|姿势)|保存的(?:那个|姿势)',
  ].join(''),
)

/** Another one than last time. */
export const AGAIN = phrases(
  'another|a different|different|other(?! (?:hand|arm|leg|foot|knee|side|one (?:on|behind|up|down|over))\\b| (?:on|behind|up|down|over)\\b)|next(?! to\\b)|one more|else|new',
  '换一?个|再来一个?|另一个|另外一个|别的|下一个|其他|再换|新的',
)

/** Something about her body that no pose of a list says. */
export const DETAIL = phrases(
  [
    '(?:hand|arm|leg|head|finger|thumb|elbow|knee|shoulder|hip|wrist|toe|fist|palm|eye)s?',
    '|feet|foot|chin|face|neck|left|right',
  ].join(''),
  '[手脚腿头指肘膝肩胯左右腰臂眼]|胳膊',
)

/** Speakers who talk about themselves: "I'm going to sit down for a bit". */
export const ABOUT_ME = new RegExp(
  [
    '^ *(?:(?:oh|well|so|um+|uh+|ok|okay),? *)*',
    "(?:i|we)(?:'m| am|'ll| will| was| were| just| usually| always| often| need to| have to| gotta| like to| love to| feel like| hate| could| might)\\b",
  ].join(''),
  'i',
)

const NUMBER = new Map(
  [
    'one first 一',
    'two second 二 两',
    'three third 三',
    'four fourth 四',
    'five fifth 五',
    'six sixth 六',
    'seven seventh 七',
    'eight eighth 八',
  ].flatMap((words, i) => words.split(' ').map((word) => [word, i + 1] as const)),
)
const COUNTING = '(\\d|one|two|three|four|five|six|seven|eight)'
const ZH_COUNTING = '([一二两三四五六七八\\d])'

const NUMBERED: readonly RegExp[] = [
  new RegExp(
    `\\b(?:sitting|standing|sit|stand|pistol) +(?:pose +)?(?:(?:no\\.?|number) *|# *)?${COUNTING}\\b`,
    'i',
  ),
  /\b(first|second|third|fourth|fifth|sixth|seventh|eighth) +(?:[^ ]+ +)?(?:sitting|standing|sit|stand)\b/i,
  new RegExp(`第${ZH_COUNTING}[个种]?[坐站]`),
  new RegExp(`[坐站]姿${ZH_COUNTING}`),
]

/** The number of the pose that is asked for: "sitting number two". Null without one. */
export function numberAsked(text: string): number | null {
  for (const numbered of NUMBERED) {
    const word = numbered.exec(text)?.[1]?.toLowerCase()
    if (word) return NUMBER.get(word) ?? Number(word)
  }
  return null
}

/** Words that no pose is called by. */
const STOP = new Set(
  [
    "a an any the and or but so to of in on at for with from into up down out over by as is are be it its it's that that's",
    "this these those there here now then just please pls can could would will you your yours yourself me my i i'm im we us",
    "our let let's lets do does did doing make made try show give get go going want like maybe okay ok oh um uh er hmm hey",
    'well again another different other next new one ones some more little bit kind sort pose poses posing posture position',
    'stance postures strike a put hold how about newest latest most recent what saved save kept created designed invented came earlier before last time day',
    'something even much way favourite favorite custom own mean never mind no not nah nope undo thanks',
  ].flatMap((words) => words.split(' ')),
)

/** The telling words of a text, in lower case and without their endings. */
export function content(text: string): readonly string[] {
  const words = text.toLowerCase().match(/[a-z][a-z'-]*/g) ?? []
  return words.filter((word) => word.length > 1 && !STOP.has(word)).map(stem)
}

const ZH_SMALL =
  /[摆做来个一的请你给我再换跳下吧呢啊好看酷美帅飒萌随便]|可爱|优雅|性感|漂亮|搞笑|有趣|夸张|大胆|活泼|放松|自然|姿势|姿态/g

/** Whether a sentence asks for a pose and doesn't say which. `rest` has the concepts taken out, `words` are its own. */
export const isAnyPose = (rest: string, words: readonly string[]): boolean =>
  /\bpos(?:e|ing)\b|姿势|姿态/i.test(rest) && words.every(isPraise) && !isChinese(rest.replace(ZH_SMALL, ''))

/** Whether a telling word only says how a pose is to be, and not which. */
export const isPraise = (word: string): boolean => PRAISE.has(word) || namesManner(word)

const stem = (word: string) => word.replace(/(?<=.)(?:ing|ed|es|s)$/, '')

/** Words that only praise the pose to come, or wish for it. */
const PRAISE = new Set(
  [
    'cool nice cute good great pretty sexy fun model random strike beautiful lovely gorgeous amazing awesome stunning',
    "elegant perfect best see love i'd cooler nicer cuter better prettier sexier lovelier",
  ]
    .flatMap((words) => words.split(' '))
    .map(stem),
)
