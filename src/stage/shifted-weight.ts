import type { ChannelWeights } from '../renderer/face/face-channels'
import { EasedMove } from '../skeleton/eased-move'

/** The shape that takes her weight to her other leg. It is made for the stance she stands in by herself. */
const SHIFT = 'naturalShift'
/** Seconds: how long she stands on one leg, how long she takes to the other, and back when her body is wanted. */
const TIME = Object.freeze({ stands: [7, 18], goes: [1.5, 2.3], back: 0.9 } as const)
/** How far from either end she may come to rest, 0 to 1: nobody stands alike twice. */
const LOOSE = 0.2
/**
 * The part of the way that is left where her legs don't show: nobody sees there which one she stands on, and her head
 * would go by a hand's breadth each time.
 */
const UNSEEN = 0.3

/**
 * Lets her rest on one hip and go over to the other now and then, while she stands in her own stance. Anywhere else she
 * keeps her weight where her pose has it.
 */
export class ShiftedWeight {
  private readonly random: () => number
  private readonly move = new EasedMove()
  private nextAt = Number.POSITIVE_INFINITY
  private arrivesAt = 0
  private over = false
  private stands = false

  constructor({ random = Math.random }: { random?: () => number } = {}) {
    this.random = random
  }

  /** This frame's face (`now` in ms) with her weight where it has got to. `legs` tells whether they show. */
  follow(face: ChannelWeights, now: number, natural: boolean, legs: boolean): ChannelWeights {
    const t = now / 1000
    if (natural !== this.stands) {
      this.stands = natural
      this.nextAt = natural ? t + this.draw(TIME.stands) / 2 : Number.POSITIVE_INFINITY
      if (!natural) this.go(false, 0, t, TIME.back)
    }
    if (t >= this.nextAt) {
      const loose = LOOSE * this.random()
      const weight = this.over ? loose : 1 - loose
      this.go(!this.over, legs ? weight : UNSEEN * weight, t, this.draw(TIME.goes))
      this.nextAt = this.arrivesAt + this.draw(TIME.stands)
    }
    const weight = this.move.at(t)
    return weight > 0 ? { ...face, [SHIFT]: weight } : face
  }

  /** She is on her way: frames are worth drawing. */
  moving(now: number): boolean {
    return now / 1000 < this.arrivesAt
  }

  private go(over: boolean, weight: number, t: number, seconds: number): void {
    if (this.move.at(t) !== weight) {
      this.move.go(weight, t, seconds)
      this.arrivesAt = t + seconds
    }
    this.over = over
  }

  private draw([least, most]: readonly [number, number]): number {
    return least + (most - least) * this.random()
  }
}
