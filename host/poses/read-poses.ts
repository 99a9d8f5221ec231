import { readFileSync } from 'node:fs'
import type { WrittenPoseSpec, WrittenSide } from '../../src/poses/written/written-pose'

/**
 * What a part does to others instead of holding her in some way: "bends" leaves a hand or a foot where it is put, and
 * "turns hands" an arm where it is told to be; "lets go" is done before the same arm does anything else, and "mirrors"
 * turns the pose round that she is in, and "adds" goes on top of what she does. "folds" bends an arm where it points.
 */
const ONLY = ['bends', 'turns hands', 'folds', 'lets go', 'mirrors', 'adds'] as const
type Only = (typeof ONLY)[number]

/** What a pose is made of; a part of one leaves the rest of her as it is. */
export type PosePart = Omit<Partial<WrittenPoseSpec>, 'mode' | 'name' | 'left' | 'right'> & {
  readonly sides: Readonly<Record<'left' | 'right', WrittenSide>>
  /** The side that words name for it as it is written; her right one when absent. */
  readonly named?: 'left'
  /** It shows a feeling: told beside something else, only its face is meant. */
  readonly isFeeling?: true
  /** A sign of her hands, which she gives as well where she sits; any other pose by its name has legs of its own. */
  readonly isSign?: true
  /** Her eyes are on the viewer, however she is turned. */
  readonly looksHere?: true
  /** Her face is towards this hand, wherever her arm points. */
  readonly looksAt?: 'left' | 'right'
  /** So far to her left of the viewer she looks, however she is turned there (degrees). */
  readonly looksAside?: number
  /** So far she turns to her left for it to be seen, unless she is turned already (degrees). */
  readonly aside?: number
  readonly only?: Only
  /** What bears her for it where nothing else is told. */
  readonly seat?: string
  /** The part whose legs are meant in its place where she sits already, by what bears her. */
  readonly instead?: Readonly<Partial<Record<string, string>>>
  /** It was written for her other side. */
  readonly isMirrored?: boolean
}

/** A pose, or a part of one, with what people say who want it. */
export interface KnownPose {
  readonly name: string
  readonly said: readonly string[]
  readonly part: PosePart
}

type Numbers = Record<string, number>

/** Where the words of an arm or a leg belong. */
const LIMBS: Readonly<Record<string, (value: number) => WrittenSide>> = {
  raise: (raise) => ({ shoulder: { raise } }),
  dir: (dir) => ({ shoulder: { dir } }),
  rotation: (rotation) => ({ shoulder: { rotation } }),
  shrug: (shrug) => ({ shoulder: { shrug } }),
  elbow: (elbow) => ({ elbow }),
  forearm: (forearm) => ({ forearm }),
  flexion: (flexion) => ({ hip: { flexion } }),
  abduction: (abduction) => ({ hip: { abduction } }),
  turnout: (rotation) => ({ hip: { rotation } }),
  knee: (knee) => ({ knee }),
  ankle: (flex) => ({ ankle: { flex } }),
  invert: (invert) => ({ ankle: { invert } }),
}

/**
 * The poses of a file of this folder: "# " and a name, what people say, parted by slashes, and then how she holds
 * herself, line by line. `known-poses.txt` tells how. Throws for a line that it can't read, and says which.
 */
export function readPoses(file: string): readonly KnownPose[] {
  const [, ...sections] = readFileSync(new URL(file, import.meta.url), 'utf8').split(/^# /m)
  return sections.map((section) => {
    const [name, said, ...lines] = section.split('\n').map((line) => line.trim())
    const part = lines.filter(Boolean).map(readLine)
    return { name, said: said.split(' / '), part: part.reduce(joined, { sides: { left: {}, right: {} } }) }
  })
}

/** What two lines tell together; the later one has the last word. */
function joined<Told extends object>(under: Told, over: Told): Told {
  const all: Record<string, unknown> = Object.fromEntries(Object.entries(under))
  for (const [key, value] of Object.entries(over)) {
    const own = all[key]
    if (Array.isArray(own)) all[key] = [...own, ...value]
    else all[key] = own && typeof value === 'object' ? joined(own, value) : value
  }
  return all as Told
}

function readLine(line: string): PosePart {
  const [, key = '', value = ''] = /^([a-z_ ]+): (.+)$/.exec(line) ?? []
  const [, which, limb] = /^(?:(left|right) )?(arm|leg)s?$/.exec(key) ?? []
  if (limb) {
    const own = value.split(', ').map(readLimb).reduce(joined, {})
    const none = {}
    return { sides: { left: which === 'right' ? none : own, right: which === 'left' ? none : own } }
  }
  const sides = { left: {}, right: {} }
  const [, seat] = /^on (\w+)$/.exec(key) ?? []
  if (seat) return { sides, instead: { [seat]: value } }
  switch (key) {
    case 'says':
      return { sides, reply: value }
    case 'feeling':
      return { sides, face: value, isFeeling: true }
    case 'sign':
      return { sides, isSign: true }
    case 'looks':
      if (Number(value)) return { sides, looksAside: Number(value) }
      return { sides, ...(value === 'hand' ? { looksAt: 'right' } : { looksHere: true }) }
    case 'only': {
      const only = ONLY.find((one) => one === value)
      if (!only) break
      return { sides, only }
    }
    case 'face':
    case 'seat':
    case 'named':
    case 'support':
      return { sides, [key]: value }
    case 'aside':
      return { sides, aside: Number(value) }
    case 'high':
      return { sides, airborne_cm: Number(value) }
    case 'body':
    case 'spine':
    case 'head':
      return { sides, [key]: numbers(value, line) }
    case 'touching':
      return { sides, contacts: value.split(', ').map(readContact) }
  }
  throw new Error(`Nobody knows how to pose "${line}".`)
}

function readLimb(words: string): WrittenSide {
  const [name, value] = words.split(' ')
  if (name === 'hand') return { hand: value }
  if (name === 'foot' && (value === 'toes' || value === 'off')) return { foot: value }
  const put = Object.hasOwn(LIMBS, name) && Number.isFinite(Number(value)) ? LIMBS[name] : null
  if (!put) throw new Error(`No arm and no leg does "${words}".`)
  return put(Number(value))
}

function numbers(value: string, line: string): Numbers {
  const entries = value.split(', ').map((words) => words.split(' '))
  if (entries.some(([, number]) => !Number.isFinite(Number(number))))
    throw new Error(`Nobody knows how to pose "${line}".`)
  return Object.fromEntries(entries.map(([name, number]) => [name, Number(number)]))
}

/** "left hand on right upper arm 3 cm off". */
function readContact(words: string): NonNullable<WrittenPoseSpec['contacts']>[number] {
  const [, part, on, gap] = /^(.+?) on (.+?)(?: (\d+) cm off)?$/.exec(words) ?? []
  if (!part || !on) throw new Error(`Nothing touches anything in "${words}".`)
  const place = { part: part.replaceAll(' ', '_'), on: on.replaceAll(' ', '_') }
  return gap ? { ...place, gap_cm: Number(gap) } : place
}
