import { mix, smoothstep } from '../forms/curve'
import { sculpt } from '../forms/field'
import { openness } from '../forms/occlusion'
import { along, dot, mix3, normalize, pointAt, scale, sub, type Vec3 } from '../forms/vec3'
import { type Look, modelFiles, type Piece, type ShapeOffsets, type Surface } from '../gltf/model'
import { png } from '../gltf/png'
import {
  type Excerpt,
  eachPoint,
  excerpt,
  type Mesh,
  smoothNormals,
  trianglesWhere,
  vertexCount,
} from '../mesh/mesh'
import type { MadeFile, MakePart } from '../recipe'
import { type SkinWeights, smoothOver, strongestFour } from '../rig/weights'
import { type Carriers, coatColour, creamDepth, PALETTE } from './coat'
import { ear, earDepth, earGrain } from './ears'
import { catchlights, type EyePart, eyeball, eyePicture } from './eyes'
import { FACE_SHAPES } from './face-shapes'
import { BODY, COLLAR, GROWTH } from './forms'
import { FUR_CUTOFF, type FurSheet, furOf, paintCoat, skinOf } from './fur'
import { library } from './library'
import { lids } from './lids'
import { freckles, lips, mouthBag, teeth, tongue } from './mouth'
import { type FacePart, joined } from './part'
import { SKELETON } from './skeleton'
import { BONES, bone, carriersOf, furAt, headShare, modelSkin, type Skin } from './skin'
import { collar, medal, nearestTo, nose, pads } from './trimmings'

/** Her model: body, face, eyes, mouth, collar, and the library of her poses. */
export const make: MakePart = async (progress) => {
  progress('modelling her body')
  const skin = await modelSkin()
  progress('shaping her face')
  const pieces = [...furryPieces(skin), ...eyePieces(), mouthPiece(), ...(await trimmingPieces(skin))]
  progress('packing')
  const model = { joints: SKELETON, pieces: pieces.map(grown), extras: { pellitonAvatar: library() } }
  return [manifest(), ...(await modelFiles(model))]
}

function manifest(): MadeFile {
  const text = JSON.stringify({ name: 'Puppy', renderer: '3d', model: 'model.gltf', pose: 'rest' }, null, 2)
  return { path: 'manifest.json', bytes: new TextEncoder().encode(`${text}\n`) }
}

/* ---- skin and fur ---- */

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

/** The skin in two meshes, parted under the collar, since only the head's is moved by the face; and the fur on both. */
function furryPieces(skin: Skin): Piece[] {
  const aboveCollar = (vertex: number) =>
    dot(sub(pointAt(skin.mesh.positions, vertex), COLLAR.centre), COLLAR.up) > 0
  const isHead = (a: number, b: number, c: number) => [a, b, c].filter(aboveCollar).length > 1
  const part = (keep: (a: number, b: number, c: number) => boolean) =>
    excerpt(skin.mesh.positions, trianglesWhere(skin.mesh, keep))
  const [head, body] = [part(isHead), part((a, b, c) => !isHead(a, b, c))]
  const sheets = [bodySheet(skin, body), ...earSheets(), faceSheet(skin, head), ...lidSheets()]
  const { furry, picture } = paintCoat(sheets)
  const coat = { path: 'coat.png', type: 'image/png' as const, bytes: png(picture) }
  const under: Look = { name: 'skin', picture: coat, roughness: 0.95 }
  const fur: Look = { name: 'fur', picture: coat, roughness: 0.95, cutoff: FUR_CUTOFF }
  const [trunk, face] = [furry.slice(0, 3), furry.slice(3)]
  return [
    { name: 'puppy_body', surfaces: trunk.map((part) => skinOf(part, under)) },
    { name: 'puppy_head', surfaces: sameShapes(face.map((part) => skinOf(part, under))) },
    { name: 'puppy_body_fur', layered: true, surfaces: trunk.map((part) => furOf(part, fur)) },
    { name: 'puppy_head_fur', layered: true, surfaces: stillNormals(face.map((part) => furOf(part, fur))) },
  ]
}

function bodySheet(skin: Skin, { mesh, source }: Excerpt): FurSheet {
  const normals = new Float64Array(source.length * 3)
  const weights = new Float32Array(source.length * BONES.length)
  source.forEach((from, to) => {
    normals.set(pointAt(skin.normals, from), to * 3)
    weights.set(skin.weights.subarray(from * BONES.length, (from + 1) * BONES.length), to * BONES.length)
  })
  const carriers = Array.from(source, (from) => carriersOf(skin.weights, from))
  const list = (name: keyof Carriers) => Float32Array.from(carriers, (all) => all[name])
  const [limbs, foreFeet, hindFeet, tailTip] = [
    list('limbs'),
    list('foreFeet'),
    list('hindFeet'),
    list('tailTip'),
  ]
  return {
    surface: { mesh, normals, weights: strongestFour(weights, BONES.length) },
    hair: Array.from(source, (from) => furAt(skin, from)),
    openness: Float32Array.from(source, (from) =>
      openness(SHADERS, pointAt(skin.mesh.positions, from), pointAt(skin.normals, from)),
    ),
    paint: ({ point, normal, blend }) => ({
      colour: coatColour(point, normal),
      cream: creamDepth(point, {
        limbs: blend(limbs),
        foreFeet: blend(foreFeet),
        hindFeet: blend(hindFeet),
        tailTip: blend(tailTip),
      }),
    }),
  }
}

function faceSheet(skin: Skin, part: Excerpt): FurSheet {
  const { mesh, source } = part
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
  const sheet = bodySheet(skin, part)
  return { ...sheet, surface: { ...sheet.surface, shapes }, detail: 1.25 }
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

function earSheets(): FurSheet[] {
  return ([1, -1] as const).map((side) => {
    const { mesh, places } = ear(side)
    const normals = smoothNormals(mesh)
    const depth = places.map(([, v]) => earDepth(v))
    const end = side > 0 ? 'l' : 'r'
    const outside = (vertex: number) => normals[vertex * 3]! * side
    return {
      surface: {
        mesh,
        normals,
        weights: carried(places.length, (i) => {
          const [onHead, lower] = [1 - smoothstep(0, 0.22, depth[i]!), smoothstep(0.25, 0.6, depth[i]!)]
          return {
            'head.x': onHead,
            [`ear_01.${end}`]: (1 - onHead) * (1 - lower),
            [`ear_02.${end}`]: (1 - onHead) * lower,
          }
        }),
      },
      hair: depth.map((t, i) => {
        const grain = earGrain(side, t)
        const length =
          mix(0.005, 0.0065, t) * (outside(i) < -0.3 ? 0.35 : 1) * mix(1, 0.8, smoothstep(0.9, 1, t))
        return { lean: normalize(along(grain, pointAt(normals, i))), length }
      }),
      openness: depth.map(
        (t, i) => mix(0.6, 0.96, smoothstep(-0.3, 0.3, outside(i))) * mix(0.75, 1, smoothstep(0, 0.3, t)),
      ),
      paint: ({ blend }) => ({
        colour: mix3(PALETTE.coatDeep, PALETTE.ear, smoothstep(0.05, 0.45, blend(depth))),
        cream: -0.05,
      }),
    }
  })
}

const BARE: Carriers = { limbs: 0, foreFeet: 0, hindFeet: 0, tailTip: 0 }

function lidSheets(): FurSheet[] {
  return lids().map(({ loft: { mesh }, shapes, rim, away }) => ({
    surface: {
      mesh,
      normals: smoothNormals(mesh),
      weights: carried(rim.length, () => ({ 'head.x': 1 })),
      shapes: new Map([...shapes].map(([name, offsets]) => [name, withNormals(mesh, offsets)])),
    },
    hair: away.map((far) => ({ lean: [0, 0, 0] as const, length: mix(0, 0.0026, smoothstep(4, 20, far)) })),
    openness: rim.map((dark) => (dark > 0 ? 1 : 0.92)),
    paint: ({ point, normal, blend }) => {
      const dark = smoothstep(0.4, 0.6, blend(rim))
      return {
        colour: mix3(coatColour(point, normal), PALETTE.eyeRim, dark),
        cream: dark > 0 ? -0.05 : creamDepth(point, BARE),
      }
    },
  }))
}

/* ---- eyes, mouth, trimmings ---- */

function eyePieces(): Piece[] {
  const picture = { path: 'eye.png', type: 'image/png' as const, bytes: png(eyePicture(512), true) }
  const wet: Look = { name: 'eye', picture, roughness: 0.1 }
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

async function trimmingPieces(skin: Skin): Promise<Piece[]> {
  const skinPoints = Array.from({ length: vertexCount(skin.mesh) }, (_, i) => pointAt(skin.mesh.positions, i))
  const rowsAt = (points: readonly Vec3[]): Float32Array => {
    const rows = new Float32Array(points.length * BONES.length)
    points.forEach((point, i) => {
      const from = nearestTo(point, skinPoints) * BONES.length
      rows.set(skin.weights.subarray(from, from + BONES.length), i * BONES.length)
    })
    return rows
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
  const button = await nose()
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
        const row = strongestFour(rowsAt([centre]), BONES.length)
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
    { name: 'collar', surfaces: [solid(strap, band.mesh, strapWeights(band.mesh, rowsAt(under)))] },
    {
      name: 'medal',
      surfaces: (await medal()).map((mesh) =>
        solid(
          gold,
          mesh,
          carried(vertexCount(mesh), () => ({ 'medal.x': 1 })),
        ),
      ),
    },
  ]
}

/** A strap doesn't crease like the neck under it. */
const strapWeights = (band: Mesh, rows: Float32Array) =>
  strongestFour(smoothOver(band, rows, BONES.length, 60), BONES.length)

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
