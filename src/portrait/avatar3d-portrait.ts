import {
  type DirectionalLight,
  HemisphereLight,
  type IUniform,
  type Material,
  PCFShadowMap,
  type Texture,
  Vector3,
  type WebGLRenderTarget,
} from 'three'
import type { AppearancePack } from '../options/appearance-packs'
import type { Avatar3DAppearance } from '../options/avatar3d-appearance'
import type { LightingStyle, PerformanceProfile } from '../options/look-selection'
import type { Avatar3D } from '../renderer/avatar3d'
import type { AvatarPortrait as Portrait } from '../renderer/slots'
import { materialsOf } from '../skin/materials-of'
import { AvatarDiffusion } from './avatar3d-diffusion'
import { fillsOf, foldFills } from './fill-light'
import { aimKey, followHead, trackHair } from './frame-lighting'
import { hasAreaTables, type LightRig, loadAreaTables } from './light-rig'
import { PortraitHair } from './portrait-hair'
import { freeSkinMaps, loadSkinMaps, type SkinMaps } from './portrait-maps'
import { castShadows, type PortraitMesh, readMeshes, sizeShadows } from './portrait-meshes'
import { type PortraitCalibration, portraitSettings } from './portrait-settings'
import { StillShadow } from './still-shadow'
import { lightPortrait } from './studio-lighting'
import { studioPanels } from './studio-panels'
import { drawOnce, styleSurfaces } from './style-surfaces'
import { readBaseline, type SurfaceBaseline } from './surface-baseline'
import { surface } from './surface-kind'

/** These are lit by plain lamps, and nothing throws a shadow. */
const FAST_PROFILES: ReadonlySet<PerformanceProfile> = new Set(['eco', 'minimal'])

/** Her skin as the model paints it. */
const NO_MAPS: SkinMaps = Object.freeze({})

/**
 * A photographer's studio for one character: each of her surfaces tuned to the lighting style, lamps that
 * go round with the camera and, for those it knows, light that spreads in skin and a film's answer to it.
 */
export class AvatarPortrait implements Portrait {
  /** Her tuned surfaces, as they were before any style. */
  readonly materials = new Map<Material, SurfaceBaseline>()
  readonly meshes: readonly PortraitMesh[]
  /** Her own studio describes her surfaces. */
  readonly authored: boolean
  readonly calibration: PortraitCalibration | undefined
  readonly diffusion?: AvatarDiffusion
  active = false
  profile: PerformanceProfile = 'balanced'

  /** The maps of her skin that show. */
  maps: SkinMaps = NO_MAPS
  /** The map of how far light spreads in her skin, as shaders read it. */
  readonly skinScatter: IUniform<Texture | null> = { value: null }
  /** The middle of her head in the world, as shaders read it. */
  readonly hairCenter: IUniform<Vector3> = { value: new Vector3() }
  /** The same in the head bone's space, once it has been seen. */
  hairCenterLocal: Vector3 | null = null
  rig: LightRig | null = null
  /** The light that throws the shadows. */
  key: DirectionalLight | null = null
  /** Those that a pack brought. Weak phones neither load nor show them. */
  private ownMaps = NO_MAPS
  private fetchMaps: (() => Promise<SkinMaps>) | null = null
  /** The fetch under way. */
  private fetching: typeof this.fetchMaps = null
  private readonly hair: PortraitHair
  private readonly shadow: StillShadow
  /** All fill lights in one. */
  private softFill: HemisphereLight | null = null
  private studioTarget: WebGLRenderTarget | null = null
  /** The tables for soft lamps, once they were missed. */
  private areaLights: Promise<void> | undefined

  constructor(
    readonly avatar: Avatar3D,
    readonly appearance: Avatar3DAppearance,
  ) {
    const surfaces = [...appearance.materials.keys()]
    this.authored = surfaces.some(({ userData }) => userData.avatarPortraitProfile === 'authored')
    this.calibration = portraitSettings.get(avatar.traits.portrait)
    if (this.calibration) this.diffusion = new AvatarDiffusion(avatar, this.calibration, this.skinScatter)
    for (const material of surfaces) {
      const kind = surface(material)
      if (kind) this.materials.set(material, readBaseline(material, kind))
    }
    this.meshes = readMeshes(avatar.model!, this.materials)
    this.hair = new PortraitHair(this)
    this.shadow = new StillShadow(avatar)
  }

  /** Takes a pack's maps of her skin, and the film that they are meant for. Without all of it, all stays as it was. */
  async load(
    { portrait }: Pick<AppearancePack, 'portrait'>,
    read: (file: string) => Promise<ArrayBuffer>,
  ): Promise<void> {
    if (!portrait) return
    const fetchMaps = () => loadSkinMaps(portrait, read)
    const maps = FAST_PROFILES.has(this.profile) ? NO_MAPS : await fetchMaps()
    try {
      await this.diffusion?.load()
    } catch (error) {
      freeSkinMaps(maps)
      throw error
    }
    // Known first: the quality may have risen while the film came.
    this.fetchMaps = fetchMaps
    this.takeMaps(maps)
  }

  /** Puts her into a lighting style, from scratch: nothing of the last one is left. */
  configure(style: LightingStyle, profile?: PerformanceProfile): void {
    this.active = style !== 'classic'
    lightPortrait(this, style)
    styleSurfaces(this)
    castShadows(this)
    this.hair.syncHair()
    this.quality(profile)
  }

  /** Chooses lamps and shadows that the phone can afford. */
  quality(profile: PerformanceProfile = 'balanced'): void {
    this.profile = profile
    this.areaLights = undefined // Tables that never came are asked for once more, but not in every frame.
    const { active, rig, appearance } = this
    const fast = FAST_PROFILES.has(profile)
    const soft = profile === 'quality' ? 'soft' : 'mixed'
    const lamps = fast || !hasAreaTables() ? 'plain' : soft
    this.showMaps()
    drawOnce(this)
    // Both keys shine from one place, and without a shadow to throw the first is only the same light again.
    const inOne = active && fast && rig !== null && this.key !== null
    if (this.key) this.key.visible = !inOne
    const more = inOne ? this.key!.intensity : 0
    rig?.show(active ? lamps : null, more, this.avatar.renderProfile.fastLightScale)
    // Beside the rig they are so faint that only the best quality has them as lamps of their own.
    if (appearance.lights) this.foldFill(active && rig !== null && profile !== 'quality')
    this.throwShadows(active && !fast)
    if (this.key) sizeShadows(this.key.shadow, profile === 'quality')
    this.bindDiffusion()
  }

  /** Lets the appearance's fill lights shine as lamps of their own or, folded, as one soft light. */
  foldFill(fold: boolean): void {
    const { lights } = this.appearance
    if (!lights) return
    for (const light of fillsOf(lights, this.softFill)) light.visible = !fold
    if (fold && !this.softFill) {
      this.softFill = new HemisphereLight()
      lights.add(this.softFill)
    }
    if (!this.softFill) return
    this.softFill.visible = fold
    if (fold) foldFills(lights, this.softFill)
  }

  /** Readies every surface for the passes that the frames to come go through. */
  bindDiffusion(): void {
    const withSkin = this.active && this.profile === 'quality'
    for (const material of this.appearance.materials.keys()) {
      this.diffusion?.bind(material, surface(material), withSkin)
    }
  }

  /** Brings lamps and shadows to where she and the camera are now. */
  beforeRender(): void {
    const now = performance.now()
    this.hair.syncHair()
    if (this.active) {
      this.rig?.suit(this.avatar.onDarkStage)
      this.awaitAreaLights()
      followHead(this)
      trackHair(this)
      aimKey(this)
      if (this.key) this.avatar.renderer.shadowMap.autoUpdate = this.shadow.isStale(this.key, now)
    }
    if (this.active || this.authored) this.hair.sortHairInTurn(now)
  }

  /** The surroundings that an authored portrait mirrors. */
  studioEnvironment(): Texture {
    this.studioTarget ??= studioPanels(this.avatar.renderer)
    return this.studioTarget.texture
  }

  /** The graphics card has lost all it held: what was only ever drawn there is drawn anew when it is next needed. */
  renew(): void {
    this.studioTarget = null
    this.diffusion?.forget()
    if (this.key) Object.assign(this.key.shadow, { map: null, mapPass: null })
  }

  dispose(): void {
    this.diffusion?.dispose()
    this.rig?.remove()
    this.studioTarget?.dispose()
    freeSkinMaps(this.ownMaps)
    for (const { shadow } of this.meshes) shadow?.dispose()
    this.hair.dispose()
    this.foldFill(false)
    this.softFill?.removeFromParent()
    this.key?.shadow.dispose()
    this.key?.target.removeFromParent()
    this.materials.clear()
  }

  /** Puts new maps in place of those before. */
  private takeMaps(maps: SkinMaps): void {
    if (this.avatar.disposed) {
      freeSkinMaps(maps)
      return
    }
    const { ownMaps: before } = this
    this.ownMaps = maps
    // Her surfaces have to let go of the old ones first.
    this.quality(this.profile)
    freeSkinMaps(before)
  }

  /** Shows her skin's maps where the phone can afford them, and fetches them when that is news. */
  private showMaps(): void {
    const plain = FAST_PROFILES.has(this.profile)
    if (!plain && this.ownMaps === NO_MAPS) void this.catchUp()
    const maps = plain ? NO_MAPS : this.ownMaps
    if (maps === this.maps) return
    this.maps = maps
    this.skinScatter.value = maps.skinScatter ?? null
    styleSurfaces(this)
  }

  /** Fetches the maps that were left out while the phone was too weak. When that fails, the next change of quality tries again. */
  private async catchUp(): Promise<void> {
    const { fetchMaps } = this
    if (!fetchMaps || fetchMaps === this.fetching) return
    this.fetching = fetchMaps
    try {
      const maps = await fetchMaps()
      // Another pack may have come meanwhile.
      if (fetchMaps === this.fetchMaps) this.takeMaps(maps)
      else freeSkinMaps(maps)
    } catch (error) {
      console.warn('3D portrait:', error)
    } finally {
      if (this.fetching === fetchMaps) this.fetching = null
    }
  }

  private throwShadows(on: boolean): void {
    const { shadowMap } = this.avatar.renderer
    shadowMap.type = PCFShadowMap
    if (shadowMap.enabled === on) return
    shadowMap.enabled = on
    this.avatar.model!.traverse((node) => {
      for (const material of materialsOf(node)) material.needsUpdate = true
    })
  }

  /** Plain lamps stand in until the tables for soft ones are here. */
  private awaitAreaLights(): void {
    if (!this.rig || this.areaLights || FAST_PROFILES.has(this.profile) || hasAreaTables()) return
    this.areaLights = loadAreaTables().then(
      () => {
        if (!this.avatar.disposed) this.quality(this.profile)
      },
      () => {}, // The plain lamps stay.
    )
  }
}
