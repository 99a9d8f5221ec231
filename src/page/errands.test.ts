/*
 * Runs Errands against a fake page whose clips end by timer, and compares what she did, in order,
 * with what a line asked for. Poses, clips and the lines told to her go into one list, so a wrong
 * order shows as well as a missing deed. Fake timers carry each errand to its end without real
 * waiting.
 */
import { beforeEach, expect, it, vi } from 'vitest'
import { herBody } from '../../test/fixtures/her-body'
import { Errands } from './errands'
import { Exchange } from './exchange'
import type { Page } from './page'

const CLIPS = [{ id: 'wave' }, { id: 'blow-kiss', label: 'Blow me a kiss' }, { id: 'formal-bow' }]
/**
 * Far longer than the 100 ms between two looks of Errand.perform, so it sees that a clip has ended
 * before the following one is over.
 */
const LASTS = 2000 // ms

let her: ReturnType<typeof herBody>
let page: Page
/** What she has begun, in its order. */
let did: string[]
beforeEach(() => {
  vi.useFakeTimers()
  her = herBody()
  did = []
  const { pose } = her.poses
  // The real pose was taken out first; calling it through her.poses in here would call this
  // wrapper again without end.
  Object.assign(her.poses, {
    pose(...how: Parameters<typeof pose>) {
      did.push('pose')
      return pose(...how)
    },
  })
  const motion = {
    clips: new Map(CLIPS.map((clip) => [clip.id, clip])),
    active: null as object | null,
    lastFinished: null as object | null,
    prepare: async () => {},
  }
  const playClip = (id: string) => {
    const clip = { id }
    did.push(id)
    motion.active = clip
    // Clears the active clip and notes it as finished before asking what follows. Errand.perform
    // reads both to tell a clip played to its end from one cut short.
    const end = () => {
      Object.assign(motion, { active: null, lastFinished: clip })
      const next = following()
      // Emptied before the next clip starts, so that one goOn leads to one clip only.
      following = () => null
      if (next) playClip(next)
    }
    setTimeout(end, LASTS)
    return true
  }
  let following: () => string | null = () => null
  const goOn = (next: typeof following) => {
    following = next
  }
  const options = { ...her.avatar?.options, footing: { sits: () => false }, stance: () => [] }
  page = {
    avatar: { ...her.avatar, options, motion },
    visible: true,
    studios: { route: her.route, stylist: her.stylist, releasePoseControl() {} },
    instinct: {
      pause() {},
      notePerformed() {},
      // Turns "action:wave" and "action:clip:wave" alike into "motion:wave", from which clipOf
      // reads the id.
      actionFor: (action: string) => action.replace(/^action:(?:clip:)?/, 'motion:'),
    },
    moods: { playClip, goOn, isTrick: () => true },
  } as unknown as Page
  Object.assign(page, {
    call: {
      exchange: new Exchange(),
      walks: { meant: (line: string) => line },
      tellHer: (line: string) => did.push(line),
    },
  })
  // Vitest runs a function returned from beforeEach as the cleanup after each test.
  return () => vi.useRealTimers()
})

// In "okay wave no wait take a bow" the correction takes the wave off the list. One order is left,
// and begin accepts it because it is marked as isInstead.
it.each([
  ['first blow me a kiss, then strike a yoga pose', ['blow-kiss', 'pose']],
  ['strike a pose and then wave', ['pose', 'wave']],
  ['wave, blow me a kiss and then take a bow', ['wave', 'blow-kiss', 'formal-bow']],
  [
    'wave, touch your nose and take a bow',
    ['wave', expect.stringContaining('I don’t know how to touch my nose yet.'), 'formal-bow'],
  ],
  // As a call hears it, without marks.
  ['my sister is here strike a pose and then wave', ['pose', 'wave']],
  ['wave to him and then strike a pose please', ['wave', 'pose']],
  ['okay wave no wait take a bow', ['formal-bow']],
  ['can you kneel down actually no wave', ['wave']],
])('does one thing after the other, and says what she can’t: %s', async (text, deeds) => {
  new Errands(page).begin({ id: 'r1', text }, 'call')
  await vi.runAllTimersAsync()
  expect(did).toEqual(deeds)
})

it('stands up at the mere word for it', async () => {
  Object.assign(her.wears(), { body: 'Ps004.sit' })
  new Errands(page).begin({ id: 'r1', text: 'wave and then stand' }, 'call')
  await vi.runAllTimersAsync()
  // Standing up adds no "pose" to the list, so the body that she wears has to prove it.
  expect([did, her.wears().body]).toEqual([['wave'], 'Ps007.stand'])
})

it.each(['wave', 'I sat down and cried', 'tell me a joke and wave'])(
  'leaves less than two things to others: %s',
  (text) => {
    // Null leaves the line to the caller: "wave" is a single order, and nothing in it replaces an
    // earlier one.
    expect(new Errands(page).begin({ id: 'r1', text }, 'call')).toBeNull()
  },
)
