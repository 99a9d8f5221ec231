import { DirectionalLight, Group, Object3D, RectAreaLight, UniformsLib, type Vector3 } from 'three'
import { part } from '../renderer/patience'

interface AreaLamp {
  readonly name: string
  /** In the rig's frame: x to the right of the picture, z towards the camera. Each shines at the rig's middle. */
  readonly from: readonly [x: number, y: number, z: number]
  readonly size: readonly [width: number, height: number]
  readonly intensity: number
}

/** The key comes first: its shadow is found by that. */
const LAMPS: readonly AreaLamp[] = Object.freeze([
  { name: 'key', from: [-1.45, 0.85, 2], size: [2, 2.2], intensity: 2.9 },
  { name: 'fill', from: [1.6, 0.15, 1.8], size: [2, 2], intensity: 1.35 },
  { name: 'rim', from: [0.6, 0.9, -1], size: [1, 1], intensity: 0.65 },
  { name: 'catchlight', from: [-0.25, 0.15, 1], size: [0.24, 0.28], intensity: 14 },
])

/** Of the light that a sheet throws: what a plain lamp in its place has to, among plain lamps alone and beside sheets. */
const FAST_LIGHT_SCALE = 0.65
const MIXED_SCALE = 0.9

/** All sheets, only those whose shape one sees, or none. */
export type LampKind = 'soft' | 'mixed' | 'plain'

/** The key's size makes the soft edge of her shade, and her eyes mirror the catchlight's. The others may be plain. */
const SHAPED: ReadonlySet<string> = new Set(['key', 'catchlight'])

/**
 * The lamps of a portrait, which stand about her head and go round with the camera: four soft sheets of
 * light, and as many plain lamps from the same places for phones that can't afford all or any of the sheets.
 */
export class LightRig {
  readonly area = new Group()
  readonly fast = new Group()
  private readonly middle = new Object3D()

  /** `rim` is the strength of the light on her hair's edge. */
  constructor(keyColor: string, rim: number) {
    this.area.name = 'portraitAreaLights'
    this.fast.name = 'fastPortraitLights'
    for (const { name, from, size, intensity } of LAMPS) {
      const sheet = new RectAreaLight('#ffffff', name === 'rim' ? rim * intensity : intensity, ...size)
      sheet.name = name
      sheet.position.set(...from)
      sheet.lookAt(0, 0, 0)
      if (name === 'key') sheet.color.set(keyColor)
      this.area.add(sheet)
      const lamp = new DirectionalLight(sheet.color)
      lamp.position.copy(sheet.position)
      // Without a place in the group, its target would stay behind in the middle of the scene.
      lamp.target = this.middle
      this.fast.add(lamp)
    }
    this.fast.add(this.middle)
  }

  /**
   * Switches the lamps on, each as a sheet or plain, or all of them off. A plain lamp throws what its sheet does,
   * and the key `more` than that.
   */
  show(kind: LampKind | null, more: number, scale?: number): void {
    this.area.visible = kind !== null && kind !== 'plain'
    this.fast.visible = kind !== null && kind !== 'soft'
    this.area.children.forEach((sheet, i) => {
      sheet.visible = kind !== 'mixed' || SHAPED.has(sheet.name)
      this.fast.children[i].visible = kind !== 'mixed' || !sheet.visible
    })
    this.balance(more, scale ?? (this.area.visible ? MIXED_SCALE : FAST_LIGHT_SCALE))
  }

  remove(): void {
    this.area.removeFromParent()
    this.fast.removeFromParent()
  }

  private balance(more: number, scale: number): void {
    this.area.children.forEach((child, i) => {
      const { intensity, width, height, position } = child as RectAreaLight
      const lamp = this.fast.children[i] as DirectionalLight
      lamp.intensity = (scale * intensity * width * height) / Math.max(0.1, position.lengthSq())
      if (i === 0) lamp.intensity += more
    })
  }

  /** The way from her head to the key light, in the rig's frame. */
  keyDirection(out: Vector3): Vector3 {
    return out.copy(this.area.children[0].position).normalize()
  }
}

/** Whether sheets of light can be drawn yet. */
export const hasAreaTables = (): boolean => 'LTC_FLOAT_1' in UniformsLib

/** The tables by which sheets of light are worked out: too large to load for those who don't need them. */
export async function loadAreaTables(): Promise<void> {
  const { RectAreaLightUniformsLib } = await tables()
  if (!hasAreaTables()) RectAreaLightUniformsLib.init()
}

const tables = part(() => import('three/addons/lights/RectAreaLightUniformsLib.js'))
