import {
  Color,
  DoubleSide,
  FloatType,
  type IUniform,
  type Material,
  type Mesh,
  type MeshStandardMaterial,
  NearestFilter,
  NoBlending,
  type Object3D,
  RedFormat,
  Scene,
  type Texture,
  Vector2,
  WebGLRenderTarget,
} from 'three'
import type { Avatar3D } from '../../renderer/avatar3d'
import type { DrawLayer } from '../../renderer/slots'
import { clamp } from '../../skeleton/easing'
import { nameOf } from '../../skeleton/frames'
import { followHooks, setHook } from '../material-hooks'
import { materialsOf } from '../materials-of'
import { CLOTH_COVERS, type ClothCover, LINING_DEPTH, SHOE_DEPTH, UNDERLAYER_DEPTH } from './cloth-covers'
import { clothDepthHook, clothOcclusionHook } from './cloth-occlusion-shader'

type Host = Pick<Avatar3D, 'traits' | 'model' | 'camera' | 'renderer' | 'renderProfile'>

interface Cover {
  readonly mesh: Mesh
  /** How far before it something still pokes through, metres. */
  readonly depth: number
  /** 0 is the outermost garment. */
  readonly place: number
}

interface MaskCopy {
  readonly material: Material
  /** The source's version that it was made from. */
  version: number
}

/** The target holds one number a pixel, which has no use for soft edges. */
const DEPTH_ONLY = Object.freeze({
  transparent: false,
  alphaToCoverage: false,
  blending: NoBlending,
  depthTest: true,
  depthWrite: true,
  colorWrite: true,
  side: DoubleSide,
})
const ONE_PIXEL = new Vector2(1, 1)

const size = new Vector2()
const clearColour = new Color()
/** What the garments wear while their depth is drawn; empty otherwise. */
const own: Mesh['material'][] = []

/**
 * Hides skin that pokes through fitted garments by some millimetres. Before each frame it draws how far the worn
 * ones are from the camera; skin that lies only just before them is then left out, so that the cloth shows.
 * Costs nothing while none of them is worn.
 */
export class AvatarClothOcclusion implements DrawLayer {
  private readonly garments: Cover[] = []
  private readonly copies = new Map<Material, MaskCopy>()
  /** How many garments can lie over what is made of it. */
  private readonly places = new Map<Material, number>()
  /** Whether there is a mask for what lies under so many garments at least; her skin lies under all of them. */
  private readonly enabled: readonly IUniform<boolean>[]
  /** Holds the worn garments while their depth is drawn. It has no lamps and no surroundings: a depth needs none. */
  private readonly scene = new Scene()
  private readonly texture: IUniform<Texture | null> = { value: null }
  private readonly depth: IUniform<number> = { value: 0 }
  /** Red holds metres from the camera, 0 where there is no cloth. */
  private readonly target: WebGLRenderTarget | null = null

  constructor(private readonly avatar: Host) {
    const cover = CLOTH_COVERS.get(avatar.traits.clothes)
    this.enabled = Array.from({ length: (cover?.garments.size ?? 0) + 1 }, () => ({ value: false }))
    if (!cover || !avatar.renderer.extensions.has('EXT_color_buffer_float')) return
    // Her own scene has brought her matrices up by then.
    this.scene.matrixWorldAutoUpdate = false
    this.target = new WebGLRenderTarget(1, 1, {
      format: RedFormat,
      type: FloatType,
      minFilter: NearestFilter,
      magFilter: NearestFilter,
    })
    avatar.model!.traverse((node) => this.bind(node, cover))
  }

  beforeRender(): void {
    for (const enabled of this.enabled) enabled.value = false
    const scale = clamp(this.avatar.renderProfile.clothPass, 0, 1)
    if (!this.target || !scale) return
    let outermost = Number.POSITIVE_INFINITY
    for (const { mesh, place, depth } of this.garments) {
      if (place >= outermost || !isDrawn(mesh)) continue
      outermost = place
      this.depth.value = depth
    }
    if (outermost === Number.POSITIVE_INFINITY) return
    this.avatar.renderer.getDrawingBufferSize(size).multiplyScalar(scale).round().max(ONE_PIXEL)
    this.target.setSize(size.x, size.y)
    // A dress, which a coat hides, reads the mask in the very pass that draws it.
    this.texture.value = null
    this.drawMask(this.target)
    this.texture.value = this.target.texture
    for (let i = outermost + 1; i < this.enabled.length; i++) this.enabled[i].value = true
  }

  /** Has what draws a garment's depth compiled before it is put on: in that very frame it would hold her up. */
  async compile(mesh: Object3D): Promise<void> {
    const garment = this.garments.find((one) => one.mesh === mesh)
    if (garment && this.target) await this.compileMask(garment, this.target)
  }

  dispose(): void {
    this.target?.dispose()
    for (const { material } of this.copies.values()) material.dispose()
    this.copies.clear()
  }

  private bind(node: Object3D, cover: ClothCover): void {
    const materials = materialsOf(node)
    const name = nameOf(node)
    let depth = this.depth
    if (node.userData.avatarBodyFittedUnderlayer) depth = { value: UNDERLAYER_DEPTH }
    else if (cover.linings?.includes(name)) depth = { value: LINING_DEPTH }
    const own = [...cover.garments.keys()].indexOf(name)
    // Trimmings lie on their garment, which hides as much without them.
    const isTrimming = materials.every(({ userData }) => userData.avatarShadowless === true)
    if (!isTrimming && own >= 0)
      this.garments.push({ mesh: node as Mesh, depth: cover.garments.get(name)!, place: own })
    const place = own < 0 ? cover.garments.size : own
    for (const material of materials) {
      const isShoe = cover.shoes?.includes(material.name)
      if (!isShoe && !cover.hidden.includes(material.name)) continue
      if (isShoe) depth = { value: SHOE_DEPTH }
      // Under a coat a dress is hidden down to its hem, which lies on her shoes when she sits on her heels.
      const area = own < 0 && !isShoe ? cover : { ...cover, from: 0 }
      // Two garments of one cloth: neither hides the other.
      const over = Math.min(this.places.get(material) ?? place, place)
      this.places.set(material, over)
      setHook(
        material,
        'cloth-occlusion',
        clothOcclusionHook(area, over, depth, this.enabled[over], this.texture),
      )
    }
  }

  private drawMask(target: WebGLRenderTarget): void {
    const { camera, renderer } = this.avatar
    const { scene } = this
    const before = renderer.getRenderTarget()
    const alpha = renderer.getClearAlpha()
    renderer.getClearColor(clearColour)
    try {
      for (const garment of this.garments) {
        const { mesh } = garment
        if (!isDrawn(mesh)) continue
        // Without `add`, which would take them off her.
        scene.children.push(mesh)
        own.push(mesh.material)
        this.wearMask(garment)
      }
      renderer.setClearColor(0, 0)
      renderer.setRenderTarget(target)
      renderer.render(scene, camera)
      // Nothing of her moves before her picture: as part of the same frame, her bones aren't worked out and sent twice.
      renderer.info.render.frame--
    } finally {
      own.forEach((material, i) => {
        ;(scene.children[i] as Mesh).material = material
      })
      scene.children.length = own.length = 0
      renderer.setClearColor(clearColour, alpha)
      renderer.setRenderTarget(before)
    }
  }

  private compileMask(garment: Cover, target: WebGLRenderTarget): Promise<unknown> {
    const { camera, renderer } = this.avatar
    const before = renderer.getRenderTarget()
    const { material } = garment.mesh
    try {
      this.wearMask(garment)
      renderer.setRenderTarget(target)
      return renderer.compileAsync(garment.mesh, camera, this.scene)
    } finally {
      renderer.setRenderTarget(before)
      garment.mesh.material = material
    }
  }

  private wearMask({ mesh, place }: Cover): void {
    mesh.material = Array.isArray(mesh.material)
      ? mesh.material.map((material) => this.maskMaterial(material, place))
      : this.maskMaterial(mesh.material, place)
  }

  /** A copy of a garment's material that draws its depth, deformed and cut out alike. */
  private maskMaterial(source: Material, place: number): Material {
    let copy = this.copies.get(source)
    if (!copy) {
      copy = { material: source.clone(), version: -1 }
      followHooks(copy.material, source, clothDepthHook(place))
      this.copies.set(source, copy)
    }
    const { material } = copy
    if (copy.version !== source.version) {
      copy.version = source.version
      material.copy(source)
      material.defines = { ...source.defines }
      Object.assign(material, DEPTH_ONLY)
      material.needsUpdate = true
    }
    // These change without a new version, as textures stream in.
    const { map, alphaMap, alphaTest, opacity } = source as MeshStandardMaterial
    return Object.assign(material, { map, alphaMap, alphaTest, opacity })
  }
}

/** A garment that has yet to stream in has no vertices, and of one that others cover whole none is drawn. */
function isDrawn(mesh: Mesh): boolean {
  const { attributes, drawRange } = mesh.geometry
  if (!attributes.position?.count || !drawRange.count || !materialsOf(mesh).some(isVisible)) return false
  for (let node: Object3D | null = mesh; node; node = node.parent) if (!node.visible) return false
  return true
}

const isVisible = ({ visible }: Material): boolean => visible
