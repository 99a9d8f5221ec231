/*
 * Maps a whole typed line to the name of one avatar command, or to null when the line is ordinary
 * conversation. The text is normalized once, then tested against the stop phrases, the follow
 * phrases, the named destinations and finally an ordered table of patterns; the first match
 * decides. The patterns are anchored at both ends, so a command word inside a longer sentence
 * doesn't count. They are assembled from shared string fragments when the module loads. A separate
 * check tells whether an action concerns her position, so that callers can treat walking apart
 * from gestures.
 */
import { normalizeRequest } from './normalize-request'
import { destinationIntent, isDestination, STEPS } from './stage-destinations'

/**
 * These strings must equal the action names in COMMANDS, since the lookup is exact. A new walking
 * command has to be added here too, or isSpatialAction answers false for it, as it does for
 * 'wave'.
 */
const WALKS: readonly string[] = ['closer', 'back', 'follow', 'come', 'walk-around', 'run-around', 'stay']

/** Whether an action is about where she stands or goes. */
export const isSpatialAction = (action: string): boolean => WALKS.includes(action) || isDestination(action)

/**
 * The command that a whole line is: "wave", "closer", "go-top" and their like.
 * A command inside a longer line is conversation.
 */
export function avatarIntent(text: string): string | null {
  // The patterns are lower-case, carry no i flag and leave no room for end punctuation, so a match
  // depends on the form normalizeRequest returns.
  const request = normalizeRequest(text)
  // Stopping is tested first, so a phrase listed in STAY wins over whatever the later lookups
  // would make of it. The Chinese stop and follow phrases sit in COMMANDS instead, and are reached
  // only after the destinations.
  if (STAY.test(request)) return 'stay'
  if (FOLLOW.test(request)) return 'follow'
  // Table order settles overlaps, so a broad pattern placed early can shadow a later one. With no
  // match, find gives undefined, which becomes null.
  return destinationIntent(request) ?? COMMANDS.find(([, asked]) => asked.test(request))?.[0] ?? null
}

/** The whole request is one of these. The politeness around it is gone by now. */
const whole = (...forms: readonly string[]): RegExp => new RegExp(`^(?:${forms.join('|')})$`)

/**
 * These fragments are constants read while the patterns below are built, so they must stay above
 * them. Each is wrapped in a group to keep its alternatives from spilling into the surrounding
 * pattern, and the caller supplies the space before it.
 */
const POINTER = '(?:(?:my|the|this) )?(?:mouse(?: (?:cursor|pointer))?|cursor|pointer)'
const POINTER_OR_ME = `(?:${POINTER}|me)`

/**
 * The object of "stop following" is optional: it gives 'stay' with or without "my mouse". "stop
 * reacting" is not among these forms and falls through to 'reactions-off'.
 */
const STAY = whole(
  "(?:you can )?stop(?: (?:it|that|now|(?:right )?there))?|halt|freeze|(?:stand|keep) still|(?:don't|do not) move",
  "(?:that's |that is )?enough(?: now| already)?",
  '(?:stay|wait) (?:there|here|still|where you are)|stay(?: put)?',
  'stop (?:moving|walking|running|wandering|roaming|dancing|jumping|waving|clapping)(?: around)?',
  "(?:don't|do not) (?:dance|jump|wave|clap)(?: (?:now|any ?more))?|no (?:more )?dancing",
  `(?:stop|quit) (?:following|chasing|tracking|(?:walking|moving) with)(?: ${POINTER_OR_ME})?`,
  `(?:don't|do not) (?:follow|chase|track)(?: ${POINTER_OR_ME})?`,
)

/**
 * Two groups in a row let any of the follow forms take an optional place at the end, which whole()
 * alone would need repeated per form. "follow me around the screen" matches as "follow me" plus "
 * around the screen".
 */
const FOLLOW = new RegExp(
  `^(?:${[
    `(?:follow|chase|track) ${POINTER_OR_ME}`,
    `(?:walk|move|come|go) (?:with|along with|after) ${POINTER_OR_ME}`,
    `(?:start|keep|continue) (?:following|chasing|tracking|(?:walking|moving) (?:along )?with) ${POINTER_OR_ME}`,
    `(?:follow|move|walk|go) where(?:ver)? (?:i move ${POINTER}|${POINTER} (?:goes|moves))`,
    'follow',
  ].join('|')})(?:${[
    ' around(?: (?:the )?(?:screen|window|desktop))?',
    ' on (?:the )?(?:screen|desktop)',
    ' across (?:the )?(?:screen|window)',
  ].join('|')})?$`,
)

const SURFACE = '(?:(?:the|my|this) )?(?:(?:whole|entire) )?(?:screen|chat(?: window)?|window|desktop)'
/**
 * Narrower than SURFACE: it takes no "desktop" and no "whole" or "entire".
 */
const ACROSS = 'across (?:(?:the|my) )?(?:screen|window)'
const REACTIONS = '(?:dynamic (?:motions|reactions)|conversation reactions)'
/**
 * The verb is required but the article is not, so "show me a random dance" and "do random dance"
 * both fit. The plain 'dance' entry has no "random" among its adjectives, so the two don't
 * compete.
 */
const PERFORM = '(?:do|play|show|perform|try)(?: me)?(?: (?:a|some))?'

/**
 * Used before the direction word, as in "come a bit closer", where the pattern around it makes it
 * optional.
 */
const BIT = '(?:a (?:(?:tiny|little|wee) )?bit(?: more)?|a little(?: more)?|some|more)'
/**
 * The same amount after the direction, as in "step back a little more". The space is inside the
 * optional group, so "step back" alone still reaches the end anchor.
 */
const ABOUT = `(?: ${BIT})?`
/**
 * Required as it stands; patterns add their own question mark where it may be left out. That
 * difference separates two commands: "过来一点" fits 'closer', while bare "过来" fits only 'come'.
 */
const AMOUNT = '(?:一点点|一点儿?|点儿?|一些|些|几步|一步|两步)'

/** What she can be told, and how it is said. The first that fits holds. */
const COMMANDS: readonly (readonly [action: string, asked: RegExp])[] = [
  [
    'smile',
    whole(
      'smile(?: (?:widely|big|for me))?',
      '(?:give|show)(?: (?:me|you))?(?: (?:your|my|a))?(?: (?:big|wide|beautiful|open))? smile',
      'show (?:me|you) (?:your|my) teeth',
      '笑一个|笑一笑|笑笑|笑一下|微笑',
    ),
  ],
  [
    'laugh',
    whole('laugh(?: (?:for me|out loud))?', '(?:give|do)(?: me)?(?: a)?(?: (?:big|little))? laugh', '大笑'),
  ],
  [
    'closer',
    whole(
      `(?:(?:come|walk|move|step|get|lean)(?: in)? )?(?:(?:even|any|much|${BIT}) )?(?:closer|nearer)(?: to (?:me|the (?:camera|screen)))?${ABOUT}(?: again)?`,
      '(?:come|walk|step|move) (?:over |up )?towards? (?:me|the (?:camera|screen))',
      `(?:come|get) (?:up |in )?close(?: to me)?|${STEPS} (?:closer|towards? me|forwards?)`,
      `再?(?:[往向朝]前面?(?:走|来|靠|挪|移动?)?|[走靠站]近|靠近[我你]?|离[我你]近|[走靠]过来)${AMOUNT}?`,
      `再?近${AMOUNT}|过来${AMOUNT}`,
    ),
  ],
  [
    'back',
    whole(
      `(?:go )?(?:${[
        '(?:step|walk|move|go) (?:back(?:wards?)?|(?:further|farther) away)',
        '(?:step|walk|move) away',
        `${STEPS} back(?:wards?)?`,
        '(?:stand|get) (?:back|(?:further|farther) (?:away|back))|back (?:up|away|off)',
      ].join('|')})(?: from (?:me|the camera|the screen))?${ABOUT}(?: again)?`,
      '(?:further|farther)(?: (?:away|back))?',
      "(?:(?:you're|you are|that's|it's) )?(?:(?:a bit|a little|way) )?too close(?: to (?:me|the camera))?",
      'go back to (?:where you were|your (?:place|spot))',
      `(?:再|稍微)?(?:[往向朝]后面?(?:退|走|挪|移动?|站)?|后退|退后|倒退|退一步|[退走站]远|离[我你]远)(?:${AMOUNT}|一下)?`,
      `再?[远退]${AMOUNT}|离远${AMOUNT}|[退走站]?回去${AMOUNT}?|太近了?`,
      '回到?原(?:位|地|来的?(?:位置|地方))',
    ),
  ],
  [
    'walk-around',
    whole(
      'walk|start walking',
      `(?:walk|move|wander|stroll|roam) around(?: ${SURFACE})?`,
      `walk ${ACROSS}`,
      '到处走走|在屏幕上走动',
    ),
  ],
  [
    'run-around',
    whole(
      'run|start running',
      `(?:run|jog) around(?: ${SURFACE})?`,
      `run ${ACROSS}`,
      '到处跑跑|在屏幕上跑动',
    ),
  ],
  ['reactions-on', whole(`(?:enable|turn on|start) (?:${REACTIONS}|reacting to (?:chat|conversation))`)],
  ['reactions-off', whole(`(?:disable|turn off|stop) (?:${REACTIONS}|reacting)`, "(?:don't|do not) react")],
  ['stay', whole('别动|停(?:下来?)?|停止跟随(?:鼠标|光标)?')],
  ['follow', whole('跟着我|跟随(?:我的)?(?:鼠标|光标)|跟着(?:我的)?(?:鼠标|光标)(?:走|移动)?')],
  [
    'come',
    whole(
      'come (?:on )?(?:over |back )?(?:here|to me)|come (?:on )?(?:over|back)',
      'walk (?:over )?here|walk to (?:me|my cursor|the cursor)',
      '过来|回来',
    ),
  ],
  [
    'wave',
    whole(
      '(?:give|do)(?: (?:me|us))? an? (?:(?:little|big|quick|friendly) )?wave',
      'wave(?: (?:(?:to|at) (?:me|us|him|her|them|every(?:body|one)|my [a-z]+)|hello))?(?: with your (?:right )?hand)?|say (?:hi|hello)',
      '挥(?:个|一?下)?手|打[个声]?招呼|说你好|问个好',
    ),
  ],
  [
    'heart',
    whole(
      'heart(?: pose)?',
      'show(?: me)?(?: (?:a|the))? heart(?: pose| ?shape)?',
      'make(?: a)? heart(?: ?shape)?',
      '比(?:一?个)?心',
    ),
  ],
  ['sit', whole('sit(?: down)?|(?:take|have|grab) a seat|take a load off', '坐(?:一?下|下来|着)')],
  ['stand', whole('stand(?: up)?|get up|standing pose', '站(?:起来?|好)|起立')],
  ['random-dance', whole(`${PERFORM} random dance`, '随便跳(?:一?[个段支曲])?舞')],
  ['random-motion', whole(`${PERFORM} random (?:motions?|moves?)`)],
  [
    'dance',
    whole(
      "dance(?: for me)?|let'?s dance",
      '(?:do|perform|show|try)(?: me)?(?: (?:a|some))?(?: (?:little|quick|short|happy))? dance',
      '跳(?:一?[个段支曲下])?(?:[\u3400-\u9fff]{1,6}的)?小?舞',
    ),
  ],
]
