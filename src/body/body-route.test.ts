import { beforeEach, describe, expect, it, vi } from 'vitest'
import { herBody } from '../../test/fixtures/her-body'
import type { Decision } from '../companion/decisions'

let her: ReturnType<typeof herBody>
// Tests overwrite members such as `decide` and `loading`, so each gets a new body. The clock is
// faked before it is built, and the returned function is vitest's cleanup, which restores real
// time after the test.
beforeEach(() => {
  vi.useFakeTimers()
  her = herBody()
  return () => vi.useRealTimers()
})

/**
 * The async form lets promises settle between timers. Even 0 ms is useful: it runs what is already
 * due.
 */
const pass = (ms: number) => vi.advanceTimersByTimeAsync(ms)
const heard = (id: string, text: string, continues = false) => her.route.heard({ id, text, continues })
/**
 * A sure answer with empty slots, of which a test fills in those it needs. The cast is there
 * because the object isn't a full Decision.
 */
const decided = (wants: string, more = {}) =>
  ({ kind: 'body', wants, probability: 0.9, style: '', pose: '', act: '', ...more }) as unknown as Decision

describe('a request in a call', () => {
  it('is done once, and told to the voice model', async () => {
    expect(heard('r1', 'wear a red dress')).toBe(true)
    // The turn r1 is claimed already, so hearing it again starts nothing.
    expect(heard('r1', 'wear a red dress')).toBe(false)
    await pass(1000)
    expect(her.worn).toHaveLength(1)
    expect(her.told).toHaveLength(1)
    expect(her.told[0]).toMatch(
      /^Verified look-control result: Here you go: .* Say this briefly in your own words, .* Do not repeat the action\.$/,
    )
    expect(her.route.turns.about(1)).toBe(true)
  })

  it('answers the hand-off of its turn instead', async () => {
    heard('r1', 'wear a red dress')
    // The voice model's wording differs from the user's, but the turn id decides: the hand-off
    // waits for the plan that the line began.
    const answer = her.route.handOff({ turnId: 'r1' }, 'put on a red dress')
    await pass(1000)
    expect(await answer).toMatchObject({
      kind: 'look',
      ok: true,
      text: expect.stringMatching(/^Done: Here you go/),
    })
    // The waiting hand-off got the result, so the voice model isn't told a second time.
    expect([her.worn.length, her.told]).toEqual([1, []])
    // Who asks again about the same words has nothing left to say.
    const again = await her.route.handOff({ turnId: 'r1' }, 'wear a red dress')
    expect(again).toMatchObject({ kind: 'look', ok: true, isTold: true })
  })

  it('is shown at once when it was made while the user spoke', async () => {
    her.loading = 800
    // Loading takes 800 ms, so after 900 the look is ready but not worn: a partial line may only
    // prepare. The finished line differs by case and a "please" and still fits what was made, so
    // no further loading is needed.
    void her.route.heardPartial('r1', 'wear a red dress')
    await pass(900)
    expect(her.worn).toEqual([])
    heard('r1', 'Wear a red dress, please.')
    await pass(0)
    expect(her.worn).toHaveLength(1)
  })

  it.each([
    ['a hand-off that knows nothing of her', 'how is the weather', null],
    ['a move', 'dance for me', null],
  ])('is none: %s', async (_, text, answer) => {
    // There is no await on purpose: the route has to say null at once, as a promise would keep the
    // voice model waiting.
    expect(her.route.handOff({ turnId: 'r1' }, text) ?? null).toBe(answer)
    await pass(50_000)
    expect(her.worn).toEqual([])
  })

  it('is told once, whichever comes first', async () => {
    heard('r1', 'wear a red dress')
    await pass(1000)
    expect(her.told).toHaveLength(1)
    // The reverse order: the result was told before the hand-off came, which therefore gets it
    // marked as told.
    expect(await her.route.handOff({ turnId: 'r1' }, 'wear a red dress')).toMatchObject({ isTold: true })
  })

  it('waits 45 seconds for an answer, and a later one is said after all', async () => {
    her.loading = 60_000
    const answer = her.route.handOff({ turnId: 'r1' }, 'wear a red dress')
    // Loading takes 60 seconds, so the wait of 45 runs out first and the hand-off learns nothing.
    // By 65 seconds the look is there, nobody waits any more, and the voice model is told
    // directly.
    await pass(45_000)
    expect(await answer).toEqual({ handled: true, cancelled: true })
    await pass(20_000)
    expect(her.told).toHaveLength(1)
  })
})

it.each([
  ['another show takes its place', 'show me some party looks'],
  ['something else is done meanwhile', 'save it'],
])('has her say the lines of a show in a call, also when %s', async (_, next) => {
  heard('r1', 'show me some outfits')
  await pass(3000)
  heard('r2', next)
  await pass(4000)
  // The second request has begun, and in the "save it" case may be over, but the first show still
  // counts as under way. Only when all plans have ended is the voice null.
  expect(her.voice).toEqual({ spoken: true, pushed: false })
  await pass(20_000)
  expect(her.voice).toBeNull()
})

describe('a sentence that a pause cuts in two', () => {
  it('is one look, and one answer to its hand-off', async () => {
    her.loading = 300
    heard('r1', 'could you switch into')
    await pass(500)
    // The partial second half is joined to the first, so what is prepared is the whole sentence.
    void her.route.heardPartial('r2', 'a blue', { continues: true })
    await pass(1500)
    const answer = her.route.handOff({ turnId: 'r2' }, 'a blue skirt')
    heard('r2', 'a blue skirt', true)
    await pass(2000)
    expect(await answer).toMatchObject({ kind: 'look', ok: true })
    // Both turns lead to the very same result object, which is what toBe checks.
    expect(her.route.resultFor('r1')).toBe(her.route.resultFor('r2'))
    expect([her.worn.length, her.told]).toEqual([1, []])
    expect(her.looks.state.title).toMatch(/(?:navy|blue) .*dress/i) // She has no skirt.
  })

  it('is made from its first half when nothing follows', async () => {
    heard('r1', 'could you change into something')
    // An unfinished line is held back for its second half: still at 800 ms, but no longer at 1000.
    await pass(800)
    expect(her.worn).toEqual([])
    await pass(200)
    expect(her.worn).toHaveLength(1)
  })

  it('is made again when the second half asks for more, and not when it says the same', async () => {
    heard('r1', 'wear a red dress')
    await pass(1000)
    // "red" adds nothing to "wear a red dress", so nothing is made again, yet r2 still counts as a
    // look. "and a coat" does add something and is worn as a second look.
    heard('r2', 'red', true)
    await pass(1000)
    expect([her.worn.length, her.route.turns.kind('r2')]).toEqual([1, 'look'])
    heard('r3', 'and a coat', true)
    await pass(1000)
    expect(her.worn).toHaveLength(2)
    heard('r4', 'thanks', true)
    expect(her.route.turns.kind('r4')).toBeNull()
  })

  it('needs both halves to be about clothes', async () => {
    heard('r1', '请你换上')
    // No time passes between the halves, so they become one wish, joined without a space as
    // Chinese is written.
    heard('r2', '红色的裙子', true)
    await pass(1000)
    expect(her.worn).toHaveLength(1)
    expect(her.looks.state.prompt).toBe('请你换上红色的裙子')
  })
})

describe('a hint', () => {
  it.each([
    'you changed your clothes!',
    'what should I wear?',
    'don’t sit down',
    'let me put on a coat',
    'I love your dress',
  ])('is none, and nobody asks the decision service: "%s"', async (text) => {
    // If it were asked, this answer would dress her, so a sentence wrongly taken for a hint would
    // show.
    her.decide = vi.fn(async () => decided('look', { style: 'party' }))
    heard('r1', text)
    await pass(1000)
    expect(her.decide).not.toHaveBeenCalled()
  })

  it('is understood by the decision service', async () => {
    her.decide = async (request) => (request.kind === 'body' ? decided('look', { style: 'winter' }) : null)
    // False because no rule understands the line; whether it was about her is known only once the
    // service has answered.
    expect(heard('r1', 'it is freezing, dress for that')).toBe(false)
    await pass(1000)
    expect(her.looks.session?.meant).toBe('it is freezing, dress for that · winter')
    // Which is nothing for the user to read.
    expect(her.looks.state.prompt).toBe('it is freezing, dress for that')
  })

  it.each([
    ['gives way to clothes asked for after it', 'put on a red dress', /^Not done: cancelled/],
    ['still comes after she has sat down', 'sit down', /^Done: /],
  ])('that is understood late %s', async (_, next, becomes) => {
    // The answer takes a second and the next line comes after half of one, so r1 is understood
    // when r2 has already begun. A later request gives way only to its own subject: the red dress
    // cancels the winter look, as both change clothes, while sitting down changes her body and
    // lets it through.
    her.decide = async ({ kind }) => {
      await her.stylist.host.sleep(1000)
      return kind === 'body' ? decided('look', { style: 'winter' }) : null
    }
    heard('r1', 'it is freezing, dress for that')
    // The hand-off joins the question already being asked for r1.
    const answer = her.route.handOff({ turnId: 'r1' }, 'dress for that')
    await pass(500)
    heard('r2', next)
    await pass(5000)
    expect(her.worn).toHaveLength(1)
    expect((await answer)?.text).toMatch(becomes)
    if (next === 'sit down') expect(her.wears().body).toBe('Ps004.sit')
  })

  it('that is only talk is handed back, as is a guess that nobody confirms', async () => {
    her.decide = async () => decided('chat')
    // Null gives the turn back to the voice model, which has to answer it itself. An unsure guess
    // without the service's word ends the same way.
    expect(await her.route.handOff({ turnId: 'r1' }, 'the date was lovely')).toBeNull()
    her.decide = async () => null
    expect(await her.route.handOff({ turnId: 'r2' }, 'let’s split the bill')).toBeNull()
    // A pose that nobody here can write, and that the user never asked for by that word.
    her.decide = async () => decided('pose')
    expect(await her.route.handOff({ turnId: 'r3' }, 'show me how tired you are')).toBeNull()
    await pass(1000)
    expect([her.worn, her.told]).toEqual([[], []])
  })
})

describe('outside a call', () => {
  // Hands back what `run` came to, or null when the words gave no plan. The run is not awaited
  // before the clock has moved, since it would otherwise never end.
  const type = async (text: string) => {
    her.read = []
    const plan = await her.route.plan(text)
    const done = plan && her.route.run(plan)
    await pass(20_000)
    return done
  }

  it('she acknowledges, and then says what she did', async () => {
    await type('put on a black coat')
    expect(her.read).toEqual(['Sure, black coat coming up.', expect.stringMatching(/^Here you go: .*coat/)])
    await type('save it')
    expect(her.read).toEqual(['Sure, saving it.', expect.stringMatching(/^Saved as “/)])
  })

  it('keeps what is on show, or says that it is kept', async () => {
    await type('sit down')
    // True although it is a built-in pose with nothing to store: the wish counts as met, and the
    // line says why.
    expect(await type('save it')).toBe(true)
    expect(her.read.at(-1)).toMatch(/^Sitting 1 is one of my own poses/)
    await type('never mind')
    expect([her.read.at(-1), her.wears().body]).toEqual(['Back to how I was.', 'Ps007.stand'])
  })

  it('leaves it to the agent of a call to say that she is at it', async () => {
    her.calling = true
    // Pushed during a call, the request gets no opening line, only its result.
    void her.route.run({ kind: 'look', prompt: 'a red dress' }, { via: 'pushed' })
    await pass(1000)
    expect(her.read).toEqual([expect.stringMatching(/^Here you go/)])
  })

  it('promises no pose that nobody can write for her', async () => {
    // With no one to write the pose, the opening is held back, so the one line read is the result.
    her.poses.writes = () => false
    void her.route.run({ kind: 'pose', prompt: 'melt like a candle' })
    await pass(1000)
    expect(her.read).toHaveLength(1)
  })

  it('doesn’t claim to have put back what could not be loaded', async () => {
    await type('wear a red dress')
    // The undo ends without an error but changes nothing, so the answer has to rest on what she
    // wears and not on the call having returned.
    vi.spyOn(her.looks, 'undo').mockResolvedValue()
    expect(await type('never mind')).toBe(false)
  })
})
