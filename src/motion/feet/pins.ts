import { wrapAngle } from '../../skeleton/angles'
import { SIDES } from '../../skeleton/sides'
import { type Ankle, carry, type FootReading, flat, type Spot, turnAbout } from './foot-reading'
import type { FootState, Pin, Sole } from './foot-state'
import type { Footing } from './footing'

/** The part of the source's foot that bears it: its ankle's own point, or its ball. */
const bearing = (foot: FootReading, kind: Sole) => (kind === 'ball' && foot.ball) || foot

/** What a foot is pinned by now. */
const soleOf = ({ kind, src }: FootState): Sole => (kind === 'ball' && src.ball ? 'ball' : 'heel')

/** Where the ankle must be for the foot's pinned part to lie on its pin. */
export function ankleFor({ src }: FootState, pin: Pin): Spot {
  const offset = carry(src, bearing(src, pin.kind), { x: 0, z: 0, yaw: pin.yaw })
  return { x: pin.x - offset.x, z: pin.z - offset.z, yaw: pin.yaw }
}

export const pinOf = ({ hold }: FootState): Pin | null => (hold.mode === 'pin' ? hold.pin : null)

/** Where a foot's ankle is: on its pin, else where it was last drawn, else in the source. */
export function ankleAt(foot: FootState): Spot {
  return foot.hold.mode === 'pin' ? ankleFor(foot, foot.hold.pin) : (foot.drawn ?? foot.src)
}

/** Plants a foot where its ankle is drawn, on the part that it stands on. */
export function repin(foot: FootState, ankle: Spot): void {
  const kind = soleOf(foot)
  const { x, z } = carry(foot.src, bearing(foot.src, kind), ankle)
  foot.hold = { mode: 'pin', pin: { kind, x, z, yaw: ankle.yaw } }
}

/** Plants a foot that its source carried. */
export function pinCarried(foot: FootState): void {
  if (foot.hold.mode !== 'carried') return
  repin(foot, foot.hold.settled < 1 && foot.drawn ? foot.drawn : foot.src)
}

/** Lets a step go on from the heading that its foot is shown with: one that rolls over had none of its own. */
export function takeHeading(foot: FootState): void {
  const { hold, src, drawn } = foot
  if (hold.mode !== 'step' || !drawn) return
  const by = wrapAngle(src.yaw - drawn.yaw)
  const turned = <S extends Spot>(spot: S): S => ({ ...spot, yaw: spot.yaw + by })
  const { from, to, mark, pin } = hold
  foot.hold = {
    ...hold,
    from: turned(from),
    to: to && turned(to),
    mark: mark && turned(mark),
    pin: pin && turned(pin),
  }
  foot.drawn = turned(drawn)
}

/** How far the source has left a pin: metres over the floor, and radians. */
export function drift({ src }: FootState, pin: Pin): { distance: number; turn: number } {
  return { distance: flat(bearing(src, pin.kind), pin), turn: Math.abs(wrapAngle(src.yaw - pin.yaw)) }
}

/** Turns every planted foot as its source turns on it: a spin goes on about the pinned point. */
export function swivel({ feet }: Footing): void {
  for (const side of SIDES) {
    const { hold, src, prevSrc } = feet[side]
    if (hold.mode !== 'pin') continue
    hold.pin = { ...hold.pin, yaw: hold.pin.yaw + wrapAngle(src.yaw - prevSrc.yaw) }
  }
}

/** A foot that rolled from its heel onto its ball, or back, is pinned by the part it stands on now, where that was drawn. */
export function roll(footing: Footing): void {
  for (const side of SIDES) {
    const foot = footing.feet[side]
    const { hold, on, prevSrc, drawn } = foot
    if (hold.mode !== 'pin' || !on) continue
    const kind = soleOf(foot)
    if (hold.pin.kind === kind || liesOnMark(hold.pin, footing.plan?.marks[side])) continue
    if (drawn) {
      const { x, z } = carry(prevSrc, bearing(prevSrc, kind), drawn)
      hold.pin = { kind, x, z, yaw: hold.pin.yaw }
    } else repin(foot, ankleFor(foot, hold.pin))
  }
}

/** On its mark the heel comes down by itself: pinned again, the ball would be a little beside it. */
function liesOnMark(pin: Pin, mark: FootReading | undefined): boolean {
  if (pin.kind !== 'ball' || !mark?.ball) return false
  return flat(pin, mark.ball) < 1e-8 && Math.abs(wrapAngle(pin.yaw - mark.yaw)) < 1e-8
}

/** Turns all that lies on the stage with it, so that her feet keep their spots while her body turns. */
export function turnStage({ feet, pivot }: Footing, turn: number): void {
  for (const side of SIDES) {
    const { hold } = feet[side]
    if (hold.mode === 'pin') hold.pin = turnAbout(hold.pin, turn, pivot)
    if (hold.mode === 'step' || hold.mode === 'follow') {
      hold.from = turnAbout(hold.from, turn, pivot)
      hold.pin = hold.pin && turnAbout(hold.pin, turn, pivot)
    }
    if (hold.mode === 'step' && hold.onStage && hold.to) hold.to = turnAbout(hold.to, turn, pivot)
  }
}

/** A spot as an ankle at a height (metres). */
export const at = ({ x, z, yaw }: Spot, y: number): Ankle => ({ x, y, z, yaw })
