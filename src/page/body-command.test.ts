/*
 * Runs bodyCommand with real words against the fixture of her body and checks both what the agent
 * hears and what she ends up wearing. Time is faked, so each case starts the command, lets the
 * timers run and only then awaits the answer; awaiting first could wait for a timer that nobody
 * moves. The page holds just the parts these paths touch, hence the cast.
 */
import { beforeEach, describe, expect, it, vi } from 'vitest'
import { herBody } from '../../test/fixtures/her-body'
import { SARAH_CATALOGUE } from '../../test/fixtures/sarah-catalogue'
import { describeSelection } from '../looks/look-measure'
import { type BodyAnswer, bodyCommand } from './body-command'
import { Exchange } from './exchange'
import type { Page } from './page'

let her: ReturnType<typeof herBody>
let page: Page
beforeEach(() => {
  vi.useFakeTimers()
  her = herBody()
  const studios = { route: her.route, stylist: her.stylist, tellMenus() {} }
  // With no call on, bodyCommand tries errands.begin first. Null from it sends the words on to the
  // body route, which is what these cases are about.
  const call = { exchange: new Exchange(), errands: { begin: () => null, answer: () => null } }
  page = { avatar: her.avatar, studios, call } as unknown as Page
  // Vitest runs the returned function after each test, which gives the real timers back.
  return () => vi.useRealTimers()
})

describe('a request that takes long to understand', () => {
  let vague: Promise<BodyAnswer>
  beforeEach(() => {
    her.loading = 100
    // Understanding takes 1000 ms and then yields nothing, which leaves a window for something
    // else to come in between.
    her.decide = async () => {
      await her.stylist.host.sleep(1000)
      return null
    }
    vague = bodyCommand(page, 'look', 'it is freezing, dress for that')
  })

  it('holds up no later one, and gives way to it', async () => {
    const clear = bodyCommand(page, 'look', 'put on a red dress')
    // Half of the 1000 ms: the clear wish must be done while the vague one is still being
    // understood.
    await vi.advanceTimersByTimeAsync(500)
    expect((await clear).text).toMatch(/^Done: .*red .*dress/i)
    await vi.runAllTimersAsync()
    expect(await vague).toMatchObject({ ok: false, text: 'Not done: cancelled' })
    // One change in all: the cancelled request must put nothing on afterwards.
    expect(her.worn).toHaveLength(1)
  })

  it('gives way to what the user does by hand', async () => {
    her.route.giveWay('clothes')
    await vi.runAllTimersAsync()
    expect(await vague).toMatchObject({ ok: false, text: 'Not done: cancelled' })
    expect(her.worn).toEqual([])
  })
})

// No question is open in these cases. "yes please" finds no offer and so gets the reply of
// yesToNothing, without a run of the route.
it.each([
  ['no', 'Done: Okay, I’ll keep this on.'],
  ['yes please', 'Done: Yes? What would you like?'],
  ['save it', 'Not done: There’s nothing new to save right now.'],
  ['number 2', 'Not done: There’s no show on right now.'],
])('changes nothing for an answer to no question: %s', async (answer, text) => {
  const done = bodyCommand(page, 'look', answer)
  await vi.runAllTimersAsync()
  expect([(await done).text, her.worn]).toEqual([text, []])
})

it('saves once what her page and the agent have both heard in a call', async () => {
  her.route.heard({ id: 'r1', text: 'put on a red dress' })
  await vi.runAllTimersAsync()
  // Both sides hear the words under the same id, r2, by which sameWish can tie the agent's command
  // to the turn that her page already has.
  page.call.exchange.hear({ id: 'r2', text: 'save it' }, 0)
  her.route.heard({ id: 'r2', text: 'save it' })
  const done = bodyCommand(page, 'look', 'save it')
  await vi.runAllTimersAsync()
  // The text may be empty: answerOf leaves it out when the result is marked as told.
  expect((await done).text).toMatch(/^(?:Done: Saved as .*)?$/)
})

// The tool says "look", whose kinds don't include "pose", yet the answer is about My Poses: the
// words outweigh the agent's choice of a tool.
it('puts on no saved look for a saved pose', async () => {
  const done = bodyCommand(page, 'look', 'You look great! my saved pose please')
  await vi.runAllTimersAsync()
  expect([(await done).text, her.worn]).toEqual(['Not done: There’s no pose like that in My Poses.', []])
})

// The last column is the number of changes. A mere question returns before any plan is made, so it
// gives 0. The Chinese answer swaps only the opening and the full stop, and the garment keeps its
// English name.
it.each([
  ['What shoes have you got on?', /^Done: I’m wearing my white sneakers\.$/, 0],
  ['have you got heels on', /sneakers/, 0],
  ['which top are you wearing today?', /^Done: I’m wearing my teal tie-front top\.$/, 0],
  ['你穿的什么鞋？', /^Done: 我穿的是white sneakers。$/, 0],
  ['have you got a dress to put on?', /dress/, 1],
  ['what shoes have you got on? Put on some heels', /heel/, 1],
])('tells what she wears, and changes for a wish alone: %s', async (line, text, changes) => {
  const done = bodyCommand(page, 'look', line)
  await vi.runAllTimersAsync()
  expect((await done).text).toMatch(text)
  expect(her.worn).toHaveLength(changes)
})

// Each line meets her in the red dress, so the pattern shows what stays as well as what changes.
// The lookaheads name what must be gone: the sneakers in the first case, the dress in the fourth.
it.each([
  [
    'that is lovely dear not with those white gym shoes my mother would have had a fit',
    /red v-neck dress, (?!.*sneakers)/,
  ],
  [
    'those trainers have to go though, strappy heels please, nude or gold',
    /red v-neck dress, camel strap heels/,
  ],
  ['the silver ones not white', /red v-neck dress, silver strap heels/],
  ['lose the dress, put on something for the office', /^Wearing (?!red v-neck)/],
  ['no jumper? alright what have you got that is warm', /coat/],
  ['forget the jumper', /red v-neck dress, white sneakers/],
])('does what a line asks with what she wears: %s', async (line, worn) => {
  for (const words of ['put on a red dress', line]) {
    her.route.overhear(words)
    void bodyCommand(page, 'look', words)
    // The first wish has to be finished before the second line is spoken, or that line would refer
    // to clothes she doesn't have on yet.
    await vi.runAllTimersAsync()
  }
  expect(describeSelection(SARAH_CATALOGUE, her.wears())).toMatch(worn)
})
