/*
 * Drives a real Page and its Studios through choices, commands and the callbacks given to the
 * studio makers, with fakes for the app's stores, the avatar and the makers. Messages to the app
 * land in posted and what she wears in selection; the tests judge mostly by these two and by calls
 * of the fakes. All of it is built anew and opened before a test, which then changes replies,
 * selection or the state of a fake before it acts. The first group covers single choices, the
 * second the listing, wearing, keeping and making of looks.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import type { LookCatalogue, LookParts } from '../looks/look-parts'
import type { LookPreview, LookPreviewOptions } from '../looks/look-preview'
import type { LookSelection } from '../options/look-selection'
import type { PoseStudio, PoseStudioOptions } from '../poses/studio/pose-studio'
import type { PoseLibrary } from '../poses/written/pose-library'
import type { Avatar3D } from '../renderer/avatar3d'
import { resetLook } from './choose'
import { commandObject } from './command-object'
import { owe } from './owed-look'
import { Page } from './page'

type Posted = { type: string } & Record<string, unknown>

let posted: Posted[]
let page: Page
let selection: LookSelection
/** What the app's stores answer, by method. */
let replies: Record<string, object>
/**
 * The options that the page hands to the two makers are caught here, so that a test can call
 * apply, decide or prepare as a studio would.
 */
let preview: LookPreviewOptions
let posing: PoseStudioOptions

const BODY = { group: 'body' }
const SAVED = { id: 's1', name: 'Red', selection: { outfit: 'dress' } }
const signature = { id: 'builtin:signature', name: 'Signature', selection: {}, swatches: ['#aabbcc', 'red'] }

const LOOK_PARTS: LookParts = {
  lookCatalogue: () => ({}) as LookCatalogue,
  lookSwatches: () => ['#112233', '#112234', '#112235', '#112236', '#112237'],
  wornSlots: () => ['dress'],
  lookPart: ({ outfit }) => ({ outfit }),
  rulesFor: () => null,
}

beforeEach(async () => {
  posted = []
  selection = { body: 'sit', leftHand: 'fist', performance: 'minimal' }
  replies = { 'looks-list': { ok: true, value: [SAVED, 'torn'] } }
  const postMessage = (message: Posted) => posted.push(message)
  // A method without an entry in replies is refused. So taste-get fails while the studios open,
  // and saving fails until a test adds an answer for it.
  const answer = async ({ method }: { method: string }) => replies[method] ?? { ok: false }
  vi.stubGlobal('webkit', {
    messageHandlers: { puppy: { postMessage }, store: { postMessage: answer } },
  })
  vi.stubGlobal('matchMedia', () => ({ matches: false }))
  vi.stubGlobal('requestAnimationFrame', (frame: () => void) => setTimeout(frame))
  const address = { slug: 'sarah', look: null, quality: 'minimal', hz: 0, countFrames: false } as const
  page = new Page(address, {
    lookParts: LOOK_PARTS,
    poseLibrary: {
      POSE_LIBRARY: ['kneel', 'big-hug'].map((id) => ({
        id,
        description: '',
        spec: { name: id },
        solve: {},
      })),
    } as unknown as PoseLibrary,
    lookPreview(options) {
      preview = options
      const state = { busy: false, preview: false, message: '' }
      const wear = vi.fn(async () => true)
      const wearing = (looks: readonly { id: string }[]) => looks[0]?.id ?? ''
      return { session: null, state, wear, wearing, builtins: () => [signature] } as unknown as LookPreview
    },
    poseStudio(options) {
      posing = options
      return {
        state: { busy: false, message: '', mine: [], current: null },
        supported: () => true,
        writes: () => true,
        refresh: async () => {},
        release() {},
        preview: {},
        held: null,
      } as unknown as PoseStudio
    },
  })
  const props = [{ id: 'rifle', pose: 'aim', hands: 'grip' }, { id: 'bag' }]
  page.usualLook = { body: 'stand', lighting: 'classic' }
  page.avatar = {
    missing: [],
    motion: null,
    options: {
      props,
      poses: new Map(['sit', 'stand', 'aim', 'Ps013.stand'].map((id) => [id, { id, label: id, ...BODY }])),
      data: { defaultOutfit: 'casual' },
      // An accessor and not a plain value: tests assign selection directly, and the page must see
      // the new object through the avatar's options.
      get selection() {
        return selection
      },
      select(next: LookSelection) {
        selection = next
      },
      catalogue: () => ({ outfits: [], props, accessories: [], expressions: [], lighting: [], assets: [] }),
    },
  } as unknown as Avatar3D
  // Comes after the avatar is in place. What opening posts is dropped right after it, so a test
  // can count messages from nothing.
  await page.studios.open()
  posted = []
})

afterEach(() => vi.unstubAllGlobals())

const notices = () => posted.filter(({ type }) => type === 'notice').map(({ message }) => message)

describe('a choice from the menus', () => {
  // Her usual stance is stand. Not seated, she goes from aim to stand; seated, she stays in sit
  // although that is not her usual stance.
  it.each([
    ['puts down hands that she holds up in a pose of hers', 'aim', false, 'stand'],
    ['leaves her in her seat', 'sit', true, 'sit'],
  ])('lets her go: %s', (_, pose, isDown, left) => {
    selection = { body: pose }
    Object.assign(page.avatar!.options!, { footing: { sits: () => isDown } })
    commandObject(page).letGo()
    expect(selection).toMatchObject({ body: left })
  })

  it('takes a prop in the pose it is held in, and lets go of both', () => {
    expect(page.studios.choose('prop', 'rifle')).toBe(true)
    expect(selection).toMatchObject({ prop: 'rifle', body: 'aim', hands: 'grip' })
    expect(selection).not.toHaveProperty('leftHand')
    // The empty value puts the prop down. Her body goes to stand, from usualLook, and not back to
    // sit, where she began; hands becomes empty instead of grip.
    page.studios.choose('prop', '')
    expect(selection).toMatchObject({ prop: '', body: 'stand', hands: '' })
    // The bag names no pose, so her body stays as it is. Choosing aim below swaps the bag for the
    // rifle, the prop whose entry names that pose.
    page.studios.choose('prop', 'bag')
    expect(selection).toMatchObject({ prop: 'bag', body: 'stand' })
    page.studios.choose('body', 'aim')
    expect(selection).toMatchObject({ prop: 'rifle', body: 'aim', hands: 'grip' })
  })

  it('puts down with a stance what came with it, and takes along what was chosen by itself', () => {
    page.studios.choose('body', 'aim')
    page.studios.choose('body', 'sit')
    expect(selection).toMatchObject({ body: 'sit' })
    expect(selection).not.toHaveProperty('prop')
    // This also ends in rifle and aim, but now the prop was the choice and the pose came with it.
    // So the next stance replaces aim and leaves her the rifle, whereas above the rifle went with
    // the pose.
    page.studios.choose('prop', 'rifle')
    page.studios.choose('body', 'stand')
    expect(selection).toMatchObject({ body: 'stand', prop: 'rifle' })
  })

  it("gives the app her look to keep, without the phone's settings, unless she chose by herself", () => {
    page.studios.choose('lighting', 'soft')
    expect(posted.at(-1)).toMatchObject({
      type: 'look',
      selection: { body: 'sit', leftHand: 'fist', lighting: 'soft' },
    })
    expect(posted.at(-1)!.selection).not.toHaveProperty('performance')
    page.studios.choose('body', 'stand', { automatic: true })
    expect(posted.at(-1)).not.toHaveProperty('selection')
  })

  it('goes with the look that she tries, and is kept only with that', () => {
    const looks = page.studios.looks as { session: unknown; revise?: unknown }
    Object.assign(looks, { session: { recipe: {} }, revise: vi.fn() })
    page.studios.choose('outfit', 'dress')
    expect(selection.outfit).toBe('dress')
    expect(looks.revise).toHaveBeenCalledOnce()
    expect(posted.at(-1)).not.toHaveProperty('selection')
  })

  it('is not undone by a look that is still on its way', () => {
    const looks = page.studios.looks as { state: { busy: boolean }; abandon?: unknown }
    Object.assign(looks, { abandon: vi.fn() })
    page.studios.choose('outfit', 'casual')
    // From here a look is on its way. A change of light leaves it alone, whereas an outfit
    // concerns the same clothes and ends it. The outfit chosen before this line found nothing busy
    // and must not count as a call of abandon.
    looks.state.busy = true
    page.studios.choose('lighting', 'soft')
    expect(looks.abandon).not.toHaveBeenCalled()
    page.studios.choose('outfit', 'dress')
    expect(looks.abandon).toHaveBeenCalledOnce()
  })

  it('ends a try-on for a pose, but leaves a look that is on its way', () => {
    const looks = page.studios.looks as { state: { busy: boolean }; abandon?: unknown }
    Object.assign(looks, { abandon: vi.fn() })
    looks.state.busy = true
    posing.prepare!(page.avatar!)
    expect(looks.abandon).not.toHaveBeenCalled()
    // The session of the fake stays null throughout, so the two calls of prepare differ in busy
    // alone.
    looks.state.busy = false
    posing.prepare!(page.avatar!)
    expect(looks.abandon).toHaveBeenCalledOnce()
  })

  it('leaves her in what she wears when a file of her usual look is missing, and says so', async () => {
    selection = { outfit: 'dress' }
    // Fails for whatever outfit is not dress, and reads selection when it is called. So the reset
    // can't load, while the return to dress can; in between the outfit is undefined, which is why
    // the end has to be waited for.
    const update = async () => {
      if (selection.outfit !== 'dress') throw new Error('Failed to fetch')
    }
    Object.assign(page.avatar!, { resources: { ready: true, update } })
    resetLook(page)
    expect(selection.outfit).toBeUndefined()
    await vi.waitFor(() => expect(notices()).toEqual(['This look could not be loaded']))
    expect(selection.outfit).toBe('dress')
    expect(posted.at(-1)).toMatchObject({ type: 'look', selection: { outfit: 'dress' } })
  })

  it('replaces a combination of garments by an outfit', () => {
    selection = { outfit: 'casual', garments: 'shirt+skirt' }
    page.studios.choose('outfit', 'dress')
    expect(selection).toEqual({ outfit: 'dress' })
  })

  it.each([
    ['hair', 'long'],
    ['outfit', 7],
    ['outfit', 'x'.repeat(121)],
    [`texture:${'x'.repeat(41)}`, 'red'],
  ])('refuses %s %s', (kind, value) => {
    expect(page.studios.choose(kind, value)).toBe(false)
    // A refusal must leave no trace in the app either, not even a refresh of its menus.
    expect(posted).toEqual([])
  })
})

describe('the studio', () => {
  it('lists looks and poses as the menus show them', () => {
    const { poses, studio } = page.studios.catalogue()!
    expect(poses.map(({ id }) => id)).toEqual(['sit', 'stand', 'aim'])
    // The fake names the first look that it is given as the one worn. Saved looks go before
    // built-in ones and carry the prefix, hence mine:s1.
    expect(studio.looks).toEqual({
      builtins: [{ id: 'builtin:signature', name: 'Signature', swatches: ['#aabbcc'] }],
      mine: [{ id: 's1', name: 'Red', swatches: ['#112233', '#112234', '#112235', '#112236'] }],
      slots: ['dress'],
      wearing: 'mine:s1',
      previewing: false,
      busy: false,
    })
    // The fake has a preview and is not busy, so canSave is true; with held null and no pose
    // director, holding is false. No group lists big-hug, so it falls under More.
    expect(studio.poses).toMatchObject({
      library: [
        { id: 'kneel', section: 'Sitting & Kneeling', glyph: 'bow' },
        { id: 'big-hug', section: 'More', glyph: 'stand' },
      ],
      canSave: true,
      holding: false,
    })
  })

  it('wears the looks it lists, and says so when one is gone', async () => {
    const { wearLook } = commandObject(page)
    expect(await wearLook('builtin:signature')).toBe(true)
    expect(await wearLook('mine:s1')).toBe(true)
    expect(page.studios.looks!.wear).toHaveBeenLastCalledWith(SAVED, { label: 'Red' })
    // Neither reference finds a look: s2 is not in the list, and s1 is there but lacks its prefix.
    // A single notice for both calls means that one of them is refused in silence.
    expect(await wearLook('mine:s2')).toBe(false)
    expect(await wearLook('s1')).toBe(false)
    expect(notices()).toEqual(['That look is no longer available.'])
  })

  it.each([
    ['arrival', (kept: object[]) => kept],
    ['age', (kept: object[]) => kept.toReversed()],
  ])('knows what the user kept last from an app that keeps things in order of %s', async (_, ordered) => {
    // The field at runs from 1 to 3, so the first case gives s1, s2, s3 and the second s3, s2, s1.
    // Both must come out newest first, which shows that the time decides and not the place in the
    // list.
    const kept = ordered(
      [1, 2, 3].map((at) => ({ id: `s${at}`, name: 'Red', selection: {}, description: `${at}`, at })),
    )
    replies['looks-list'] = { ok: true, value: kept }
    replies['taste-get'] = { ok: true, value: { liked: kept, passed: [] } }
    await page.studios.open()
    expect(page.studios.mine.map(({ id }) => id)).toEqual(['s3', 's2', 's1'])
    expect(page.studios.taste.recent().liked).toEqual(['3', '2', '1'])
  })

  it('answers true only for what the app has done', async () => {
    const { saveLook, removeLook, keepLook, putBack } = commandObject(page)
    expect(await saveLook()).toBe(false)
    expect(await removeLook('s1')).toBe(false)
    replies['looks-save'] = { ok: true, value: { id: 's2', name: 'My look' } }
    replies['looks-remove'] = { ok: true }
    // A look message with a selection gives the app something to keep; tellMenus posts the same
    // type with a catalogue alone.
    const kept = () => posted.filter((message) => message.type === 'look' && message.selection)
    expect(kept()).toEqual([])
    expect(await saveLook()).toBe(true)
    // She comes back in it.
    expect(kept()).toHaveLength(1)
    expect(await removeLook('s1')).toBe(true)
    expect(notices()).toEqual([
      'Could not save',
      'Could not remove this look.',
      'Saved as “My look”.',
      'Removed from My Looks.',
    ])
    expect([await keepLook(), await putBack()]).toEqual([false, false])
  })

  it('keeps the clothes that she could not come in until the user saves those that she wears instead', async () => {
    selection = { outfit: 'casual' }
    const eyes = { 'texture:eyes': 'green' }
    Object.assign(page, { kept: { outfit: 'dress', ...eyes } })
    // She wears casual, and both wishes are noted as owed. The kept look then goes on naming dress
    // and green, even when a choice of lighting is written into it.
    owe(page, page.avatar!, { outfit: 'dress', garments: undefined })
    owe(page, page.avatar!, eyes)
    page.studios.choose('lighting', 'soft')
    expect(page.kept).toEqual({ outfit: 'dress', lighting: 'soft', ...eyes })
    // A choice of the same kind settles that one debt: the eyes become blue, while dress is still
    // owed.
    page.studios.choose('texture:eyes', 'blue')
    expect(page.kept).toEqual({ outfit: 'dress', lighting: 'soft', 'texture:eyes': 'blue' })
    replies['looks-save'] = { ok: true, value: { id: 's2', name: 'My look' } }
    // Saving accepts what she has on, so casual takes the place of dress in the kept look.
    await commandObject(page).saveLook()
    expect(page.kept).toEqual({ outfit: 'casual', lighting: 'soft', 'texture:eyes': 'blue' })
  })

  it('tells the user why a look could not be made, and the app that there is none', async () => {
    page.studios.looks!.another = () => Promise.reject(new Error('Nothing fits'))
    expect(await commandObject(page).newLook('red')).toBe(false)
    expect(notices()).toEqual(['Nothing fits'])
  })

  it('tells what her wardrobe lacks for a look that came near', async () => {
    const lacking = ['Sarah has no hat in her wardrobe.', 'Her hair stays as it is.']
    Object.assign(page.studios.looks!, {
      another: async () => {},
      state: { preview: true, notes: lacking, message: '' },
    })
    await commandObject(page).newLook('a hat')
    expect(notices()).toEqual([lacking.join(' ')])
  })

  it('goes by her own rules when the decision service never answers', async () => {
    vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
    const postMessage = () => new Promise(() => {})
    vi.stubGlobal('webkit', { messageHandlers: { instinct: { postMessage } } })
    const looks = ['look-1', 'look-2'].map((id) => ({ id, description: 'A dress' }))
    // The catch is attached at once because decide rejects while the timers are being run, before
    // the test awaits it; the rejection would otherwise count as unhandled.
    const asked = preview.decide!({ kind: 'look', looks, prompt: '', character: 'Sarah' }).catch(
      () => 'ended',
    )
    await vi.runAllTimersAsync()
    vi.useRealTimers()
    expect(await asked).toBe('ended')
  })

  it('lets go of a prepared look even when she cannot wear it', () => {
    const prepared = { commit: vi.fn(), dispose: vi.fn() }
    preview.apply(page.avatar!, { outfit: 'dress' }, prepared)
    // The look that is applied names neither performance nor followCursor. Both are there
    // afterwards, so putting on a look doesn't drop them.
    expect(selection).toMatchObject({ outfit: 'dress', performance: 'minimal', followCursor: 'false' })
    prepared.commit.mockImplementation(() => {
      throw new Error('gone')
    })
    expect(() => preview.apply(page.avatar!, {}, prepared)).toThrow('gone')
    // One call for the commit that went through, and one although commit threw and its error went
    // on to the caller.
    expect(prepared.dispose).toHaveBeenCalledTimes(2)
  })
})
