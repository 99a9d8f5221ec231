/*
 * Checks the clip codec from both ends. Generated clips go through the encoder and back to show
 * how much precision and size they keep, while files assembled byte by byte reach decoder paths
 * with chosen numbers. The remaining tests expect named errors for flawed input and, for
 * pseudo-random damage, either such an error or a clip of finite numbers.
 */
import { Matrix4, Quaternion, Vector3 } from 'three'
import { describe, expect, it } from 'vitest'
import { encodeMotionClip } from '../../maker/motion/compact'
import type { ClipPack } from './clip'
import { decodeMotionClip } from './motion-codec'

/** A file put together by hand. `values` are stored 16-bit numbers, `tail` what follows them. */
function file(change: {
  header?: object
  clip?: object
  flags?: number[]
  precisions?: number[]
  /**
   * One entry for each bone whose flag has bit 8, in bone order; other bones take none.
   */
  references?: number[]
  rotations?: number[]
  translations?: number[]
  tail?: number[]
}): Uint8Array {
  const header = new TextEncoder().encode(
    JSON.stringify({
      format: 'cmo',
      version: 2,
      frameCount: 2,
      quatStep: 1 / 64,
      posStep: 0.01,
      clip: { version: 1, id: 'made', frames: null, bones: ['a'], fps: 30, ...change.clip },
      ...change.header,
    }),
  )
  // All low bytes come before all high bytes: [20, 400] becomes 20, 144, 0, 1.
  const planes = (values: number[]) => [...values.map((v) => v & 255), ...values.map((v) => v >> 8)]
  const flags = change.flags ?? [0]
  // The default rotation is the identity: a stored 128 is zigzag for 64, and 64 steps of 1/64 make
  // w = 1. The defaults suit one still bone, so tests with more bones or changing tracks supply
  // their own values.
  return Uint8Array.from([
    ...new TextEncoder().encode('CMO2'),
    ...[0, 8, 16, 24].map((shift) => (header.length >> shift) & 255),
    ...header,
    ...flags,
    ...(change.precisions ?? flags.map(() => 0)),
    ...(change.references ?? []),
    ...planes(change.rotations ?? [0, 0, 0, 128]),
    ...planes(change.translations ?? [0, 0, 0]),
    ...(change.tail ?? []),
  ])
}

/** Bones that turn all the way round, one of them mirrored, and one that keeps still. */
function spinning(frames: number): ClipPack {
  const bones = ['root.x', 'spine_01.x', 'mirrored', 'still']
  const axis = new Vector3(0.3, 1, -0.4).normalize()
  return {
    version: 1,
    id: 'spin',
    frames: Array.from({ length: frames }, (_, f) =>
      bones.flatMap((_, b) => {
        // The first three bones make two, four and six full turns over the clip.
        const t = b === 3 ? 0 : (f / frames) * Math.PI * 4 * (b + 1)
        const turn = new Quaternion().setFromAxisAngle(axis, t)
        const m = new Matrix4().compose(
          new Vector3(Math.sin(t), 1 + b, 0.2 * Math.cos(t)),
          turn,
          new Vector3(1, 1, 1),
        )
        // Scaling from the right negates the rotation part and leaves the translation as it was.
        if (b === 2) m.scale(new Vector3(-1, -1, -1))
        // Three.js stores columns first; once transposed, the first twelve elements are the 3x4
        // rows, with the translation at 3, 7 and 11.
        return m.transpose().elements.slice(0, 12)
      }),
    ),
    bones,
    fps: 30,
    loop: true,
    retargeting: { forwardSpeed: 1.2 },
  }
}

describe('compact clips', () => {
  it('keep the clip to their own precision, at a quarter of the size or less', () => {
    const pack = spinning(90)
    const bytes = encodeMotionClip(pack)
    const clip = decodeMotionClip(bytes)
    const error = clip.frames.flatMap((frame, f) =>
      Array.from(frame, (v, k) => Math.abs(v - pack.frames[f][k])),
    )
    expect(Math.max(...error)).toBeLessThan(5e-4)
    // Comparing key lists also checks their order, which the object comparison below ignores.
    expect(Object.keys(clip)).toEqual(Object.keys(pack))
    expect({ ...clip, frames: [] }).toEqual({ ...pack, frames: [] })
    const json = JSON.stringify(pack, (_, v) => (typeof v === 'number' ? Math.round(v * 1e5) / 1e5 : v))
    expect(bytes.length).toBeLessThan(json.length / 4)
  })

  it('carry a bone on the bone it is relative to, whatever their order', () => {
    // c rides on a, and a on b: one metre up each, b turned a quarter about z.
    const up = [0, 200, 0]
    // A stored 200 means 100 steps of 0.01, one metre. The 90s give z = w = 45/64, not quite unit
    // length, but the decoder normalises that to an exact quarter turn. So b must be placed first,
    // then a, then c.
    const clip = decodeMotionClip(
      file({
        clip: { bones: ['a', 'b', 'c'] },
        flags: [8, 0, 8],
        references: [1, 0],
        rotations: [0, 0, 0, 128, 0, 0, 90, 90, 0, 0, 0, 128],
        translations: [...up, ...up, ...up],
      }),
    )
    const places = [0, 12, 24].map((at) =>
      [3, 7, 11].map((k) => Math.round(clip.frames[1][at + k] * 1e5) / 1e5),
    )
    expect(places).toEqual([
      [-1, 1, 0],
      [0, 1, 0],
      [-2, 1, 0],
    ])
  })

  it('predict along a line and escape what 16 bits cannot hold', () => {
    // Stored 20 and 4 are corrections of 10 and 2; after 10 and 12 the line itself predicts 14 and
    // 16. The tail's varint is 113 · 128 + 4 · 16384 = 80000, zigzag for 40000 steps or 400
    // metres.
    const clip = decodeMotionClip(
      file({
        header: { frameCount: 4 },
        flags: [2],
        // x: 10 12 14 16; y: a jump of 40000; z: still
        translations: [20, 4, 0, 0, 0xffff, 0, 0, 0, 0, 0, 0, 0],
        tail: [0x80, 0xf1, 0x04],
      }),
    )
    expect(clip.frames.map((frame) => Math.round(frame[3] * 100))).toEqual([10, 12, 14, 16])
    expect(clip.frames.map((frame) => Math.round(frame[7]))).toEqual([400, 400, 400, 400])
  })

  it('refuse to hold a scaled bone', () => {
    const pack = spinning(3)
    // Only the first row of the first bone's rotation grows, so the error must name that bone.
    const frames = pack.frames.map((frame) => Array.from(frame, (v, k) => (k < 3 ? v * 1.1 : v)))
    expect(() => encodeMotionClip({ ...pack, frames })).toThrow('root.x is scaled or sheared')
  })

  // Each row breaks one rule and names the reason expected. The size row keeps bones and frames
  // within their own limits, but their product, 2,000,000, exceeds 2 ** 20. The translation row
  // escapes to exactly 10000 metres, which the exclusive limit refuses.
  it.each<[string, unknown]>([
    ['not bytes', 'CMO2'],
    ['truncated', new Uint8Array(7)],
    ['magic', new Uint8Array(8)],
    ['header length', file({}).subarray(0, 60)],
    ['header', file({}).map((byte, k) => (k === 20 ? 0xff : byte))],
    ['version', file({ header: { version: 3 } })],
    ['frame count', file({ header: { frameCount: 1.5 } })],
    ['steps', file({ header: { quatStep: 0.02 } })],
    ['bones', file({ clip: { bones: [1] } })],
    ['size', file({ header: { frameCount: 10000 }, clip: { bones: Array(200).fill('a') } })],
    ['flags', file({ flags: [32] })],
    ['varint', file({ flags: [8], references: [255, 255, 255, 255, 255] })],
    ['reference', file({ flags: [8], references: [0] })],
    ['reference loop', file({ clip: { bones: ['a', 'b'] }, flags: [8, 8], references: [1, 0] })],
    ['truncated', file({ flags: [1] })],
    ['translation', file({ translations: [0xffff, 0, 0], tail: [0x80, 0x89, 0x7a] })],
    ['quaternion', file({ rotations: [0, 0, 0, 0] })],
    ['trailing bytes', file({ tail: [0] })],
  ])('refuse a flawed file: %s', (reason, bytes) => {
    expect(() => decodeMotionClip(bytes as Uint8Array)).toThrow(`Invalid motion clip (${reason})`)
  })

  it('survive thousands of damaged files', () => {
    const good = encodeMotionClip(spinning(40))
    // A fixed seed repeats the same damage on every run, so a round number found in `strange` can
    // be reproduced.
    let seed = 7
    const random = (below: number) => {
      seed = (seed * 48271) % 0x7fffffff
      return seed % below
    }
    const strange: unknown[] = []
    let refused = 0
    for (let round = 0; round < 4000; round++) {
      // Every fourth round also cuts the file short. `slice` copies, so `good` stays whole for
      // later rounds, and writes past a shortened end have no effect.
      const bytes = good.slice(0, round % 4 ? good.length : random(good.length))
      // Half of the damage goes to the lengths, header and flags, where it does most.
      for (let k = random(4); k >= 0; k--) bytes[random(round % 2 ? bytes.length : 400)] = random(256)
      try {
        const clip = decodeMotionClip(bytes)
        // Damage may still decode to a valid clip; that passes as long as its numbers are finite.
        if (!clip.frames.every((frame) => frame.every(Number.isFinite))) strange.push(round)
      } catch (error) {
        refused++
        if (!/^Invalid motion clip \(/.test((error as Error).message)) strange.push(error)
      }
    }
    expect(strange).toEqual([])
    // Guards against damage too mild to exercise the checks.
    expect(refused).toBeGreaterThan(1000)
  })
})
