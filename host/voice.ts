import createSynthesiser from 'espeak-ng'
import { isChinese } from '../src/companion/normalize-request'
import { languagesOf } from '../src/talk/lists/list-languages'

const VOICE_RATE = 24_000 // samples a second, what the app's voice service sends

const HEADER = 44 // bytes before the samples of the synthesiser's wave file
const TEXT_LIMIT = 600

/** Speaks a line: 16-bit little-endian mono samples at `VOICE_RATE`. A plain synthesiser, good enough to move a mouth. */
export async function speak(text: string): Promise<Buffer> {
  const line = text.replace(/\s+/g, ' ').trim().slice(0, TEXT_LIMIT)
  const [language = 'en'] = isChinese(line) ? ['cmn'] : (languagesOf(line) ?? [])
  // A leading blank keeps a line that begins with a dash from being read as an option.
  const engine = await createSynthesiser({
    arguments: ['-w', 'line.wav', '-v', `${language}+f4`, '-s', '155', '-p', '62', ` ${line}`],
  })
  const wave = Buffer.from(engine.FS.readFile('line.wav'))
  const rate = wave.readUInt32LE(24)
  return resample(new Int16Array(wave.buffer, wave.byteOffset + HEADER, (wave.length - HEADER) >> 1), rate)
}

function resample(samples: Int16Array, rate: number): Buffer {
  const step = rate / VOICE_RATE
  const count = Math.floor((samples.length - 1) / step)
  const speech = Buffer.alloc(Math.max(0, count) * 2)
  for (let index = 0; index < count; index++) {
    const at = index * step
    const before = Math.floor(at)
    const value = samples[before] + (samples[before + 1] - samples[before]) * (at - before)
    speech.writeInt16LE(Math.round(value), index * 2)
  }
  return speech
}
