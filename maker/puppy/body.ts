import { mix, smoothstep } from '../forms/curve'
import { sculpt } from '../forms/field'
import { openness } from '../forms/occlusion'
import { dot, mix3, pointAt, scale, sub, type Vec3 } from '../forms/vec3'
import { type Look, modelFiles, type Piece, type ShapeOffsets, type Surface } from '../gltf/model'
import { png } from '../gltf/png'
import {
  eachPoint,
  excerpt,
  fieldNormals,
  type Mesh,
  smoothNormals,
  trianglesWhere,
  vertexCount,
} from '../mesh/mesh'
import { simplify } from '../mesh/simplify'
import { slit } from '../mesh/slit'
import { gridLines, meshField } from '../mesh/surface-nets'
import type { MadeFile, MakePart } from '../recipe'
import { formWeights, type SkinWeights, strongestFour } from '../rig/weights'
import { type Carriers, coatColour, creamDepth, PALETTE } from './coat'
import { ear, earDepth } from './ears'
import { catchlights, type EyePart, eyeball, eyePicture } from './eyes'
import { FACE_SHAPES, jawShare, type ShapeField } from './face-shapes'
import { BODY, COLLAR, GROWTH } from './forms'
import { library } from './library'
import { lids } from './lids'
import { BODY_FIELD, LIP_SLIT, PLAIN_BODY } from './lips'
import { freckles, lips, mouthBag, teeth, tongue } from './mouth'
import { type FacePart, joined } from './part'
import { SKELETON } from './skeleton'
import { collar, medal, nearestTo, nose, pads } from './trimmings'

const BONES = SKELETON.map((joint) => joint.name)
const bone = (name: string): number => BONES.indexOf(name)

/** How many triangles are left of the skin's fine net. */
const SKIN_TRIANGLES = 21_000

/** Her model: body, face, eyes, mouth, collar, and the library of her poses. */
export const make: MakePart = async (progress) => {
  progress('modelling her body')
  const skin = await modelSkin()
  progress('shaping her face')
  const pieces = [...skinPieces(skin), ...eyePieces(), mouthPiece(), ...trimmingPieces(skin)]
  progress('packing')
  const model = { joints: SKELETON, pieces: pieces.map(grown), extras: { pellitonAvatar: library() } }
  return [manifest(), ...(await modelFiles(model))]
}

function manifest(): MadeFile {
  const text = JSON.stringify({ name: 'Puppy', renderer: '3d', model: 'model.gltf', pose: 'rest' }, null, 2)
  return { path: 'manifest.json', bytes: new TextEncoder().encode(`${text}\n`) }
}

/* ---- skin ---- */

interface Skin {
  readonly mesh: Mesh
  readonly normals: Float64Array
  /** Rows of one weight a bone. */
  readonly weights: Float32Array
  readonly side: Int8Array
}

async function modelSkin(): Promise<Skin> {
  const grid = [
    gridLines(-0.16, 0.16, 0.0042, [{ from: -0.075, to: 0.075, cell: 0.0023 }]),
    gridLines(-0.008, 0.47, 0.0042, [
      { from: 0.215, to: 0.35, cell: 0.0023 },
      { from: 0, to: 0.03, cell: 0.0026 },
    ]),
    gridLines(-0.23, 0.235, 0.0042, [
      { from: 0.135, to: 0.22, cell: 0.0023 },
      { from: 0.05, to: 0.075, cell: 0.003 },
    ]),
  ] as const
  const { mesh, side } = slit(meshField(BODY_FIELD, grid), LIP_SLIT)
  const weights = formWeights(mesh, PLAIN_BODY, BONES)
  const normals = fieldNormals(BODY_FIELD, mesh.positions)
  const thin = await simplify(mesh, {
    triangles: SKIN_TRIANGLES,
    details: skinDetails(mesh, side, normals, weights),
  })
  const pick = <T extends Float32Array | Float64Array | Int8Array>(all: T, size: number, out: T): T => {
    thin.source.forEach((from, to) => {
      out.set(all.subarray(from * size, (from + 1) * size), to * size)
    })
    return out
  }
  const count = vertexCount(thin.mesh)
  const skin = {
    mesh: thin.mesh,
    normals: pick(normals, 3, new Float64Array(count * 3)),
    weights: pick(weights, BONES.length, new Float32Array(count * BONES.length)),
    side: pick(side, 1, new Int8Array(count)),
  }
  hangJaw(skin)
  return skin
}

/** What thinning must keep besides the form: shading, the opening mouth, and the edges of her markings. */
function skinDetails(mesh: Mesh, side: Int8Array, normals: Float64Array, weights: Float32Array) {
  const size = 10
  const values = new Float32Array(vertexCount(mesh) * size)
  const [jawOpen, smile] = [FACE_SHAPES.get('jawOpen')!, FACE_SHAPES.get('mouthSmileLeft')!]
  eachPoint(mesh, (point, i) => {
    const onHead = headShare(weights, i) > 0.5
    const move = (shape: ShapeField) => (onHead ? scale(shape(point, side[i]!), 20) : [0, 0, 0])
    const cream = smoothstep(-0.003, 0.003, creamDepth(point, carriersOf(weights, i)))
    values.set([...scale(pointAt(normals, i), 0.25), ...move(jawOpen), ...move(smile), 0.3 * cream], i * size)
  })
  return { values, size }
}

const weightOf = (weights: Float32Array, vertex: number, names: readonly string[]): number =>
  names.reduce((sum, name) => sum + weights[vertex * BONES.length + bone(name)]!, 0)

const headShare = (weights: Float32Array, vertex: number) => weightOf(weights, vertex, ['head.x', 'jaw.x'])

const both = (...names: string[]) => names.flatMap((name) => [`${name}.l`, `${name}.r`])
const FORE = both('fore_02', 'fore_paw', 'fore_tip')
const HIND = both('hind_02', 'hind_paw', 'hind_tip')
const UPPER = both('fore_01', 'hind_01', 'fore_02', 'hind_02')

const carriersOf = (weights: Float32Array, vertex: number): Carriers => ({
  limbs: weightOf(weights, vertex, UPPER),
  foreFeet: weightOf(weights, vertex, FORE),
  hindFeet: weightOf(weights, vertex, HIND),
  tailTip: weightOf(weights, vertex, ['c_tail_03.x']),
})

/** Hands the jaw's share of the head's skin to the jaw's own joint. */
function hangJaw({ mesh, weights, side }: Skin): void {
  const [head, jaw] = [bone('head.x'), bone('jaw.x')]
  eachPoint(mesh, (point, i) => {
    const whole = weights[i * BONES.length + head]!
    if (whole < 0.01) return
    const share = jawShare(point, side[i]!)
    weights[i * BONES.length + jaw] = whole * share
    weights[i * BONES.length + head] = whole * (1 - share)
  })
}

const COAT: Look = { name: 'fur', roughness: 0.95 }

/** The skin in two meshes, parted under the collar: only the head's is moved by the face. */
function skinPieces(skin: Skin): Piece[] {
  const aboveCollar = (vertex: number) =>
    dot(sub(pointAt(skin.mesh.positions, vertex), COLLAR.centre), COLLAR.up) > 0
  const isHead = (a: number, b: number, c: number) => [a, b, c].filter(aboveCollar).length > 1
  const part = (keep: (a: number, b: number, c: number) => boolean) =>
    excerpt(skin.mesh.positions, trianglesWhere(skin.mesh, keep))
  const [head, body] = [part(isHead), part((a, b, c) => !isHead(a, b, c))]
  return [
    { name: 'puppy_body', surfaces: [skinSurface(skin, body.mesh, body.source), ...ears()] },
    {
      name: 'puppy_head',
      surfaces: sameShapes([faceSurface(skin, head.mesh, head.source), ...lidSurfaces()]),
    },
  ]
}

function skinSurface(skin: Skin, mesh: Mesh, source: Uint32Array): Surface {
  const normals = new Float64Array(source.length * 3)
  const colours = new Float32Array(source.length * 3)
  const weights = new Float32Array(source.length * BONES.length)
  source.forEach((from, to) => {
    const [point, normal] = [pointAt(skin.mesh.positions, from), pointAt(skin.normals, from)]
    normals.set(normal, to * 3)
    weights.set(skin.weights.subarray(from * BONES.length, (from + 1) * BONES.length), to * BONES.length)
    const cream = smoothstep(-0.0025, 0.0025, creamDepth(point, carriersOf(skin.weights, from)))
    colours.set(
      shaded(mix3(coatColour(point, normal), PALETTE.cream, cream), openness(SHADERS, point, normal)),
      to * 3,
    )
  })
  return { look: COAT, mesh, normals, colours, weights: strongestFour(weights, BONES.length) }
}

/** Her body with rough ears, for shade. */
const SHADERS = sculpt([
  ...BODY,
  {
    name: 'ears',
    join: 0,
    forms: [
      { name: 'ear', centre: [0.133, 0.3, 0.064], radii: [0.016, 0.065, 0.04], blend: 0, mirror: true },
    ],
  },
]).field

/** Darkens folds warmly: bright fur loses blue before it loses red. */
function shaded(colour: Vec3, open: number): Vec3 {
  const light = mix(0.3, 1, open)
  return colour.map((v) => v * light ** (1 - 0.45 * v)) as unknown as Vec3
}

function faceSurface(skin: Skin, mesh: Mesh, source: Uint32Array): Surface {
  const shapes = new Map(
    [...FACE_SHAPES].map(([name, shape]) => {
      const offsets = new Float64Array(source.length * 3)
      source.forEach((from, to) => {
        const share = smoothstep(0.2, 0.7, headShare(skin.weights, from))
        if (share > 0)
          offsets.set(scale(shape(pointAt(skin.mesh.positions, from), skin.side[from]!), share), to * 3)
      })
      return [name, withNormals(mesh, offsets)] as const
    }),
  )
  return { ...skinSurface(skin, mesh, source), shapes }
}

/** Offsets with the change they make to the shading. */
function withNormals(mesh: Mesh, positions: Float64Array): ShapeOffsets {
  const [before, after] = [
    smoothNormals(mesh),
    smoothNormals({ positions: mesh.positions.map((v, i) => v + positions[i]!), triangles: mesh.triangles }),
  ]
  return { positions, normals: after.map((v, i) => v - before[i]!) }
}

/** Gives every surface the face shapes of all of them, at rest where it has none. */
function sameShapes(surfaces: readonly Surface[]): Surface[] {
  const names = [...new Set(surfaces.flatMap((surface) => [...(surface.shapes?.keys() ?? [])]))]
  return surfaces.map((surface) => {
    const still = { positions: new Float64Array(surface.mesh.positions.length) }
    const all = names.map(
      (name) => [name, surface.shapes?.get(name) ?? { ...still, normals: still.positions }] as const,
    )
    return { ...surface, shapes: new Map(all) }
  })
}

/** All of a mesh carried by bones in fixed shares. */
function carried(count: number, shares: (vertex: number) => Readonly<Record<string, number>>): SkinWeights {
  const rows = new Float32Array(count * BONES.length)
  for (let i = 0; i < count; i++)
    for (const [name, share] of Object.entries(shares(i))) rows[i * BONES.length + bone(name)] = share
  return strongestFour(rows, BONES.length)
}

function ears(): Surface[] {
  return ([1, -1] as const).map((side) => {
    const { mesh, places } = ear(side)
    const normals = smoothNormals(mesh)
    const colours = new Float32Array(mesh.positions.length)
    places.forEach(([, v], i) => {
      const t = earDepth(v)
      const colour = mix3(PALETTE.coatDeep, PALETTE.ear, smoothstep(0.05, 0.45, t))
      const inside = normals[i * 3]! * side < 0 ? 0.6 : 0.95
      colours.set(shaded(colour, inside * mix(0.75, 1, smoothstep(0, 0.3, t))), i * 3)
    })
    const end = side > 0 ? 'l' : 'r'
    const weights = carried(places.length, (i) => {
      const t = earDepth(places[i]![1])
      const [onHead, lower] = [1 - smoothstep(0, 0.22, t), smoothstep(0.25, 0.6, t)]
      return {
        'head.x': onHead,
        [`ear_01.${end}`]: (1 - onHead) * (1 - lower),
        [`ear_02.${end}`]: (1 - onHead) * lower,
      }
    })
    return { look: COAT, mesh, normals, colours, weights }
  })
}

function lidSurfaces(): Surface[] {
  return lids().map(({ loft: { mesh }, shapes, rim }) => {
    const colours = new Float32Array(mesh.positions.length)
    const skin = mix3(PALETTE.coat, PALETTE.coatDeep, 0.3)
    rim.forEach((dark, i) => {
      colours.set(mix3(scale(skin, 0.85), PALETTE.eyeRim, dark), i * 3)
    })
    return {
      look: COAT,
      mesh,
      normals: smoothNormals(mesh),
      colours,
      weights: carried(rim.length, () => ({ 'head.x': 1 })),
      shapes: new Map([...shapes].map(([name, offsets]) => [name, withNormals(mesh, offsets)])),
    }
  })
}

/* ---- eyes, mouth, trimmings ---- */

function eyePieces(): Piece[] {
  const picture = { path: 'eye.png', type: 'image/png' as const, bytes: png(eyePicture(512), true) }
  const wet: Look = { name: 'eye', picture, roughness: 0.12 }
  const part = ({ loft: { mesh }, uvs, shapes }: EyePart, look: Look, carrier: string): Surface => ({
    look,
    mesh,
    normals: smoothNormals(mesh),
    uvs,
    weights: carried(vertexCount(mesh), () => ({ [carrier]: 1 })),
    shapes: new Map([...shapes].map(([name, positions]) => [name, { positions }])),
  })
  const sides = [1, -1] as const
  const lights = sides.flatMap((side) => catchlights(side))
  const glow = new Map(
    [...new Set(lights.map(({ strength }) => strength))].map((strength): [number, Look] => [
      strength,
      {
        name: `catchlight ${strength}`,
        colour: [0, 0, 0],
        glow: [strength, strength * 0.97, strength * 0.92],
      },
    ]),
  )
  return [
    {
      name: 'eyeballs',
      surfaces: stillNormals(sides.map((side) => part(eyeball(side), wet, side > 0 ? 'c_eye.l' : 'c_eye.r'))),
    },
    {
      name: 'catchlights',
      surfaces: stillNormals(lights.map((light) => part(light.part, glow.get(light.strength)!, 'head.x'))),
    },
  ]
}

/** Like `sameShapes`, for parts whose shading the face shapes leave alone. */
function stillNormals(surfaces: readonly Surface[]): Surface[] {
  return sameShapes(surfaces).map((surface) => ({
    ...surface,
    shapes: new Map([...surface.shapes!].map(([name, { positions }]) => [name, { positions }])),
  }))
}

function mouthPiece(): Piece {
  const moist: Look = { name: 'mouth', roughness: 0.38, bothSides: true }
  const dry: Look = { name: 'throat', roughness: 1, bothSides: true }
  const surface = (
    look: Look,
    { mesh, colours, shapes }: FacePart,
    shares: (point: Vec3) => Record<string, number>,
  ) => ({
    look,
    mesh,
    normals: smoothNormals(mesh),
    colours,
    weights: carried(vertexCount(mesh), (i) => shares(pointAt(mesh.positions, i))),
    shapes: new Map([...shapes].map(([name, offsets]) => [name, withNormals(mesh, offsets)])),
  })
  const onHead = () => ({ 'head.x': 1 })
  return {
    name: 'puppy_mouth',
    surfaces: sameShapes([
      surface(moist, joined([lips(), teeth(), freckles()]), onHead),
      surface(moist, tongue(), ([, , z]) => {
        const tip = smoothstep(0.168, 0.19, z)
        return { 'tongue_01.x': 1 - tip, 'tongue_02.x': tip }
      }),
      surface(dry, mouthBag(), onHead),
    ]),
  }
}

function trimmingPieces(skin: Skin): Piece[] {
  const skinPoints = Array.from({ length: vertexCount(skin.mesh) }, (_, i) => pointAt(skin.mesh.positions, i))
  const weightsAt = (points: readonly Vec3[]): SkinWeights => {
    const rows = new Float32Array(points.length * BONES.length)
    points.forEach((point, i) => {
      const from = nearestTo(point, skinPoints) * BONES.length
      rows.set(skin.weights.subarray(from, from + BONES.length), i * BONES.length)
    })
    return strongestFour(rows, BONES.length)
  }
  const solid = (look: Look, mesh: Mesh, weights: SkinWeights): Surface => ({
    look,
    mesh,
    normals: smoothNormals(mesh),
    weights,
  })
  const { band, skin: under } = collar()
  const [strap, gold, leather, cushion]: [Look, Look, Look, Look] = [
    { name: 'strap', colour: PALETTE.collar, roughness: 0.55 },
    { name: 'medal', colour: PALETTE.medal, roughness: 0.3, metalness: 0.35 },
    { name: 'nose', colour: PALETTE.nose, roughness: 0.28 },
    { name: 'pads', colour: PALETTE.pad, roughness: 0.6 },
  ]
  const button = nose()
  const noseShapes = new Map(
    [...FACE_SHAPES].flatMap(([name, shape]) => {
      const offsets = new Float64Array(button.positions.length)
      eachPoint(button, (point, i) => offsets.set(shape(point, 1), i * 3))
      return offsets.some((v) => Math.abs(v) > 1e-5) ? [[name, { positions: offsets }] as const] : []
    }),
  )
  const onHead = carried(vertexCount(button), () => ({ 'head.x': 1 }))
  return [
    { name: 'nose', surfaces: [{ ...solid(leather, button, onHead), shapes: noseShapes }] },
    {
      name: 'pads',
      surfaces: pads().map(({ centre, mesh }) => {
        const [row] = [weightsAt([centre])]
        const count = vertexCount(mesh)
        const repeat = <T extends Uint16Array | Float32Array>(four: T, out: T): T => {
          for (let i = 0; i < count; i++) out.set(four, i * 4)
          return out
        }
        return solid(cushion, mesh, {
          joints: repeat(row.joints, new Uint16Array(count * 4)),
          shares: repeat(row.shares, new Float32Array(count * 4)),
        })
      }),
    },
    { name: 'collar', surfaces: [solid(strap, band.mesh, weightsAt(under))] },
    {
      name: 'medal',
      surfaces: medal().map((mesh) =>
        solid(
          gold,
          mesh,
          carried(vertexCount(mesh), () => ({ 'medal.x': 1 })),
        ),
      ),
    },
  ]
}

/* ---- growth ---- */

/** From the sculptor's metres to her true size. */
function grown(piece: Piece): Piece {
  const grow = (values: ArrayLike<number>) => Float64Array.from(values, (v) => v * GROWTH)
  return {
    ...piece,
    surfaces: piece.surfaces.map((surface) => ({
      ...surface,
      mesh: { positions: grow(surface.mesh.positions), triangles: surface.mesh.triangles },
      shapes:
        surface.shapes &&
        new Map(
          [...surface.shapes].map(([name, shape]) => [name, { ...shape, positions: grow(shape.positions) }]),
        ),
    })),
  }
}
