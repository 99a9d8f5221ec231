/*
 * Checks the whole path of createAskInstinct against a fake sender: which requests are sent at
 * all, what body goes out and how a reply is read back. The ask helper records each question and
 * returns it with the result, so a case can tell "not asked" (null, nothing posted) from "asked
 * without a usable answer".
 */
import { expect, it } from 'vitest'
import type { StylingDecisions } from '../body/styling-decisions'
import type { DecisionRequest } from '../companion/decisions'
import { createAskInstinct } from './ask-instinct'

const styling = {
  bodyRequest: () => ({ model: '', state: {}, questions: {} }),
  // Throws so that the body case goes through attempt(), which turns the error into a null
  // decision.
  interpretBody: () => {
    throw new Error('unreadable')
  },
} as Partial<StylingDecisions> as StylingDecisions

async function ask(request: object, reply: unknown = { state: 'ready', answers: {} }) {
  const posted: { kind: string; body: { questions: object } }[] = []
  const send = async (question: unknown) => {
    posted.push(question as (typeof posted)[0])
    return reply
  }
  // The clock stands at 0, which makes every latencyMs exactly 0.
  const asking = createAskInstinct(
    () => send,
    styling,
    () => 0,
  )
  return { result: await asking(request as DecisionRequest), posted }
}

// The first three fail the checks on text. The blank clause and the empty list of looks pass those
// and are turned down when the question is built; "toString" ends in the default branch.
it.each([
  [{ kind: 'listen', partial: 'ok then' }],
  [{ kind: 'reply', reply: '  ' }],
  [{ kind: 'body', text: 'ab' }],
  [{ kind: 'gestures', clauses: [' '] }],
  [{ kind: 'look', looks: [] }],
  [{ kind: 'toString' }],
])('does not ask %o', async (request) => {
  expect(await ask(request)).toEqual({ result: null, posted: [] })
})

it('greets the service to open it', async () => {
  const { result, posted } = await ask({ kind: 'warm' })
  expect(result).toEqual({ state: 'ready', decision: { kind: 'warm' } })
  expect(posted).toMatchObject([{ kind: 'warm', body: { state: 'hello' } }])
})

// "constructor" is dropped because only own keys of TALK_MOTIONS count. "count2" splits into the
// gesture "count" and the item 2, "cartwheel" becomes null, and the chosen motion moves to the
// front.
it('offers the talking motions that there are, and reads gestures clause by clause', async () => {
  const motions = ['stand-and-chat', 'constructor', 'talk-passionately']
  const answers = {
    g0: { choice: 'count2', confidence: 1 },
    g1: { choice: 'cartwheel', confidence: 1 },
    motion: { choice: 'talk-passionately' },
  }
  const { result, posted } = await ask(
    { kind: 'gestures', clauses: ['Second, tea.', 'It helps.'], motions },
    { state: 'ready', answers },
  )
  expect(Object.keys(posted[0].body.questions)).toEqual(['g0', 'g1', 'motion'])
  expect(result?.decision).toEqual({
    kind: 'gestures',
    gestures: ['count', null],
    items: [2, null],
    motions: ['talk-passionately', 'stand-and-chat'],
  })
})

it('leaves the choice to the local rules without a usable answer', async () => {
  const looks = ['look-1', 'look-2'].map((id) => ({ id, description: 'A dress' }))
  expect((await ask({ kind: 'look', looks }, { state: 'off', answers: [] })).result).toEqual({
    state: 'off',
    decision: null,
    styling: { source: 'local', reason: 'off', candidates: 2, latencyMs: 0 },
  })
  const chosen = { state: 'ready', answers: { look: { choice: 'look-2' } } }
  expect((await ask({ kind: 'look', looks }, chosen)).result?.styling).toMatchObject({
    source: 'rulo',
    reason: '',
    ranking: ['look-2', 'look-1'],
  })
  // The reply is ready, but interpretBody throws: the state survives and only the decision is
  // null.
  expect((await ask({ kind: 'body', text: 'sit' })).result).toEqual({ state: 'ready', decision: null })
  expect((await ask({ kind: 'warm' }, 'nonsense')).result).toEqual({ state: 'unavailable', decision: null })
})
