import type { Sound } from '../../maker/lip-sync/speech'
import type { Viseme } from '../../src/renderer/face/face-channels'
import type { MouthFrame } from './watch'

/** Shares from 0 to 1, and how late her mouth is in ms. */
export interface Score {
  /** p, b and m in which her lips met. */
  readonly shut: number
  /** f and v in which her lower lip was at her teeth. */
  readonly bitten: number
  /** Frames of speech with a shape of the right kind. */
  readonly right: number
  /** Frames of speech with shut lips that belong to no p, b or m. */
  readonly falselyShut: number
  /** Frames of round vowels with a round mouth. */
  readonly round: number
  readonly late: number
}

/** Shapes that a lip reader can't tell apart. */
const KINDS: Readonly<Record<Viseme, string>> = {
  sil: 'rest',
  PP: 'shut',
  FF: 'bitten',
  TH: 'narrow',
  DD: 'narrow',
  kk: 'narrow',
  SS: 'narrow',
  nn: 'narrow',
  CH: 'pursed',
  RR: 'pursed',
  aa: 'open',
  E: 'spread',
  ih: 'spread',
  oh: 'round',
  ou: 'round',
}

const MET = 0.5 // mm between lips that look shut
/** Where the lips are in an f: the lower one no lower, the upper one no lower than this, mm. */
const BITTEN = { lower: -1.5, upper: 0.9 }

/** A sentence's true sounds, and what her mouth did. */
interface Watched {
  readonly sounds: readonly Sound[]
  readonly frames: readonly MouthFrame[]
}

export function score(watched: readonly Watched[]): Score {
  const sounds = watched.flatMap(({ sounds, frames }) =>
    sounds.map((sound) => ({ sound, frames: frames.filter(({ time }) => within(sound, time)) })),
  )
  const of = (...visemes: Viseme[]) => sounds.filter(({ sound }) => visemes.includes(sound.viseme))
  const spoken = sounds.filter(({ sound }) => sound.viseme !== 'sil')
  const framesOf = (some: typeof sounds) =>
    some.flatMap(({ sound, frames }) => frames.map((frame) => ({ sound, frame })))
  return {
    shut: share(of('PP'), ({ frames }) => frames.some(met)),
    bitten: share(of('FF'), ({ frames }) => frames.some(bitten)),
    right: share(framesOf(spoken), ({ sound, frame }) => KINDS[sound.viseme] === KINDS[frame.viseme]),
    falselyShut: share(
      framesOf(spoken),
      ({ sound, frame }) => sound.viseme !== 'PP' && frame.viseme === 'PP' && met(frame),
    ),
    round: share(framesOf(of('oh', 'ou')), ({ frame }) => KINDS[frame.viseme] === 'round'),
    late: lateness(watched),
  }
}

const within = ({ start, end }: Sound, time: number) => time >= start && time < end
const met = ({ lips }: MouthFrame) => lips.upper - lips.lower <= MET
const bitten = ({ lips }: MouthFrame) => lips.lower >= BITTEN.lower && lips.upper >= BITTEN.upper

function share<T>(items: readonly T[], fits: (item: T) => boolean): number {
  return items.filter(fits).length / items.length
}

/** By how many ms her shapes have to be moved to fit the sounds best. */
function lateness(watched: readonly Watched[]): number {
  let best = { fit: 0, shift: 0 }
  for (let shift = -0.08; shift <= 0.08; shift += 0.005) {
    let fit = 0
    for (const { sounds, frames } of watched)
      for (const { time, viseme } of frames) {
        const sound = sounds.find((one) => within(one, time - shift))
        if (sound && sound.viseme !== 'sil' && KINDS[sound.viseme] === KINDS[viseme]) fit++
      }
    if (fit > best.fit) best = { fit, shift }
  }
  return Math.round(1000 * best.shift)
}
