import { Float32BufferAttribute, type Mesh } from 'three'
import type { AppearancePack } from '../options/appearance-packs'
import type { LookSelection } from '../options/look-selection'
import type { FaceDelta } from '../options/sculpted-face'
import type { Avatar3D } from '../renderer/avatar3d'
import { driveMorph } from '../renderer/face/bind-face'
import type { ChannelTarget } from '../renderer/face/face-channels'
import type { AvatarFace as Face, FeltExpression } from '../renderer/slots'
import { unit } from '../skeleton/easing'
import { materialsOf } from '../skin/materials-of'

const MOST_SCULPTS = 4
const CHANNELS: ReadonlySet<unknown> = new Set([
  'portraitSmile',
  'portraitLaugh',
  'portraitGrin',
  'portraitJaw',
])

/** Milliseconds. */
const EASE = 75
const LONGEST_STEP = 100
const REACTION = Object.freeze({ lasts: 4500, rises: 240, falls: 450, weight: 0.9 })

const USUAL_STRENGTH = 0.7
/** What speech leaves of a sculpt. */
const SPOKEN = 0.12
/** Both corners of her mouth together have to smile this much before the sculpt takes over, and how fast it does. */
const TAKEOVER = Object.freeze({ from: 0.52, slope: 1.8, most: 0.85 })
/** From here on a sculpt has the whole mouth, and what the speech rig does with it would come on top. */
const CLAIMS_MOUTH = 0.2
const SPEECH_SHAPES = ['mouthSmileLeft', 'mouthSmileRight', 'jawOpen']

interface Reaction {
  readonly channel: string
  readonly start: number
  readonly end: number
}

/** What the face layer needs of the appearance. */
interface FaceReader {
  decodeFace(bytes: ArrayBuffer): FaceDelta[]
}

/** Whole expressions that a sculptor made for this very face, as morphs that the graphics card moves. */
export class AvatarFace implements Face {
  /** The sculpts that are there, with how far each shows now. */
  private readonly shown = new Map<string, number>()
  private reaction: Reaction | null = null
  /** Time of the last frame; 0 before the first. */
  private at = 0
  private isHeld = false

  constructor(
    private readonly avatar: Pick<Avatar3D, 'channels' | 'drivenMorphs' | 'disposed'>,
    private readonly appearance: FaceReader,
  ) {}

  /** Takes a pack's sculpts. When one of them is broken, those before it stay. */
  async load(
    { facialRig }: Pick<AppearancePack, 'facialRig'>,
    read: (file: string) => Promise<ArrayBuffer>,
  ): Promise<void> {
    if (!facialRig) return
    if (!Array.isArray(facialRig) || facialRig.length > MOST_SCULPTS) throw new Error('Invalid facial rig.')
    for (const { channel, file } of facialRig) {
      if (!CHANNELS.has(channel)) throw new Error('Unknown facial channel.')
      if (this.shown.has(channel)) continue
      const deltas = this.appearance.decodeFace(await read(file))
      if (this.avatar.disposed) return
      this.avatar.channels.set(
        channel,
        deltas.map((delta) => this.append(channel, delta)),
      )
      this.shown.set(channel, 0)
    }
  }

  /** Lets the sculpts take over this frame's weights where they are meant, and eases them in and out. */
  expression(
    weights: Map<string, number>,
    { expression, expressionStrength }: LookSelection,
    speaking: boolean,
    now: number,
    felt: FeltExpression,
  ): void {
    if (!this.shown.size) return
    const raise = (channel: string, weight: number) =>
      weights.set(channel, Math.max(weights.get(channel) ?? 0, weight))
    if (expression === 'happy') {
      const strength = unit(Number(expressionStrength ?? USUAL_STRENGTH))
      raise('portraitSmile', strength * (1 - unit(felt.presence)))
    }
    if (!expression || expression === 'neutral') this.followSmile(weights)
    if (this.reaction) {
      const { channel, start, end } = this.reaction
      if (now >= end) this.reaction = null
      else {
        const envelope = Math.min(1, (now - start) / REACTION.rises, (end - now) / REACTION.falls)
        raise(channel, REACTION.weight * Math.max(0, envelope))
      }
    }
    this.ease(weights, speaking, now)
  }

  hold(): { resume(): void } {
    const before = [...this.shown]
    this.isHeld = true
    return {
      resume: () => {
        this.isHeld = false
        for (const [channel, weight] of before) this.shown.set(channel, weight)
      },
    }
  }

  /** Lets her laugh, or smile, for a few seconds. False when her face has no such sculpt. */
  react(kind: string, now: number): boolean {
    const channel = kind === 'laugh' ? 'portraitLaugh' : 'portraitSmile'
    if (!this.shown.has(channel)) return false
    this.reaction = { channel, start: now, end: now + REACTION.lasts }
    return true
  }

  /** A broad smile of the usual kind goes over into the sculpted one. */
  private followSmile(weights: Map<string, number>): void {
    const smile = 2 * Math.max(weights.get('mouthSmileLeft') ?? 0, weights.get('mouthSmileRight') ?? 0)
    if (smile <= TAKEOVER.from) return
    weights.set('portraitSmile', Math.min(TAKEOVER.most, (smile - TAKEOVER.from) * TAKEOVER.slope))
  }

  private ease(weights: Map<string, number>, speaking: boolean, now: number): void {
    const elapsed = this.at ? Math.min(LONGEST_STEP, Math.max(0, now - this.at)) : 0
    const step = this.isHeld ? 1 : 1 - Math.exp(-elapsed / EASE)
    this.at = now
    let claimed = false
    for (const [channel, before] of this.shown) {
      // Her jaw belongs to speech alone.
      const asked = channel === 'portraitJaw' ? 0 : (weights.get(channel) ?? 0) * (speaking ? SPOKEN : 1)
      const weight = before + (asked - before) * step
      this.shown.set(channel, weight)
      weights.set(channel, weight)
      claimed ||= weight > CLAIMS_MOUTH
    }
    if (claimed) for (const shape of SPEECH_SHAPES) weights.delete(shape)
  }

  /** Adds a sculpt to a mesh as its last morph, which the face drives from now on. */
  private append(channel: string, { mesh, indices, deltas, normals }: FaceDelta): ChannelTarget {
    const { geometry } = mesh
    if (!geometry.morphTargetsRelative) throw new Error('Facial rig requires relative morphs.')
    const { count } = geometry.attributes.position
    const { position: positions = [], normal: turns = [] } = geometry.morphAttributes
    Object.assign(geometry.morphAttributes, { position: positions, normal: turns })
    while (turns.length < positions.length) turns.push(spreadOut('', count, indices, undefined))
    const index = positions.length
    positions.push(spreadOut(channel, count, indices, deltas))
    turns.push(spreadOut(channel, count, indices, normals))
    renewMorphs(mesh, channel)
    const target = { mesh, index }
    driveMorph(this.avatar.drivenMorphs, target)
    return target
  }
}

/** One offset for every vertex of a mesh, zero wherever the sculpt leaves it alone. */
function spreadOut(
  name: string,
  count: number,
  indices: Uint32Array,
  offsets: Float32Array | undefined,
): Float32BufferAttribute {
  const attribute = new Float32BufferAttribute(new Float32Array(count * 3), 3)
  attribute.name = name
  if (offsets) {
    indices.forEach((vertex, i) => {
      attribute.setXYZ(vertex, offsets[3 * i], offsets[3 * i + 1], offsets[3 * i + 2])
    })
  }
  return attribute
}

/** The library counts a mesh's morphs anew, and forgets their names and how far they show. */
function renewMorphs(mesh: Mesh, added: string): void {
  const { morphTargetInfluences: weights = [], morphTargetDictionary: names } = mesh
  mesh.updateMorphTargets()
  mesh.morphTargetDictionary = { ...names, [added]: weights.length }
  weights.forEach((weight, i) => {
    mesh.morphTargetInfluences![i] = weight
  })
  for (const material of materialsOf(mesh)) material.needsUpdate = true
}
