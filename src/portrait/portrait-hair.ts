import type { MeshDepthMaterial, MeshStandardMaterial, SkinnedMesh } from 'three'
import type { AvatarPortrait } from './avatar3d-portrait'
import { HairOrder, isSortable } from './hair-order'
import { type PortraitMesh, STRANDS_ORDER } from './portrait-meshes'
import { combineHair } from './unified-hair'

const MAIN_LAYER = 0

/** Her hair in the portrait: one mesh where it can be, its strands in the order in which light passes them. */
export class PortraitHair {
  private readonly sources: readonly PortraitMesh[]
  private readonly unifiedHair: PortraitMesh | null
  private readonly orders = new WeakMap<PortraitMesh, HairOrder>()
  /** Those that are drawn now. */
  private readonly shown: PortraitMesh[] = []

  constructor(private readonly portrait: AvatarPortrait) {
    this.sources = portrait.meshes.filter(({ shadow }) => shadow)
    const mesh = combineHair(this.sources.map((source) => source.mesh))
    this.unifiedHair = mesh && { ...this.sources[0], mesh }
    if (!mesh) return
    mesh.castShadow = true
    mesh.receiveShadow = true
    if ('avatarVolumeWeight' in this.sources[0].mesh.geometry.attributes)
      portrait.avatar.volumeSkin?.bind(mesh as SkinnedMesh)
  }

  /** Shows the one mesh or its parts: a look may leave out some of her hair. */
  syncHair(): void {
    const { unifiedHair, sources } = this
    if (!unifiedHair) return
    const whole = this.portrait.active && sources.every(({ mesh }) => mesh.visible)
    for (const { mesh } of sources) {
      // Whether they are visible is the wardrobe's to say.
      if (whole) mesh.layers.disable(MAIN_LAYER)
      else mesh.layers.enable(MAIN_LAYER)
    }
    unifiedHair.mesh.visible = whole
    unifiedHair.mesh.material = sources[0].mesh.material
    unifiedHair.mesh.customDepthMaterial = unifiedHair.shadow
  }

  /** Puts at most one mesh that was in order before into order anew: the one that has waited longest. */
  sortHairInTurn(now: number): void {
    const { portrait, shown, orders, unifiedHair } = this
    const { avatar, active, authored } = portrait
    shown.length = 0
    for (const record of unifiedHair?.mesh.visible ? [unifiedHair] : this.sources) {
      if (active) prepareStrands(record, authored)
      if (record.mesh.visible && isSortable(record.mesh) && !this.isSolid(record)) shown.push(record)
    }
    shown.sort((a, b) => this.lastAt(a) - this.lastAt(b))
    let free = true
    for (const record of shown) {
      const known = orders.get(record)
      const fresh = known?.geometry !== record.mesh.geometry
      if (!fresh && !free) continue
      const order = fresh ? new HairOrder(record.mesh) : known
      if (fresh) orders.set(record, order)
      if (order.sortHair(avatar, avatar.camera, now)) free = false
    }
  }

  dispose(): void {
    for (const { mesh } of this.sources) mesh.layers.enable(MAIN_LAYER)
    this.unifiedHair?.mesh.removeFromParent()
    this.unifiedHair?.mesh.geometry.dispose()
  }

  /** Hair that lets nothing through looks the same in any order. On weak phones soft cut edges needn't be right either. */
  private isSolid({ mesh }: PortraitMesh): boolean {
    const { transparent, depthWrite, alphaToCoverage } = mesh.material as MeshStandardMaterial
    return !transparent && depthWrite && (!alphaToCoverage || this.portrait.profile === 'minimal')
  }

  private lastAt(record: PortraitMesh): number {
    return this.orders.get(record)?.lastAt ?? Number.NEGATIVE_INFINITY
  }
}

/** Strands throw the shadow of the picture that they show. */
function prepareStrands({ mesh, shadow }: PortraitMesh, authored: boolean): void {
  const { map } = mesh.material as MeshStandardMaterial
  if (authored) mesh.renderOrder = STRANDS_ORDER
  const strands = shadow as MeshDepthMaterial
  if (strands.map === map) return
  strands.map = map
  strands.needsUpdate = true
}
