import { DirectionalLight, Group, Object3D, RectAreaLight, UniformsLib, type Vector3 } from 'three'
import { part } from '../renderer/patience'

interface AreaLamp {
  readonly name: string
  /** In the rig's frame: x to the right of the picture, z towards the camera. Each shines at the rig's middle. */
  readonly from: readonly [x: number, y: number, z: number]
  readonly size: readonly [width: number, height: number]
  readonly intensity: number
  /** What a dark stage leaves of it. */
  readonly dark: number
}

/** The key comes first: its shadow is found by that. */
const LAMPS: readonly AreaLamp[] = Object.freeze([
  { name: 'key', from: [-1.45, 0.85, 2], size: [2, 2.2], intensity: 2.9, dark: 0.5 },
  { name: 'fill', from: [1.6, 0.15, 1.8], size: [2, 2], intensity: 1.35, dark: 0.25 },
  { name: 'rim', from: [0.6, 0.9, -1], size: [1, 1], intensity: 0.65, dark: 9 },
  { name: 'catchlight', from: [-0.25, 0.15, 1], size: [0.24, 0.28], intensity: 14, dark: 0.7 },
])

/** Of the light that a sheet throws: what a plain lamp in its place has to, among plain lamps alone and beside sheets. */
const FAST_LIGHT_SCALE = 0.65
const MIXED_SCALE = 0.9

/** The light on her edges where the room about her is dark: cool, as from a window at night. */
const DARK_RIM = '#a4c2ff'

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
  private dark = false
  /** What the plain lamps last got; see `balance`. */
  private share = { more: 0, scale: FAST_LIGHT_SCALE }

  /** `rim` is the strength of the light on her hair's edge. */
  constructor(
    private readonly keyColor: string,
    private readonly rim: number,
  ) {
    this.area.name = 'portraitAreaLights'
    this.fast.name = 'fastPortraitLights'
    for (const { name, from, size } of LAMPS) {
      const sheet = new RectAreaLight('#ffffff', 1, ...size)
      sheet.name = name
      sheet.position.set(...from)
      sheet.lookAt(0, 0, 0)
      this.area.add(sheet)
      const lamp = new DirectionalLight()
      lamp.position.copy(sheet.position)
      // Without a place in the group, its target would stay behind in the middle of the scene.
      lamp.target = this.middle
      this.fast.add(lamp)
    }
    this.fast.add(this.middle)
    this.light()
  }

  /** Lights her for a dark stage or a bright one: lit as on a white page, she looked cut out of a dark room. */
  suit(dark: boolean): void {
    if (dark === this.dark) return
    this.dark = dark
    this.light()
    this.balance()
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
    this.share = { more, scale: scale ?? (this.area.visible ? MIXED_SCALE : FAST_LIGHT_SCALE) }
    this.balance()
  }

  remove(): void {
    this.area.removeFromParent()
    this.fast.removeFromParent()
  }

  /** Gives each sheet its strength and colour. */
  private light(): void {
    LAMPS.forEach(({ name, intensity, dark }, i) => {
      const sheet = this.area.children[i] as RectAreaLight
      sheet.intensity = intensity * (name === 'rim' ? this.rim : 1) * (this.dark ? dark : 1)
      if (name === 'key') sheet.color.set(this.keyColor)
      if (name === 'rim') sheet.color.set(this.dark ? DARK_RIM : '#ffffff')
    })
  }

  /** Has each plain lamp throw what its sheet does. */
  private balance(): void {
    const { more, scale } = this.share
    this.area.children.forEach((child, i) => {
      const { color, intensity, width, height, position } = child as RectAreaLight
      const lamp = this.fast.children[i] as DirectionalLight
      lamp.intensity = (scale * intensity * width * height) / Math.max(0.1, position.lengthSq())
      lamp.color.copy(color)
      if (i === 0) lamp.intensity += more * (this.dark ? LAMPS[0].dark : 1)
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
