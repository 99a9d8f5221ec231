/*
 * Runs the pose studio with a real director on a fixture body, against a store held in memory and
 * a writer that each test can replace. Most cases start one request, let another overtake it
 * before the first is awaited, and then compare what she holds with what the studio believes and
 * says. That works because a request runs up to its first wait as soon as it is called. The last
 * case checks the wording of solve reports alone.
 */
import { beforeEach, describe, expect, it, vi } from 'vitest'
import { bodyAvatar, boneModel, restOf } from '../../../test/fixtures/body'
import type { Avatar3DMotion } from '../../motion/avatar3d-motion'
import { Avatar3DOptions } from '../../options/avatar3d-options'
import type { Avatar3D } from '../../renderer/avatar3d'
import { AvatarPoseDirector } from '../avatar-pose-director'
import { problems, summary } from '../solve/pose-problems'
import type { SolveReport } from '../solve/solve-report'
import { poseById } from '../written/pose-library'
import type { MyPosesStore, PoseStoreReply } from './my-poses-store'
import { type ComposedPose, type ComposeRequest, PoseStudio } from './pose-studio'

/**
 * `solve` is the solver's form and goes on her; `spec` is the written form, passed as `raw`, which
 * is what saving hands to the store.
 */
const wave = poseById('wave')!
const tree = poseById('tree-pose')!

let avatar: Avatar3D
let studio: PoseStudio
let messages: string[]
let kept: Record<string, unknown>[]
/** What the store waits for before it keeps a pose. */
let lock: Promise<void>
let compose: (request: ComposeRequest) => Promise<ComposedPose>

/**
 * Stands in for the app's keeping. `kept` is both its memory and what the tests look into or
 * alter.
 */
const store: MyPosesStore = {
  list: async () => ({ ok: true, poses: kept }),
  get: async (id) => {
    const pose = kept.find((known) => known.id === id)
    return { ok: pose !== undefined, pose }
  },
  async save({ spec, angles, rig, name }) {
    await lock
    // The first pose kept gets the id `p0`, on which the tests rely. The solver's form is that of
    // `wave` whatever was saved, so only that pose can be kept here and put on again faithfully.
    const saved = { id: `p${kept.length}`, name, spec: wave.solve, raw: spec, solved: { rig, angles } }
    kept.push(saved)
    return { ok: true, saved, poses: kept }
  },
  rename: async () => ({ ok: false }),
  async remove(id): Promise<PoseStoreReply> {
    kept = kept.filter((known) => known.id !== id)
    return { ok: true, poses: kept }
  },
  async solved(id, _, angles, rig) {
    // Changes the kept entry itself, so the next `get` brings angles with the new signature and no
    // second fitting is needed.
    Object.assign(kept.find((known) => known.id === id)!, { solved: { rig, angles } })
    return { ok: true }
  },
}

beforeEach(() => {
  const model = boneModel()
  avatar = bodyAvatar(model)
  const library = {
    version: 1,
    rest: restOf(model),
    poses: [],
    outfits: [],
    props: [],
    accessories: [],
  } as const
  avatar.options = new Avatar3DOptions(avatar, library)
  avatar.poseDirector = new AvatarPoseDirector(avatar)
  messages = []
  kept = []
  lock = Promise.resolve()
  compose = async () => ({ ok: false, error: 'No.' })
  studio = new PoseStudio({
    getAvatar: () => avatar,
    slug: () => 'sarah',
    store,
    // Looks `compose` up at each call, so a test can replace it after the studio has been built.
    compose: (request) => compose(request),
    // Every `emit` passes on the whole state, so the same message would come again with unrelated
    // changes. Only one that differs from the last is noted.
    changed: ({ message }) => void (message !== messages.at(-1) && messages.push(message)),
  })
})

const held = () => avatar.poseDirector!.held?.description ?? null

describe('a preview', () => {
  it('gives way to a newer one, and both to how she was', async () => {
    const first = studio.pose(tree.solve)
    expect(await studio.pose(wave.solve, { raw: wave.spec })).toBe(true)
    expect(await first).toBe(false)
    expect([held(), studio.state.busy, studio.preview?.name]).toEqual(['Waving hello', false, 'Waving hello'])
    await studio.pose(tree.solve)
    // The second and third poses left `session` alone, since it already belonged to this avatar.
    // It still holds the place from before the first one, when she held nothing.
    expect(studio.discard()).toBe(true)
    expect([held(), studio.preview, messages.at(-1)]).toEqual([null, null, 'Back to how she was.'])
  })

  it('is announced no longer when something else has taken her', async () => {
    const posing = studio.pose(tree.solve)
    expect(studio.state.message).toBe('Posing…')
    studio.release()
    expect([await posing, studio.state.message]).toEqual([false, ''])
  })

  it('is what words change, until something else has her stand up', async () => {
    const changed: (string | undefined)[] = []
    compose = async ({ current }) => {
      changed.push(current?.name)
      return { ok: false, error: 'No.' }
    }
    await studio.pose(tree.solve, { raw: tree.spec })
    await studio.request('raise an arm')
    // Goes past the studio, whose `preview` stays set. `written` asks the director first, and so
    // offers no pose to change.
    avatar.poseDirector!.clear()
    await studio.request('salute')
    expect(changed).toEqual(['Tree pose', undefined])
  })

  it('is kept once for a double tap, under a name that fits', async () => {
    await studio.pose(wave.solve, { raw: wave.spec })
    // The first call sets `saving` before it waits for the store, so the second finds it set and
    // gives up. The name of 70 characters is cut to 60.
    const taps = await Promise.all([studio.save('x'.repeat(70)), studio.save('')])
    expect([taps, kept.length, studio.preview]).toEqual([[true, false], 1, null])
    expect(studio.state).toMatchObject({ current: 'p0', mine: [{ name: 'x'.repeat(60) }] })
    expect(held()).toBe('Waving hello')
  })

  it('keeps its way back when it replaced another one that was being kept', async () => {
    let unlock = () => {}
    lock = new Promise((resolve) => {
      unlock = resolve
    })
    await studio.pose(wave.solve, { raw: wave.spec })
    const saving = studio.save('')
    await studio.pose(tree.solve)
    unlock()
    expect(await saving).toBe(true)
    // The preview is no longer the one that was saved, so only the list changes: `current` stays
    // null, and `session` still leads back to before both poses.
    expect([studio.preview?.name, studio.state.current, kept.length]).toEqual(['Tree pose', null, 1])
    studio.discard()
    expect(held()).toBeNull()
  })

  it('is where she comes back to from one that was still being made when it was kept', async () => {
    await studio.pose(wave.solve, { raw: wave.spec })
    const saving = studio.save('')
    const next = studio.pose(tree.solve)
    expect(await saving).toBe(true)
    // Makes sure of the case: the store has answered while the tree pose is still being solved.
    // Saving cleared `session`, then took a new place with the wave on her, and that is where
    // `discard` leads.
    expect(studio.state.busy).toBe(true)
    await next
    studio.discard()
    expect([held(), studio.state.current]).toEqual(['Waving hello', 'p0'])
  })

  it('made ahead shows only on the last word, and only once', async () => {
    const job = studio.ahead({ spec: wave.solve })!
    await job.ready
    expect(held()).toBeNull()
    expect([await job.commit(), await job.commit()]).toEqual([true, false])
    expect(held()).toBe('Waving hello')
    const dropped = studio.ahead({ spec: tree.solve })!
    dropped.drop()
    expect([await dropped.commit(), held()]).toEqual([false, 'Waving hello'])
    // The commit has noted `serial` and waits; the pose on the next line raises it before the
    // commit goes on, which therefore ends with false.
    const late = studio.ahead({ spec: wave.solve })!.commit()
    expect([await studio.pose(tree.solve), await late, held()]).toEqual([true, false, 'Tree pose'])
  })
})

describe('one of My Poses', () => {
  // Runs after the outer setup. It leaves `p0` in the store, nothing on her and no messages, so
  // each test sees only its own.
  beforeEach(async () => {
    await studio.pose(wave.solve, { raw: wave.spec })
    await studio.save('Hello')
    studio.rest()
    messages = []
  })

  it('goes on as it was kept, and is fitted once to another body', async () => {
    expect(await studio.apply('p0')).toBe(true)
    expect(messages).toEqual(['Hello.'])
    // Neither the signature nor the empty angles suit her now, so the next `apply` has to solve
    // the pose.
    Object.assign(kept[0], { solved: { rig: 'another', angles: {} } })
    await studio.apply('p0')
    await studio.apply('p0')
    // The third `apply` says “Hello.” again, which isn't noted twice. Another fitting would have
    // shown up as a further message.
    expect(messages).toEqual(['Hello.', 'Fitting “Hello” to this body…', 'Hello.'])
    expect([held(), studio.held?.id]).toEqual(['Hello', 'p0'])
  })

  it('leaves her to what took her while the store looked for it', async () => {
    const applied = studio.apply('p0')
    // `busy` is still false while the store is asked; `coming` is what tells `release` that there
    // is a request to overtake.
    studio.release()
    expect([await applied, held(), studio.state.busy]).toEqual([false, null, false])
    const late = studio.apply('p0')
    expect([await studio.apply('p0'), await late, held()]).toEqual([true, false, 'Hello'])
  })

  it('can go while she holds it', async () => {
    await studio.apply('p0')
    expect(await studio.remove('p0')).toBe(true)
    // Removing touches the store and the studio's `held`, not the director, so her body keeps the
    // pose.
    expect([held(), studio.held, studio.state.mine, studio.state.current]).toEqual(['Hello', null, [], null])
    expect([await studio.apply('p0'), messages.at(-1)]).toEqual([false, 'That pose is gone.'])
  })

  it('can go while another one is tried over it', async () => {
    await studio.apply('p0')
    await studio.pose(tree.solve)
    // `held` outlives a preview, so it has to be cleared here too; otherwise `discard` would name
    // a deleted pose as the current one.
    await studio.remove('p0')
    studio.discard()
    expect([held(), studio.held, studio.state.current]).toEqual(['Hello', null, null])
  })
})

describe('a pose that comes while she jumps', () => {
  /** Has her land; null until somebody waits for it. */
  let land: ((now: number) => void) | null
  beforeEach(async () => {
    await studio.pose(wave.solve, { raw: wave.spec })
    await studio.save('Hello')
    studio.rest()
    const landed = () =>
      new Promise<number>((resolve) => {
        land = resolve
      })
    // Set only after the pose has been kept: a landing that nobody triggers would leave the setup
    // waiting forever.
    avatar.motion = { landed, stop() {} } as unknown as Avatar3DMotion
  })
  const made = async () => {
    const job = studio.ahead({ spec: wave.solve })!
    await job.ready
    return job.commit()
  }

  it.each([
    ['kept', () => studio.apply('p0')],
    ['made ahead', made],
  ])('waits for her to land, and leaves her to what takes her before: %s', async (_, show) => {
    for (const taken of [false, true]) {
      land = null
      const shown = show()
      // Both ways wait for other things before they ask for the landing, so `land` isn't there at
      // once.
      await vi.waitFor(() => expect(land).not.toBeNull())
      expect(held()).toBeNull()
      if (taken) studio.release()
      land!(0)
      expect(await shown).toBe(!taken)
      // Clears her for the second round, which again expects her to hold nothing before she lands.
      studio.rest()
    }
  })
})

describe('a pose from words', () => {
  it('says why there is none', async () => {
    compose = async () => ({ ok: true, raw: wave.spec, spec: { mode: 'none', reply: 'A poem is no pose.' } })
    expect(await studio.request('  write a poem ')).toBe(false)
    expect(messages).toEqual(['Posing: “write a poem”…', 'A poem is no pose. Nothing changed.'])
  })

  it('makes no room where nobody writes one', async () => {
    const prepare = vi.fn()
    const { getAvatar, slug } = studio.host
    const wordless = new PoseStudio({ getAvatar, slug, store, compose: 'Not here.', prepare })
    // `request` stops before it reaches `prepare`, and `ahead` gives null because it has neither a
    // solver's form nor a writer.
    expect([await wordless.request('a poem'), wordless.ahead({ prompt: 'a poem' })]).toEqual([false, null])
    expect(wordless.state).toMatchObject({ busy: false, message: 'Not here. Nothing changed.' })
    expect(prepare).not.toHaveBeenCalled()
  })

  it('is written anew while her body can’t take it', async () => {
    const director = avatar.poseDirector!
    const solved = await director.solveSpecAsync(tree.solve)
    const fallen = { ...solved, report: { ...solved.report, ok: false, balanceCm: -20 } }
    // Only the next solve gives the fallen result; later ones reach the real solver, so the
    // revised pose can succeed.
    vi.spyOn(director, 'solveSpecAsync').mockResolvedValueOnce(fallen)
    const asked: ComposeRequest[] = []
    compose = async (request) => {
      asked.push(request)
      return { ok: true, raw: wave.spec, spec: request.revise ? wave.solve : tree.solve, model: 'Writer' }
    }
    expect(await studio.request('something odd')).toBe(true)
    expect([held(), asked.length]).toEqual(['Waving hello', 2])
    expect(asked[1].revise?.problems).toMatch(/^she would fall over/)
    expect(studio.preview?.source).toMatch(/^Writer · \d+\.\d s · 1 revision$/)
  })
})

it('tells what is wrong with a pose', () => {
  const fine: SolveReport = {
    ok: true,
    rom: [],
    hinge: 0,
    penetrations: [],
    belowFloorCm: 0.4,
    grounded: true,
    balanceCm: 2,
    contacts: [{ part: 'hand.l', on: 'heart', errorCm: 3 }],
    reached: true,
    asked: [],
    natural: 0,
    tries: 1,
  }
  // A hand 3 cm off its contact and 0.4 cm below the floor leave this summary without a complaint.
  expect(summary(fine)).toBe('Every joint in range · nothing passes through her · balanced')
  const wrong: SolveReport = {
    ...fine,
    ok: false,
    penetrations: [{ a: 'hand.l', b: 'spine3', depth: 2.34 }],
    contacts: [{ part: 'hand.r', on: 'knee.r', errorCm: 4.5 }],
    balanceCm: -2.5,
    asked: [{ joint: 'left elbow', by: 12.4 }],
  }
  // Fixes the order as well as the words. Lengths are rounded to one decimal, 2.34 to 2.3, and
  // degrees to whole ones, 12.4 to 12; the negative balance is told as a positive distance.
  expect(problems(wrong).split('; ')).toEqual([
    'the left hand goes 2.3 cm into the chest',
    'the right hand could not reach the right knee (off by 4.5 cm)',
    'she would fall over: her weight is 2.5 cm outside her feet',
    'left elbow was asked 12 degrees past what a person can do',
  ])
})
