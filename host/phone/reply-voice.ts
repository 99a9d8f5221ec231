import type { StageLink } from './stage-link'

const RATE = 24_000 // samples a second
const SLICE = 12_000 // samples: half a second, so that a reply reaches her as a live one does
const LEAD = 0.15 // seconds between asking for a reply's first sound and hearing it

/** Plays her replies and hands her the same sound, slice by slice, with the time each will be heard. */
export class ReplyVoice {
  private context: AudioContext | undefined
  private source: AudioBufferSourceNode | undefined
  private newest = 0

  constructor(private readonly stage: StageLink) {}

  /** Resolves when the line has been said or cut off; gives false when it never began. */
  async say(text: string): Promise<boolean> {
    const turn = ++this.newest
    this.context ??= new AudioContext({ sampleRate: RATE })
    await this.context.resume()
    const reply = await fetch('/host/voice', { method: 'POST', body: JSON.stringify({ text }) })
    if (!reply.ok) return false
    const pcm = new Int16Array(await reply.arrayBuffer())
    if (turn !== this.newest || pcm.length === 0) return false
    this.hush()
    return this.play(this.context, pcm)
  }

  /** Cuts her off. */
  hush(): void {
    if (!this.source) return
    this.source.stop()
    this.source = undefined
    this.stage.call('hush')
  }

  private play(context: AudioContext, pcm: Int16Array): Promise<boolean> {
    const buffer = context.createBuffer(1, pcm.length, RATE)
    buffer.getChannelData(0).set(Float32Array.from(pcm, (sample) => sample / 32768))
    const source = new AudioBufferSourceNode(context, { buffer })
    source.connect(context.destination)
    const start = context.currentTime + LEAD
    const heardAt = start + (context.outputLatency || context.baseLatency)
    const epoch = crypto.randomUUID()
    for (let from = 0; from < pcm.length; from += SLICE) {
      const slice = pcm.subarray(from, from + SLICE)
      this.stage.call('audio', base64(slice), heardAt + from / RATE, context.currentTime, epoch)
    }
    this.source = source
    return new Promise((resolve) => {
      source.onended = () => {
        if (this.source === source) this.source = undefined
        resolve(true)
      }
      source.start(start)
    })
  }
}

function base64(samples: Int16Array): string {
  const bytes = new Uint8Array(samples.buffer, samples.byteOffset, samples.byteLength)
  let text = ''
  for (let from = 0; from < bytes.length; from += 8192) {
    text += String.fromCharCode(...bytes.subarray(from, from + 8192))
  }
  return btoa(text)
}
