/*
 * Builds a small model folder: a strip skinned to two joints, three garment strips with pictures
 * in several sizes, and a pack of extras. The strips go through modelFiles, and its output is
 * gathered with the pictures and the pack in one map from path to bytes. That map is written last,
 * so entries can be added or dropped before anything reaches the disk. Garment names tie pieces,
 * outfits and file names together.
 */
import { mkdir, writeFile } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import { ktx2 } from '../maker/gltf/ktx2'
import { type Look, modelFiles, type Piece } from '../maker/gltf/model'
import { type Picture, png } from '../maker/gltf/png'
import type { Joint } from '../maker/rig/skeleton'

const JOINTS: readonly Joint[] = [
  { name: 'c_forearm_stretch.l', parent: null, at: [0, 1, 0] },
  { name: 'hand.l', parent: 'c_forearm_stretch.l', at: [0.3, 1, 0] },
]
/**
 * Index of `hand.l` in JOINTS, since weights refer to joints by position; reordering that list
 * means changing this.
 */
const HAND = 1

/** Every size of a garment's picture has a colour of its own, so that the screen tells which one is there. */
export const SIZES = { 512: [255, 0, 0], 1024: [0, 255, 0], 2048: [0, 0, 255] } as const

type Colour = readonly [number, number, number]

function plain([r, g, b]: Colour, size = 16): Picture {
  const pixels = new Uint8Array(size * size * 4)
  for (let at = 0; at < pixels.length; at += 4) pixels.set([r, g, b, 255], at)
  return { width: size, height: size, pixels }
}

/** An upright plate facing the viewer, in columns of 1 cm; from `wrist` on the hand carries it. */
function plate(name: string, look: Look, [x0, y0]: readonly number[], [x1, y1]: readonly number[]): Piece {
  // Rounding removes floating-point error: 0 to 0.45 gives 45 columns, hence 46 pairs of vertices,
  // 92 in all.
  const columns = Math.round((x1! - x0!) * 100)
  const positions: number[] = []
  const uvs: number[] = []
  const triangles: number[] = []
  for (let i = 0; i <= columns; i++) {
    const x = x0! + i / 100
    positions.push(x, y0!, 0, x, y1!, 0)
    uvs.push(i / columns, 1, i / columns, 0)
    const at = i * 2
    // Pairs run lower then upper, so both triangles wind counter-clockwise seen from +z, in line
    // with the normals; the last pair has no neighbour to join.
    if (i < columns) triangles.push(at, at + 2, at + 3, at, at + 3, at + 1)
  }
  const vertices = positions.length / 3
  const joints = new Uint16Array(vertices * 4)
  const shares = new Float32Array(vertices * 4)
  for (let i = 0; i < vertices; i++) {
    // The pair at exactly 0.3 stays with the forearm; from 0.31 on the hand has the full weight.
    joints[i * 4] = positions[i * 3]! > 0.3 ? HAND : 0
    shares[i * 4] = 1
  }
  const normals = positions.map((_, i) => (i % 3 === 2 ? 1 : 0))
  const mesh = { positions: Float64Array.from(positions), triangles: Uint32Array.from(triangles) }
  return { name, surfaces: [{ look, mesh, normals, uvs, weights: { joints, shares } }] }
}

/** A garment beside the arm, in a buffer and pictures of its own. */
function garment(name: string): Piece {
  const variants = Object.entries(filesOf(name)).map(([size, uri]) => ({ size: Number(size), uri }))
  // Black is none of the colours in SIZES, so this picture can be told from its variants.
  const bytes = png(plain([0, 0, 0]))
  const picture = { path: `${name}.png`, type: 'image/png', bytes, variants } as const
  return { ...plate(name, { name, picture }, [0, 1.2], [0.2, 1.4]), deferred: `${name}.bin` }
}

const filesOf = (name: string) => ({
  512: `${name}-512.ktx2`,
  1024: `${name}-1024.ktx2`,
  2048: `${name}-2048.png`,
})

const GARMENTS = ['knit', 'coat', 'torn']

/**
 * An arm with a mask over its wrist, and three garments that are fetched when they show; the third one's
 * geometry is missing. With a pack of colours, one of which is missing, and a sculpted expression.
 */
export async function writeArm(folder: string): Promise<void> {
  const skin = {
    name: 'skin',
    extras: { avatarSurface: 'skin', avatarBodyMasks: true, avatarBodyMaskProtectHands: true },
  }
  // Spans the arm's full height and ends 4 cm past the wrist, so it takes in vertices of both
  // forearm and hand.
  const covered = { min: [-1, 0.9, -1], max: [0.34, 1.1, 1] }
  // The id doubles as the node name, so it has to equal the name of a garment's piece.
  const outfit = (id: string, bodyMasks = {}) => ({ id, nodes: [id], bodyMasks })
  const made = await modelFiles({
    joints: JOINTS,
    pieces: [plate('arm', skin, [0, 0.97], [0.45, 1.03]), ...(await Promise.all(GARMENTS.map(garment)))],
    extras: {
      pellitonResources: { version: 1 },
      pellitonAvatar: {
        version: 1,
        rest: Object.fromEntries(JOINTS.map(({ name }) => [name, true])),
        poses: [],
        outfits: [outfit('knit', { skin: [covered] }), outfit('coat'), outfit('torn')],
        defaultOutfit: 'knit',
      },
    },
  })
  const files = new Map<string, Uint8Array | string>(made.map(({ path, bytes }) => [path, bytes]))
  for (const name of GARMENTS) {
    const names = filesOf(name)
    // Each picture is 16 pixels wide whatever size it is filed under; the colour alone marks the
    // size.
    for (const size of [512, 1024] as const) files.set(names[size], await ktx2(plain(SIZES[size])))
    files.set(names[2048], png(plain(SIZES[2048])))
  }
  // Dropped only after modelFiles was given the garment, so the outfit is still declared.
  files.delete('torn.bin')
  for (const [path, bytes] of await pack()) files.set(`packs/${path}`, bytes)
  for (const [path, bytes] of files) {
    await mkdir(dirname(join(folder, path)), { recursive: true })
    await writeFile(join(folder, path), bytes)
  }
}

async function pack(): Promise<Map<string, Uint8Array | string>> {
  const files = new Map<string, Uint8Array | string>([
    ['red.png', png(plain([255, 0, 0], 64))],
    ['blue.ktx2', await ktx2(plain([0, 0, 255], 64))],
    ['lift.json', JSON.stringify(lift())],
    ['sky.bin', sky()],
  ])
  const colour = (id: string, file: string) => ({ id, label: id, kind: 'texture', material: 'knit', file })
  // Sizes come from the map itself; a string's length equals its bytes here because the JSON is
  // plain ASCII. `lost.png` borrows the length of `red.png` but has no entry in `files`, so it is
  // listed and never written.
  const index = {
    version: 1,
    packs: [
      {
        id: 'basic',
        label: 'Basic',
        directory: 'basic',
        items: [
          colour('red', 'red.png'),
          colour('blue', 'blue.ktx2'),
          colour('lost', 'lost.png'),
          { id: 'lift', label: 'Lift', kind: 'expression', file: 'lift.json' },
        ],
        files: {
          ...Object.fromEntries([...files].map(([name, bytes]) => [name, { bytes: bytes.length }])),
          'lost.png': { bytes: files.get('red.png')!.length },
        },
        environment: { file: 'sky.bin', width: 2, height: 2 },
      },
    ],
  }
  return new Map([
    ['index.json', JSON.stringify(index)],
    ...[...files].map(([name, bytes]) => [`basic/${name}`, bytes] as const),
  ])
}

/** Moves the whole arm up by 10 cm. */
function lift() {
  // Has to equal the arm's vertex count, two for each of its 46 steps from 0 to 0.45.
  const count = 92
  // Encodes the whole underlying buffer, which is right only for arrays that own theirs, as both
  // below do.
  const base64 = (values: ArrayBufferView) => Buffer.from(values.buffer as ArrayBuffer).toString('base64')
  return {
    version: 1,
    meshes: [
      {
        node: 'arm',
        primitive: 0,
        count,
        indices: base64(Uint32Array.from({ length: count }, (_, i) => i)),
        deltas: base64(Float32Array.from({ length: count * 3 }, (_, i) => (i % 3 === 1 ? 0.1 : 0))),
      },
    ],
  }
}

/** Red above, dark below. */
function sky(): Uint8Array {
  const ONE = 0x3c00 // as a half float
  const pixels = new Uint16Array(2 * 2 * 4)
  // Texels 0 and 1 form the first row, 2 and 3 the second.
  for (let at = 0; at < 4; at++) pixels.set([at < 2 ? ONE : 0, 0, 0, ONE], at * 4)
  return new Uint8Array(pixels.buffer)
}
