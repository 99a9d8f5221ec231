/*
 * Sorts words about her body into a held position, a movement or a change to the pose she holds,
 * in English and Chinese. The patterns overlap, and classifyBody settles it by order: POSE_WORD,
 * then MOTION, then isStillPosition, so "kneel and wave" is a movement. POSE_EDIT comes last and
 * counts only while she holds a pose.
 */
import { oneOf, phrases } from '../companion/phrases'
import { holdsHerself, invitesToRest, SEATED } from './pose-concepts'

/** She is asked for a pose by that word. */
export const POSE_WORD = phrases(
  oneOf(
    'pose|posing|posture|stance|strike a|freeze|position yourself',
    'hold (?:it|still|that|this position)|stay like (?:that|this)|stay in (?:that|this)',
  ),
  '姿势|姿态|定格|摆',
)

/**
 * "Sitting" matches in POSTURE by itself, so the number matters for "standing": "standing pose
 * number 3" is a posture, while "standing" alone is not listed.
 */
const COUNTED =
  '(?:sitting|standing) (?:pose )?(?:(?:number |no\\.? ?))?(?:\\d|one|two|three|four|five|six|seven|eight)'

/**
 * The lookaheads keep everyday phrases out. "Stand here please" counts but "can't stand it"
 * doesn't, and "stand up for a minute" counts but "stand up for yourself" doesn't. 坐车 is a ride,
 * not a seat.
 */
const POSTURE = phrases(
  oneOf(
    `sit(?! (?:tight|well)\\b)|sitting|${SEATED}`,
    'kneel|kneeling|crouch|crouching|squat|squatting',
    'lie|lying|lay (?:down|on (?:the|your))|lean|leaning|lunge|bow down|curtsy|salute|plank|handstand|headstand|bridge|splits?',
    'stand on (?:one|your) (?:leg|foot|toes|tiptoes?)|on one knees?|on your knees?',
    'up (?:you|we) (?:get|come)|stand(?=(?: (?:here|there|please|now|again))*[ .!]*$)|stand (?:by|against) (?:the|an?)',
    'tiptoes?|crawl|crawls|crawling|on all fours|hands and knees',
    'stand up(?! (?:for(?! an? (?:bit|while|moment|minute|second|sec)\\b)|to|comedy)\\b)',
    // "Get up early" is about the morning.
    '(?:get|stand) (?:back )?(?:up|on your feet)(?=[ .!?]*(?:please|now|again)?[ .!?]*$)',
    COUNTED,
  ),
  oneOf(
    '坐(?!标|车|地铁|飞机|公交|船|电梯)|[跪蹲躺趴倚]|爬(?![山楼树梯坡起上虫过])|站起来|^(?:快|你)?起来[吧。！]*$|靠(?!近)',
    '站[在着]?(?:一只脚|单脚)|单腿|盘腿|双手|单手|左手|右手|两只手',
    '手[放举叉抱]|抱胸|抱膝|叉腰|举起|举手|托腮|托下巴',
    '交叉|伸出|伸展|弯腰|鞠躬|超级英雄|瑜伽|落地',
  ),
)

/**
 * Needs three things in this order: a hand or arm, a placing word, and a target, as in "hands
 * behind your head". "Hands up" has no target after "up", so NAMED_POSITION lists it.
 */
const HANDS_PLACED = new RegExp(
  [
    '\\b(?:hands?|arms?|fingers?|palms?|elbows?|fists?)\\b.{0,30}',
    '\\b(?:on|behind|over|above|under|in front of|across|around|to|up|out|down|together|crossed|folded)\\b.{0,25}',
    '\\b(?:head|hips?|waist|chest|heart|face|chin|cheeks?|knees?|thighs?|shoulders?|back|belly|stomach',
    '|sides?|air|sky|up|out|forward|you|me|camera|mouth|neck|ears?)\\b',
  ].join(''),
  'i',
)

/**
 * Here the verb comes first, with at most 15 characters up to the limb: "raise your left arm" has
 * 11 between them. Only these exact verb forms count, so "legs crossed" is left to NAMED_POSITION.
 */
const LIMBS_MOVED = new RegExp(
  [
    '\\b(?:cross|fold|uncross|raise|lift|lower|spread|stretch|extend|put|place|rest|hold)\\b.{0,15}',
    '\\b(?:arms?|legs?|ankles?|hands?|feet|knees?)\\b',
  ].join(''),
  'i',
)

/**
 * Set phrases that the looser patterns can miss. A bare "stretch" has to end the sentence, give or
 * take "please" or "a bit"; "stretch out" belongs to MOTION.
 */
const NAMED_POSITION = phrases(
  oneOf(
    'cross-legged|(?:legs?|arms?) crossed|arms folded|hands on (?:(?:your|her) )?hips',
    'superhero landing|yoga|tree pose|warrior (?:one|two|three|pose)|thinker|thinking pose|model pose',
    '(?:chin|head) (?:on|in) (?:(?:your|her) )?hands?|look(?:ing)? over (?:your|her) shoulder',
    // "That's a stretch" is a doubt.
    '(?<!\\ba )stretch(?=[ .!]*(?:please|a (?:bit|little))?[ .!]*$)|have a (?:(?:big|good|little) )?stretch',
    '(?:hands?|arms?) up|(?:make|do|show me) an? heart|heart (?:shape|sign|pose)',
    'propos(?:e|ing) to (?:me|us)|point(?:ing)? (?:at|to) (?:me|us|the camera|the viewer)',
    'like a (?:model|statue|superhero|ballerina|dancer frozen)',
  ),
  '比个?心',
)

/**
 * One match is enough, so their order doesn't matter. A global flag on one of them would make
 * `test` carry its position over to the next call and miss matches.
 */
const POSE_BODY = [POSTURE, HANDS_PLACED, LIMBS_MOVED, NAMED_POSITION]

/** Whether a sentence describes a body that holds still. */
export const isStillPosition = (sentence: string): boolean =>
  invitesToRest(sentence) || holdsHerself(sentence) || POSE_BODY.some((rule) => rule.test(sentence))

/** An animation. */
export const MOTION = phrases(
  oneOf(
    'dance|dancing|back ?flip|flip|cartwheel|somersault|kick|punch|jump|jumping|hop|spin|twirl',
    'wave|waving|clap|cheer|celebrate|run|running|jog|walk|walking|stroll|strut',
    'shake|wiggle|groove|boogie|floss|moonwalk|juggle|box|boxing|stretch(?: yourself)? out|workout|exercise|nod|shrug',
    'come closer|step back|follow',
  ),
  oneOf(
    '跳(?:一?[个支段])?舞|舞蹈|后?空翻|翻跟头|踢|打拳|出拳|跳(?!.*姿势)|转(?:一?个)?圈',
    '挥手|挥挥手|招手|鼓掌|欢呼|跑|走路|走一走|走过来|扭|摇摆|摇一摇|点头|耸肩',
  ),
)

/** Somebody else moves: "you should have seen me jump", "I saw him kneel". */
export const OF_OTHERS =
  /\byou should(?:'ve| have)? (?:see|seen|hear|heard)\b|\b(?:saw|seen?|watch(?:ed)?) (?:me|him|them|us) \w/i

/** A change to the pose that she holds: a part of her body, and how it is to change. */
export const POSE_EDIT = new RegExp(
  [
    '\\b(?:hands?|arms?|head|chin|legs?|feet|foot|knees?|elbows?|shoulders?|torso|body|hips?)\\b.{0,30}',
    '\\b(?:higher|lower|up|down|left|right|forward|back|more|less|closer|apart|wider|straight|tilt|turn)\\b',
    '|(?:手|头|腿|脚|膝盖|肩).{0,8}(?:[高低左右前后歪转]|一点)',
  ].join(''),
  'i',
)
