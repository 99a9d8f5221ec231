/*
 * Checks how sculpted expressions are hung on a mesh and how their weights move from frame to
 * frame. A builder loads made-up sculpts into a three-vertex mesh through the real layer, and its
 * runner feeds that layer frames on a made-up clock. The layer keeps weights and time between
 * runs, so the order of runs within a test matters.
 */
import { BufferGeometry, Float32BufferAttribute, Mesh } from 'three'
import { describe, expect, it } from 'vitest'
import type { Avatar3D } from '../renderer/avatar3d'
import { AvatarFace } from './avatar3d-face'

/**
 * With a presence of 0, a happy look keeps its full strength.
 */
const STILL = { channels: {}, presence: 0 }

async function face(channels: readonly string[] = ['portraitSmile', 'portraitJaw']) {
  const geometry = new BufferGeometry().setAttribute('position', new Float32BufferAttribute(9, 3))
  // Without relative morphs the layer refuses to append a sculpt.
  geometry.morphTargetsRelative = true
  const blink = new Float32BufferAttribute(new Float32Array(9), 3)
  geometry.morphAttributes.position = [blink]
  const mesh = new Mesh(geometry)
  mesh.morphTargetDictionary = { eyeBlinkLeft: 0 }
  mesh.morphTargetInfluences = [0.4]
  const avatar = { channels: new Map(), drivenMorphs: new Map(), disposed: false } as unknown as Avatar3D
  // Moves only the last vertex, one unit up.
  const delta = { mesh, indices: Uint32Array.of(2), deltas: Float32Array.of(0, 1, 0) }
  const layer = new AvatarFace(avatar, { decodeFace: () => [delta] })
  const facialRig = channels.map((channel) => ({ channel, file: `${channel}.json` }))
  await layer.load({ facialRig }, async () => new ArrayBuffer(0))
  /** Runs so many frames of 25 ms and gives the last one's weights. */
  const run = (frames: number, asked: Record<string, number>, look = {}, speaking = false) => {
    let weights = new Map<string, number>()
    for (let frame = 1; frame <= frames; frame++) {
      weights = new Map(Object.entries(asked))
      // The layer rewrites this map in place. Each run starts again at 25 ms; a clock that jumps
      // back counts as no time passed, so a later run's first frame eases nothing.
      layer.expression(weights, look, speaking, frame * 25, STILL)
    }
    return weights
  }
  return { avatar, mesh, layer, run }
}

it('hangs a sculpt on the mesh once, after its own shapes, which keep their weights', async () => {
  const { mesh, avatar } = await face(['portraitSmile', 'portraitSmile'])
  // The mesh's own shape has no normals, so a zero one is put in to keep both lists in step.
  const { position = [], normal = [] } = mesh.geometry.morphAttributes
  expect([position.length, normal.length, position[1].getY(2)]).toEqual([2, 2, 1])
  expect(mesh.morphTargetDictionary).toEqual({ eyeBlinkLeft: 0, portraitSmile: 1 })
  expect(mesh.morphTargetInfluences).toEqual([0.4, 0])
  expect(avatar.channels.get('portraitSmile')).toEqual([{ mesh, index: 1 }])
  expect(avatar.drivenMorphs.get(mesh)).toEqual(new Set([1]))
})

describe('a sculpted smile', () => {
  // For the broad smile, 2 × 0.5 = 1 and (1 − 0.52) × 1.8 = 0.864, capped at 0.85. The faint one
  // gives 0.4, below 0.52.
  it.each([
    ['takes over from a broad one', { mouthSmileLeft: 0.5 }, {}, false, 0.85],
    ['leaves a faint one alone', { mouthSmileLeft: 0.2 }, {}, false, 0],
    ['shows with a happy look', {}, { expression: 'happy', expressionStrength: '0.6' }, false, 0.6],
    ['gives way to speech', { portraitSmile: 1 }, { expression: 'open-smile' }, true, 0.12],
  ])('%s', async (_, asked, look, speaking, smile) => {
    const { run } = await face()
    const weights = run(60, { ...asked, jawOpen: 0.3, portraitJaw: 1 }, look, speaking)
    expect(weights.get('portraitSmile')).toBeCloseTo(smile, 2)
    expect(weights.get('portraitJaw')).toBe(0)
    // A mouth that the sculpt has isn't opened a second time.
    expect(weights.has('jawOpen')).toBe(smile <= 0.2)
  })

  it('comes in softly, and goes after a reaction', async () => {
    const { run, layer } = await face()
    expect(run(1, { portraitSmile: 1 }, { expression: 'open-smile' }).get('portraitSmile')).toBe(0)
    expect(layer.react('laugh', 0)).toBe(false)
    expect(layer.react('smile', 0)).toBe(true)
    // At 2000 ms the reaction is at its full 0.9; it ends at 4500, which leaves the next run 1500
    // ms to fade.
    expect(run(80, {}).get('portraitSmile')).toBeCloseTo(0.9, 2)
    expect(run(240, {}).get('portraitSmile')).toBeLessThan(0.01)
  })

  it('is gone at once from a picture between two frames, and then goes on', async () => {
    const { run, layer } = await face()
    const before = run(60, { mouthSmileLeft: 0.5 }).get('portraitSmile')
    const held = layer.hold()
    expect(run(1, {}).get('portraitSmile')).toBe(0)
    held.resume()
    // No time passes in this frame, so the restored weight comes back exactly.
    expect(run(1, {}).get('portraitSmile')).toBe(before)
  })
})

it('refuses a rig that it does not know', async () => {
  await expect(face(['portraitSmile', 'portraitFrown'])).rejects.toThrow('Unknown facial channel.')
  // The count is checked before repeated channels are skipped.
  await expect(face(Array(5).fill('portraitSmile'))).rejects.toThrow('Invalid facial rig.')
})
