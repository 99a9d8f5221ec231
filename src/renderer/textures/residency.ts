import type { Material, Mesh, Object3D, Texture } from 'three'
import type { GLTFLoaderPlugin, GLTFParser } from 'three/addons/loaders/GLTFLoader.js'
import type { PerformanceProfile } from '../../options/look-selection'
import { materialsOf } from '../../skin/materials-of'
import type { Avatar3D } from '../avatar3d'
import { joinChannels } from '../face/bind-face'
import { mendMesh } from '../rig/mend-mesh'
import { sortByRest } from '../rig/sort-by-rest'
import { type MeshResidency, ResidentMeshes } from './resident-meshes'
import { ResidentTextures, type TextureResidency } from './resident-textures'
import { disposeKTX2, prepareKTX2 } from './texture-decoder'
import { type TextureVariant, textureLevel, variantFor } from './texture-level'

/** A change of her size on screen settles this long before textures change with it. */
const SETTLE = 1500 // ms
/** A need that failed is not tried again sooner. */
const RETRY = 10_000 // ms
const MESHES_AT_ONCE = 2
const TEXTURES_AT_ONCE = 3
const LARGEST_TEXTURE = 4096 // px

/** The properties under which a material can carry a texture. */
const TEXTURE_SLOTS = Object.freeze([
  'map',
  'normalMap',
  'roughnessMap',
  'metalnessMap',
  'aoMap',
  'emissiveMap',
  'alphaMap',
  'bumpMap',
  'displacementMap',
  'lightMap',
  'clearcoatMap',
  'clearcoatRoughnessMap',
  'clearcoatNormalMap',
  'sheenColorMap',
  'sheenRoughnessMap',
  'specularMap',
  'specularIntensityMap',
  'specularColorMap',
  'transmissionMap',
  'thicknessMap',
  'iridescenceMap',
  'iridescenceThicknessMap',
  'anisotropyMap',
  'envMap',
  'gradientMap',
  'matcap',
])

/** What one look needs at one quality and size. */
interface ResidencyNeeds {
  readonly profile: PerformanceProfile
  readonly meshes: ReadonlySet<MeshResidency>
  /** Each with the size of it to show. */
  readonly textures: ReadonlyMap<TextureResidency, TextureVariant>
}

interface Streamed {
  readonly meshes: ResidentMeshes
  readonly textures: ResidentTextures
}

interface Pass {
  readonly needs: ResidencyNeeds
  readonly at: number
  /** Settles when this need is met, or the one that took its place. */
  readonly done: Promise<void>
  /** Another size of a picture shows than was asked for. */
  isMakeshift: boolean
}

/**
 * Keeps on the graphics card just the meshes and texture sizes that her visible look needs.
 * Rig, materials and their texture objects always stay: only geometries and pixels come and go.
 * Does nothing for a model that isn't marked as streamed.
 */
export class AvatarResources {
  /** False while something that shows is not there yet. She is not drawn then. */
  ready = true
  /** What went wrong in the last pass; empty when nothing did. */
  error = ''
  /** Largest texture edge in pixels. */
  maxTextureSize = LARGEST_TEXTURE
  /** The same until she has been seen: in small ones she comes sooner. */
  firstTextureSize = Number.POSITIVE_INFINITY

  /** Only for a model that is marked as streamed. */
  private streamed: Streamed | null = null
  private model: Object3D | null = null
  /** Where her materials hold what is streamed. To look through all slots took a twentieth of her script time. */
  private slots: readonly string[] = []
  private latest: Pass | null = null
  private queue: Promise<unknown> = Promise.resolve()
  private failed: { needs: ResidencyNeeds; error: unknown; until: number } | null = null
  private held: { nodes: readonly Object3D[]; textures: readonly Texture[] } = { nodes: [], textures: [] }

  private readonly coming = new Set<readonly Object3D[]>()
  /** What the last pass failed for. */
  private readonly lost = new Set<MeshResidency | TextureResidency>()

  /** The needs of this frame, collected anew in every one without allocating. */
  private readonly asked = {
    profile: 'balanced' as PerformanceProfile,
    level: 0,
    meshes: new Set<MeshResidency>(),
    textures: new Map<TextureResidency, TextureVariant>(),
  }

  constructor(private readonly avatar: Avatar3D) {}

  /** For the model loader, before it loads her. */
  plugin(parser: GLTFParser): GLTFLoaderPlugin {
    const name = 'PELLITON_RESOURCES'
    if (parser.json.extras?.pellitonResources?.version !== 1) return { name }
    const textures = new ResidentTextures(parser, this.avatar.renderer)
    this.streamed = { meshes: new ResidentMeshes(parser), textures }
    return { name, loadTexture: (index) => textures.claim(index) }
  }

  /** Has the pictures come that she arrives in, while the rest of her is built. */
  fetchAhead(profile: PerformanceProfile, pixels: number): void {
    this.streamed?.textures.fetchAhead(this.level(profile, pixels))
  }

  /** Takes the built model, before anything of it is drawn. */
  bind(model: Object3D): void {
    if (!this.streamed) return
    const { meshes, textures } = this.streamed
    this.model = model
    meshes.bind(model)
    const slots = new Set<string>()
    model.traverse((node) => {
      for (const [slot, value] of materialsOf(node).flatMap(Object.entries))
        if (textures.recordOf(value)) slots.add(slot)
    })
    this.slots = TEXTURE_SLOTS.filter((slot) => slots.has(slot))
  }

  /** Counts these nodes with all below them, and these textures, as needed though they don't show. */
  hold(nodes: readonly Object3D[] = [], textures: readonly Texture[] = []): void {
    this.held = { nodes, textures }
  }

  /** Brings these nodes unseen, and has them stay until the answer is called. She goes on being drawn meanwhile. */
  fetch(nodes: readonly Object3D[]): () => void {
    this.coming.add(nodes)
    return () => this.coming.delete(nodes)
  }

  /** Whether the last pass failed for something that these nodes need. */
  lacks(nodes: readonly Object3D[]): boolean {
    const { meshes, textures } = this.streamed ?? {}
    const needed = new Set<unknown>()
    for (const node of nodes) {
      node.traverse((one) => {
        needed.add(meshes?.recordOf(one))
        for (const value of materialsOf(one).flatMap(Object.values)) needed.add(textures?.recordOf(value))
      })
    }
    return [...this.lost].some((record) => needed.has(record))
  }

  stats(): { textures: number; optionalMeshes: number; ready: boolean } {
    const { meshes, textures } = this.streamed ?? {}
    return { textures: textures?.installed ?? 0, optionalMeshes: meshes?.installed ?? 0, ready: this.ready }
  }

  /**
   * Asks for what she needs now; asked every frame. Settles when that is there, or what was asked
   * for after it.
   * @param pixels Her height on screen in device pixels.
   * @param force A new size doesn't wait until it has settled.
   */
  update(profile: PerformanceProfile = 'balanced', pixels = 1200, force = false): Promise<void> {
    if (!this.streamed) return Promise.resolve()
    const now = performance.now()
    const needs = this.requirements(profile, pixels)
    const { latest, failed } = this
    const isOver = latest?.isMakeshift && now > latest.at + RETRY
    if (latest && !isOver && sameNeeds(latest.needs, needs)) return latest.done
    if (failed && now < failed.until && sameNeeds(failed.needs, needs)) return Promise.reject(failed.error)
    if (!force && latest && now - latest.at < SETTLE && sameContent(latest.needs, needs)) return latest.done
    return this.start({ profile, meshes: new Set(needs.meshes), textures: new Map(needs.textures) }, now)
  }

  dispose(): void {
    this.streamed?.textures.dispose()
    this.streamed = null
    this.model = null
    this.latest = null
    this.hold()
    this.coming.clear()
  }

  /**
   * Her textures sharpen from now on, and are packed on the graphics card, while she goes on being drawn. Until it is known
   * whether there is a decoder she stays in plain ones: a change of clothes would stop her picture until it answers.
   */
  async sharpen(): Promise<void> {
    const isPlain = this.latest?.needs.profile === 'quality' || !this.streamed?.textures.areCompressed
    if (!isPlain) await prepareKTX2(this.avatar.renderer)
    this.firstTextureSize = Number.POSITIVE_INFINITY
    // The same sizes may lie there in another form.
    this.latest = null
  }

  private level(profile: PerformanceProfile, pixels: number): number {
    return Math.min(textureLevel(profile, pixels), this.maxTextureSize, this.firstTextureSize)
  }

  private requirements(profile: PerformanceProfile, pixels: number): ResidencyNeeds {
    const { asked, held } = this
    asked.profile = profile
    asked.level = this.level(profile, pixels)
    asked.meshes.clear()
    asked.textures.clear()
    this.model?.traverseVisible(this.need)
    for (const node of held.nodes) node.traverse(this.need)
    for (const texture of held.textures) this.needTexture(texture)
    // Other sizes of textures that are there change in place, while she goes on being drawn.
    this.ready = isThere(asked)
    for (const nodes of this.coming) for (const node of nodes) node.traverse(this.need)
    return asked
  }

  private readonly need = (node: Object3D): void => {
    const record = this.streamed?.meshes.recordOf(node)
    if (record) this.asked.meshes.add(record)
    const { material } = node as Partial<Mesh>
    if (Array.isArray(material)) material.forEach(this.needMaterial)
    else if (material) this.needMaterial(material)
  }

  private readonly needMaterial = (material: Material): void => {
    // In every material in every frame: an iterator would be made for each.
    for (let at = 0; at < this.slots.length; at++) {
      const value = material[this.slots[at] as keyof Material]
      if (value) this.needTexture(value)
    }
  }

  private needTexture(value: unknown): void {
    const { textures, level } = this.asked
    const record = value ? this.streamed?.textures.recordOf(value) : undefined
    if (record && !textures.has(record)) textures.set(record, variantFor(record.variants, level))
  }

  private start(needs: ResidencyNeeds, now: number): Promise<void> {
    this.error = ''
    // Never two passes at once: a quick change of clothes must not free what the one before still fetches.
    const ran = this.queue.then(() => this.run(pass))
    this.queue = ran.catch(() => {})
    const pass: Pass = {
      needs,
      at: now,
      isMakeshift: false,
      done: ran.then(() => (this.latest === pass ? undefined : this.latest?.done)),
    }
    this.latest = pass
    return pass.done
  }

  private async run(pass: Pass): Promise<void> {
    const wanted = () => this.latest === pass
    if (!this.streamed || !wanted()) return
    const { meshes, textures } = this.streamed
    const { needs } = pass
    // A compressed texture waits for its decoder.
    const plain = needs.profile === 'quality' || Number.isFinite(this.firstTextureSize)
    this.lost.clear()
    const orLost = async <T>(record: MeshResidency | TextureResidency, coming: Promise<T>): Promise<T> => {
      try {
        return await coming
      } catch (error) {
        this.lost.add(record)
        throw error
      }
    }
    try {
      textures.releaseAllBut(needs.textures)
      meshes.releaseAllBut(needs.meshes)
      await forEachAsset(
        [...needs.meshes],
        async (record) => {
          if (wanted())
            await orLost(
              record,
              meshes.ensureMesh(record, this.arrived, () => this.streamed !== null),
            )
        },
        MESHES_AT_ONCE,
      )
      await forEachAsset(
        [...needs.textures],
        async ([record, variant]) => {
          if (wanted() && !(await orLost(record, textures.ensureTexture(record, variant, plain))))
            pass.isMakeshift = true
        },
        TEXTURES_AT_ONCE,
      )
      textures.dropAhead()
    } catch (error) {
      if (!wanted()) return
      this.error = error instanceof Error ? error.message : String(error)
      this.failed = { needs, error, until: performance.now() + RETRY }
      this.latest = null
      throw error
    }
    if (!wanted()) return
    this.ready = true
    const { traits, renderer } = this.avatar
    // So large a package wants the idle decoder's memory back.
    if (needs.profile === 'minimal' && traits.denseRig) disposeKTX2(renderer)
  }

  private readonly arrived = (mesh: Mesh): void => {
    mendMesh(mesh)
    this.avatar.garmentFit?.fitGarment(mesh)
    joinChannels(this.avatar, mesh)
    sortByRest(mesh)
    this.avatar.appearance?.geometryArrived(mesh)
  }
}

/**
 * Visits every item, so many at once. Settles when all that was started has ended; after a failure
 * nothing more is started, and it rejects with that failure.
 */
export async function forEachAsset<T>(
  items: readonly T[],
  visit: (item: T) => Promise<unknown>,
  limit = 3,
): Promise<void> {
  let next = 0
  const failures: unknown[] = []
  const run = async () => {
    while (next < items.length && !failures.length) {
      try {
        await visit(items[next++])
      } catch (reason) {
        failures.push(reason ?? new Error('Asset load failed'))
      }
    }
  }
  await Promise.all(Array.from({ length: Math.min(Math.max(1, limit), items.length) }, run))
  if (failures.length) throw failures.at(-1)
}

function isThere({ meshes, textures }: ResidencyNeeds): boolean {
  for (const { loaded } of meshes) if (!loaded) return false
  for (const { loaded } of textures.keys()) if (!loaded) return false
  return true
}

/** Whether two needs are for the same things, in whatever sizes. */
function sameContent(a: ResidencyNeeds, b: ResidencyNeeds): boolean {
  if (a.profile !== b.profile || a.meshes.size !== b.meshes.size || a.textures.size !== b.textures.size) {
    return false
  }
  for (const mesh of a.meshes) if (!b.meshes.has(mesh)) return false
  for (const texture of a.textures.keys()) if (!b.textures.has(texture)) return false
  return true
}

function sameNeeds(a: ResidencyNeeds, b: ResidencyNeeds): boolean {
  if (!sameContent(a, b)) return false
  for (const [texture, variant] of a.textures) if (b.textures.get(texture) !== variant) return false
  return true
}
