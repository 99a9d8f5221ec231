/**
 * Teaches the lip-sync net: `npx tsx maker/lip-sync/train.ts` writes src/renderer/speech/visemes.bin.
 *   --without N   leaves the N-th voice out and only tells how well the net does on it
 * Run it when the net's shape, its sounds or its voices change. Needs flite, espeak-ng and python3, and takes some minutes.
 */
import { readFileSync, writeFileSync } from 'node:fs'
import { parseArgs } from 'node:util'
import { seeded } from '../../src/looks/seeded'
import { VISEMES } from '../../src/renderer/face/face-channels'
import {
  CONTEXT,
  HIDDEN,
  INPUTS,
  inputAt,
  layer,
  type NetWeights,
  OUTPUTS,
  readNet,
  rectify,
} from '../../src/renderer/speech/viseme-net'
import { BANDS, KnownVoice, VoiceBands, type VoiceFrame } from '../../src/renderer/speech/voice-bands'
import { type Speaker, speakAll } from './speech'

const PASSES = 14
const BATCH = 64
const RATE = 0.003
const DECAY = 1e-4
const NOISE = 0.15 // decades
const SLICE = 0.4 // seconds of speech that arrive at once
const SENTENCES_A_CALL = 4 // then the voice is new again

/** A frame of speech among its neighbours, with the shape that belongs to it. */
interface Example {
  readonly frames: readonly VoiceFrame[]
  readonly at: number
  readonly viseme: number
}

function main(): void {
  const { values } = parseArgs({ options: { without: { type: 'string' } } })
  const held = values.without === undefined ? -1 : Number(values.without)
  const sentences = readFileSync(new URL('./sentences.txt', import.meta.url), 'utf8')
    .trim()
    .split('\n')
  const voices = speakAll(sentences).map(listen)
  const net = train(voices.flatMap((examples, i) => (i === held ? [] : examples)))
  voices.forEach((examples, i) => {
    console.log(
      `voice ${i}${i === held ? ', never heard' : ''}: ${Math.round(100 * accuracy(net, examples))} % right`,
    )
  })
  if (held >= 0) return
  const layers = [net.hidden, net.hiddenBias, net.output, net.outputBias]
  const bytes = Buffer.concat(layers.map((values) => Buffer.from(new Float32Array(values).buffer)))
  writeFileSync(new URL('../../src/renderer/speech/visemes.bin', import.meta.url), bytes)
}

/** Hears a speaker the way the page will: in slices, getting to know the voice meanwhile. */
function listen(speaker: Speaker): Example[] {
  let voice = new KnownVoice()
  return speaker.flatMap(({ pcm, rate, shapes }, i) => {
    if (i % SENTENCES_A_CALL === 0) voice = new KnownVoice()
    const bands = new VoiceBands(rate, voice)
    const frames: VoiceFrame[] = []
    const slice = Math.round(SLICE * rate)
    for (let at = 0; at < pcm.length; at += slice) frames.push(...bands.process(pcm.subarray(at, at + slice)))
    return frames.flatMap(({ time, voiced }, at) => {
      const viseme = VISEMES.indexOf(shapes.find(({ end }) => time < end)?.viseme ?? 'sil')
      return voiced ? [{ frames, at, viseme }] : []
    })
  })
}

/** Adam over small batches; every pass hears the voices with other throats, rooms and noise. */
function train(examples: Example[]): NetWeights {
  const random = seeded(1)
  const net = freshNet(random)
  const layers = [net.hidden, net.hiddenBias, net.output, net.outputBias]
  const gradients = layers.map((values) => new Float32Array(values.length))
  const means = layers.map((values) => new Float32Array(values.length))
  const squares = layers.map((values) => new Float32Array(values.length))
  const input = new Float32Array(INPUTS)
  const hidden = new Float32Array(HIDDEN)
  const scores = new Float32Array(OUTPUTS)
  let steps = 0
  for (let pass = 0; pass < PASSES; pass++) {
    const pace = RATE * (1 - pass / PASSES) + RATE / 30
    shuffle(examples, random)
    let disguise = disguiseOf(random)
    examples.forEach((example, i) => {
      disguise(inputAt(example.frames, example.at, input))
      layer(input, net.hidden, net.hiddenBias, hidden)
      rectify(hidden)
      layer(hidden, net.output, net.outputBias, scores)
      learn(net, gradients, input, hidden, scores, example.viseme)
      if ((i + 1) % BATCH !== 0) return
      steps++
      layers.forEach((values, l) => {
        step(values, gradients[l], means[l], squares[l], pace, steps)
      })
      disguise = disguiseOf(random)
    })
  }
  return net
}

/** Adds what one example asks of the weights. */
function learn(
  net: NetWeights,
  [toHidden, toHiddenBias, toOutput, toOutputBias]: readonly Float32Array[],
  input: Float32Array,
  hidden: Float32Array,
  scores: Float32Array,
  viseme: number,
): void {
  logSoftmax(scores)
  const miss = scores.map((score, i) => Math.exp(score) - (i === viseme ? 1 : 0))
  for (let j = 0; j < HIDDEN; j++) {
    const active = hidden[j]
    if (active === 0) continue
    let back = 0
    for (let k = 0, at = j * OUTPUTS; k < OUTPUTS; k++, at++) {
      back += miss[k] * net.output[at]
      toOutput![at] += active * miss[k]
    }
    toHiddenBias![j] += back
    for (let i = 0, at = j; i < INPUTS; i++, at += HIDDEN) toHidden![at] += input[i] * back
  }
  for (let k = 0; k < OUTPUTS; k++) toOutputBias![k] += miss[k]
}

function step(
  values: Float32Array,
  gradient: Float32Array,
  mean: Float32Array,
  square: Float32Array,
  pace: number,
  steps: number,
): void {
  const meanScale = 1 - 0.9 ** steps
  const squareScale = 1 - 0.999 ** steps
  for (let i = 0; i < values.length; i++) {
    const g = gradient[i] / BATCH
    mean[i] = 0.9 * mean[i] + 0.1 * g
    square[i] = 0.999 * square[i] + 0.001 * g * g
    const move = mean[i] / meanScale / (Math.sqrt(square[i] / squareScale) + 1e-8)
    values[i] -= pace * (move + DECAY * values[i])
  }
  gradient.fill(0)
}

/** Another throat (bands stretched), another room (a slow wave over the bands) and noise. */
function disguiseOf(random: () => number): (input: Float32Array) => void {
  const stretch = 0.88 + 0.24 * random()
  const waves = 0.5 + 1.5 * random()
  const phase = 2 * Math.PI * random()
  const height = 0.4 * random()
  const copy = new Float32Array(BANDS)
  return (input) => {
    for (let start = 0; start < INPUTS; start += BANDS) {
      copy.set(input.subarray(start, start + BANDS))
      for (let band = 0; band < BANDS; band++) {
        const from = Math.min(BANDS - 1.001, band * stretch)
        const low = Math.floor(from)
        const value = copy[low] + (copy[low + 1] - copy[low]) * (from - low)
        const room = height * Math.sin((Math.PI * waves * band) / BANDS + phase)
        input[start + band] = value + room + NOISE * (random() + random() + random() - 1.5) * 2
      }
    }
  }
}

function freshNet(random: () => number): NetWeights {
  const net = readNet(new ArrayBuffer(4 * (INPUTS * HIDDEN + HIDDEN + HIDDEN * OUTPUTS + OUTPUTS)))
  const fill = (values: Float32Array, inputs: number): void => {
    for (let i = 0; i < values.length; i++) values[i] = (random() * 2 - 1) * Math.sqrt(6 / inputs)
  }
  fill(net.hidden, INPUTS)
  fill(net.output, 6 * HIDDEN)
  return net
}

function accuracy(net: NetWeights, examples: readonly Example[]): number {
  const input = new Float32Array(INPUTS)
  const hidden = new Float32Array(HIDDEN)
  const scores = new Float32Array(OUTPUTS)
  let right = 0
  let asked = 0
  for (const { frames, at, viseme } of examples) {
    if (viseme === 0 || at < CONTEXT) continue
    layer(inputAt(frames, at, input), net.hidden, net.hiddenBias, hidden)
    rectify(hidden)
    layer(hidden, net.output, net.outputBias, scores)
    asked++
    if (scores.indexOf(Math.max(...scores)) === viseme) right++
  }
  return right / asked
}

/** Turns scores into the logarithms of probabilities. */
function logSoftmax(scores: Float32Array): void {
  const highest = Math.max(...scores)
  let sum = 0
  for (const score of scores) sum += Math.exp(score - highest)
  const shift = highest + Math.log(sum)
  for (let i = 0; i < scores.length; i++) scores[i] -= shift
}

function shuffle<T>(items: T[], random: () => number): void {
  for (let i = items.length - 1; i > 0; i--) {
    const j = Math.floor(random() * (i + 1))
    const swap = items[i]
    items[i] = items[j]
    items[j] = swap
  }
}

main()
