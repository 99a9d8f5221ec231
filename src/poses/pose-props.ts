import {
  CylinderGeometry,
  DataTexture,
  DoubleSide,
  Group,
  type Material,
  Mesh,
  MeshBasicMaterial,
  MeshStandardMaterial,
  type Object3D,
  PlaneGeometry,
  TorusGeometry,
  Vector3,
} from 'three'
import { approach } from '../skeleton/easing'
import type { PosedBody } from './solve/posed-body'

/** Metres, for a body of 1.7 m. Her thighs are pressed flat by so much on it. */
const STOOL = Object.freeze({
  radius: 0.17,
  thick: 0.035,
  foot: 0.19,
  leg: 0.011,
  ring: 0.35,
  pressed: 0.03,
})
const COLOURS = Object.freeze({ seat: 0xc39a70, legs: 0x57483c })

/** The shade that she throws on the wall behind her, and a stool on the floor: metres, and how dark. */
const SHADES = Object.freeze({
  wall: { width: 0.9, height: 1.5, dark: 0.28 },
  floor: { width: 0.62, height: 0.62, dark: 0.4 },
})
const TEXELS = 64

/** How fast it comes and goes, and for how long it stays as she leaves it (ms). */
const FADE = Object.freeze({ tau: 130, lingers: 700, gone: 0.01 })

/** What she would fall without, by what bears her. */
const MADE: ReadonlyMap<string, (posed: PosedBody) => Group> = new Map([
  ['sit_chair', stool],
  ['lean_wall', wall],
])

/** What a pose has her sit on or lean against. It comes as she gets there, and goes when she is off it. */
export class PoseProps {
  private shown: { readonly node: Group; readonly shades: ReadonlyMap<Material, number> } | null = null
  private support: string | undefined
  private share = 0
  private last = 0
  /** When she left it (ms); null while she needs it. */
  private leftAt: number | null = null

  /** Puts what such a pose needs into the model that the body was measured in. */
  take(model: Object3D, support: string | undefined, posed: () => PosedBody): void {
    const make = MADE.get(support ?? '')
    if (!make) return
    // Of new clothes, or a new turn on it, she only sits elsewhere.
    if (!this.shown || support !== this.support) this.share = 0
    this.drop()
    const node = make(posed())
    const shades = new Map<Material, number>()
    node.traverse((part) => {
      // Whoever measures her body leaves it out.
      part.userData.poseSupport = true
      if (part instanceof Mesh) shades.set(part.material, part.material.opacity)
    })
    model.add(node)
    this.shown = { node, shades }
    this.support = support
    this.leftAt = null
  }

  /** Once a frame, with what bears her in the pose that she holds. */
  follow(support: string | undefined, now: number): void {
    const elapsed = now - this.last
    this.last = now
    if (!this.shown) return
    this.leftAt = support === this.support ? null : (this.leftAt ?? now)
    const isOver = this.leftAt !== null && now > this.leftAt + FADE.lingers
    this.share = approach(this.share, isOver ? 0 : 1, elapsed, FADE.tau)
    for (const [material, opacity] of this.shown.shades) material.opacity = opacity * this.share
    if (isOver && this.share < FADE.gone) this.drop()
  }

  private drop(): void {
    this.shown?.node.removeFromParent()
    this.shown?.node.traverse((part) => part instanceof Mesh && part.geometry.dispose())
    for (const material of this.shown?.shades.keys() ?? []) material.dispose()
    this.shown = null
  }
}

/** A plain stool under her. */
function stool(posed: PosedBody): Group {
  const { U, floor, height } = posed.volumes.body
  const size = height / 1.7
  const { radius, thick, foot, leg, ring, pressed } = STOOL
  const hips = posed.capsule('pelvis')
  const thighs = [posed.capsule('thigh.l'), posed.capsule('thigh.r')] as const
  const lowest = Math.min(...[hips, ...thighs].map(({ a, r }) => a.dot(U) - r), hips.b.dot(U) - hips.r)
  const top = (lowest - floor) / size
  const made = (colour: number) =>
    new MeshStandardMaterial({ color: colour, roughness: 0.65, transparent: true })
  const [wood, dark] = [made(COLOURS.seat), made(COLOURS.legs)]
  const seat = new Mesh(new CylinderGeometry(radius, 0.94 * radius, thick, 40), wood)
  seat.position.y = top - thick / 2
  const hoop = new Mesh(new TorusGeometry(0.8 * foot, 0.8 * leg, 8, 40), dark)
  hoop.rotation.x = Math.PI / 2
  hoop.position.y = ring * top
  const legs = [1, 3, 5, 7].map((eighth) => {
    const angle = (eighth * Math.PI) / 4
    const at = (r: number, y: number) => new Vector3(r * Math.cos(angle), y, r * Math.sin(angle))
    const [low, high] = [at(foot, 0), at(0.62 * radius, top - thick)]
    const pole = new Mesh(new CylinderGeometry(leg, leg, low.distanceTo(high), 12), dark)
    pole.position.lerpVectors(low, high, 0.5)
    pole.quaternion.setFromUnitVectors(new Vector3(0, 1, 0), high.sub(low).normalize())
    return pole
  })
  const shade = shadeOf(SHADES.floor)
  shade.rotation.x = -Math.PI / 2
  shade.position.y = 0.004
  const node = new Group().add(seat, hoop, ...legs, shade)
  node.scale.setScalar(size)
  const middle = hips.a.clone().lerp(hips.b, 0.5)
  const ahead = thighs[0].b.clone().lerp(thighs[1].b, 0.5).sub(middle)
  const drop = -ahead.dot(U)
  const reach = ahead.addScaledVector(U, drop).length()
  // Under her thighs as well as her hips; but where those slope down she sits on its front, or she would hover over it.
  const front = drop > 0 ? size * ((pressed * reach) / drop - radius) : reach
  middle.addScaledVector(ahead, Math.min(0.22, front / reach))
  node.position.copy(middle).addScaledVector(U, floor - middle.dot(U))
  return node
}

/** Her shade on a wall that nobody else sees, right behind her. */
function wall(posed: PosedBody): Group {
  const { body } = posed.volumes
  const { U, F, floor, height } = body
  const away = body.turned(posed.pose, 'pelvis', F, new Vector3()).projectOnPlane(U).normalize().negate()
  const trunk = posed.capsules.filter(({ seg }) => body.byName.get(seg)!.side === null)
  const far = Math.max(...trunk.flatMap(({ a, b, r }) => [a.dot(away) + r, b.dot(away) + r]))
  const chest = posed.capsule(body.spineNames[body.spineNames.length - 1]).a
  const shade = shadeOf(SHADES.wall)
  shade.position.copy(chest).addScaledVector(away, far - chest.dot(away))
  shade.position.addScaledVector(U, floor + 0.62 * height - shade.position.dot(U))
  shade.quaternion.setFromUnitVectors(new Vector3(0, 0, 1), away.negate())
  return new Group().add(shade)
}

function shadeOf({ width, height, dark }: (typeof SHADES)['wall' | 'floor']): Mesh {
  const texels = new Uint8Array(4 * TEXELS ** 2)
  for (let i = 0; i < TEXELS ** 2; i++) {
    const [x, y] = [i % TEXELS, Math.floor(i / TEXELS)].map((at) => (2 * (at + 0.5)) / TEXELS - 1)
    texels[4 * i + 3] = 255 * Math.max(0, 1 - x * x - y * y) ** 2
  }
  const map = new DataTexture(texels, TEXELS, TEXELS)
  map.needsUpdate = true
  const material = new MeshBasicMaterial({
    map,
    opacity: dark,
    transparent: true,
    depthWrite: false,
    side: DoubleSide,
  })
  material.addEventListener('dispose', () => map.dispose())
  const shade = new Mesh(new PlaneGeometry(width, height), material)
  shade.renderOrder = -1
  return shade
}
