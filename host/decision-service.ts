import { setTimeout as wait } from 'node:timers/promises'
import { STYLES } from '../src/body/styling-options'
import type { DecisionReply } from '../src/companion/decisions'
import type { Question, QuestionBody } from '../src/companion/question'
import { type Chances, chancesOf, likeliest } from './mind/mind'
import { examplesFor, examplesOf } from './mind/read-examples'
import { wantsIn } from './mind/wants'

/** How the service answers: in time, too late to count, or not at all. */
export type ServicePace = 'quick' | 'slow' | 'none'

const DELAY: Readonly<Record<ServicePace, number>> = { quick: 250, slow: 4000, none: 0 } // ms

/** What a question is about: texts of the state that it comes with, and the file whose examples help to answer it. */
interface Topic {
  readonly of: readonly string[]
  readonly examples?: string
  /** Its options are long descriptions that never come twice. */
  readonly byWords?: true
}

const BODY = ['user_is_saying']
const REPLY = ['assistant_replied']
const TOPICS: ReadonlyMap<string, Topic> = new Map<string, Topic>([
  ['listen.face', { of: BODY, examples: 'listening' }],
  ['reply.performs', { of: REPLY, examples: 'promises' }],
  ['reply.what', { of: ['user_said', ...REPLY], examples: 'moves' }],
  ['reply.reaction', { of: REPLY, examples: 'reactions' }],
  ['reply.face', { of: REPLY, examples: 'speaking' }],
  ['gestures.motion', { of: ['clause_0', 'clause_1', 'clause_2'] }],
  ['look.look', { of: ['request'], byWords: true }],
  ['body.wants', { of: BODY }],
  ['body.look_style', { of: BODY, examples: 'styles' }],
  ['body.look_colour', { of: BODY, examples: 'colours' }],
  ['body.look_garment', { of: BODY, examples: 'garments' }],
  ['body.restyle', { of: BODY, examples: 'changes' }],
  ['body.act', { of: BODY, examples: 'feelings' }],
  ['body.pose', { of: BODY, examples: 'poses' }],
  ['pick.which', { of: ['user_said'], examples: 'picks' }],
  ['photo-pose.pose', { of: ['outfit'], examples: 'photos' }],
  ['suggest.style', { of: ['recent_conversation', 'local_time'], examples: 'styles' }],
])

/** Stands in for the decision service: it judges each question's text against the options that it offers. */
export async function decide(kind: string, body: QuestionBody, pace: ServicePace): Promise<DecisionReply> {
  if (pace === 'none') return { state: 'off' }
  const [answers] = await Promise.all([answer(kind, body), wait(DELAY[pace])])
  return { state: 'ready', answers }
}

async function answer(kind: string, { state, questions }: QuestionBody): Promise<Record<string, unknown>> {
  const answers: Record<string, unknown> = {}
  // Which look keeps most of what she wears, no words tell.
  if (kind === 'look' && Object(state).wearing_now) return answers
  for (const [name, question] of Object.entries(questions)) {
    const clause = kind === 'gestures' && /^g(\d)$/.exec(name)
    const topic = clause
      ? { of: [`clause_${clause[1]}`], examples: 'gestures' }
      : TOPICS.get(`${kind}.${name}`)
    const text = topic?.of.map((said) => Object(state)[said] ?? '').join('. ')
    if (!topic || !text) continue
    answers[name] = name === 'wants' ? answerOf(await wantsIn(text)) : await judge(text, question, topic)
  }
  return answers
}

async function judge(text: string, question: Question, { examples, byWords }: Topic): Promise<object> {
  // Looks are described by the moments that they suit, not by the weather.
  const said = byWords ? `${text} ${await momentOf(text)}` : text
  const known = examples ? examplesOf(examples) : {}
  if (question.type === 'noul') {
    const chances = await chancesOf(text, { options: { yes: '', no: '' }, examples: known })
    return { noul: chances.get('yes') }
  }
  const options = question.criteria ?? {}
  if (Object.keys(options).length === 0) return {}
  const chances = await chancesOf(said, {
    options,
    examples: examplesFor(Object.keys(options), known),
    byWords,
  })
  return answerOf(chances)
}

function answerOf(chances: Chances): object {
  const [choice, confidence] = likeliest(chances)
  return { choice, confidence, probabilities: Object.fromEntries(chances) }
}

/** The style that suits a moment that somebody speaks of; empty without one. */
async function momentOf(text: string): Promise<string> {
  const [style] = likeliest(await chancesOf(text, { options: STYLES, examples: examplesOf('styles') }))
  return style === 'none' ? '' : style
}
