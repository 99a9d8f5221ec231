import {
  CustomBlending,
  type Material,
  NoBlending,
  OneMinusSrcAlphaFactor,
  type Scene,
  SrcAlphaFactor,
  type WebGLRenderer,
  ZeroFactor,
} from 'three'

/** How a material mixes with what is behind it. */
type Mixing = Pick<Material, 'blending' | 'blendSrc' | 'blendDst' | 'blendSrcAlpha' | 'blendDstAlpha'>

/** What stands in front of skin dims its light by as much as it covers, and its mask too. */
const COVERING: Mixing = Object.freeze({
  blending: CustomBlending,
  blendSrc: SrcAlphaFactor,
  blendDst: OneMinusSrcAlphaFactor,
  blendSrcAlpha: ZeroFactor,
  blendDstAlpha: OneMinusSrcAlphaFactor,
})

/**
 * The scene as the capture of her skin's light needs it. A surface that can't write both of the capture's
 * pictures is hidden: the graphics card would refuse to draw it.
 */
export class CapturedScene {
  /** The materials that take part, with how they mix otherwise. */
  private readonly bound = new Map<Material, Mixing>()
  private readonly hidden: Material[] = []

  add(material: Material): void {
    const { blending, blendSrc, blendDst, blendSrcAlpha, blendDstAlpha } = material
    this.bound.set(material, { blending, blendSrc, blendDst, blendSrcAlpha, blendDstAlpha })
  }

  remove(material: Material): void {
    this.bound.delete(material)
  }

  /** Call it right after the scene was drawn. */
  prepare({ renderLists }: WebGLRenderer, scene: Scene): void {
    // All that the picture just drawn is made of: far less than there is in the scene.
    const { opaque, transmissive, transparent } = renderLists.get(scene, 0)
    for (const items of [opaque, transmissive, transparent]) {
      for (const { material } of items) this.hideStranger(material)
    }
    for (const [material] of this.bound) {
      if (material.transparent) Object.assign(material, COVERING)
      // A masked garment: it lies over skin as a whole.
      else if (material.alphaToCoverage && material.blending === CustomBlending)
        material.blending = NoBlending
    }
  }

  restore(): void {
    for (const material of this.hidden) material.visible = true
    this.hidden.length = 0
    for (const [material, mixing] of this.bound) Object.assign(material, mixing)
  }

  private hideStranger(material: Material): void {
    if (this.bound.has(material) || !material.visible) return
    material.visible = false
    this.hidden.push(material)
  }
}
