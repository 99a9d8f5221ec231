import { setTimeout as wait } from 'node:timers/promises'
import { choosePose } from '../src/body/pose-choice'
import type { DecisionReply } from '../src/companion/decisions'
import type { Answers, ChoiceAnswer, Question, QuestionBody } from '../src/companion/question'
import { garmentWishes } from '../src/looks/garment-wishes'
import { poseCalled } from './called-pose'
import { feelingOf } from './feelings'
import { styleFor, type Wish, wishOf } from './wishes'
import { saidOf, wordsOf } from './words'

/** How the service answers: in time, too late to count, or not at all. */
export type ServicePace = 'quick' | 'slow' | 'none'

const DELAY: Readonly<Record<ServicePace, number>> = { quick: 250, slow: 4000, none: 0 } // ms

/** Named texts of a question's state. */
type Said = (name: string) => string
type Script = (questions: QuestionBody['questions'], said: Said) => Answers

/**
 * Stands in for the decision service. It reads single words where the real one understands, so that a call shows
 * what she does with answers that come in time, late or never.
 */
export async function decide(kind: string, body: QuestionBody, pace: ServicePace): Promise<DecisionReply> {
  if (pace === 'none') return { state: 'off' }
  await wait(DELAY[pace])
  const said: Said = (name) => String(Object(body.state)[name] ?? '')
  return { state: 'ready', answers: SCRIPTS.get(kind)?.(body.questions, said) ?? {} }
}

/** What is answered to each kind of question. One that is missing here is left to her own rules. */
const SCRIPTS: ReadonlyMap<string, Script> = new Map<string, Script>([
  ['warm', () => ({ greeting: { noul: 0.9 } })],
  [
    'listen',
    ({ face }, said) => ({
      face: choose(face, { [feelingOf(said('user_is_saying'))?.heard ?? 'neutral']: 0.9 }),
    }),
  ],
  [
    'reply',
    ({ what, face }, said) => {
      const reply = said('assistant_replied')
      const promises = PROMISE.test(reply) && !HESITATES.test(reply)
      const feeling = feelingOf(reply)
      return {
        performs: { noul: promises ? 0.9 : 0.05 },
        what: promises ? mostSaid(what, `${said('user_said')} ${reply}`) : choose(what, { none: 0.9 }),
        reaction: { choice: feeling?.reaction ?? 'none', confidence: 0.9 },
        face: choose(face, { [feeling?.said ?? 'neutral']: 0.9 }),
      }
    },
  ],
  [
    'gestures',
    ({ motion, ...clauses }, said) => ({
      ...Object.fromEntries(
        Object.entries(clauses).map(([name, question]) => {
          const clause = said(`clause_${name.slice(1)}`)
          const gesture = GESTURES.find(([, words]) => words.test(clause))?.[0] ?? 'none'
          return [name, choose(question, { [gesture]: 0.8 })]
        }),
      ),
      motion: mostSaid(motion, said('clause_0')),
    }),
  ],
  [
    'look',
    ({ look }, said) => {
      const request = said('request')
      // Which look keeps most of what she wears, or has each colour on the right piece, single words can't tell.
      if (said('wearing_now') || garmentWishes(request).length > 1) return {}
      return { look: mostSaid(look, `${request} ${styleFor(request)}`) }
    },
  ],
  [
    'body',
    ({ wants, look_style, restyle, act, pose }, said) => {
      const line = said('user_is_saying')
      const wish = poseMeant(line, pose) ?? wishOf(line)
      const slot = (question: Question, option = 'none') => choose(question, { [option]: 0.9 })
      return {
        wants: slot(wants, wish?.wants ?? 'chat'),
        look_style: slot(look_style, wish?.style),
        restyle: slot(restyle, wish?.direction || 'none'),
        act: slot(act, wish?.act || 'none'),
        pose: wish?.pose ? choose(pose, { [wish.pose]: 0.9 }) : mostSaid(pose, line),
      }
    },
  ],
  ['pick', ({ which }, said) => ({ which: mostSaid(which, said('user_said')) })],
  [
    'photo-pose',
    ({ pose }, said) => {
      const flatters = PHOTO_POSES.find(([, outfit]) => outfit.test(said('outfit')))?.[0] ?? 'hands-on-hips'
      return { pose: choose(pose, { [flatters]: 0.8 }) }
    },
  ],
  [
    'suggest',
    ({ style }, said) => {
      const moment = wishOf(`you: ${said('recent_conversation')}`)?.style
      return { style: moment ? choose(style, { [moment]: 0.8 }) : null }
    },
  ],
])

const PROMISE = /\b(?:watch this|here (?:i|we) go|here goes|for you|i(?:['’]ll| will)|let me|let['’]s)\b/i
const HESITATES = /\?|\b(?:can['’]?t|cannot|won['’]?t|if|later)\b/i

const GESTURES: readonly (readonly [gesture: string, words: RegExp])[] = [
  ['count1', /^\W*(?:first|one|number one)\b/i],
  ['count2', /^\W*(?:second|two|number two|then)\b/i],
  ['count3', /^\W*(?:third|three|number three|finally)\b/i],
  ['shrug', /\b(?:maybe|perhaps|not sure|who knows)\b/i],
  ['chest', /\b(?:i feel|thank|my heart|sorry)\b/i],
  ['firm', /\b(?:must|never|absolutely|definitely)\b/i],
  ['pinch', /\b(?:exactly|a little|tiny)\b/i],
  ['point', /\b(?:you|this one|that one|there)\b/i],
  ['open', /\b(?:because|so that|imagine|means)\b/i],
]

/** The pose that flatters an outfit, by what is in it. */
const PHOTO_POSES: readonly (readonly [pose: string, outfit: RegExp])[] = [
  ['over-shoulder', /dress/i],
  ['wave', /bikini|swim/i],
  ['arms-crossed', /coat|jacket/i],
]

/**
 * A pose that her page doesn't choose by itself: behind a "stop", as in "stop talking and sit", or one that people call
 * otherwise. Her own ones come first.
 */
function poseMeant(line: string, question: Question | undefined): Wish | null {
  const [, order] = /\bstop \w+ing(?:,| and)(?: then)? (.+)/i.exec(line) ?? []
  const presets = Object.keys(question?.criteria ?? {})
    .filter((id) => id.startsWith('her-'))
    .map((id) => ({ id, label: id.slice('her-'.length).replaceAll('-', ' ') }))
  const { preset, library } = (order && choosePose(order, { presets })) || {}
  const pose = poseCalled(order ?? line, presets)?.id ?? preset ?? library
  return pose ? { wants: 'pose', pose } : null
}

type Choice = Pick<ChoiceAnswer, 'choice' | 'confidence' | 'probabilities'>

/** Chooses the likeliest of the offered options; null when none of them is offered. */
function choose(question: Question | undefined, chances: Readonly<Record<string, number>>): Choice | null {
  const offered = Object.entries(chances).filter(([option]) => question?.criteria?.[option])
  if (offered.length === 0) return null
  const [choice, confidence] = offered.reduce((a, b) => (b[1] > a[1] ? b : a))
  return { choice, confidence, probabilities: Object.fromEntries(offered) }
}

/** Chooses the option that shares most of its words with a text. */
function mostSaid(question: Question | undefined, text: string): Choice | null {
  const said = new Set(wordsOf(text))
  const options = Object.entries(question?.criteria ?? {})
  const chances = options.map(([option, description]) => [option, nameSaid(description, said)] as const)
  return choose(question, Object.fromEntries(chances))
}

/** Installed animations have a name in quotes, and further ones after "Also called". */
function nameSaid(description: string, said: ReadonlySet<string>): number {
  const [, name, others = ''] = /"(.+?)".*?(?:Also called: (.*))?$/.exec(description) ?? []
  if (!name) return 0.9 * saidOf(description, said)
  return Math.max(...[name, ...others.split(', ')].map((one) => 0.95 * saidOf(one, said)))
}
