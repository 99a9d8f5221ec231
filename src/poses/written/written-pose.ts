import { SIDES } from '../../skeleton/sides'
import type { JointAngles, SideAngles, SomeAngles } from '../body/joint-angles'
import type { PoseContact, PoseSpec } from '../solve/pose-spec'

/** One arm and leg as written (degrees). What is absent stays relaxed. */
export interface WrittenSide {
  readonly shoulder?: {
    readonly raise?: number
    /** Where the arm is raised to: 0 forwards, 90 out to her side. */
    readonly dir?: number
    readonly rotation?: number
    readonly shrug?: number
  }
  readonly elbow?: number
  /** Turns the palm down. */
  readonly forearm?: number
  /** A finger shape's name. */
  readonly hand?: string
  readonly hip?: { readonly flexion?: number; readonly abduction?: number; readonly rotation?: number }
  readonly knee?: number
  readonly ankle?: { readonly flex?: number; readonly invert?: number }
  readonly foot?: 'toes' | 'off'
}

/**
 * A pose in words that read like a description: as one is written, and as My Poses keeps it. Lengths
 * are centimetres of a 1.7 m body, angles degrees, sides her own.
 */
export interface WrittenPoseSpec {
  readonly mode: 'new' | 'none'
  readonly name: string
  /** What she says when the pose is on. */
  readonly reply: string
  /** What bears her weight; absent when she stands. */
  readonly support?: string
  readonly airborne_cm?: number
  readonly body?: { readonly turn?: number; readonly lean?: number; readonly tilt?: number }
  readonly spine?: { readonly bend?: number; readonly side?: number; readonly twist?: number }
  readonly head?: { readonly nod?: number; readonly tilt?: number; readonly turn?: number }
  readonly left?: WrittenSide
  readonly right?: WrittenSide
  /** Parts and places in snake case, the side first: "left_hand" on "right_upper_arm". */
  readonly contacts?: readonly { readonly part: string; readonly on: string; readonly gap_cm?: number }[]
  /** A felt expression, for as long as she holds the pose. */
  readonly face?: string
}

/** She lies on her back when nothing else is said (degrees of lean). */
const ON_HER_BACK = -90

/** A written pose as the solver takes it. */
export function solverForm(written: WrittenPoseSpec): PoseSpec {
  const { mode, name, reply, support = 'stand', airborne_cm = 0, contacts = [], face } = written
  const sides = { l: written.left, r: written.right }
  const each = (value: (side: WrittenSide) => string | undefined) =>
    given({ l: sides.l && value(sides.l), r: sides.r && value(sides.r) }) ?? {}
  return {
    version: 1,
    mode,
    name,
    reply,
    support,
    angles: anglesOf(written),
    // The solver itself seats her on a chair.
    contacts: contacts.filter(({ part, on }) => part !== 'seat' || on !== 'seat').map(contactOf),
    feet: each(({ foot }) => foot),
    fingers: each(({ hand }) => hand),
    airborne: airborne_cm / 100,
    ...(face && { face }),
  }
}

function anglesOf({ support, body, spine, head, left, right }: WrittenPoseSpec): SomeAngles {
  const lying = support === 'lie_back' ? { lean: ON_HER_BACK } : {}
  return (
    given({
      body: given({ ...lying, ...body }),
      spine: spine && given({ flex: spine.bend, lat: spine.side, twist: spine.twist }),
      neck: head && given({ flex: head.nod, lat: head.tilt, twist: head.turn }),
      l: left && sideOf(left),
      r: right && sideOf(right),
    }) ?? {}
  )
}

function sideOf({ shoulder, elbow, forearm, hip, knee, ankle }: WrittenSide): SomeAngles['l'] {
  return given({
    clavicle: given({ elev: shoulder?.shrug }),
    shoulder: given({ raise: shoulder?.raise, plane: shoulder?.dir, rot: shoulder?.rotation }),
    elbow: given({ flex: elbow }),
    wrist: given({ pron: forearm }),
    hip: given({ flex: hip?.flexion, abd: hip?.abduction, rot: hip?.rotation }),
    knee: given({ flex: knee }),
    ankle: given({ dorsi: ankle?.flex, inv: ankle?.invert }),
  }) satisfies { [J in keyof SideAngles]?: object } | undefined
}

/** How angles would be written. The collarbones follow her arms by themselves. */
export function inWriting({
  body,
  spine,
  neck,
  l,
  r,
}: JointAngles): Pick<WrittenPoseSpec, 'body' | 'spine' | 'head' | 'left' | 'right'> {
  const side = ({ shoulder, elbow, wrist, hip, knee, ankle }: SideAngles): WrittenSide => ({
    shoulder: { raise: shoulder.raise, dir: shoulder.plane, rotation: shoulder.rot },
    elbow: elbow.flex,
    forearm: wrist.pron,
    hip: { flexion: hip.flex, abduction: hip.abd, rotation: hip.rot },
    knee: knee.flex,
    ankle: { flex: ankle.dorsi, invert: ankle.inv },
  })
  return {
    body: { ...body },
    spine: { bend: spine.flex, side: spine.lat, twist: spine.twist },
    head: { nod: neck.flex, tilt: neck.lat, turn: neck.twist },
    left: side(l),
    right: side(r),
  }
}

/** What of a record is there at all, or nothing. */
function given<T extends object>(record: T): Partial<T> | undefined {
  const entries = Object.entries(record).filter(([, value]) => value !== undefined)
  return entries.length ? (Object.fromEntries(entries) as Partial<T>) : undefined
}

function contactOf({ part, on, gap_cm }: { part: string; on: string; gap_cm?: number }): PoseContact {
  const [, side, end] = /^(left|right)_(heel|finger)$/.exec(part) ?? []
  const style = end === 'heel' ? 'heel' : end && on === 'floor' ? 'tips' : undefined
  const place = style ? `${side}_${style === 'heel' ? 'foot' : 'hand'}` : part
  const contact = { part: placeName(place), on: placeName(on), ...(style && { style }) }
  return gap_cm === undefined ? contact : { ...contact, gap: gap_cm / 100 }
}

/** Her back and her sides are one part to lie on. */
const TRUNK = ['back', 'left_side', 'right_side']

/** "right_inner_thigh" as "innerThigh.r". */
function placeName(written: string): string {
  if (TRUNK.includes(written)) return 'trunk'
  const [, sideWord, rest] = /^(?:(left|right)_)?(.+)$/.exec(written) ?? []
  const name = (rest ?? written).replace(/_(\w)/g, (_, letter: string) => letter.toUpperCase())
  const side = SIDES.find((letter) => sideWord?.startsWith(letter))
  return side ? `${name}.${side}` : name
}
