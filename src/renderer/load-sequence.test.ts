/*
 * Runs the whole load sequence on a tiny model held in a data address, with fake makers in place
 * of the real layers. The makers write into one shared log when they are asked and when their
 * layers are disposed, so that a test can compare the order of building and freeing. Single makers
 * are then swapped for ones that fail, stay silent or dispose the avatar midway, to show which
 * failures a load survives and what can be fetched again.
 */
import { Group, type Material, type Mesh, Scene } from 'three'
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import type { Avatar3D, LoadOptions } from './avatar3d'
import type { LayerMakers } from './layer-makers'
import { loadCharacter } from './load-sequence'
import { Unanswered } from './patience'
import { noRig } from './rig/rig'

/** A triangle hung on a bone, with dots in its names, as an artist's export has them. */
function address(library: object | null): string {
  // Three corners of three 4-byte floats make 36 bytes. The byte lengths, the count and the min
  // and max below must follow when a corner changes.
  const triangle = Buffer.from(new Float32Array([0, 0, 0, 1, 0, 0, 0, 2, 0]).buffer).toString('base64')
  // The loader turns the two primitives into two meshes, which is why a garment is fitted twice in
  // the log. A null library leaves its extras undefined, and JSON then drops the key altogether.
  const document = {
    asset: { version: '2.0' },
    extras: library ? { pellitonAvatar: library } : undefined,
    scene: 0,
    scenes: [{ nodes: [0] }],
    nodes: [
      { name: 'armature.x', children: [1] },
      { name: 'Body.001', mesh: 0 },
    ],
    meshes: [{ name: 'm', primitives: [{ attributes: { POSITION: 0 } }, { attributes: { POSITION: 0 } }] }],
    accessors: [
      { bufferView: 0, componentType: 5126, count: 3, type: 'VEC3', min: [0, 0, 0], max: [1, 2, 0] },
    ],
    bufferViews: [{ buffer: 0, byteLength: 36 }],
    buffers: [{ byteLength: 36, uri: `data:application/octet-stream;base64,${triangle}` }],
  }
  return `data:application/json,${encodeURIComponent(JSON.stringify(document))}`
}

/** The fields that a load fills, without a canvas. */
const blank = (): Avatar3D =>
  ({
    ...noRig(),
    scene: new Scene(),
    root: new Group(),
    model: null,
    disposed: false,
    loadTimings: [],
    missing: [],
    morphMeshes: [],
    baseQuaternions: new Map(),
    channels: new Map(),
    coverage: { direct: [], recipe: [], missing: [] },
    drivenMorphs: new Map(),
    eyeForward: new Map(),
    // The load calls this and the next one on the avatar itself near its end, whatever layers
    // there are, so even a blank one must have them.
    frame: () => {},
    captureCrown: () => {},
  }) as unknown as Avatar3D

/** Makers that tell when they are asked. */
function recorded(): { asked: string[]; make: LayerMakers } {
  // One list for all makers: its order is the order of the calls across layers.
  const asked: string[] = []
  const layer = (name: string, parts: object = {}) => {
    asked.push(name)
    return { dispose: () => asked.push(`${name} disposed`), ...parts }
  }
  // Capturing the idle stance is logged as "natural", which shows when the stance is taken
  // relative to the motion and the hands. There is no natural pose in the data, so nothing has to
  // be written.
  const options = { data: {}, poses: new Map(), captureIdle: () => asked.push('natural') }
  const make = {
    resources: async () =>
      layer('resources', {
        plugin: () => ({ name: 'none' }),
        bind: () => {},
        fetchAhead: () => {},
        update: async () => {},
      }),
    coverMask: (_: Material) => {},
    garmentFit: async () => ({
      fitGarment: (mesh: Mesh) => asked.push(`fit ${mesh.userData.sourceName}`),
    }),
    volumeSkin: () => layer('volume'),
    hipCorrective: () => layer('hips'),
    // Logs the floor flag because the fixture library doesn't set it: the load sequence has to add
    // it.
    clearance: (_: Avatar3D, { floor }: { floor?: boolean }) => layer(`clearance floor:${floor}`),
    clothOcclusion: () => layer('occlusion'),
    appearance: () =>
      layer('appearance', {
        updateBodyMasks() {},
        // A plain error, not an unanswered request: its message becomes the appearance's status,
        // and nothing is kept for asking again.
        loadPacks: async () => Promise.reject(new Error('no packs')),
      }),
    options: () => layer('options', options),
    headAttachments: () => layer('attachments'),
    motion: async () => layer('motion'),
    // Hands that don't say they are ok are dropped by the load, and then inertia is never asked
    // for.
    hands: async () => layer('hands', { ok: true }),
    talk: async () => layer('talk'),
    inertia: async () => layer('inertia'),
  }
  return { asked, make: make as unknown as LayerMakers }
}

/**
 * The clearance entry must be there, even without garments, or the clearance maker isn't asked.
 */
const LIBRARY = { version: 1, characterId: 'sarah', rest: {}, poses: [], clothClearance: { garments: [] } }
const ALL: LoadOptions = { resources: true, motionLibrary: 'm.json', appearanceLibrary: 'a.json' }

describe('loading a character', () => {
  beforeEach(() => {
    vi.stubGlobal('ProgressEvent', class extends Event {})
    vi.spyOn(console, 'warn').mockImplementation(() => {})
  })
  afterEach(() => {
    vi.unstubAllGlobals()
    vi.restoreAllMocks()
  })

  it('builds her layers in their order', async () => {
    const { asked, make } = recorded()
    const avatar = await loadCharacter(blank(), address(LIBRARY), ALL, make)
    // "motion" stands before "natural" because its library is requested while the resources come,
    // but it waits for the stance before it is put on the avatar.
    expect(asked).toEqual([
      ...['resources', 'fit Body.001', 'fit Body.001', 'volume', 'hips', 'clearance floor:true', 'occlusion'],
      ...['appearance', 'options', 'attachments', 'motion', 'natural', 'hands', 'talk', 'inertia'],
    ])
    expect(avatar.appearance!.status).toBe('no packs')
    expect(avatar.bounds.min.y).toBe(0)
    // Each mark is a name and its milliseconds, such as "gltf 12". Only the name is compared, as
    // the time differs from run to run.
    expect(avatar.loadTimings.map((mark) => mark.split(' ')[0])).toEqual([
      ...['gltf', 'rig', 'textures', 'packs', 'motions', 'layers'],
    ])
    const primitives: number[] = []
    avatar.model!.traverse(({ userData }) => primitives.push(userData.sourcePrimitive))
    expect(primitives).toContain(1)
  })

  it.each<[string, Partial<Record<keyof LayerMakers, unknown>>, string]>([
    ['clip player', { motion: () => Promise.reject(new Error('Invalid motion library')) }, '3D motions:'],
    ['hand layer, and the inertia with it', { hands: () => Promise.reject(new Error('x')) }, '3D hands:'],
    [
      'options library',
      {
        // Throws at once instead of rejecting, since the load calls this maker without awaiting
        // it.
        options: () => {
          throw new Error('Unsupported 3D options library')
        },
      },
      '3D options:',
    ],
  ])('goes on without a %s that fails', async (_, failing, label) => {
    const { asked, make } = recorded()
    const avatar = await loadCharacter(blank(), address(LIBRARY), ALL, { ...make, ...failing } as LayerMakers)
    expect(console.warn).toHaveBeenCalledWith(label, expect.any(String))
    expect(avatar.bounds.isEmpty()).toBe(false)
    // Only the failing motion leaves inertia in the log. Failing hands leave no hand layer for it
    // to build on, and without options none of the body layers is tried.
    expect(asked.includes('inertia')).toBe(label === '3D motions:')
  })

  it('can ask again for layers and packs that never came, not for damaged ones', async () => {
    const { make } = recorded()
    // Switches every answer at once, so that the same makers first stay silent and later deliver.
    let isSilent = true
    const answer = async <T>(come: T) => {
      if (isSilent) throw new Unanswered('Nobody there')
      return come
    }
    const motion = { dispose() {} }
    const appearance = { updateBodyMasks() {}, loadPacks: async () => !isSilent }
    const hands = { ok: true }
    // Needs a write method, unlike the recorded options: the second attempt at the body layers
    // puts her into her idle stance to measure her and then back.
    const options = { data: {}, poses: new Map(), captureIdle() {}, write() {} }
    const silent = {
      ...make,
      options: () => options,
      motion: () => answer(motion),
      hands: () => answer(hands),
      appearance: () => appearance,
    }
    const avatar = await loadCharacter(blank(), address(LIBRARY), ALL, silent as unknown as LayerMakers)
    // One each for the packs, the motion and the body layers. The silent hands end the body layers
    // as a group, so talk wasn't even asked for and its slot is still empty.
    expect(avatar.missing).toHaveLength(3)
    expect(avatar.talkLayer ?? null).toBeNull()
    isSilent = false
    for (const bring of avatar.missing) await bring()
    expect(avatar).toMatchObject({ motion, handLayer: hands, talkLayer: {}, inertia: {} })
    // The recorded packs fail with an ordinary error, which counts as damaged, so there is nothing
    // to ask for again.
    expect((await loadCharacter(blank(), address(LIBRARY), ALL, make)).missing).toEqual([])
  })

  it('loads a model without a library, and one without any layer', async () => {
    const { asked, make } = recorded()
    // A motion library is named here, yet motion isn't asked for: without a character library
    // there are no options for it to drive.
    const avatar = await loadCharacter(blank(), address(null), { motionLibrary: 'm.json' }, make)
    expect(avatar.characterId).toBeNull()
    expect(asked).not.toContain('motion')
    expect((await loadCharacter(blank(), address(LIBRARY), ALL, {})).bounds.isEmpty()).toBe(false)
  })

  it('does for a stranger what her library tells of her', async () => {
    // Traits travel in the library itself, so they reach the avatar under a character id other
    // than the fixture's usual one.
    const told = { clothes: 'sarah', hipCorrected: true }
    const { asked, make } = recorded()
    const avatar = await loadCharacter(
      blank(),
      address({ ...LIBRARY, characterId: 'mia', traits: told }),
      ALL,
      make,
    )
    expect(avatar.traits).toEqual(told)
    expect(asked).toContain('hips')
  })

  it('refuses a natural stance that is no body pose, unless she keeps her rest pose', async () => {
    const { make } = recorded()
    // The pose exists but belongs to the hands, and the load throws before it would write it. With
    // the rest pose the check is skipped, though the idle stance is still captured.
    const options = () => ({
      data: { naturalPose: 'fist' },
      poses: new Map([['fist', { group: 'hands' }]]),
      captureIdle() {},
    })
    const wrong = { ...make, options } as unknown as LayerMakers
    await expect(loadCharacter(blank(), address(LIBRARY), {}, wrong)).rejects.toThrow(
      'Invalid character natural stance',
    )
    await loadCharacter(blank(), address(LIBRARY), { pose: 'rest' }, wrong)
  })

  it.each(['resources', 'motion', 'talk'] as const)(
    'stops when she is disposed while her %s come, and frees them if they hold anything',
    async (stage) => {
      const { asked, make } = recorded()
      const avatar = blank()
      const interrupted = {
        ...make,
        [stage]: async (...args: [never, never]) => {
          const made = await make[stage]!(...args)
          // Set after the layer is made but before the load receives it: the load alone holds it
          // then, and has to free it.
          avatar.disposed = true
          return made
        },
      }
      await loadCharacter(avatar, address(LIBRARY), ALL, interrupted)
      expect(avatar[stage === 'talk' ? 'talkLayer' : stage] ?? null).toBeNull()
      // Talk is dropped without a dispose call, so its own making is the last entry, and inertia,
      // which would come next, is not reached.
      expect(asked.at(-1)).toBe(stage === 'talk' ? 'talk' : `${stage} disposed`)
    },
  )

  it('ends quietly when a layer finds her disposed, and fails when it is at fault itself', async () => {
    const load = (disposed: boolean) => {
      const avatar = blank()
      // Both runs throw the same error. Only the disposed flag, set just before, decides whether
      // the load swallows it or passes it on.
      const appearance = async () => {
        avatar.disposed = disposed
        throw new TypeError('Cannot read her model')
      }
      return loadCharacter(avatar, address(LIBRARY), ALL, { ...recorded().make, appearance })
    }
    await expect(load(true)).resolves.toMatchObject({ disposed: true })
    await expect(load(false)).rejects.toThrow('Cannot read her model')
  })
})
