import {
  DataTexture,
  type Material,
  type Mesh,
  type MeshStandardMaterial,
  RepeatWrapping,
  SRGBColorSpace,
  type Texture,
} from 'three'
import type { Avatar3D } from '../renderer/avatar3d'
import { freeTexture } from '../renderer/textures/free-texture'
import { AS_STORED, readPicture } from '../renderer/textures/read-picture'
import { isKTX2 } from '../renderer/textures/texture-decoder'
import { nameOf } from '../skeleton/frames'
import {
  type AppearanceItem,
  type AppearancePack,
  hasFile,
  readFile,
  textureKey,
  variantFile,
} from './appearance-packs'
import type { PerformanceProfile } from './look-selection'

/** Largest edge in pixels that a colour is loaded with. */
const SIZES: Readonly<Record<PerformanceProfile, number>> = Object.freeze({
  minimal: 1024,
  eco: 1024,
  balanced: 2048,
  quality: 4096,
})
const LARGEST_PICTURE = 4096 // px
const MOST_BINDINGS = 32
const MOST_ANISOTROPY = 8
const COLOUR = /^#[0-9a-f]{6}$/i

/** One colour texture. It lives while it shows or a batch still holds it. */
interface WardrobeTexture {
  readonly id: string
  /** What was loaded for it: file and size, or the plain colour. */
  readonly key: string
  readonly item: AppearanceItem
  readonly texture: Texture
  holds: number
  closed: boolean
}

/** Colours that are loaded but don't show yet. */
export interface TextureBatch {
  /** Shows them in place of all that shows now. */
  commit(): void
  /** Lets go of them; what shows by then stays. Once. */
  dispose(): void
}

/** Work that nobody waits for any more. */
export class Cancelled extends Error {
  override message = 'cancelled'
}

/** A choice that can't be shown, with the reason for the log. */
export class BrokenChoice extends Error {
  constructor(
    readonly item: AppearanceItem,
    reason: unknown,
  ) {
    super(reason instanceof Error ? reason.message : String(reason))
  }
}

/** Colours a mesh by its vertices: the knit in one colour, the shirt under it in another; without colours, as it came. */
export type SweaterPainter = (mesh: Mesh, colour?: string, shirt?: string) => void

/** The colours and patterns that packs lay over her clothes. */
export class WardrobeTextures {
  private textureSelections = new Map<string, WardrobeTexture>()
  /** The authored colour map of every material that was ever painted. */
  private readonly baseMaps = new Map<Material, Texture | null>()

  constructor(
    private readonly avatar: Avatar3D,
    private readonly paintSweater?: SweaterPainter,
  ) {}

  /** The item that shows under a look's texture key, if any. */
  wornUnder(key: string): string | undefined {
    return [...this.textureSelections.values()].find(({ item }) => textureKey(item) === key)?.item.id
  }

  /** Loads colours unseen. Rejects with `Cancelled` once `valid` says that nobody wants them any more. */
  async prepare(
    items: readonly AppearanceItem[],
    profile: PerformanceProfile,
    valid: () => boolean,
  ): Promise<TextureBatch> {
    const batch = new Map<string, WardrobeTexture>()
    let disposed = false
    const dispose = () => {
      if (disposed) return
      disposed = true
      for (const resource of batch.values()) {
        resource.holds--
        if (this.textureSelections.get(resource.id) !== resource) releaseTexture(resource)
      }
    }
    const check = () => {
      if (!valid() || this.avatar.disposed) throw new Cancelled()
    }
    try {
      for (const item of items) await this.add(batch, item, profile, check)
      check()
    } catch (error) {
      dispose()
      throw error
    }
    return {
      commit: () => {
        if (disposed) throw new Cancelled()
        this.replace(batch)
      },
      dispose,
    }
  }

  private async add(
    batch: Map<string, WardrobeTexture>,
    item: AppearanceItem,
    profile: PerformanceProfile,
    check: () => void,
  ): Promise<void> {
    try {
      for (const [id, part] of bound(item)) {
        check()
        batch.set(id, await this.load(id, part, profile))
      }
    } catch (error) {
      throw error instanceof Cancelled ? error : new BrokenChoice(item, error)
    }
  }

  /** Puts every painted material's own colour back. */
  dispose(): void {
    this.replace(new Map())
    this.baseMaps.clear()
  }

  private replace(batch: ReadonlyMap<string, WardrobeTexture>): void {
    const before = this.textureSelections
    this.textureSelections = new Map(batch)
    this.paintTextures()
    for (const [id, resource] of before) if (batch.get(id) !== resource) releaseTexture(resource)
  }

  /** Every material goes back to its authored map first, and the chosen ones go on top. */
  private paintTextures(): void {
    for (const [material, map] of this.baseMaps) setMap(material, map)
    this.avatar.model?.traverse((node) => {
      if (!('isMesh' in node)) return
      this.paintSweater?.(node as Mesh)
      for (const resource of this.textureSelections.values()) this.paintNode(node as Mesh, resource)
    })
  }

  private paintNode(mesh: Mesh, { item, texture }: WardrobeTexture): void {
    if (item.nodes?.length && !item.nodes.includes(nameOf(mesh))) return
    if (item.shirt) this.paintSweater?.(mesh, item.solid, item.shirt)
    for (const material of [mesh.material].flat()) {
      if (material.name !== item.material) continue
      if (!this.baseMaps.has(material)) this.baseMaps.set(material, mapOf(material))
      const authored = this.baseMaps.get(material)
      if (authored) layLike(texture, authored)
      setMap(material, texture)
    }
  }

  private async load(
    id: string,
    item: AppearanceItem,
    profile: PerformanceProfile,
  ): Promise<WardrobeTexture> {
    const { solid, shirt = '', pack } = item
    if (solid) {
      if (!COLOUR.test(solid)) throw new Error('Invalid solid color.')
      // Under a shirt's colour the mesh carries both colours itself.
      return this.hold(id, `solid:${solid}:${shirt}`, item, async () => plain(shirt ? '#ffffff' : solid))
    }
    if (!pack) throw new Error('Invalid appearance resource.')
    const { capabilities } = this.avatar.renderer
    const limit = Math.min(this.avatar.textureLimit, SIZES[profile], capabilities.maxTextureSize)
    const best = (profile === 'quality' && item.originalFile) || item.file || ''
    const file = variantFile(pack, best, limit)
    return this.hold(id, `${file}:${limit}`, item, async () => {
      const texture = await this.colourTexture(pack, file, limit)
      texture.anisotropy = Math.min(MOST_ANISOTROPY, capabilities.getMaxAnisotropy())
      return texture
    })
  }

  /** The texture that shows already when it is the same, else a new one. */
  private async hold(
    id: string,
    key: string,
    item: AppearanceItem,
    make: () => Promise<Texture>,
  ): Promise<WardrobeTexture> {
    const known = this.textureSelections.get(id)
    if (known?.key === key) {
      known.holds++
      return known
    }
    return { id, key, item, texture: await make(), holds: 1, closed: false }
  }

  private async colourTexture(pack: AppearancePack, file: string, limit: number): Promise<Texture> {
    const texture = await readPicture(this.avatar.renderer, file, await readFile(pack, file))
    const { width, height } = texture.image as ImageBitmap
    if (Math.max(width, height) > LARGEST_PICTURE) {
      freeTexture(texture)
      throw new Error('Texture exceeds the 4096 pixel pack limit.')
    }
    if (!isKTX2(file)) await shrink(texture, limit)
    return asColour(texture)
  }
}

/** The parts of an item, each under an id of its own. */
function bound(item: AppearanceItem): [string, AppearanceItem][] {
  const { bindings, pack, id } = item
  if (bindings === undefined) return [[id, item]]
  const valid =
    Array.isArray(bindings) &&
    bindings.length > 0 &&
    bindings.length <= MOST_BINDINGS &&
    bindings.every((part) => typeof part?.material === 'string' && pack && hasFile(pack, part.file))
  if (!valid) throw new Error('Invalid color bindings.')
  return bindings.map((part, i) => [bindings.length > 1 ? `${id}::${i}` : id, { ...item, ...part }])
}

async function shrink(texture: Texture, limit: number): Promise<void> {
  const picture = texture.image as ImageBitmap
  const scale = limit / Math.max(picture.width, picture.height)
  if (scale >= 1) return
  const side = (length: number) => Math.max(1, Math.round(length * scale))
  texture.image = await createImageBitmap(picture, {
    ...AS_STORED,
    resizeWidth: side(picture.width),
    resizeHeight: side(picture.height),
    resizeQuality: 'high',
  })
  picture.close()
}

function plain(colour: string): Texture {
  const value = Number.parseInt(colour.slice(1), 16)
  const pixel = Uint8Array.of(value >> 16, value >> 8, value, 255)
  return asColour(new DataTexture(pixel, 1, 1))
}

function asColour(texture: Texture): Texture {
  texture.flipY = false
  texture.colorSpace = SRGBColorSpace
  texture.wrapS = RepeatWrapping
  texture.wrapT = RepeatWrapping
  texture.needsUpdate = true
  return texture
}

/** On the surface just where the authored map lies. */
function layLike(texture: Texture, authored: Texture): void {
  texture.channel = authored.channel
  texture.wrapS = authored.wrapS
  texture.wrapT = authored.wrapT
  texture.offset.copy(authored.offset)
  texture.repeat.copy(authored.repeat)
  texture.center.copy(authored.center)
  texture.rotation = authored.rotation
}

const mapOf = (material: Material): Texture | null => (material as MeshStandardMaterial).map ?? null

function setMap(material: Material, map: Texture | null): void {
  if (mapOf(material) === map) return
  Object.assign(material, { map })
  material.needsUpdate = true
}

function releaseTexture(resource: WardrobeTexture): void {
  if (resource.holds > 0 || resource.closed) return
  resource.closed = true
  freeTexture(resource.texture)
}
