/** One slice of reply audio. */
export interface SpeechPacket {
  /** Samples in -1..1, at most 5 s. */
  readonly pcm: Float32Array<ArrayBuffer>
  /** Samples per second; only 24000 is taken. */
  readonly rate: number
  /** When the first sample plays, seconds on the page clock. */
  readonly playAt: number
  /** Names the reply; every slice of one reply carries the same. */
  readonly epoch: string
}

export const SPEECH_RATE = 24000 // samples per second
export const MOST_SAMPLES = 5 * SPEECH_RATE

/** Whether a packet can be played. Any other is ignored wherever it arrives. */
export function isPlayable({ pcm, rate, playAt, epoch }: SpeechPacket): boolean {
  return (
    pcm instanceof Float32Array &&
    pcm.length > 0 &&
    pcm.length <= MOST_SAMPLES &&
    rate === SPEECH_RATE &&
    Number.isFinite(playAt) &&
    typeof epoch === 'string' &&
    epoch !== ''
  )
}

/** Root mean square of the samples from `start` up to `end`. */
export function rootMeanSquare(pcm: Float32Array, start = 0, end = pcm.length): number {
  let sum = 0
  for (let i = start; i < end; i++) sum += pcm[i] ** 2
  return Math.sqrt(sum / (end - start))
}
