import { request } from '../../src/renderer/patience'
import type { StageLink } from './stage-link'

const RATE = 24_000 // samples a second
const SLICE = 12_000 // samples: half a second, so that a reply reaches her as a live one does
const LEAD = 0.15 // seconds between asking for a reply's first sound and hearing it
/** Words of a live reply come before their sound, which gives her gestures time; those of a slow line with it. */
const AHEAD = 600 // ms
/** Some engines let no sound begin long after a tap, and leave whoever asks for it without an answer. */
const WAKES = 300 // ms

/** A word of her reply, shortly before it is heard. */
export interface SpokenWord {
  /** With the space before it. */
  readonly word: string
  /** Since the reply's first sound, ms. */
  readonly startMs: number
  readonly endMs: number
}

/** Plays her replies and hands her the same sound, slice by slice, with the time each will be heard. */
export class ReplyVoice {
  private context: AudioContext | undefined
  private source: AudioBufferSourceNode | undefined
  /** Ends the line that she is saying: one that is cut off tells nothing itself while the sound sleeps. */
  private endLine = () => {}
  private words: ReturnType<typeof setTimeout>[] = []
  private newest = 0
  /** Whether words come before their sound. */
  wordsFirst = true

  private film: MediaStreamAudioDestinationNode | undefined

  constructor(private readonly stage: Pick<StageLink, 'call'>) {}

  /** What she says from now on, for a film of her. */
  record(): MediaStream {
    const context = this.wake()
    if (!this.film) {
      this.film = context.createMediaStreamDestination()
      // A film waits for its sound: between her words there is silence, not nothing.
      const silence = new ConstantSourceNode(context, { offset: 0 })
      silence.connect(this.film)
      silence.start()
      // What she is saying already is heard in it too.
      this.source?.connect(this.film)
    }
    return this.film.stream
  }

  /** Lets the sound begin. Sure to work only while a tap is handled. */
  wake(): AudioContext {
    this.context ??= new AudioContext({ sampleRate: RATE })
    if (this.context.state !== 'running') this.context.resume().catch(() => {})
    return this.context
  }

  /** Resolves when the line has been said or cut off; gives false when it never began. */
  async say(text: string, heard: (word: SpokenWord) => void = () => {}): Promise<boolean> {
    const turn = ++this.newest
    const context = this.wake()
    const reply = await request('/host/voice', { method: 'POST', body: JSON.stringify({ text }) })
    if (!reply.ok) return false
    const pcm = new Int16Array(await reply.arrayBuffer())
    if (context.state !== 'running') await new Promise((done) => setTimeout(done, WAKES))
    if (turn !== this.newest || pcm.length === 0 || context.state !== 'running') return false
    this.cut()
    this.words = timed(text, (1000 * pcm.length) / RATE).map((word) =>
      setTimeout(heard, 1000 * LEAD + word.startMs - (this.wordsFirst ? AHEAD : 0), word),
    )
    return this.play(context, pcm)
  }

  /** Cuts her off, also before her first word. */
  hush(): void {
    this.newest++
    this.cut()
  }

  private cut(): void {
    for (const word of this.words) clearTimeout(word)
    if (!this.source) return
    this.source.stop()
    this.source = undefined
    this.endLine()
    this.stage.call('hush')
  }

  private play(context: AudioContext, pcm: Int16Array): Promise<boolean> {
    const buffer = context.createBuffer(1, pcm.length, RATE)
    buffer.getChannelData(0).set(Float32Array.from(pcm, (sample) => sample / 32768))
    const source = new AudioBufferSourceNode(context, { buffer })
    source.connect(context.destination)
    if (this.film) source.connect(this.film)
    const start = context.currentTime + LEAD
    const heardAt = start + (context.outputLatency || context.baseLatency)
    const epoch = crypto.randomUUID()
    for (let from = 0; from < pcm.length; from += SLICE) {
      const slice = pcm.subarray(from, from + SLICE)
      this.stage.call('audio', base64(slice), heardAt + from / RATE, context.currentTime, epoch)
    }
    this.source = source
    return new Promise((resolve) => {
      this.endLine = () => resolve(true)
      source.onended = () => {
        if (this.source === source) this.source = undefined
        resolve(true)
      }
      source.start(start)
    })
  }
}

/** Spreads a line's words over its sound, by their length. Chinese comes character by character. */
function timed(text: string, length: number): SpokenWord[] {
  const words = text.match(/\s*(?:[\u3400-\u9fff]|[^\s\u3400-\u9fff]+)/g) ?? []
  let letters = 0
  return words.map((word) => {
    const startMs = (length * letters) / text.length
    letters += word.length
    return { word, startMs, endMs: (length * letters) / text.length }
  })
}

function base64(samples: Int16Array): string {
  const bytes = new Uint8Array(samples.buffer, samples.byteOffset, samples.byteLength)
  let text = ''
  for (let from = 0; from < bytes.length; from += 8192) {
    text += String.fromCharCode(...bytes.subarray(from, from + 8192))
  }
  return btoa(text)
}
