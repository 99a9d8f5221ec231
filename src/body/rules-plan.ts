import { asksToStand, ordersIn } from '../companion/asked-motion'
import { phrases } from '../companion/phrases'
import { askedToAct, personalFeeling } from './acted-feelings'
import { classifyBody, type IntentContext, type Studio } from './body-intent'
import { isStillPosition, OF_OTHERS } from './body-phrases'
import type { BodyPlan } from './body-plan'
import { namesClothes } from './clothes-words'
import { consentOf, declines } from './consent'
import { followUp, type Lately } from './follow-up'
import { asksToHoldPose, asksToRelax } from './let-go'
import { weakLook } from './look-phrases'
import {
  ANOTHER_COLOUR,
  afterForbidding,
  asksNothing,
  BACK,
  BACK_ALL_THE_SAME,
  directionOf,
  KEEP_ON,
  KEEP_THAT,
  LIKE_BEFORE,
  LOOKISH,
  NEGATION,
  OLD_PIECE,
  OTHER_PIECE,
  PHOTO,
  RELATIVE,
  SAVE_LOOK,
  SAVE_POSE,
  SCREEN,
  SHOW,
  SUGGEST,
  TAKE_OFF,
  THE_SAME_BUT,
  TO_COLOUR,
} from './plan-phrases'
import { choosePose, namesMine, namesPose, type PoseChoices } from './pose-choice'
import { invitesToRest, takesPlace } from './pose-concepts'
import { ABOUT_ME } from './pose-words'
import { praisesAll, type SaidOfClothes, saidOfClothes } from './said-of-clothes'
import { givesName } from './save-discard'
import { asksToPutAway } from './saved-looks'
import { sentenceOf, toldByRules } from './sentence'
import { chosenIn, NONE_OF_THEM, PICK_WORDS, pickedAgain, placeOnNow, type ShownLook } from './show-picks'
import { afterTalk, asksAboutHer, asksWhatSheWears } from './small-talk'
import { wishesIn } from './unfinished'
import { asksWhatBecame } from './what-became'
import { whereTo } from './where-to'

/** What is on show and on offer when a sentence is said. */
export interface PlanContext extends IntentContext, Lately {
  /** A fashion show waits for the user's pick. */
  readonly showing?: 'show' | null
  readonly shown?: readonly ShownLook[]
  /** She has offered to change, and waits for a yes or a no. */
  readonly offering?: boolean
  /** She has asked whether to save this, and waits for a yes or a no. */
  readonly asking?: Studio | null
  /** Whoever hands the sentence on knows that it is about her. */
  readonly isHers?: boolean
  /** Without them no pose is chosen. */
  readonly poseChoices?: PoseChoices
}

/** "What would you wear for the beach, go on, show me": nobody needs to be asked whether she should. */
const SHOW_IT = /\b(?:show me|let me see|put it on)(?=[ .!]*(?:(?:please|then|now)[ .!]*)?$)/i
const CONSENT_LENGTH = 60 // characters
const PICK_LENGTH = 90 // characters

/** With these, a change by degrees is none of her clothes. */
const NO_CLOTHES =
  /\b(?:pose|posture|stand|sit|lipstick|make-?up|eyeshadow|eyes|(?:the|your) voice|speak|talk|music|(?:the|softer|warmer|brighter|darker) (?:lights?|lighting))\b|姿势|妆|口红|眼睛|灯光/i
/** Words that leave no doubt that a pose is asked for. */
const FIRM_POSE = phrases(
  [
    'pose|posing|posture|stance|strike a|freeze|plank|handstand|headstand|splits|salute|curtsy|tiptoes?|feet|foot|head|chin',
    '|(?:hand|arm|finger|palm|elbow|fist|leg|knee|hip)s?',
  ].join(''),
  '姿势|姿态|定格|[手腿脚膝头腰]',
)

/** The plan of a sentence by its words alone, at once and always the same. Null when it asks nothing of her body. */
export function rulesPlan(text: string, context: PlanContext = {}): BodyPlan | null {
  const sentence = sentenceOf(text)
  if (!sentence || personalFeeling(sentence)) return null
  if (asksToHoldPose(sentence) || asksToRelax(sentence)) return null
  const said = toldByRules(sentence)
  if (asksToPutAway(sentence, context.isHers)) return { ...said, kind: 'look' }
  const named = context.fresh ?? context.asking
  if ((context.isHers || named === 'look') && asksWhatBecame(sentence)) return { ...said, kind: 'look' }
  if (named && givesName(sentence)) return { ...said, kind: 'save', target: named }
  const answer = answerTo(sentence, context)
  if (answer) return { ...said, ...answer }
  if (KEEP_ON.test(sentence) || (context.isHers && context.fresh === 'look' && praisesAll(sentence)))
    return { ...said, kind: 'consent', answer: 'no' }
  const next = followUp(sentence, context)
  if (next)
    return {
      ...said,
      ...next,
      ...(next.kind === 'pose' && !next.mirrors && certainty(sentence, next, context)),
    }
  if (context.fresh === 'look' && OLD_PIECE.test(sentence)) return { ...said, kind: 'back' }
  const isAnswer = context.asking === 'look' || context.isHers
  const change = asksWhatSheWears(sentence) || SHOW.test(sentence) ? null : saidOfClothes(sentence, isAnswer)
  // "I don't like it", of a dance.
  const isPassing = context.latest === 'motion' || context.latest === 'photo'
  if (change && (change.back ? context.fresh && !isPassing : context.fresh === 'look'))
    return { ...said, ...planOf(change) }
  if (asksNothing(sentence)) return null
  const rest = afterForbidding(whereTo(sentence))
  if (rest !== sentence) return rulesPlan(rest, context)
  if (NEGATION.test(sentence) && !BACK_ALL_THE_SAME.test(sentence)) {
    const intent = classifyBody(sentence, context)
    return intent && { ...said, ...intent, ...(intent.another && certainty(sentence, intent, context)) }
  }
  const order = afterTalk(sentence)
  const { poseChoices } = context
  if (namesMine(order, poseChoices?.mine) || (poseChoices && namesPose(order, poseChoices))) {
    return { ...said, kind: 'pose', ...choosePose(order, poseChoices) }
  }
  const asked = command(order)
  if (asked?.kind === 'photo' && isStillPosition(order)) {
    return { ...said, ...asked, ...choosePose(order, poseChoices) }
  }
  if (asked) return { ...said, ...asked }
  const intent = classifyBody(sentence, context)
  // "Sit down and wave": the move is left to others.
  const [first] = (intent?.kind === 'motion' && !asksToStand(order) && ordersIn(order)) || []
  const posed = first ? rulesPlan(first, context) : null
  if (posed?.kind === 'pose') return posed
  // "A red dress and no earrings" may be about somebody else, while she wears what she wore all day.
  // "A bit lower", of how she kneels, is no change of clothes.
  const isOfPose = context.latest === 'pose' && !namesClothes(sentence) && change?.cut
  if (!intent && change && !isOfPose && !change.isColour && !change.back)
    return { ...said, ...planOf(change), explicit: false }
  if (!intent || (intent.kind === 'pose' && (OF_OTHERS.test(order) || isAboutThemselves(order)))) return null
  return { ...said, ...intent, ...certainty(order, intent, context) }
}

/** What a line comes to that is all about what she has just put on. */
function planOf({ back, isColour, off }: SaidOfClothes): Asked {
  if (back) return { kind: 'back' }
  if (isColour && !off) return { kind: 'restyle', direction: 'another_colour', from: 'now', follows: true }
  return { kind: 'restyle', direction: 'swap_piece', from: 'now' }
}

/** "I'm going to lie down" is no request, "I'd love to see you lie down" may be one. */
const isAboutThemselves = (sentence: string) =>
  (ABOUT_ME.test(sentence) || (/^(?:my|our|his|he|she|they)\b/i.test(sentence) && !MY_POSE.test(sentence))) &&
  !/\byou\b/i.test(sentence)
/** One of My Poses, and nothing else. */
const MY_POSE = /^my (?:[\w-]+ ){0,4}pose[.!]*$/i

/** "Hmm yeah, put that on then", of what she has offered to wear. */
const TAKES_OFFER =
  /^(?:(?:hm+|um+|oh|ok|okay|yes|yeah|yep|sure|go on|please|well),? )*(?:put (?:it|that|them|those) on|wear (?:it|that|them|those)|show me|let me see(?: it| that)?|go on|try (?:it|that)(?: on)?)(?: then| please)*[ .!]*$/i

type Asked = Omit<BodyPlan, 'prompt' | 'lang' | 'source'>

/** What a short sentence means while she waits for an answer. */
function answerTo(sentence: string, { offering, asking, showing, shown = [] }: PlanContext): Asked | null {
  // "No, a red dress" is a wish.
  const isAnswer = sentence.length < CONSENT_LENGTH && wishesIn(sentence).size === 0
  const consent = isAnswer ? consentOf(sentence) : null
  if (offering && (consent || (isAnswer && TAKES_OFFER.test(sentence))))
    return { kind: 'consent', answer: consent ?? 'yes' }
  if (consent === 'yes' && asking) return { kind: 'save', target: asking }
  if (asking && KEEP_THAT.test(sentence) && !NEGATION.test(sentence)) return { kind: 'save', target: asking }
  // She keeps on what she doesn't save. "Not that one" would turn it down.
  if (asking && declines(sentence)) return { kind: 'consent', answer: 'no', target: asking }
  if (showing === 'show' && NONE_OF_THEM.test(sentence)) return { kind: 'discard', target: 'look' }
  const again = showing === 'show' ? null : pickedAgain(sentence, shown.length)
  if (again !== null) return { kind: 'pick', index: again }
  if (showing !== 'show') return null
  const isShort = sentence.length < PICK_LENGTH && !NEGATION.test(sentence)
  if (isShort && KEEP_THAT.test(sentence)) return { kind: 'save', target: 'look' }
  const index = chosenIn(sentence, shown) ?? (isShort ? placeOnNow(sentence, shown.length) : null)
  if (index !== null) return { kind: 'pick', index }
  return isShort && PICK_WORDS.test(sentence) && !SHOW.test(sentence)
    ? { kind: 'pick', explicit: false }
    : null
}

/** What is asked for in so many words. The order decides where several would fit. */
function command(sentence: string): Asked | null {
  if (SHOW.test(sentence)) return { kind: 'show' }
  if (SUGGEST.test(sentence))
    return SHOW_IT.test(sentence) ? { kind: 'look' } : { kind: 'suggest', asked: true }
  if (asksAboutHer(sentence)) return null
  if (PHOTO.test(sentence) && !SCREEN.test(sentence)) return { kind: 'photo' }
  const likeBefore = LIKE_BEFORE.test(sentence)
  if (BACK.test(sentence) && !likeBefore) return { kind: 'back' }
  // "Kneel and look heartbroken": the face goes with the pose.
  const act = takesPlace(sentence) ? '' : askedToAct(sentence)
  if (act) return { kind: 'act', act }
  const direction = changeIn(sentence, likeBefore)
  if (direction && !NO_CLOTHES.test(sentence)) {
    return { kind: 'restyle', direction, from: likeBefore ? 'before' : 'now' }
  }
  if (SAVE_LOOK.test(sentence)) return { kind: 'save', target: 'look' }
  return SAVE_POSE.test(sentence) ? { kind: 'save', target: 'pose' } : null
}

function changeIn(sentence: string, likeBefore: boolean): BodyPlan['direction'] | '' {
  if (ANOTHER_COLOUR.test(sentence) || TO_COLOUR.test(sentence)) return 'another_colour'
  if (likeBefore || THE_SAME_BUT.test(sentence) || OTHER_PIECE.test(sentence)) return 'swap_piece'
  if (TAKE_OFF.test(sentence)) return 'lighter'
  return RELATIVE.test(sentence) ? directionOf(sentence) : ''
}

/** How sure the rules are of what they read, and the pose that answers. */
function certainty(
  sentence: string,
  { kind, edit, another, clip }: Pick<BodyPlan, 'kind' | 'edit' | 'another' | 'clip'>,
  { poseChoices }: PlanContext,
): Partial<BodyPlan> {
  if (kind === 'look') return { explicit: !weakLook(sentence) || LOOKISH.test(sentence) }
  if (kind === 'motion') return { explicit: clip !== undefined || another === true }
  if (kind !== 'pose' || edit) return {}
  const choice = poseChoices && choosePose(sentence, { ...poseChoices, another })
  return choice ? { ...choice, explicit: !invitesToRest(sentence) } : { explicit: FIRM_POSE.test(sentence) }
}
