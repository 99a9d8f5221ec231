import { LoaderUtils, MathUtils, type Mesh } from 'three'
import { MeshoptDecoder } from 'three/addons/libs/meshopt_decoder.module.js'
import { type GLTF, GLTFLoader } from 'three/addons/loaders/GLTFLoader.js'
import type { KTX2Loader } from 'three/addons/loaders/KTX2Loader.js'
import { boxShown } from '../options/bone-boxes'
import type { CharacterLibrary } from '../options/character-library'
import { readLibrary } from '../options/read-library'
import { traitsOf } from '../options/traits'
import { materialsOf } from '../skin/materials-of'
import { readShadowShapes } from '../skin/shadow-shapes'
import type { Avatar3D, LoadOptions } from './avatar3d'
import { driveMorph, resolveChannels } from './face/bind-face'
import { KeptMeasures } from './kept-measures'
import { LateShapes } from './late-shapes'
import type { LayerMakers } from './layer-makers'
import { fetchFile, fetchPatiently } from './model-files'
import { Unanswered } from './patience'
import { hideBareBones } from './rig/bare-bones'
import { drawEyesFirst } from './rig/eye-lights'
import { readFacing } from './rig/facing'
import { FloorShade } from './rig/floor-shade'
import { holdBack, holdClothesBack } from './rig/hold-back'
import { bringIntoMetres } from './rig/in-metres'
import { mendMesh } from './rig/mend-mesh'
import { partMaterials } from './rig/part-materials'
import { normalise, rememberFront, rememberRest } from './rig/placement'
import { relaxArms } from './rig/relaxed-arms'
import { collectBones } from './rig/rig'
import { sortByRest } from './rig/sort-by-rest'
import { recordSourceNames } from './rig/source-names'
import './rig/whole-weights'
import { buildSkin } from './skin-layers'
import { releaseModel } from './teardown'
import { ModelTextures } from './textures/model-textures'
import { disposeKTX2 } from './textures/texture-decoder'
import { roomReflections } from './view/studio-lights'

const MAX_EXPRESSIONS = 128
/** Of a texture's edge, in pixels. */
const LARGEST_TEXTURE = 4096

type Mark = (name: string) => void

/**
 * Loads a character and builds her layers in their fixed order. What a later layer reads,
 * an earlier one has made. Ends quietly, wherever it is, when she is disposed meanwhile.
 */
export async function loadCharacter(
  avatar: Avatar3D,
  address: string,
  options: LoadOptions,
  make: LayerMakers,
): Promise<Avatar3D> {
  try {
    await build(avatar, address, options, make)
  } catch (error) {
    // A layer whose code came too late finds nothing left of her to build on.
    if (!avatar.disposed) throw error
  }
  return avatar
}

async function build(
  avatar: Avatar3D,
  address: string,
  options: LoadOptions,
  make: LayerMakers,
): Promise<void> {
  const mark = loadClock(avatar)
  const textures = new ModelTextures(avatar.renderer)
  const gltf = await loadModel(avatar, address, options, make, textures)
  if (!gltf) return
  mark('gltf')

  const library = adoptModel(avatar, gltf, options, make)
  avatar.garmentFit = await fitOf(avatar, make)
  if (avatar.disposed) return
  await buildSurfaces(avatar, library, make)
  if (avatar.disposed) return
  buildOptions(avatar, library, options, make)
  mark('rig')

  let stand = () => {}
  const stands = new Promise<void>((done) => {
    stand = done
  })
  // Their file comes while her textures do.
  const motion = buildMotion(avatar, options, make, stands)
  await firstResources(avatar, options, make, mark)
  if (!avatar.disposed) takeStance(avatar, options)
  stand()
  await motion
  if (avatar.disposed) return
  mark('motions')

  await buildBodyLayers(avatar, make)
  if (avatar.disposed) return
  mark('layers')

  forEachMesh(avatar, sortByRest)
  normalise(avatar)
  rememberRest(avatar)
  avatar.frame()
  if (avatar.options) avatar.options.restBounds = avatar.bounds.clone()
  avatar.model!.updateWorldMatrix(true, true)
  rememberFront(avatar)
  avatar.floorShade = FloorShade.of(avatar)
  avatar.captureCrown()
  boxShown(avatar.model!)
  await textures.finish(avatar)
  avatar.modelTextures = textures
}

function loadClock(avatar: Avatar3D): Mark {
  const started = performance.now()
  avatar.loadTimings = []
  return (name) => avatar.loadTimings.push(`${name} ${Math.round(performance.now() - started)}`)
}

/** The model, or nothing when she was disposed while it came. */
async function loadModel(
  avatar: Avatar3D,
  address: string,
  options: LoadOptions,
  make: LayerMakers,
  textures: ModelTextures,
): Promise<GLTF | null> {
  const loader = new GLTFLoader()
    .setMeshoptDecoder(MeshoptDecoder)
    .setKTX2Loader(textures as unknown as KTX2Loader) // of which it only ever calls `load`
    .register((parser) => textures.plugin(parser))
  if (options.resources && make.resources) {
    const resources = await make.resources(avatar)
    if (avatar.disposed) {
      resources.dispose()
      return null
    }
    avatar.resources = resources
    resources.maxTextureSize = options.textureLimit ?? LARGEST_TEXTURE
    if (options.firstTextures) resources.firstTextureSize = options.firstTextures
    loader.register((parser) => resources.plugin(parser))
  }
  loader.register((parser) => {
    avatar.lateShapes = new LateShapes(parser, !options.shapesLater)
    return { name: 'LATE_SHAPES' }
  })
  whenBuilt(loader, () => {
    avatar.resources?.fetchAhead(...firstSize(options))
    options.built?.()
  })
  // Packs mostly bring surroundings of their own.
  if (!options.appearanceLibrary) roomReflections(avatar)
  const measures = new KeptMeasures(address)
  // The loader tells which file it lacks, but not why.
  let lost: unknown
  loader.register((parser) => {
    const lacks = (reason: unknown) => {
      lost ??= reason
    }
    fetchPatiently(parser, lacks, measures.saw, (picture) => textures.spare(picture))
    return { name: 'PATIENCE' }
  })
  const file = await (await fetchFile(address)).arrayBuffer()
  measures.saw(file)
  const parse = (model: ArrayBuffer) => loader.parseAsync(model, LoaderUtils.extractUrlBase(address))
  const gltf = await parse(file).catch(async (error) => {
    if (!(error instanceof SyntaxError)) throw lost ?? error
    // The browser may have kept a torn copy.
    return parse(await (await fetchFile(address, { cache: 'reload' })).arrayBuffer())
  })
  await readShadowShapes(gltf)
  measures.of(gltf.scene)
  if (!avatar.disposed) return gltf
  releaseModel(gltf.scene)
  // Its textures may have started another one meanwhile.
  disposeKTX2(avatar.renderer)
  return null
}

/** Runs `act` once her body's own file is here: until then, whatever else comes takes its share of the network. */
function whenBuilt(loader: GLTFLoader, act: () => void): void {
  loader.register((parser) => ({
    name: 'REST_OF_HER',
    beforeRoot() {
      if (parser.json.buffers?.length) parser.getDependency('buffer', 0).then(act, () => {})
      return null
    },
  }))
}

/** Puts the model into the scene, finds her rig and gives the library that came with her. */
function adoptModel(
  avatar: Avatar3D,
  gltf: GLTF,
  { yaw }: LoadOptions,
  make: LayerMakers,
): CharacterLibrary | null {
  const model = gltf.scene
  avatar.model = model
  recordSourceNames(gltf)
  partMaterials(model)
  forEachMesh(avatar, (mesh) => {
    mesh.frustumCulled = false
    mendMesh(mesh)
    holdBack(mesh)
    drawEyesFirst(mesh)
    for (const material of materialsOf(mesh)) make.coverMask?.(material)
    if (mesh.morphTargetDictionary && mesh.morphTargetInfluences) avatar.morphMeshes.push(mesh)
  })
  avatar.resources?.bind(model)
  avatar.root.add(model)
  if (Number.isFinite(yaw)) model.rotateY(yaw! * MathUtils.DEG2RAD)
  hideBareBones(model)
  collectBones(avatar)
  readFacing(avatar)
  avatar.fileSpace = bringIntoMetres(model)
  const library = readLibrary(gltf.parser.json.extras?.pellitonAvatar, (what) => {
    warn('3D library, left out:', what)
  })
  holdClothesBack(model, library?.outfits)
  avatar.characterId = library?.characterId ?? null
  avatar.traits = traitsOf(avatar.characterId, library?.traits)
  return library
}

/** Without it her clothes hang as they came. */
async function fitOf({ traits }: Avatar3D, make: LayerMakers): Promise<Avatar3D['garmentFit']> {
  try {
    return (await make.garmentFit?.(traits.clothes)) ?? null
  } catch (error) {
    warn('3D garments:', error)
    return null
  }
}

/** Garments, skin, face, cloth, hair and light. */
async function buildSurfaces(
  avatar: Avatar3D,
  library: CharacterLibrary | null,
  make: LayerMakers,
): Promise<void> {
  forEachMesh(avatar, (mesh) => avatar.garmentFit?.fitGarment(mesh))
  buildSkin(avatar, library, make)
  avatar.authoredExpressions = library?.expressions?.slice(0, MAX_EXPRESSIONS) ?? []
  avatar.authoredChannels = library?.channelAliases ?? {}
  resolveChannels(avatar)
  if (library?.clothClearance) {
    const config = { ...library.clothClearance, floor: true }
    avatar.clearance = make.clearance?.(avatar, config) ?? null
  }
  avatar.hangingHair = make.hangingHair?.(avatar) ?? null
  avatar.hairContact = make.hairContact?.(avatar) ?? null
  avatar.clothOcclusion = make.clothOcclusion?.(avatar) ?? null
  avatar.appearance = (await make.appearance?.(avatar)) ?? null
  for (const targets of avatar.channels.values()) {
    for (const target of targets) driveMorph(avatar.drivenMorphs, target)
  }
}

/** Her options library, and what she wears, so that the first resources are the right ones. */
function buildOptions(
  avatar: Avatar3D,
  library: CharacterLibrary | null,
  { look, textureLimit = LARGEST_TEXTURE }: LoadOptions,
  make: LayerMakers,
): void {
  avatar.model!.updateWorldMatrix(true, true)
  if (library) {
    try {
      avatar.options = make.options?.(avatar, library) ?? null
    } catch (error) {
      warn('3D options:', error)
    }
  }
  avatar.headAttachments = make.headAttachments?.(avatar) ?? null
  avatar.textureLimit = textureLimit
  if (!avatar.options) return
  const worn = typeof look === 'function' ? look(avatar.options) : look
  if (worn) avatar.options.applyVisibility(worn)
  // Her masks find her outfit only now that her library has its slot.
  else avatar.appearance?.updateBodyMasks(avatar.options.selection)
}

/** The first geometry and textures, with the appearance packs coming alongside. */
async function firstResources(
  avatar: Avatar3D,
  options: LoadOptions,
  make: LayerMakers,
  mark: Mark,
): Promise<void> {
  const packs = loadPacks(avatar, options.appearanceLibrary, mark).then(() => {
    if (!avatar.disposed) make.preparePrograms?.(avatar)
  })
  // What fails here may be of clothes that she isn't to wear. Who dresses her asks again, and hears.
  await avatar.resources?.update(...firstSize(options), true).catch(() => {})
  mark('textures')
  await packs
}

/** The quality and her height on screen that the first textures are for. */
const firstSize = ({ performance = 'balanced', pixels = 800 }: LoadOptions) => [performance, pixels] as const

/** Never fails: without her packs she keeps the look of her model. */
async function loadPacks(avatar: Avatar3D, library: string | undefined, mark: Mark): Promise<void> {
  const { appearance } = avatar
  if (!library || !appearance) return
  const load = async () => {
    // Her record names it. For one that is gone for a while, the colours that she was kept in would be forgotten.
    if (!(await appearance.loadPacks(library))) throw new Unanswered('Her appearance library is missing.')
  }
  await orLater(avatar, load, (error) => {
    appearance.status = messageOf(error)
  })
  mark('packs')
}

/** Brings what she can begin without. When nobody answers, it is asked for again while she lives. */
async function orLater(
  avatar: Avatar3D,
  bring: () => Promise<void>,
  tell: (error: unknown) => void,
): Promise<void> {
  try {
    await bring()
  } catch (error) {
    tell(error)
    // Whoever has none says so, and then she lacks nothing.
    if (error instanceof Unanswered) avatar.missing.push(bring)
  }
}

/** Out of the rest pose into her natural stance, which is what she returns to from then on. */
function takeStance(avatar: Avatar3D, { pose }: LoadOptions): void {
  const { options } = avatar
  if (pose !== 'rest') {
    relaxArms(avatar)
    const id = options?.data.naturalPose
    if (options && id) {
      const natural = options.poses.get(id)
      if (natural?.group !== 'body') throw new Error('Invalid character natural stance')
      options.write(options.targetFor(natural))
    }
  }
  options?.captureIdle()
}

/** @param stands Settles once she is in the stance that her motions start from. */
async function buildMotion(
  avatar: Avatar3D,
  { motionLibrary }: LoadOptions,
  make: LayerMakers,
  stands: Promise<void>,
): Promise<void> {
  const { options } = avatar
  if (!options || !motionLibrary || !make.motion) return
  const load = async () => {
    const motion = await make.motion!(options, motionLibrary)
    await stands
    if (avatar.disposed) motion.dispose()
    else avatar.motion = motion
  }
  await orLater(avatar, load, (error) => warn('3D motions:', error))
}

/** Hands, talking, the easing of arms and held poses. Without their code, which is one file, all of them come later. */
async function buildBodyLayers(avatar: Avatar3D, make: LayerMakers): Promise<void> {
  const { options } = avatar
  if (!options) return
  try {
    await makeBodyLayers(avatar, make)
  } catch (error) {
    warn('3D body:', error)
    avatar.missing.push(async () => {
      // It measures nothing, and once it is made all their code is here: no frame comes before the others are.
      avatar.poseDirector = (await make.poseDirector?.(avatar)) ?? null
      if (avatar.disposed) return
      // By now she moves, and they measure her as she stands by herself.
      options.write(options.idle)
      await makeBodyLayers(avatar, make)
      options.write(options.drawn)
    })
  }
}

/** Each may fail alone. Rejects when nobody answers for their code. */
async function makeBodyLayers(avatar: Avatar3D, make: LayerMakers): Promise<void> {
  if (make.hands) {
    const hands = await orWithout('3D hands:', () => make.hands!(avatar))
    if (avatar.disposed) return
    avatar.handLayer = hands?.ok ? hands : null
  }
  if (make.talk) {
    const talk = await orWithout('3D talk:', () => make.talk!(avatar))
    if (avatar.disposed) return
    avatar.talkLayer = talk
  }
  if (avatar.handLayer && make.inertia) {
    const inertia = await orWithout('3D inertia:', () => make.inertia!(avatar))
    if (!avatar.disposed) avatar.inertia = inertia
  }
  if (make.poseDirector && !avatar.poseDirector) {
    const director = await orWithout('3D poses:', () => make.poseDirector!(avatar))
    if (!avatar.disposed) avatar.poseDirector = director
  }
}

/** A layer that can't be made is left out. One that nobody answers for may still come: then it rejects. */
async function orWithout<T>(label: string, build: () => Promise<T>): Promise<T | null> {
  try {
    return await build()
  } catch (error) {
    if (error instanceof Unanswered) throw error
    warn(label, error)
    return null
  }
}

const warn = (label: string, error: unknown): void => console.warn(label, messageOf(error))
const messageOf = (error: unknown): string => (error instanceof Error ? error.message : String(error))

function forEachMesh(avatar: Avatar3D, visit: (mesh: Mesh) => void): void {
  avatar.model!.traverse((node) => {
    if ('isMesh' in node) visit(node as Mesh)
  })
}
