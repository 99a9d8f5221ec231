/*
 * Drives LookPreview through trying on, keeping, wearing and making looks ahead, with a host that
 * records what it is asked to do. A request goes through prepare, which adds an entry to loads,
 * then apply, which changes the avatar's selection, and persist, which fills kept. With quick on,
 * loads end at once; with it off, a test decides when and in what order they end, which is how the
 * races are staged. The released counts show that a prepared look is let go of exactly once,
 * whether it was shown or dropped.
 */
import { beforeEach, describe, expect, it, vi } from 'vitest'
import { SARAH_CATALOGUE } from '../../test/fixtures/sarah-catalogue'
import type { LookSelection } from '../options/look-selection'
import type { Avatar3D } from '../renderer/avatar3d'
import { LookPreview } from './look-preview'
import type { LookRecord } from './look-record'
import type { LookPreviewOptions } from './try-on'

const WORN: LookSelection = { outfit: 'casual', body: 'stand', lighting: 'classic', prop: 'bag' }

/** One character in front of a host whose loads end when the test says so. */
function fittingRoom(host: Partial<LookPreviewOptions> = {}) {
  const avatar = { disposed: false, options: { selection: WORN } }
  // In the order asked for, so loads[0] is the oldest request and loads.at(-1) the newest.
  const loads: { selection: LookSelection; released: number; end(error?: Error): void }[] = []
  const messages: string[] = []
  // The host's callbacks read this object when they are called, so a test can change quick or
  // onScreen halfway through a request.
  const room = {
    avatar,
    loads,
    messages,
    /** Ends loads as they are asked for. */
    quick: true,
    kept: null as LookSelection | null,
    onScreen: avatar as typeof avatar | null,
    /** Everything that was prepared and is not needed is let go of, and nothing twice. */
    tidy: () => loads.every(({ released }) => released <= 1),
    preview: null as unknown as LookPreview,
  }
  room.preview = new LookPreview({
    // Setting onScreen to null plays a character who has left while the avatar object itself can
    // still be inspected.
    getAvatar: () => room.onScreen as unknown as Avatar3D | null,
    catalogue: () => SARAH_CATALOGUE,
    seed: () => 1,
    // The promise stays open until end is called: with an error it rejects, without one it yields
    // a prepared look whose dispose is counted.
    prepare: (_, selection) =>
      new Promise((resolve, reject) => {
        const load = {
          selection,
          released: 0,
          end: (error?: Error) =>
            error ? reject(error) : resolve({ commit() {}, dispose: () => load.released++ }),
        }
        // Recorded before it can end, so quick loads show up in the list too.
        loads.push(load)
        if (room.quick) load.end()
      }),
    // Showing a look also disposes of what was prepared, so a look that went on has a released
    // count of 1, the same as one that was dropped.
    apply(_, selection, prepared) {
      avatar.options.selection = selection
      prepared.dispose()
    },
    // kept stays null until a look is made hers, which lets tests tell trying on from keeping.
    async persist(_, selection) {
      room.kept = selection
    },
    // Repeats of the same message are skipped, so the list holds changes of wording, not state
    // updates.
    changed: ({ message }) => message !== messages.at(-1) && messages.push(message),
    ...host,
  })
  return room
}

/**
 * A timer fires after the promise callbacks already queued, so one wait lets a request run on
 * until it is held up by a load.
 */
const settled = () => new Promise((resolve) => setTimeout(resolve))
let room: ReturnType<typeof fittingRoom>
// A new room for each test, as looks, loads and sessions would otherwise carry over. Tests that
// need other host options build their own.
beforeEach(() => {
  room = fittingRoom()
})

describe('the try-on', () => {
  it('walks through its ranking, back again, and puts back all that she wore', async () => {
    const { preview, avatar } = room
    // Taken before any try-on, so going back to it must end the session as well as restore the
    // clothes.
    const atFirst = preview.place()
    await preview.another({ prompt: ' beach party ' })
    expect(preview.state).toMatchObject({ prompt: 'beach party', preview: true, busy: false, position: 1 })
    const first = avatar.options.selection
    // Pose and light come from what she wore, while the held bag is let go, as lookSelection
    // empties the prop.
    expect(first).toMatchObject({ body: 'stand', lighting: 'classic', prop: '' })
    const before = preview.place()
    await preview.another()
    expect(preview.state.position).toBe(2)
    expect(await preview.back(before)).toBe(true)
    expect(avatar.options.selection).toEqual(first)
    // Going back doesn't rewind the ranking: the second look has been seen, so the next one is the
    // third.
    await preview.another()
    expect(preview.state.position).toBe(3)
    expect(await preview.back(atFirst)).toBe(true)
    // Nothing was persisted along the way, so kept is still null.
    expect([avatar.options.selection, preview.session, room.kept]).toEqual([WORN, null, null])
  })

  it('waits with a look until she has stood up to show it', async () => {
    let stands = () => {}
    // Hands the promise's resolver to the test, which then decides when she is on her feet.
    const { preview, avatar } = fittingRoom({ standUp: () => new Promise((done) => (stands = done)) })
    const shown = preview.another({ prompt: 'opera' })
    await settled()
    // The load has already ended here, so only the standing up holds the look back.
    expect(avatar.options.selection).toBe(WORN)
    stands()
    await shown
    expect(preview.state.preview).toBe(true)
  })

  // A change of accessory alone must not call standUp.
  it('leaves her in her seat for earrings', async () => {
    let isUp = false
    const { preview, avatar } = fittingRoom({
      standUp: async () => {
        isUp = true
      },
    })
    expect(await preview.put(avatar as never, { ...WORN, accessory: 'earrings' }, () => true)).toBe(true)
    expect([isUp, avatar.options.selection.accessory]).toEqual([false, 'earrings'])
  })

  it.each([
    ['a coat', false],
    ['a dress', true],
  ])('has her get up to be seen in %s: %s', async (prompt, isSeen) => {
    const standUp = vi.fn(async () => {})
    const { preview, avatar } = fittingRoom({ standUp })
    const outfit = { 'a coat': 'tactical', 'a dress': 'dress' }[prompt]!
    await preview.put(avatar as never, { ...WORN, outfit }, () => true, { isNew: true })
    // standUp is called for both outfits; what differs is its first argument, false for the coat
    // and true for the dress.
    expect(standUp).toHaveBeenCalledWith(isSeen, expect.anything())
  })

  it('says when the batch is at its end, and then composes a fresh one of the same words', async () => {
    const { preview } = room
    // The batch is cut to two looks, so the very next step reaches its end.
    await preview.generate({
      prompt: 'red',
      looks: (await preview.rank(room.avatar as never)).ranked.slice(0, 2),
    })
    expect(preview.state.message).toBe('')
    await preview.another()
    expect(preview.state.message).toMatch(/^That was the last one/)
    // Asking past the end starts over at position 1 with the words kept, and the message about the
    // last look is cleared.
    await preview.another()
    expect(preview.state).toMatchObject({ prompt: 'red', position: 1, message: '' })
  })

  it('shows only the newest of two requests, and lets go of the other', async () => {
    const { preview, loads, avatar } = room
    room.quick = false
    // The second request waits a turn, so the first is already loading when it is overtaken.
    const both = [
      preview.another({ prompt: '' }),
      settled().then(() => preview.another({ prompt: 'a red dress' })),
    ]
    await settled()
    // One wait lets the second request start, the other lets it reach its load.
    await settled()
    expect(loads).toHaveLength(2)
    // The newer load ends first, so the older one arrives last and would overwrite it if arrival
    // decided.
    for (const load of loads.toReversed()) load.end()
    await Promise.all(both)
    expect(avatar.options.selection).toEqual(loads[1]!.selection)
    // One was released by being shown, the other by being dropped.
    expect(loads.map(({ released }) => released)).toEqual([1, 1])
  })

  it('keeps the look before when one fails to load, and goes on to the next', async () => {
    const { preview, loads, avatar } = room
    await preview.another({ prompt: '' })
    const before = avatar.options.selection
    room.quick = false
    const failing = preview.another()
    await settled()
    loads.at(-1)!.end(new Error('offline'))
    await failing
    // Compared by identity: the failed try must not even set an equal copy.
    expect(avatar.options.selection).toBe(before)
    expect(preview.state).toMatchObject({
      busy: false,
      preview: true,
      message: 'That look could not load. Your previous look is still here.',
    })
    room.quick = true
    await preview.another()
    // The look that failed used up position 2 and isn't tried again.
    expect(preview.state.position).toBe(3)
  })

  it('lets her keep the pose that she takes while looks are being ranked', async () => {
    const did: string[] = []
    // Answering null leaves the order to the rules, so only the moment of asking matters here.
    const decide = async () => {
      did.push('rank')
      return null
    }
    const { preview } = fittingRoom({ decide, release: () => did.push('release') })
    await preview.another({ prompt: '' })
    expect(did).toEqual(['release', 'rank'])
    await preview.another()
    // A step within the batch adds one entry, not the pair that came with the ranking, so the
    // looks aren't ranked again.
    expect(did).toHaveLength(3)
  })

  it('leaves her seated who sat down while the look was loading', async () => {
    const { preview, loads, avatar } = room
    room.quick = false
    const trying = preview.another({ prompt: '' })
    await settled()
    // Replaces the selection while the load is open. The pose must be read when the look goes on;
    // the one from the time of asking would make her stand up again.
    avatar.options.selection = { ...avatar.options.selection, body: 'sit' }
    loads[0]!.end()
    await trying
    expect([preview.state.preview, avatar.options.selection.body]).toEqual([true, 'sit'])
  })

  it('puts back what she has put on since a try that came to nothing', async () => {
    const { preview, loads, avatar } = room
    room.quick = false
    const failing = preview.another({ prompt: '' })
    await settled()
    loads[0]!.end(new Error('cancelled'))
    await failing
    // No look had been shown yet, so the message has no previous one to speak of.
    expect(preview.state.message).toBe('Try another look.')
    const since = { ...WORN, prop: 'rifle' }
    avatar.options.selection = since
    room.quick = true
    await preview.another({ prompt: '' })
    await preview.undo()
    // Undo returns to what she wore when the second try began. A starting point left over from the
    // failed try would bring back the bag instead of the rifle.
    expect(avatar.options.selection).toEqual(since)
  })

  it('leaves a character who has gone alone', async () => {
    const { preview, loads, avatar } = room
    room.quick = false
    const trying = preview.another({ prompt: '' })
    await settled()
    room.onScreen = null
    loads[0]!.end()
    await trying
    // The load still ends after she has gone: it is released without being applied.
    expect([avatar.options.selection, loads[0]!.released]).toEqual([WORN, 1])
  })
})

describe('keeping a look', () => {
  it('saves it first, and makes it hers only then', async () => {
    // The rejection is used up by the first save, after which the resolved value set below
    // applies.
    const saveMine = vi
      .fn<NonNullable<LookPreviewOptions['saveMine']>>()
      .mockRejectedValueOnce(new Error('full'))
    room = fittingRoom({ saveMine: saveMine.mockResolvedValue({ id: 'l1', name: 'Mine' }) })
    const { preview } = room
    await preview.another({ prompt: 'evening' })
    await preview.keep()
    // Had she been given the look before the save, kept would be filled although nothing was
    // stored.
    expect([room.kept, preview.state.message]).toEqual([null, 'Could not save this look. Try Save again.'])
    await preview.keep({ name: 'x'.repeat(70) })
    expect(room.kept).toEqual(room.avatar.options.selection)
    // The name is cut from 70 characters to 60, and the classic light she stands in isn't saved as
    // part of the look. With no service to decide, the recipe names the rules as its source.
    expect(saveMine.mock.lastCall![1]).toMatchObject({
      name: 'x'.repeat(60),
      selection: expect.not.objectContaining({ lighting: 'classic' }),
      recipe: { prompt: 'evening', source: 'rules' },
    })
    // The message uses the name that saveMine returned, not the one that was typed.
    expect(preview.state).toMatchObject({ open: false, saving: false, message: 'Saved as “Mine”.' })
  })

  it('waits for a look to be on, and lets nothing overtake the saving', async () => {
    let saved = (_: null) => {}
    room = fittingRoom({ saveMine: () => new Promise((resolve) => (saved = resolve)) })
    const { preview, loads } = room
    room.quick = false
    const trying = preview.another({ prompt: '' })
    // The look is still loading, so there is nothing to keep and the call has no effect.
    await preview.keep()
    expect(preview.state.saving).toBe(false)
    await settled()
    loads[0]!.end()
    await trying
    const keeping = preview.keep()
    await preview.another({ prompt: 'red' })
    await preview.undo()
    // While the save is open a new try starts no load, nothing can be made ahead, and going back
    // is refused.
    expect([loads.length, preview.ahead(), await preview.back(preview.place())]).toEqual([1, null, false])
    // A save that yields null gives no name to quote, so the message falls back to the plain
    // wording.
    saved(null)
    await keeping
    expect(preview.state.message).toBe('Kept as her look.')
  })
})

describe('wearing a listed look', () => {
  // Has no builtin flag, so its soft light is ignored when it is worn.
  const saved = { id: 'a', name: 'Mine', selection: { outfit: 'dress', lighting: 'soft' } as LookSelection }

  it('ends the try-on only when it is on', async () => {
    const { preview, loads, avatar } = room
    await preview.another({ prompt: '' })
    room.quick = false
    const failing = preview.wear(saved)
    await settled()
    loads.at(-1)!.end(new Error('offline'))
    expect(await failing).toBe(false)
    // The failed look leaves the running try-on open, so she can still keep or undo that one.
    expect(preview.state).toMatchObject({
      preview: true,
      message: 'That look could not load. Her look is unchanged.',
    })
    room.quick = true
    expect(await preview.wear(saved)).toBe(true)
    expect(avatar.options.selection).toMatchObject({ outfit: 'dress', lighting: 'classic', body: 'stand' })
    expect([preview.session, room.kept]).toEqual([null, avatar.options.selection])
  })

  it('says so when she no longer has a colour of it', async () => {
    const { preview, avatar } = fittingRoom({
      // Plays a character who drops a colour she doesn't have: the look goes on without it, wear
      // still reports true, and only the message tells of the loss.
      apply(_, { 'texture:top': _gone, ...had }) {
        avatar.options.selection = had
      },
    })
    const summer = { ...saved.selection, 'texture:top': 'summer/red' }
    expect(await preview.wear({ ...saved, selection: summer })).toBe(true)
    expect(preview.state.message).toMatch(/no longer installed/)
  })

  it('knows her usual look, though that names no face', () => {
    // The defaults have no expression, yet what she wears must still be matched to the signature
    // look.
    const { preview } = fittingRoom({ defaults: () => ({ outfit: 'casual', lighting: 'classic' }) })
    expect(preview.wearing(preview.builtins())).toBe('builtin:signature')
  })

  it('knows what she wears, and lets only a built-in look change the light', async () => {
    const { preview, avatar } = room
    const dress = preview.builtins().find(({ id }) => id === 'builtin:dress')!
    await preview.wear(dress)
    // The light changes from classic to soft, which the saved dress above could not do.
    expect(avatar.options.selection.lighting).toBe('soft')
    expect(preview.wearing([{ ...saved, id: 'other', selection: { outfit: 'casual' } }, dress])).toBe(
      'builtin:dress',
    )
  })
})

describe('a look made ahead', () => {
  it('shows nothing until it is committed, and then goes on at once', async () => {
    const { preview, loads, avatar } = room
    // The job has three parts: ready settles once it is prepared, commit shows it, and drop gives
    // it up.
    const job = preview.ahead({ prompt: 'a red dress' })!
    await job.ready
    expect([avatar.options.selection, preview.state.open]).toEqual([WORN, false])
    expect(await job.commit()).toBe(true)
    // Still a single load: commit uses what was prepared and asks for nothing more.
    expect([loads.length, avatar.options.selection]).toEqual([1, loads[0]!.selection])
    // A job can be shown once; a second commit reports false and releases nothing again.
    expect([await job.commit(), room.tidy()]).toEqual([false, true])
  })

  it('is let go of once when it is dropped, before or after it is ready', async () => {
    const { preview, loads, avatar } = room
    const late = preview.ahead()!
    await late.ready
    late.drop()
    // Dropping twice must not release twice.
    late.drop()
    room.quick = false
    const early = preview.ahead()!
    await settled()
    // Dropped before its load has ended, so the release can only follow when the load arrives.
    early.drop()
    loads[1]!.end()
    expect(await early.commit()).toBe(false)
    expect(loads.map(({ released }) => released)).toEqual([1, 1])
    expect(avatar.options.selection).toBe(WORN)
  })

  it('is on its way from the last word on, and leaves her the pose that she takes meanwhile', async () => {
    const release = vi.fn()
    const fitting = fittingRoom({ release })
    const { preview, loads } = fitting
    fitting.quick = false
    const job = preview.ahead({ prompt: 'a red dress' })!
    await settled()
    const shown = job.commit()
    // Her pose is released at the commit, not when the load ends; a second release then would take
    // away a pose she took in between, so the count must stay at 1.
    expect([preview.state.busy, release.mock.calls.length]).toEqual([true, 1])
    loads[0]!.end()
    expect([await shown, preview.state.busy, release.mock.calls.length]).toEqual([true, false, 1])
  })

  it('gives way to what is put on her while it is waited for', async () => {
    const { preview, loads, avatar } = room
    room.quick = false
    const job = preview.ahead({ prompt: 'a red dress' })!
    await settled()
    const shown = job.commit()
    // Affects only loads asked for from here on: the worn look ends at once while the job's load
    // is still open.
    room.quick = true
    await preview.wear({ id: 'a', name: 'Mine', selection: { outfit: 'dress' } })
    loads[0]!.end()
    // The commit came first, but the later choice wins and the job reports false.
    expect([await shown, avatar.options.selection.outfit]).toEqual([false, 'dress'])
    expect(loads.map(({ released }) => released)).toEqual([1, 1])
  })

  it('is made again over what she has put on since', async () => {
    const { preview, loads, avatar } = room
    const job = preview.ahead({ prompt: 'a red dress' })!
    await job.ready
    // What was prepared rests on a selection that no longer holds, so commit loads the look afresh
    // over the seated one and lets the first load go.
    avatar.options.selection = { ...WORN, body: 'sit' }
    expect(await job.commit()).toBe(true)
    expect(avatar.options.selection.body).toBe('sit')
    expect(loads.map(({ released }) => released)).toEqual([1, 1])
  })
})

it('asks the service with her taste, and takes its order within what was asked for', async () => {
  let asked: { looks: { id: string }[]; taste?: string; prompt?: string } = { looks: [] }
  room = fittingRoom({
    extra: () => ({ taste: 'plain', liked: [] }),
    decide: async (request) => {
      asked = request as unknown as typeof asked
      // Reverses the order it was given, so that the service's influence can be told from the
      // rules' own order.
      const ranking = asked.looks.map(({ id }) => id).toReversed()
      return { state: 'ready', decision: { kind: 'look', choice: ranking[0]!, ranking, confidence: 1 } }
    },
  })
  const { ranked, provider } = await room.preview.rank(room.avatar as never, { prompt: 'a red dress' })
  expect(asked).toMatchObject({ kind: 'look', character: 'Sarah', prompt: 'a red dress', taste: 'plain' })
  expect(provider).toMatchObject({ source: 'rulo', candidates: ranked.length })
  // Keeps the looks of tier 0 and reads the number that follows the first five characters of their
  // ids.
  const best = ranked.filter(({ tier }: LookRecord) => tier === 0).map(({ id }) => Number(id.slice(5)))
  // With a single look the order check below would pass whatever the service said.
  expect(best.length).toBeGreaterThan(1)
  expect(best).toEqual(best.toSorted((a, b) => b - a))
  // A full reversal would have put the last candidate first. The service reorders looks inside a
  // tier but can't lift one above a better tier.
  expect(ranked[0]!.tier).toBe(0)
})
