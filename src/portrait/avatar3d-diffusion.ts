import {
  type Data3DTexture,
  DepthTexture,
  HalfFloatType,
  type IUniform,
  type Material,
  NearestFilter,
  type Texture,
  UnsignedIntType,
  Vector3,
  WebGLRenderTarget,
} from 'three'
import type { Avatar3D } from '../renderer/avatar3d'
import type { AvatarDiffusion as Diffusion } from '../renderer/slots'
import { setHook } from '../skin/material-hooks'
import { type CaptureUniforms, captureHook } from './capture-hook'
import { CapturedScene } from './captured-scene'
import { DiffusionPasses } from './diffusion-passes'
import { installFilm, LUT_DEFINE, loadDisplayTable } from './display-transform'
import type { Channels, PortraitCalibration } from './portrait-settings'
import type { SurfaceKind } from './surface-kind'

const USUAL = Object.freeze({
  radius: 0.25,
  aoStrength: 0.35,
  variance: [2.25, 0.09, 0.0225] as Channels,
})
/** How much of the light in her skin is replaced by what has spread. */
const STRENGTH = 0.4
/** How far a crease reaches, scene units. */
const AO_RADIUS = 0.025
/** A face this large on the picture (pixels) is worth drawing finer, and stays so until it is clearly smaller. */
const FINE_HEAD = Object.freeze({ from: 180, until: 130 })
const FINE_PICTURE = 700_000 // pixels
const SAMPLES = 4

const head = new Vector3()
const eye = new Vector3()

/**
 * Develops a portrait's picture: the film's answer to light for all of it and, at the best quality, the
 * light that wanders about in her skin and the shade in its creases.
 */
export class AvatarDiffusion implements Diffusion {
  ready = false
  /** The film's table, once loaded. */
  filmic: Data3DTexture | null = null
  private coming: Promise<void> | null = null
  beauty: WebGLRenderTarget | null = null
  private diffuse: WebGLRenderTarget | null = null
  private ping: WebGLRenderTarget | null = null
  private pong: WebGLRenderTarget | null = null
  private passes: DiffusionPasses | null = null
  private readonly size = { width: 0, height: 0, withSkin: false }
  private supersampling = false
  private readonly displayMap: IUniform<Data3DTexture | null> = { value: null }
  private readonly uniforms: CaptureUniforms
  private readonly captured = new CapturedScene()

  constructor(
    private readonly avatar: Avatar3D,
    private readonly settings: PortraitCalibration,
    skinScatter: IUniform<Texture | null>,
  ) {
    installFilm()
    this.uniforms = { capture: { value: false }, skinScatter }
  }

  /** Readies the film. Weak phones draw straight to the screen, where its curve does for a table of megabytes. */
  async load(): Promise<void> {
    const { avatar, settings } = this
    if (settings.displayTransform === 'agx' || avatar.renderProfile.performance !== 'minimal') {
      await this.loadTable().catch((error) => {
        // The next packs may bring it.
        this.coming = null
        throw error
      })
    }
    this.ready = true
  }

  prepare(): void {
    if (this.filmic || this.coming) return
    // Until it is there, and where it can't be had, she is drawn straight to the screen.
    this.loadTable().catch((error) => console.warn('3D portrait:', error))
  }

  /** Readies a material for the coming frames. `withSkin` says whether skin is captured in them. */
  bind(material: Material, kind: SurfaceKind | undefined, withSkin: boolean): void {
    if (this.settings.displayTransform === 'agx') this.bindFilm(material)
    setHook(material, 'diffusion', withSkin ? captureHook(kind, material.transparent, this.uniforms) : null)
    if (withSkin) this.captured.add(material)
    else this.captured.remove(material)
  }

  /** Draws the frame through the chain into the renderer's current target. */
  render(withSkin: boolean): void {
    const { avatar } = this
    const { renderer, scene, camera } = avatar
    this.allocate(withSkin)
    const out = renderer.getRenderTarget()
    const { autoUpdate } = renderer.shadowMap
    try {
      renderer.setRenderTarget(this.beauty)
      renderer.render(scene, camera)
      if (withSkin) {
        renderer.shadowMap.autoUpdate = false
        this.capture()
        this.spread()
      }
      renderer.setRenderTarget(out)
      this.develop(withSkin)
    } finally {
      renderer.shadowMap.autoUpdate = autoUpdate
      renderer.setRenderTarget(out)
    }
  }

  /** Lets go of what went with a lost graphics context: there is nothing left to free. */
  forget(): void {
    this.forgetTargets()
    this.passes = null
  }

  release(): void {
    this.releaseTargets()
    this.passes?.dispose()
    this.passes = null
  }

  dispose(): void {
    this.release()
    this.filmic?.dispose()
    this.filmic = null
    this.displayMap.value = null
  }

  private loadTable(): Promise<void> {
    this.coming ??= this.fetchTable()
    return this.coming
  }

  private async fetchTable(): Promise<void> {
    if (!drawsFloats(this.avatar)) return
    const table = await loadDisplayTable(this.settings.displayTransform)
    if (this.avatar.disposed) return
    this.filmic = table
    this.displayMap.value = table
  }

  /** Films whose channels mix are read from the table also where a material draws straight to the screen. */
  private bindFilm(material: Material): void {
    material.defines = { ...material.defines, [LUT_DEFINE]: '' }
    setHook(material, 'film', {
      name: 'Portrait film',
      key: 'film',
      uniforms: { avatarDisplayMap: this.displayMap },
    })
  }

  private allocate(withSkin: boolean): void {
    const { canvas } = this.avatar
    this.supersampling = withSkin && this.isClose()
    const scale = this.supersampling ? 2 : 1
    const width = canvas.width * scale
    const height = canvas.height * scale
    const { size } = this
    if (this.beauty && size.width === width && size.height === height && size.withSkin === withSkin) return
    this.releaseTargets()
    Object.assign(size, { width, height, withSkin })
    this.beauty = new WebGLRenderTarget(width, height, { type: HalfFloatType, samples: SAMPLES })
    if (!withSkin) return
    const [w, h] = [Math.ceil(width / 2), Math.ceil(height / 2)]
    const depthTexture = new DepthTexture(w, h, UnsignedIntType)
    depthTexture.minFilter = NearestFilter
    depthTexture.magFilter = NearestFilter
    this.diffuse = new WebGLRenderTarget(w, h, { type: HalfFloatType, count: 2, depthTexture })
    this.ping = new WebGLRenderTarget(w, h, { type: HalfFloatType, depthBuffer: false })
    this.pong = new WebGLRenderTarget(w, h, { type: HalfFloatType, depthBuffer: false })
  }

  private isClose(): boolean {
    const { canvas, camera, headRadius, bones } = this.avatar
    const pixels = canvas.width * canvas.height
    if (pixels > FINE_PICTURE) return false
    const away = bones.head
      ? head
          .setFromMatrixPosition(bones.head.matrixWorld)
          .distanceTo(eye.setFromMatrixPosition(camera.matrixWorld))
      : 10
    const shown = (headRadius * canvas.height * camera.projectionMatrix.elements[5]) / Math.max(0.1, away)
    return shown > (this.supersampling ? FINE_HEAD.until : FINE_HEAD.from)
  }

  /** The diffuse light in her skin and its colour, without what merely shines on it. */
  private capture(): void {
    const { renderer, scene, camera } = this.avatar
    const { capture } = this.uniforms
    this.captured.prepare(renderer, scene)
    capture.value = true
    try {
      renderer.setRenderTarget(this.diffuse)
      renderer.render(scene, camera)
    } finally {
      capture.value = false
      this.captured.restore()
    }
  }

  /** Spreads the captured light under her skin, across and then up and down. */
  private spread(): void {
    const { renderer, camera } = this.avatar
    const { diffuse, ping, pong } = this
    this.passes ??= new DiffusionPasses()
    const { blur } = this.passes
    const { uniforms } = blur
    uniforms.depth.value = diffuse!.depthTexture
    uniforms.texel.value.set(1 / ping!.width, 1 / ping!.height)
    uniforms.range.value.set(camera.near, camera.far)
    uniforms.scale.value = this.pixelsPerUnit()
    uniforms.radius.value = (this.settings.diffusionRadius ?? USUAL.radius) * this.modelScale()
    uniforms.variance.value.set(...(this.settings.channelVariance ?? USUAL.variance))

    uniforms.light.value = diffuse!.textures[0]
    uniforms.direction.value.set(1, 0)
    renderer.setRenderTarget(ping)
    this.passes.draw(renderer, blur)

    uniforms.light.value = ping!.texture
    uniforms.direction.value.set(0, 1)
    renderer.setRenderTarget(pong)
    this.passes.draw(renderer, blur)
  }

  /** Puts the picture together as the screen shows it. */
  private develop(withSkin: boolean): void {
    const { renderer, camera } = this.avatar
    const { diffuse, pong } = this
    this.passes ??= new DiffusionPasses()
    const { composite } = this.passes
    const { uniforms } = composite
    if (withSkin !== 'SKIN' in composite.defines) {
      composite.defines = withSkin ? { SKIN: '' } : {}
      composite.needsUpdate = true
    }
    uniforms.beauty.value = this.beauty!.texture
    uniforms.film.value = this.filmic
    uniforms.exposure.value = renderer.toneMappingExposure
    if (withSkin) {
      uniforms.light.value = diffuse!.textures[0]
      uniforms.albedo.value = diffuse!.textures[1]
      uniforms.softLight.value = pong!.texture
      uniforms.depth.value = diffuse!.depthTexture
      uniforms.texel.value.set(1 / pong!.width, 1 / pong!.height)
      uniforms.unproject.value.copy(camera.projectionMatrixInverse)
      uniforms.strength.value = STRENGTH
      uniforms.aoStrength.value = this.settings.aoStrength ?? USUAL.aoStrength
      uniforms.aoRadius.value = AO_RADIUS * this.modelScale()
      uniforms.scale.value = this.pixelsPerUnit()
    }
    this.passes.draw(renderer, composite)
  }

  /** Pixels of the half-sized picture that one scene unit covers at a distance of one. */
  private pixelsPerUnit(): number {
    return this.diffuse!.height * 0.5 * this.avatar.camera.projectionMatrix.elements[5]
  }

  private modelScale(): number {
    return this.avatar.model!.matrixWorld.getMaxScaleOnAxis()
  }

  private releaseTargets(): void {
    for (const target of [this.beauty, this.diffuse, this.ping, this.pong]) {
      target?.depthTexture?.dispose()
      target?.dispose()
    }
    this.forgetTargets()
  }

  private forgetTargets(): void {
    this.beauty = null
    this.diffuse = null
    this.ping = null
    this.pong = null
  }
}

function drawsFloats({ renderer: { extensions } }: Avatar3D): boolean {
  return extensions.has('EXT_color_buffer_half_float') || extensions.has('EXT_color_buffer_float')
}
