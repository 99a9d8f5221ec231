/*
 * Runs the avatar panel against a fake host that records what it is asked to do. Commands go in
 * through runAvatarPanel, and the tests compare the recorded actions, the returned state or the
 * error message. Every test builds its own host, because the panel remembers a held library pose
 * per host object.
 */
import { expect, it } from 'vitest'
import { type PanelHost, panelState, runAvatarPanel } from './avatar-panel'

/**
 * Fields in `more` replace the defaults because they are spread last, so a test can take away
 * looks or poses by returning null for them.
 */
function panel(more: Partial<PanelHost> = {}) {
  const done: unknown[] = []
  let holding = false
  const host: PanelHost = {
    ready: () => true,
    catalogue: () => ({ poses: [{ id: 'Ps007.stand' }], current: { pose: 'Ps007.stand' } }),
    looks: () => ({
      builtins: [
        {
          id: 'red',
          name: 'Red',
          swatches: ['#ff0000', 'url(x)', '#00ff00', '#0000ff', '#ffffff', '#000000'],
        },
      ],
      mine: [{ id: '7' }],
      wearing: 'red',
      previewing: false,
      busy: false,
    }),
    poses: () => ({
      library: [{ id: 'moonwalk' }, { id: 'disco' }, { id: 'wave' }],
      mine: [{ id: 'p1', name: 'Mine' }],
      holding,
      current: '',
      canSave: holding,
      busy: false,
    }),
    canDescribe: () => true,
    async action(name) {
      done.push(name)
      // Only a library action starts a hold. Another action, such as body-pose:release, ends it,
      // which is what lets the next state show her own pose again.
      holding = name.startsWith('body-pose:library')
    },
    async body(command) {
      done.push(command)
      // Both values are chosen to be altered on the way out: 'yes' is truthy but not true, and
      // 1000 characters exceed the limit on an answer.
      return { ok: 'yes', text: 'x'.repeat(1000) }
    },
    ...more,
  }
  return { host, done }
}

it('lists names and colours only, and every pose under a heading', () => {
  const { looks, poses } = panelState(panel().host)
  expect(looks!.builtins).toEqual([
    { id: 'red', name: 'Red', swatches: ['#ff0000', '#00ff00', '#0000ff', '#ffffff'] },
  ])
  // Checking the first card of each section shows that the order comes from the pose menu, not
  // from the library, where moonwalk stands first. Moonwalk is in no group, so it lands in the
  // last section.
  expect(poses!.library.map(({ title, poses: cards }) => [title, cards[0].id])).toEqual([
    ['Standing', 'wave'],
    ['Action', 'disco'],
    ['More', 'moonwalk'],
  ])
})

it('remembers which library pose she holds until she lets go', async () => {
  const { host } = panel()
  const held = await runAvatarPanel({ action: 'pose', op: 'library', id: 'disco' }, host)
  expect(held.poses).toMatchObject({ held: 'library:disco', current: '' })
  const free = await runAvatarPanel({ action: 'pose', op: 'release' }, host)
  expect(free.poses).toMatchObject({ held: '', current: 'Ps007.stand' })
})

it.each([
  [{ action: 'look', op: 'wear', id: 'red' }, 'look:wear:red'],
  [{ action: 'look', op: 'remove-mine', id: '7' }, 'my-look:remove:7'],
  [{ action: 'pose', op: 'own', id: 'Ps007.stand' }, 'pose:Ps007.stand'],
  [{ action: 'pose', op: 'natural' }, 'pose:'],
  [{ action: 'pose', op: 'apply-mine', id: 'p1' }, 'my-pose:apply:p1'],
])('carries out %j', async (command, action) => {
  const { host, done } = panel()
  await runAvatarPanel(command, host)
  expect(done).toEqual([action])
})

it.each([
  [{ action: 'look', op: 'wear', id: '7' }, {}, 'Unknown look; read the panel state first'],
  [{ action: 'look', op: 'keep' }, { looks: () => null }, 'Looks are not available for this character'],
  [{ action: 'pose', op: 'save' }, { poses: () => null }, 'Unknown pose; read the panel state first'],
  [{ action: 'pose', op: 'own', id: '' }, {}, 'Unknown pose; read the panel state first'],
  [{ action: 'describe', kind: 'dance', prompt: 'x' }, {}, 'Describe a look or a pose'],
  [{ action: 'describe', kind: 'look', prompt: ' ' }, {}, 'Describe the look or pose first'],
  [null, {}, 'Unsupported panel action'],
  [{ action: 'state' }, { ready: () => false }, 'Avatar is still loading'],
])('refuses %j and changes nothing', async (command, more, message) => {
  // An empty `done` proves that the refusal came before the host was asked for anything, not
  // merely that the call failed.
  const { host, done } = panel(more)
  await expect(runAvatarPanel(command, host)).rejects.toThrow(message)
  expect(done).toEqual([])
})

it('answers a description in few words, and takes only a plain yes for one', async () => {
  const { host, done } = panel()
  const { answer } = await runAvatarPanel({ action: 'describe', kind: 'pose', prompt: '  sit  ' }, host)
  expect(done).toEqual([{ action: 'body-pose', prompt: 'sit' }])
  expect(answer).toEqual({ ok: false, text: 'x'.repeat(400) })
})
