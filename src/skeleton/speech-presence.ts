import { Spring } from './talk-smooth'

/** Sounds of one sentence are no further apart than this (ms). */
const PAUSE = 400

/**
 * How much her speech has her mouth, 0 to 1. It stays up from one sound to the next: a smile that gives
 * way to speech would otherwise twitch with every syllable.
 */
export class SpeechPresence {
  private readonly spring = new Spring(15)
  private heardAt = Number.NEGATIVE_INFINITY
  private last = 0

  /** Once a frame; `now` is page time in ms. */
  at(now: number, speaking: boolean): number {
    if (speaking) this.heardAt = now
    const elapsed = (now - this.last) / 1000
    this.last = now
    return this.spring.step(now - this.heardAt < PAUSE ? 1 : 0, elapsed)
  }
}

/** What is left of an amount that speech brings down to `least` of it. */
export const besideSpeech = (speech: number, least: number): number => 1 + (least - 1) * speech
