/*
 * Asks for motions in quick succession and checks which ones are answered, queued, refused and
 * reported as finished. Both tests share one visible stage, and its messages add up from the first
 * to the second, so the order of the tests matters. Requests are made inside the page, where
 * simulated time can be moved by a few milliseconds between them.
 */
import { afterAll, beforeAll, expect, it } from 'vitest'
import { simulatedClock } from './browser/simulation'
import { Lab, type Stage } from './browser/stage'

let lab: Lab
let stage: Stage

beforeAll(async () => {
  lab = await Lab.open()
  stage = await lab.stage({ before: await simulatedClock(), width: 64, height: 64 })
  await stage.until('ready')
  await stage.call('visible', true)
})
afterAll(() => lab?.close())

const finished = async () =>
  (await stage.messages()).filter(({ type }) => type === 'finished').map(({ id }) => id)

it('plays a trick that is asked again while its file loads, and tells once that it is over', async () => {
  await stage.page.evaluate(async () => {
    const { puppy, simulation } = window
    puppy.play('wave')
    await simulation.run(20)
    puppy.play('wave')
    await simulation.run(15_000)
  })
  expect(await finished()).toEqual(['wave'])
})

it("plays an agent's burst of motions one after another, until she is told to stop", async () => {
  const answers = await stage.page.evaluate(async () => {
    const { puppy, simulation } = window
    const given: Record<string, unknown>[] = []
    // Nothing waits for the answer, so that requests can overlap. A refusal is noted like any
    // other answer and doesn't end the burst.
    const ask = (command: object) =>
      puppy.agentCommand(command).then(
        (result) => given.push(result),
        (error: Error) => given.push({ refused: error.message }),
      )
    for (const id of ['nod-yes', 'wave', 'sit', 'beg', 'shrug', 'wave']) {
      ask({ action: 'motion', id, commandKey: 'agent' })
      await simulation.run(10)
    }
    // Once "wave" is active, "nod-yes" is over, and the stop falls into the middle of the queue.
    while (window.character.motion?.active?.id !== 'wave') await simulation.run(100)
    ask({ action: 'stop' })
    await simulation.run(10_000)
    return given
  })
  expect(answers).toEqual(
    expect.arrayContaining([
      { started: true, action: 'motion', id: 'nod-yes' },
      { queued: true, action: 'motion', id: 'wave', after: 'nod-yes' },
      { queued: true, action: 'motion', id: 'shrug', after: 'beg' },
      { refused: 'Too many motions at once; ask for fewer' },
      { stopped: true },
    ]),
  )
  // Six motions and one stop: each request has settled exactly once.
  expect(answers).toHaveLength(7)
  // The "wave" here is the one from the test before. The one in this burst was stopped, and what
  // was stopped isn't told as finished.
  expect(await finished()).toEqual(['wave', 'nod-yes'])
})
