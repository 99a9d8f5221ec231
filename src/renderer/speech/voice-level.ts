import { rootMeanSquare, SPEECH_RATE } from './speech-packet'

/** How loud the loudest syllables of a reply usually are. */
const USUAL = 0.25
/** Below this there is no voice, only what a microphone or a codec leaves. */
const NOBODY = 0.003
const SYLLABLE = 1920 // samples, 80 ms
const FORGETS = 0.97 // a second: after half a minute of soft speech it counts as the voice's own

const LOUDER = 2 // how much louder a reply may get after its first slice

/** Knows how loud a voice is, and brings its sound to the usual level, whatever the phone's volume. */
export class VoiceLevel {
  private loudest = 0
  private fresh = false

  /** The next slice begins a reply, which may be much softer than the one before. */
  startReply(): void {
    this.fresh = true
  }

  /** Changes the samples of one slice. Slices come in the order in which they are heard. */
  even(pcm: Float32Array): void {
    let loudest = 0
    for (let from = 0; from < pcm.length; from += SYLLABLE)
      loudest = Math.max(loudest, rootMeanSquare(pcm, from, Math.min(pcm.length, from + SYLLABLE)))
    const before = this.loudest * FORGETS ** (pcm.length / SPEECH_RATE)
    if (loudest <= NOBODY) this.loudest = before
    else {
      this.loudest = Math.max(loudest, this.fresh ? Math.min(before, LOUDER * loudest) : before)
      this.fresh = false
    }
    if (this.loudest <= NOBODY) return
    const gain = USUAL / this.loudest
    for (let i = 0; i < pcm.length; i++) pcm[i] *= gain
  }
}
