import { affirms, isDancedYes } from './affirms'
import { askedMotion, motionAfter, motionBefore, motionIntent } from './asked-motion'
import { avatarIntent } from './avatar-intent'
import { meansClip, meansMove } from './everyday-verbs'
import { type ClipTable, namedClip } from './motion-names'
import { plain } from './normalize-request'
import { findPromise } from './promise'
import { stageDestinations } from './stage-destinations'
import { isElsewhere, onlyTells } from './told'

/** What a reply may promise, besides single clips. */
export const conversationalActions: ReadonlySet<string> = new Set([
  ...Object.keys(stageDestinations),
  ...['follow', 'come', 'closer', 'back', 'walk-around', 'run-around', 'stay'],
  ...['wave', 'heart', 'sit', 'stand', 'dance', 'smile', 'laugh', 'random-dance', 'random-motion'],
  ...['reactions-on', 'reactions-off'],
])

const DENIED = new RegExp(
  `\\b(?:${[
    "can't|cannot|couldn't|won't|will not|unable|(?:don't|do not) have a body",
    "don't actually|only imagine|wish i could",
  ].join('|')})\\b|不能|无法|不会(?:表演|跳|做)|做不到|跳不了|没有身体`,
  'i',
)

/** "Do you want to go for a walk?" has nobody walk on the spot, whatever she answers. */
const OUTING = new RegExp(
  [
    "\\b(?:want to|wanna|(?:would|do) you like to|feel like|care to|shall we|should we|let's|why don't we|how about|join me)\\b.*",
    '\\b(?:go(?:ing)? (?:out|for (?:an?|some)|to)|(?:take|taking|have|having) an? (?:[\\w-]+ )?(?:walk|stroll|run|jog|hike|drive|ride|swim))\\b',
    '|(?:我们?|一起|要不要|想不想).{0,4}(?:去|出去)',
  ].join(''),
  'i',
)

/** She declines or says that she can't. */
export const deniedReply = (reply: string): boolean => DENIED.test(reply)

/** Words that show she speaks of doing it, whatever it is. */
const DOING = new RegExp(
  `\\b(?:${[
    'do that|give it a try|try it|do it|follow|dance|wave|sit|stand|heart|stop|closer|go|head|move',
    'walk|run|jog|wander|stroll|step back',
  ].join('|')})\\b|试试|跳|舞|挥|招呼|比心|坐|站|靠近|走|跑跑|退|回去|过来|近一点|远一点`,
  'i',
)

/**
 * What her reply promises to do now: "clip:" or "action:" and an id, or null. The line of the user's that it
 * answers tells what a mere "yes" means. A valid suggestion of the decision service goes first, and "veto" ends it.
 */
export function replyAvatarAction(
  user: string,
  reply: string,
  suggestion: string | null,
  clips: ClipTable,
): string | null {
  const said = plain(reply)
  if (!said || deniedReply(said) || suggestion === 'veto' || OUTING.test(plain(user))) return null
  const line = plain(user)
  const tells = onlyTells(line, said)
  if (tells && isElsewhere(line)) return null
  const yes = affirms(said)
  const promise = findPromise(said)
  // The service takes advice and stories for promises now and then.
  const isTold = tells && !yes && (!promise || promise.unreal)
  if (suggestion && !isTold && isInstalled(suggestion, clips)) return suggestion

  const asked = askedMotion(user, clips) ?? motionBefore(user, clips) ?? motionAfter(user, clips)
  const dance = isDancedYes(user, said) ? 'action:dance' : null
  if (!promise) return (yes && decision(asked)) || dance
  if (promise.unreal) return null
  const own = ownDecision(promise.words, clips, tells)
  if (own) return own

  const wanted = asked ?? avatarIntent(user) ?? motionIntent(user, clips)
  return (wanted && speaksOfDoing(said, promise.words, yes) && decision(wanted)) || dance
}

/** What the words of a promise name by themselves. */
function ownDecision(promise: string, clips: ClipTable, tells: boolean): string | null {
  // Clips are called what she is told, whoever it is for: "shake your head".
  const words = promise
    .replace(/\bmy (?=(?:head|hands|shoulders|finger|fist)\b)/gi, 'your ')
    .replace(/ (?:for|to|at) (?:him|her|them|everybody|everyone)\b/gi, '')
  const simple = simplify(words)
  const action = avatarIntent(simple)
  if (action) return decision(action)
  const clip = motionIntent(simple, clips) ?? namedClip(words, clips)
  return clip && meansClip(words, clip, clips, tells) ? clip : null
}

/** She promises what was asked of her, and not to "run a quick search" first. */
function speaksOfDoing(reply: string, promise: string, yes: boolean): boolean {
  const [clause] = promise.split(',')
  const [verb] = clause.toLowerCase().split(' ')
  if (meansMove(clause, verb)) return yes || DOING.test(reply)
  return DOING.test(clause.slice(verb.length))
}

function isInstalled(suggestion: string, clips: ClipTable): boolean {
  const [, kind, id] = /^(clip|action):(.*)$/s.exec(suggestion) ?? []
  return kind === 'clip' ? clips.has(id) : kind === 'action' && conversationalActions.has(id)
}

const decision = (asked: string | null): string | null =>
  asked && (asked.startsWith('clip:') ? asked : `action:${asked}`)

/** The words of a promise as a command would have them. */
const simplify = (words: string): string =>
  plain(
    words
      .replace(/\ba (?:little|quick|short)(?= dance\b)/gi, 'a')
      .replace(/\b(?:for you|right now|now|around a little|a little|a bit)\b/gi, '')
      .replace(/\b(?:your|the user's)(?= (?:cursor|mouse|pointer)\b)/gi, 'my')
      .replace(/\bcloser to you\b/gi, 'closer'),
  )
