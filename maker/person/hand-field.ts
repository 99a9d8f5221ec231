import type { Field } from '../forms/field'
import { smoothMin } from '../forms/field'
import { capsule, ellipsoid } from '../forms/solids'
import { add, mix3, type Vec3 } from '../forms/vec3'
import type { BodyShape } from './body-field'
import { fingerPoints, toHand } from './hand-joints'

/** What one finger is told by, in the hand's frame. */
interface Digit {
  /** Three joints and the tip. */
  readonly points: readonly Vec3[]
  /** Radius at each of them. */
  readonly radii: readonly number[]
  /** Towards the inside of the finger, where its pads are. */
  readonly inside: Vec3
}

/** From the wrist past the longest fingertip, metres. */
const REACH = 0.24
const FAR = 1000 // millimetres

/** Each pad fills the hollow between two joints: how far it stands out on the inside, millimetres, and where it lies. */
const PAD = { out: 1.7, from: 0.22, to: 0.76 } as const
/** Skin between two fingers: how far down their first bones it reaches, and how thick it is there, millimetres. */
const WEB = { along: 0.36, radius: 5.6 } as const

/** The left hand, sculpted in its own frame in millimetres; asked and answered in the model's metres. */
export function handField({ hand, fingers, thumb, marks }: BodyShape): Field {
  const digits = fingers.map(
    (finger): Digit => ({ points: fingerPoints(finger), radii: finger.radii, inside: [0, -1, 0] }),
  )
  const thumbed: Digit = { ...thumb, inside: [-0.1, -0.55, -0.8] }
  const roots = digits.map(({ points }) => mix3([26, 0, points[0]![2] * 0.42], points[0]!, 0.94))
  const webs = digits.slice(1).map(({ points }, i) => {
    const [one, other] = [digits[i]!.points, points].map(([knuckle, next]) => {
      return add(mix3(knuckle!, next!, WEB.along), [0, -1.5, 0])
    })
    return [one!, other!] as const
  })
  return (x, y, z) => {
    const far = Math.hypot(x - marks.wrist[0], y - marks.wrist[1], z - marks.wrist[2]) - REACH
    if (far > 0) return far + 0.02
    const [a, b, c] = toHand(hand, x, y, z)
    if (a < -95) return FAR / 1000
    // The wrist is wider than it is deep.
    let d = capsule(a, b * 1.36, c, [-44, 0, 0], [24, 0, 1], 17.5, 25)
    d = smoothMin(d, ellipsoid(a - 52, b, c - 1, 50, 12.5, 37), 12)
    digits.forEach(({ radii }, i) => {
      const root = roots[i]!
      d = smoothMin(d, capsule(a, b, c, [28, -0.5, root[2] * 0.5], root, 11.5, radii[0]! + 1.2), 8)
    })
    d = smoothMin(d, ellipsoid(a - 38, b + 8.5, c + 20, 32, 10, 12), 10) // heel of the hand
    d = smoothMin(d, ellipsoid(a - 42, b + 9, c - 23, 27, 11.5, 15), 10) // ball of the thumb
    d = smoothMin(d, digit(thumbed, a, b, c), 13)
    let nearest = FAR
    for (const one of digits) nearest = Math.min(nearest, digit(one, a, b, c))
    for (const [from, to] of webs) d = smoothMin(d, capsule(a, b, c, from, to, WEB.radius, WEB.radius), 7)
    return smoothMin(d, nearest, 7) / 1000
  }
}

/** One finger: a little slimmer between its joints, with soft pads inside. */
function digit({ points, radii, inside }: Digit, a: number, b: number, c: number): number {
  let d = FAR
  for (let i = 0; i < 3; i++) {
    const [from, to] = [points[i]!, points[i + 1]!]
    const [start, end] = [radii[i]!, radii[i + 1]!]
    d = smoothMin(d, capsule(a, b, c, from, to, start, end), 2)
    const pad = Math.min(start, end)
    d = smoothMin(
      d,
      capsule(
        a - inside[0] * PAD.out,
        b - inside[1] * PAD.out,
        c - inside[2] * PAD.out,
        mix3(from, to, PAD.from),
        mix3(from, to, PAD.to),
        pad,
        pad,
      ),
      2.5,
    )
  }
  return d
}
