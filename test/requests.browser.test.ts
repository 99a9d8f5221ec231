/*
 * Plays conversations to her as transcripts, hand-offs and commands, and checks that one wish
 * leads to one change however many ways it arrives. All tests share one stage, so what she wears
 * and how she is posed carry over from one to the next, and their order matters. Requests are
 * started without waiting and simulated time is run after them, because her answers need that time
 * to come about.
 */
import { afterAll, beforeAll, expect, it } from 'vitest'
import { simulatedClock } from './browser/simulation'
import { Lab, type Stage } from './browser/stage'

let lab: Lab
let stage: Stage

beforeAll(async () => {
  lab = await Lab.open()
  stage = await lab.stage({ character: 'sarah', before: await simulatedClock(), width: 64, height: 64 })
  await stage.until('ready')
  await stage.call('visible', true)
})
afterAll(() => lab?.close())

/**
 * Looks through all messages of the stage so far, not just those of the current test.
 */
const told = async (type: string) => (await stage.messages()).filter((message) => message.type === type)
const wears = () =>
  stage.page.evaluate(() => window.character.options!.selection as Readonly<Record<string, string>>)

it('makes one look of a sentence that a pause cuts in two, and answers the hand-off alone', async () => {
  const answer = await stage.page.evaluate(async () => {
    const { puppy, simulation } = window
    const says = (id: string, text: string) =>
      puppy.transcript({ id, role: 'user', text, start_ms: 0, end_ms: 0 })
    puppy.call(true)
    says('u1', 'could you switch into')
    await simulation.run(1700)
    // The same id with a longer text is one line still growing, not a second wish.
    for (const text of ['a red', 'a red dress']) {
      says('u2', text)
      await simulation.run(200)
    }
    // Repeats a wish that the transcript already holds, under the same row. Exactly one notice
    // afterwards shows that she did not try the dress on twice.
    const handOff = puppy.handOff({ text: 'a red dress', rowId: 'u2' })
    await simulation.run(8000)
    puppy.call(false)
    return handOff
  })
  expect(answer).toMatchObject({ handled: true, cancelled: false, control: 'look-control' })
  expect(answer!.text).toMatch(/^Done: Here you go: Red v-neck dress/)
  expect(await told('commentary')).toEqual([])
  expect((await told('notice')).filter(({ message }) => message === 'Trying it on…')).toHaveLength(1)
})

// Each pattern is a body pose, a space and the motion playing; one ending in the space means no
// motion. The first case accepts any pose to begin with, while the next two begin in the pose that
// the case before them left.
it.each([
  ['could you sit down', 'Okay, I’ll sit down.', 'sit down', [/^\S* $/, /^Ps004.sit $/]],
  ['wave and then stand up', 'Sure!', '', [/^Ps004.sit $/, /^Ps004.sit wave$/, /^Ps007.stand $/]],
  [
    'great, wave, sit down and then dance',
    'I’ll dance!',
    '',
    [/^Ps007.stand $/, /^Ps007.stand wave$/, /^Ps004.sit $/, /^Ps004.sit joyful-sway$/],
  ],
])('does once what all roads tell of, and in its order: "%s"', async (text, reply, handedOff, moves) => {
  const seen = await stage.page.evaluate(
    async ([text, reply, handedOff]) => {
      const { puppy, simulation, character } = window
      const start = performance.now()
      const says = (role: string, id: string, line: string) => {
        const now = performance.now() - start
        puppy.transcript({ id, role, text: line, start_ms: now, end_ms: now + 500 })
      }
      // A set keeps the order of first sightings and drops repeats, so a return to an earlier
      // state, such as sitting still again after a wave, adds nothing.
      const moves = new Set<string>()
      const run = (ms: number) =>
        simulation.run(ms, () => {
          const { motion, options } = character
          // Motions that go with talking are recorded as none, or her replies would show up among
          // the moves.
          moves.add(
            `${options!.selection.body ?? ''} ${motion!.active?.talk ? '' : (motion!.active?.id ?? '')}`,
          )
        })
      puppy.stop()
      puppy.call(true)
      await run(100)
      // Forgets what was seen while the last case was being stopped, and starts the record from
      // her resting state.
      moves.clear()
      says('user', 'u1', text)
      await run(900)
      says('assistant', 'a1', reply)
      await run(3000)
      if (handedOff) {
        // The same wish now comes by three more roads at once, and none of them may add a move.
        void puppy.handOff({ text: handedOff, rowId: 'u1' })
        void puppy.bodyCommand({ action: 'body-pose', prompt: handedOff })
        says('assistant', 'a2', 'I’m sitting down now.')
      }
      await run(9000)
      puppy.call(false)
      return [...moves]
    },
    [text, reply, handedOff] as const,
  )
  // Length and order count as well: an extra move fails just like a missing one.
  expect(seen).toEqual(moves.map((move) => expect.stringMatching(move)))
})

it('does what an agent asks in words, and says what came of it', async () => {
  const ask = (action: string, prompt: string) =>
    stage.page.evaluate(
      async ([name, words]) => {
        // Holds the promise while time runs; awaiting it first would keep the simulation from
        // being moved on.
        const answer = window.puppy.bodyCommand({ action: name, prompt: words })
        await window.simulation.run(6000)
        return answer
      },
      [action, prompt] as const,
    )
  // Kept so that going back is measured against what she really wore, whatever the tests before
  // left her in.
  const before = await wears()
  expect(await ask('body-pose', 'sit down')).toEqual({
    ok: true,
    kind: 'pose',
    control: 'pose-control',
    text: 'Done: Here I am: Sitting 1, one of my own poses.',
  })
  expect((await wears()).body).toBe('Ps004.sit')
  expect(await ask('body-pose', 'go back')).toMatchObject({ ok: true, kind: 'back' })
  expect((await wears()).body).toBe(before.body)
})
