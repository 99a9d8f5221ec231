import type { GroundTouch } from './pose-contacts'
import type { PosedBody } from './posed-body'

/** How much room parts of her have where she rests on others (metres of a 1.7 m body). */
const ROOM = {
  /** Lying, her hips and her upper back need not both be down. */
  hips: 0.04,
  upperBack: 0.06,
  /** Nor need the ankle when she kneels on her shin. */
  ankle: 0.05,
  /** On her fingertips the heel of her hand is up by at least this. */
  onFingertips: 0.1,
}

/**
 * How far a part is from the ground it is to touch (metres, positive above it), written into `out`
 * one after another. Gives their number: a foot lies with heel and ball, a hand with heel and fingertips, a back with
 * hips and shoulders.
 */
export function groundGaps(
  posed: PosedBody,
  { part, side, spot, contact, height }: GroundTouch,
  scale: number,
  out: number[],
): number {
  switch (part) {
    case 'foot':
      return footGaps(posed, side, contact.style, height, out)
    case 'seat':
      out[0] = posed.seatHeight() - height
      return 1
    case 'trunk': {
      const { pelvis, upper } = posed.trunkHeights()
      out[0] = Math.min(pelvis, upper) - height
      out[1] = Math.max(0, pelvis - height - ROOM.hips * scale)
      out[2] = Math.max(0, upper - height - ROOM.upperBack * scale)
      return 3
    }
    case 'knee':
      out[0] = posed.kneeHeight(side) - height
      return 1
    case 'shin': {
      const { b, r } = posed.capsule(`shin.${side}`)
      out[0] = posed.kneeHeight(side) - height
      out[1] = Math.max(0, posed.height(b) - r - height - ROOM.ankle * scale)
      return 2
    }
    case 'hand': {
      const hand = posed.capsule(`hand.${side}`)
      if (contact.style === 'fist') {
        out[0] = posed.lowestOf(hand) - height
        return 1
      }
      const { heel, tips } = posed.palm(hand)
      out[0] =
        contact.style === 'tips' ? Math.min(0, heel - height - ROOM.onFingertips * scale) : heel - height
      out[1] = tips - height
      return 2
    }
    case 'elbow':
      out[0] = posed.elbowHeight(side, spot!) - height
      return 1
  }
}

function footGaps(
  posed: PosedBody,
  side: GroundTouch['side'],
  style: string | undefined,
  height: number,
  out: number[],
): number {
  const { a, b, r } = posed.capsule(`foot.${side}`)
  if (style === 'toes' || style === 'heel') {
    out[0] = posed.height(style === 'toes' ? b : a) - r - height
    return 1
  }
  const { heel, ball } = posed.sole(side)
  out[0] = heel - height
  out[1] = ball - height
  return 2
}
