import { bell, clamp, mix, smoothstep } from '../forms/curve'
import { type Form, sculpt } from '../forms/field'
import { openness } from '../forms/occlusion'
import { add, along, dot, mix3, normalize, pointAt, scale, sub, type Vec3 } from '../forms/vec3'
import { shadedOffsets } from '../gltf/shape-offsets'
import { type Excerpt, eachPoint, smoothNormals } from '../mesh/mesh'
import { strongestFour } from '../rig/weights'
import { bodyIn, SHAPES } from './body-shapes'
import { type Carriers, coatColour, creamDepth, PALETTE, saddleDepth } from './coat'
import { ear, earDepth, earFacing, earGrain, followEar } from './ears'
import { FACE_SHAPES } from './face-shapes'
import { LIDS_TIGHT } from './feelings'
import { BODY, EYE } from './forms'
import type { FurSheet } from './fur'
import { cutsIn, lids } from './lids'
import { aboveLips, CORNER_ANGLE, muzzleAngle, PLAIN_BODY } from './lips'
import { BONES, carried, carriersOf, fromNose, furAt, headShare, type Skin } from './skin'

const eyeball: Form = {
  name: 'eye',
  centre: EYE.centre,
  radii: [EYE.radius, EYE.radius, EYE.radius],
  blend: 0,
  mirror: true,
}
const roughEar: Form = {
  name: 'ear',
  centre: [0.133, 0.3, 0.064],
  radii: [0.016, 0.065, 0.04],
  blend: 0,
  mirror: true,
}
const shader = (...forms: Form[]) => sculpt([...BODY, { name: 'what shades her', join: 0, forms }]).field
const [BARE_HEADED, WITH_EARS] = [shader(eyeball), shader(eyeball, roughEar)]
/** How much of the ears' shade is painted on: they swing up, and a full shadow would stay behind like dirt. */
const EAR_SHADE = 0.4

const lightOn = (point: Vec3, normal: Vec3): number =>
  mix(openness(BARE_HEADED, point, normal), openness(WITH_EARS, point, normal), EAR_SHADE)

/** Where most light comes from, whichever way she is turned: from above and ahead, a little to both sides. */
const LAMPS: readonly Vec3[] = [-0.45, 0, 0.45].map((x) => normalize([x, 0.75, 0.7]))
/** How far shadows reach (metres, in steps that grow), how soft they are, and how much light they take. */
const SHADOW = { from: 0.014, to: 0.17, growth: 1.35, softness: 0.7, depth: 0.72 }
/**
 * What is so far off (metres) leaves so much of the light: her head would darken all of her bib, and it was grey below a
 * cream muzzle. As it is, the shade is deepest under her chin.
 */
const FAR = { from: 0.045, to: 0.12, leaves: 0.7 }

/** The soft shadow that her head throws on her chest and her body on her legs: 1 in the light. */
function lampLight(point: Vec3, normal: Vec3): number {
  const start = add(point, normal, 0.008) // clear of the skin's own curve
  let light = 0
  for (const lamp of LAMPS) {
    let free = 1
    for (let t = SHADOW.from; t < SHADOW.to; t *= SHADOW.growth) {
      const past = BARE_HEADED(...add(start, lamp, t)) / (SHADOW.softness * t)
      free = Math.min(free, past + FAR.leaves * smoothstep(FAR.from, FAR.to, t))
    }
    light += mix(1, clamp(free), smoothstep(-0.1, 0.5, dot(normal, lamp))) / LAMPS.length
  }
  // Her feet come out from under her when she sits, and shade must not come along as dirt.
  const depth = SHADOW.depth * mix(0.3, 1, smoothstep(0.03, 0.1, point[1]))
  return mix(1 - depth, 1, light)
}

/** How much of the light the grooves between her toes take. */
const betweenToes = (point: Vec3, normal: Vec3): number =>
  0.6 *
  smoothstep(0.034, 0.024, point[1]) *
  clamp(2.2 * (0.95 - PLAIN_BODY.field(...add(point, normal, 0.006)) / 0.006))

/** The shade under and over her lips, which her short fur there doesn't give by itself. */
function besideLips(point: Vec3): number {
  if (point[2] < 0.15 || point[1] < 0.2 || point[1] > 0.28) return 0
  const height = aboveLips(point)
  const past = smoothstep(CORNER_ANGLE * 0.9, CORNER_ANGLE * 1.15, Math.abs(muzzleAngle(point[0], point[2])))
  return (1 - past) * (height < 0 ? 0.34 * bell(height, 0.009) : 0.22 * bell(height, 0.005))
}

/** The skin below the collar. */
export function bodySheet(skin: Skin, { mesh, source }: Excerpt): FurSheet {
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
    openness: Float32Array.from(
      source,
      (from) =>
        lightOn(pointAt(skin.mesh.positions, from), pointAt(skin.normals, from)) *
        lampLight(pointAt(skin.mesh.positions, from), pointAt(skin.normals, from)),
    ),
    paint: ({ point, normal, blend }) => ({
      colour: coatColour(point, normal),
      dark: point[1] < 0.27 ? saddleDepth(point) : -1,
      crease: point[1] < 0.036 ? betweenToes(point, normal) : besideLips(point),
      cream: creamDepth(point, {
        limbs: blend(limbs),
        foreFeet: blend(foreFeet),
        hindFeet: blend(hindFeet),
        tailTip: blend(tailTip),
      }),
    }),
  }
}

/** The skin above the collar, with every shape of her face. */
export function faceSheet(skin: Skin, part: Excerpt): FurSheet {
  const { mesh, source } = part
  const sheet = bodySheet(skin, part)
  // Fur keeps its shading when the face moves, so the skin that shows between the hairs must keep it too.
  const bare = sheet.hair.map(({ length }) => 1 - smoothstep(0.0008, 0.0024, length))
  const shapes = new Map(
    [...FACE_SHAPES].map(([name, shape]) => {
      const offsets = new Float64Array(source.length * 3)
      source.forEach((from, to) => {
        const share = smoothstep(0.2, 0.7, headShare(skin.weights, from))
        if (share > 0)
          offsets.set(scale(shape(pointAt(skin.mesh.positions, from), skin.side[from]), share), to * 3)
      })
      const { positions, normals } = shadedOffsets(mesh, offsets)
      return [
        name,
        { positions, normals: Array.from(normals!, (v, i) => v * bare[Math.floor(i / 3)]) },
      ] as const
    }),
  )
  return { ...sheet, surface: { ...sheet.surface, shapes }, detail: 1.25 }
}

export function earSheets(): FurSheet[] {
  return ([1, -1] as const).map((side) => {
    const { mesh, places } = ear(side)
    const depth = places.map(([, v]) => earDepth(v))
    const end = side > 0 ? 'l' : 'r'
    const facing = smoothNormals(mesh)
    /** 1 on an ear's outside, 0 at its rim, -1 inside. */
    const outside = depth.map((t, i) => dot(pointAt(facing, i), earFacing(side, t)))
    // Not at its root: under a raised ear it would be a bare patch on her head.
    const inner = Float32Array.from(
      outside,
      (out, i) => smoothstep(-0.1, -0.5, out) * smoothstep(0.25, 0.5, depth[i]),
    )
    // At its root the inside is lit as the outside, as if light came through: under a raised ear it faces the floor, and
    // would be a black slit. Farther down it may come to lie over her crown.
    const normals = new Float64Array(facing.length)
    depth.forEach((t, i) => {
      const through = -2 * Math.min(0, outside[i]) * smoothstep(0.5, 0.25, t)
      normals.set(add(pointAt(facing, i), earFacing(side, t), through), i * 3)
    })
    const shapes = new Map<string, Float64Array>()
    depth.forEach((t, i) => {
      for (const [name, offset] of followEar(side, pointAt(mesh.positions, i), t)) {
        if (!shapes.has(name)) shapes.set(name, new Float64Array(mesh.positions.length))
        shapes.get(name)!.set(offset, i * 3)
      }
    })
    return {
      surface: {
        mesh,
        normals,
        weights: carried(places.length, (i) => {
          const [onHead, lower] = [1 - smoothstep(0, 0.22, depth[i]), smoothstep(0.1, 0.8, depth[i])]
          return {
            'head.x': onHead,
            [`ear_01.${end}`]: (1 - onHead) * (1 - lower),
            [`ear_02.${end}`]: (1 - onHead) * lower,
          }
        }),
        shapes: new Map([...shapes].map(([name, offsets]) => [name, shadedOffsets(mesh, offsets)])),
      },
      hair: depth.map((t, i) => {
        const grain = earGrain(side, t)
        // Velvet: against the light longer hair would fray. Inside it is too short to need sheets of its own, and they
        // come down to the skin at the rim: under a raised ear one sees in between.
        const length =
          mix(0.0038, 0.003, t) *
          mix(0.3, 1, smoothstep(0, 0.6, outside[i])) *
          mix(1, 0.6, smoothstep(0.8, 1, t))
        return { lean: normalize(along(grain, pointAt(normals, i))), length }
      }),
      openness: depth.map((t) => 0.96 * mix(0.75, 1, smoothstep(0, 0.3, t))),
      paint: ({ blend }) => ({
        // Lighter inside, and without a shade of its own.
        colour: mix3(
          mix3(PALETTE.coatDeep, PALETTE.ear, smoothstep(0.05, 0.45, blend(depth))),
          PALETTE.coat,
          blend(inner),
        ),
        cream: -0.05,
      }),
    }
  })
}

/** How much of what her lids' straight way cuts into an eyeball they bulge, in a head that turns. */
const ROOM = 1.8

export function lidSheets(): FurSheet[] {
  return lids().map(({ centre, loft: { mesh }, shapes, shown, unrolled, rim, away }) => {
    // Along with her body from where they stand; their shading stays, as all of hers does in a head that turns.
    const carriedAlong = (name: string) => {
      const own = shadedOffsets(mesh, shapes.get(name) ?? new Float64Array(mesh.positions.length))
      const body = bodyIn(name)
      const positions = new Float64Array(mesh.positions.length)
      eachPoint(mesh, (point, i) => {
        const offset = pointAt(own.positions, i)
        const at = add(point, offset)
        const turned = sub(body(at), body(centre))
        // The rim's inner side stays near the ball, or one would look in under the lid.
        const room = (away[i] < 0 ? 0.5 : 1) * ROOM * (cutsIn(add(offset, turned)) - cutsIn(offset))
        positions.set(add(add(offset, body(at)), sub(at, centre), room), i * 3)
      })
      return { ...own, positions }
    }
    // Painted as they are when most of them shows.
    const spread = { positions: mesh.positions.map((v, i) => v + shown[i]), triangles: mesh.triangles }
    const faces = smoothNormals(spread)
    return {
      surface: {
        mesh,
        normals: smoothNormals(mesh),
        weights: carried(rim.length, () => ({ 'head.x': 1 })),
        shapes: new Map([...SHAPES, LIDS_TIGHT].map((name) => [name, carriedAlong(name)])),
      },
      spread,
      unrolled,
      detail: 1.5,
      hair: away.map((far, i) => ({
        lean: normalize(along(fromNose(pointAt(spread.positions, i)), pointAt(faces, i))),
        length: mix(0, 0.0018, smoothstep(4, 12, far)),
      })),
      openness: away.map((far) => mix(0.9, 0.84, smoothstep(20, 50, far))),
      paint: ({ point, normal, blend }) => {
        const dark = smoothstep(-1.2, 1, blend(rim))
        return { colour: mix3(coatColour(point, normal), PALETTE.eyeRim, dark), cream: -0.05 }
      },
    }
  })
}
