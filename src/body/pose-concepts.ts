/*
 * Reads the body positions that a sentence names, in English or Chinese, as short ids, and turns
 * such ids back into words. CONCEPTS is an ordered table of patterns; readConcepts walks it once,
 * cutting out the words of each concept it finds, so that later entries see only what is left. The
 * same ids stand in LIBRARY_TAGS, which lets choosePose compare what was asked for with what a
 * library pose is. The checks on a text, holdsHerself and takesPlace, go through the same reading,
 * so a change to a pattern or to the order of the table reaches them too.
 */
import { phrases } from '../companion/phrases'
import type { Language } from './sentence'

/** One thing that a pose can be, in the words that people use for it. */
interface Concept {
  /**
   * Other tables repeat this id as plain text: HELD, PLACES and LIBRARY_TAGS. The type checker
   * doesn't compare them, so a renamed id has to be changed there by hand, or poses quietly stop
   * matching. HELD and LIBRARY_TAGS are split at spaces, so an id can't contain one.
   */
  readonly id: string
  /**
   * Carries the global flag, which suits replace: that starts at the beginning of the text each
   * time. Calling test on it would keep its position between calls and could miss a match in the
   * next text.
   */
  readonly words: RegExp
  /**
   * Has to read well after "and" and with a capital: numbered turns "standing" and 7 into
   * "Standing 7".
   */
  readonly en: string
  /**
   * The names of this field and of "en" double as language codes, because conceptWords looks the
   * words up by its lang argument.
   */
  readonly zh: string
  /** A plain posture, which many poses have. */
  readonly general?: true
}

/**
 * The space sits inside the optional group, so patterns put the next word directly after it: "hug
 * knees" and "hug your knees" both match, and a space added after the group would break the first.
 */
const HER = '(?:(?:your|ur|her|my) )?'
/**
 * Also takes "the", for phrases such as "hand on the heart".
 */
const THE = '(?:(?:your|ur|her|my|the) )?'
/**
 * Not optional, and without a space of its own: "on your back" means lying down, but "on the back"
 * doesn't match that pattern.
 */
const SOMEONE = '(?:your|ur|her|my)'

/**
 * Both languages go into one pattern, so nobody has to say which one a text is in. Without the "g"
 * flag only the first mention would be cut out, and a second one would stay in the rest.
 */
const concept = (id: string, en: string, zh: string, english: string, chinese = ''): Concept => ({
  id,
  words: new RegExp(phrases(english, chinese), 'gi'),
  en,
  zh,
})
/**
 * The general mark makes isClose false, which changes what gets chosen. For "standing", byConcepts
 * counts the closer concepts that a pose has beyond those asked for: "tree-pose" has three
 * (one-leg, tree, yoga), "contrapposto" none, as "away" is a posture too, so "contrapposto" ranks
 * ahead.
 */
const posture = (...args: Parameters<typeof concept>): Concept => ({ ...concept(...args), general: true })

/** Sitting down by another name. */
export const SEATED = [
  '(?:take|have|grab) a seat|take a load off(?! (?:your|my) mind\\b)',
  'take the weight off(?: (?:your|those|them) (?:\\w+ )?(?:feet|legs|knees))?|get (?:comfortable|comfy)(?! with\\b)',
].join('|')
/** An invitation that names no pose: English, and Chinese. */
const AT_HOME = [
  'make yourself (?:at home|comfortable|comfy|co[sz]y)|put your feet up',
  '当(?:成|作)?自己的?家',
] as const

/** Whether she is only asked to be comfortable. She sits down, unless somebody knows better. */
export const invitesToRest = (sentence: string): boolean => phrases(...AT_HOME).test(sentence)

/**
 * The plain postures come last, when what a closer concept matched is gone from the text:
 * "sit on your heels" is heels alone.
 */
export const CONCEPTS: readonly Concept[] = [
  concept(
    'hands-together',
    'hands together',
    '双手合十',
    [
      `(?:hands|palms|fingers) (?:pressed |flat |held )*(?:together|clasped|folded)(?: (?:in front of|at|by|before|over|on) ${THE}(?:heart|chest))?`,
      `|(?:clasp|fold|press|join) ${HER}(?:hands|palms)(?: together)?|(?:pray(?:ing|er)?|namaste)(?: (?:hands|pose))?`,
    ].join(''),
    '双?手合十|合掌|祈祷',
  ),
  concept(
    'hand-heart',
    'hand on the heart',
    '手放心口',
    `hands? (?:on|over|to|against) ${THE}(?:heart|chest)`,
    '把?(?:一只)?手放?在?(?:心口|胸口|心上)|抚胸',
  ),
  concept(
    'heart',
    'heart',
    '比心',
    'heart(?:[ -](?:shape|sign|hands?|gesture))?(?: with (?:your|both) hands)?',
    '比个?心|爱心|心形',
  ),
  concept(
    'hands-hips',
    'hands on hips',
    '叉腰',
    `(?:(?:hands?|them) (?:back )?)?on ${THE}hips?|hands? (?:back )?(?:on|at) ${THE}waist`,
    '(?:[双两单]手|手)?叉着?腰',
  ),
  concept(
    'hands-head',
    'hands behind the head',
    '双手抱头',
    `(?:hands?|arms?) (?:behind|on(?: top of)?) ${THE}head`,
    '(?:[双两]手|手)?抱着?(?:后脑勺?|头)|手放在?脑后',
  ),
  concept(
    'arms-crossed',
    'arms crossed',
    '双手抱胸',
    'arms? (?:crossed|folded)|(?:crossed|cross|folded|fold) (?:(?:your|her|my|both) )?arms',
    '抱臂|(?:双手)?抱在?胸前?|(?:双臂|手臂)交叉',
  ),
  concept(
    'chin',
    'thinking',
    '思考',
    `hands? (?:on|to|under) ${THE}chin|(?:chin|head) (?:on|in) ${HER}hands?|thinker|thinking|ponder(?:ing)?`,
    '托着?(?:腮|下巴)|思考',
  ),
  concept(
    'arms-up',
    'arms up',
    '举起双手',
    [
      `hands? up|arms? (?:up|overhead|(?:over|above) ${SOMEONE} head|in the air|raised)`,
      '|raise (?:(?:your|her|my|both) )?(?:arms|hands)',
      '|(?:(?:have )?a )?(?:(?:big|good|little) )?stretch(?! (?:your|the) (?:legs?|neck)\\b)(?:(?: your| both)? arms)?',
    ].join(''),
    '举起?(?:双手|两只手|手臂|胳膊)|双手(?:举高|向上)|伸懒腰',
  ),
  // Whoever sits may have them there.
  posture(
    'hands-knees',
    'hands on her knees',
    '手放膝盖',
    `hands? (?:on|in) ${THE}(?:knees?|thighs?|lap)`,
    '手放在?(?:膝盖|腿上)',
  ),
  concept('hug-knees', 'hugging her knees', '抱膝', `hug(?:ging)? ${HER}knees`, '抱着?双?膝盖?'),
  concept(
    'cross-legged',
    'cross-legged',
    '盘腿',
    `cross[- ]?legged|indian[- ]style|cross ${HER}legs|crossed legs|${HER}legs crossed`,
    '盘着?腿',
  ),
  concept(
    'lean-back',
    'leaning back',
    '向后撑',
    `lean(?:ing)? back(?: on ${HER}(?:hands|arms))?|legs (?:stretched )?out`,
  ),
  concept(
    'heels',
    'sitting on her heels',
    '跪坐',
    `seiza|(?:sit|sitting|kneel|kneeling) (?:back )?on ${HER}heels`,
    '跪坐',
  ),
  concept('propose', 'proposing', '求婚', 'propose|proposing|proposal', '求婚'),
  concept('one-knee', 'on one knee', '单膝', 'one knee', '单膝'),
  concept('superhero', 'superhero landing', '超级英雄落地', 'super ?hero(?: landing)?', '超级英雄'),
  concept('tree', 'tree pose', '树式', 'tree(?: pose)?', '树式'),
  concept(
    'warrior',
    'warrior pose',
    '战士式',
    'warrior(?: (?:two|2|ii|pose))?(?! (?:one|three|i|iii|[13])\\b)',
    '战士式?',
  ),
  concept(
    'one-leg',
    'standing on one leg',
    '单腿站',
    '(?:(?:stand|standing) )?on (?:one|a single) (?:leg|foot)',
    '单腿|单脚|金鸡独立',
  ),
  concept('wall', 'leaning on a wall', '靠墙', 'wall|lean(?:ing)? (?:against|on)', '靠着?墙'),
  concept(
    'point',
    'pointing',
    '指着',
    'point(?:ing)?(?: (?:at|to) (?:me|you|the camera|the viewer))?',
    '指着',
  ),
  concept(
    'wave',
    'waving',
    '挥手',
    'wave|waving|(?:raise|lift|put up) (?:your|a|one) (?:hand|arm)',
    '[挥招]手|举起?手',
  ),
  concept(
    'over-shoulder',
    'looking over her shoulder',
    '回头看',
    'over (?:your|her|my|the) shoulder|look(?:ing)? back',
    '回头',
  ),
  // Whoever stands may do so.
  posture(
    'away',
    'turned away',
    '背对着',
    `${SOMEONE} back (?:turned )?(?:to|towards?) (?:me|us|the (?:camera|viewer|wall))|turn(?:ed)? your back|fac(?:e|ing) (?:away|the wall)|turned away`,
    '背对着?|背朝',
  ),
  concept('run', 'running', '跑步', 'run(?:ning)?|mid[- ]stride', '跑步|奔跑'),
  concept('disco', 'disco', '迪斯科', 'disco', '迪斯科'),
  concept('star', 'star jump', '开合跳', 'star[- ]?jump|jumping jacks?', '开合跳'),
  concept('t-pose', 'T', 'T字', 't[- ]?pose', 'T字'),
  concept('shrug', 'shrug', '耸肩', 'shrug(?:ging)?', '耸肩'),
  concept('bow', 'bow', '鞠躬', 'bow(?:ing)?(?! tie\\b| and arrow\\b)', '鞠躬'),
  concept('victory', 'victory', '胜利', 'victory|v[- ]sign|winner', '胜利'),
  concept('surprised', 'surprised', '惊讶', 'surprised?', '惊讶|吃惊'),
  concept('shy', 'shy', '害羞', 'shy|bashful', '害羞'),
  concept('scared', 'scared', '害怕', 'scared|afraid|frightened', '害怕'),
  concept('lunge', 'lunge', '弓步', 'lunge', '弓步'),
  concept('chair', 'on a chair', '坐椅子', 'chair|stool|bench', '椅子|凳子'),
  concept('back', 'lying on her back', '平躺', `on ${SOMEONE} back`, '平躺|仰躺|仰卧'),
  concept('side', 'lying on her side', '侧躺', `on ${SOMEONE} side|propped`, '侧躺|侧卧'),
  concept(
    'front',
    'lying on her front',
    '趴着的',
    `on ${SOMEONE} (?:front|stomach|belly|tummy)|face ?down|prone`,
    '趴',
  ),
  concept('pistol', 'pistol', '手枪', '(?:pistol|gun|revolver)s?', '手枪'),
  concept('rifle', 'rifle', '步枪', 'rifles?', '步枪'),
  concept('yoga', 'yoga', '瑜伽', 'yoga', '瑜伽'),
  posture(
    'crawl',
    'crawling',
    '爬行',
    `crawl(?:s|ing|ed)?|on all fours|on ${HER}hands and knees`,
    '爬(?![山楼树梯坡起上虫过])',
  ),
  posture('squat', 'squatting', '蹲着的', 'squat(?:s|ting)?|crouch(?:es|ing)?', '蹲'),
  posture('kneel', 'kneeling', '跪着的', 'kneel(?:s|ing)?|knelt|on (?:(?:your|her|my|both) )?knees', '跪'),
  posture('lie', 'lying down', '躺着的', 'lie(?! to\\b)|lying|lay (?:down|on)|laying down', '躺'),
  posture(
    'sit',
    'sitting',
    '坐着的',
    `sit(?! (?:tight|well)\\b)(?:s|ting)?|sat|seated|${SEATED}|${AT_HOME[0]}`,
    `坐(?!标|车|地铁|飞机|公交|船|电梯)|${AT_HOME[1]}`,
  ),
  posture(
    'stand',
    'standing',
    '站着的',
    'stand(?:s|ing)?|stood|get(?: back)? up|up (?:(?:you|we) (?:get|come)|we go|again)|(?:back )?(?:on|to) your feet',
    '站(?!点)|^ (?:快|你)?起来',
  ),
]

/**
 * Ids have to be unique: of two entries with the same id only the later would be found here, while
 * readConcepts could report the id twice.
 */
const BY_ID = new Map(CONCEPTS.map((one) => [one.id, one]))

/** The concepts that a text names, and what is left of it without their words. */
export function readConcepts(text: string): { readonly found: readonly string[]; readonly rest: string } {
  // Patterns count on single spaces between words, and one Chinese pattern for standing up expects
  // a space right after the start of the text, which the padding provides.
  let rest = ` ${text.toLowerCase().replace(/\s+/g, ' ')} `
  // The callback changes the text as it goes, so the order of the table decides the result. In
  // "hands on your knees" the entry for hands on knees takes the whole phrase; were kneeling tried
  // first, its "on your knees" would match instead.
  const found = CONCEPTS.filter(({ words }) => {
    const before = rest
    // A space rather than nothing, so that the words on both sides of the gap don't run together
    // into a new one.
    rest = rest.replace(words, ' ')
    return rest !== before
  })
  // The ids come in table order, not in the order spoken. pick relies on this when it compares the
  // joined ids with those of the last pose: the same concepts in other words still count as the
  // same request. The rest is in lower case and may hold several spaces in a row.
  return { found: found.map(({ id }) => id), rest }
}

/**
 * Saved poses get their concepts this way from name and prompt, so they are measured by the same
 * patterns as the sentence.
 */
export const conceptsOf = (text: string): readonly string[] => readConcepts(text).found

/** Whether a text names what only a body can do: her hands together, her legs crossed. */
export const holdsHerself = (text: string): boolean => conceptsOf(text).some((id) => HELD.has(id))
/**
 * Filled after holdsHerself is defined, which works because the set is read only when that
 * function is called. The ids are parted by exactly one space each.
 */
const HELD = new Set(
  'hands-together hands-hips hands-head hands-knees arms-crossed hug-knees cross-legged lean-back heels'.split(
    ' ',
  ),
)

/** Concepts in words: "sitting and cross-legged". */
export function conceptWords(ids: readonly string[], lang: Language = 'en'): string {
  // An id that isn't in the table is dropped without an error, so a list of unknown ids gives an
  // empty text.
  const known = ids.flatMap((id) => BY_ID.get(id) ?? [])
  // Keeps the order of the ids it gets. "Sitting cross-legged", read by readConcepts, comes out as
  // "cross-legged and sitting", since that entry stands earlier in the table; three ids get "and"
  // twice.
  return known.map((one) => one[lang]).join(lang === 'zh' ? '、' : ' and ')
}

/** A concept beyond plain sitting, standing and the like. */
export const isClose = (id: string): boolean => !BY_ID.get(id)?.general

/** Ways to lie, and what she may sit on. */
const PLACES: readonly string[] = ['chair', 'back', 'side', 'front']

/** Whether a text says where her body rests, not only what it shows: nobody can be in two such places. */
export const takesPlace = (text: string): boolean =>
  /\b(?:floor|ground|couch|sofa|bed)\b|地上|地板|沙发|床/i.test(text) ||
  conceptsOf(text).some((id) => !isClose(id) || PLACES.includes(id))

/** What each pose of the library is. One without an entry is never chosen by words. */
export const LIBRARY_TAGS: ReadonlyMap<string, readonly string[]> = new Map(
  Object.entries({
    contrapposto: 'stand away',
    'cross-legged': 'sit cross-legged hands-knees',
    chair: 'sit chair hands-knees',
    'deep-squat': 'squat',
    'arms-overhead': 'stand arms-up',
    'hands-on-hips': 'stand hands-hips superhero away',
    'arms-crossed': 'stand arms-crossed away',
    'hand-to-chin': 'stand chin',
    'point-at-viewer': 'stand point',
    wave: 'stand wave',
    'superhero-landing': 'superhero',
    kneel: 'kneel',
    proposal: 'kneel one-knee propose',
    'tree-pose': 'stand one-leg tree yoga',
    'wall-lean': 'stand wall',
    running: 'run',
    disco: 'disco',
    'over-shoulder': 'stand hands-hips over-shoulder',
    'lie-back': 'lie back',
    'side-propped': 'lie side',
    'hug-knees': 'sit hug-knees',
    'warrior-two': 'warrior yoga',
    'hands-behind-head': 'stand hands-head',
    shrug: 'stand shrug',
    'hand-on-heart': 'stand hand-heart',
    'star-jump': 'star',
    lunge: 'lunge',
    'legs-out-lean-back': 'sit lean-back',
    seiza: 'kneel sit heels',
    bow: 'bow',
    surprised: 'stand surprised',
    victory: 'stand victory',
    shy: 'stand shy',
    scared: 'stand scared',
  }).map(([id, tags]) => [id, tags.split(' ')]),
)
