import { dot, pointAt, sub, type Vec3 } from '../forms/vec3'
import { contactShadow, type ShadePatch } from '../gltf/contact-shadow'
import { ktx2 } from '../gltf/ktx2'
import { merged } from '../gltf/merge'
import { type Look, modelFiles, type Piece } from '../gltf/model'
import { webp } from '../gltf/webp'
import { excerpt, trianglesWhere } from '../mesh/mesh'
import { halved } from '../person/fabric'
import type { MadeFile, MakePart } from '../recipe'
import { BODY_SHAPES, withBody } from './body-shapes'
import { eyePieces } from './eyes'
import { ingredients, withFeelings } from './feelings'
import { COLLAR, GROWTH } from './forms'
import { type Furry, furOf, paintCoat, skinOf } from './fur'
import { library } from './library'
import { mouthPieces } from './mouth'
import { STANCE } from './puppet'
import { bodySheet, earSheets, faceSheet, lidSheets } from './sheets'
import { SKELETON } from './skeleton'
import { modelSkin, type Skin } from './skin'
import { trimmingPieces } from './trimmings'

/** Her model: body, face, eyes, mouth, collar, and the library of her poses. */
export const make: MakePart = async (progress) => {
  progress('modelling her body')
  const skin = await modelSkin()
  progress('painting her coat')
  const pieces = [
    contactShadow(SHADE),
    ...(await furryPieces(skin)),
    ...(await eyePieces()),
    ...mouthPieces(),
    ...(await trimmingPieces(skin)),
  ]
  progress('packing')
  const model = { joints: SKELETON, pieces: pieces.map(grown), extras: { pellitonAvatar: library() } }
  return [manifest(), ...(await modelFiles(model))]
}

/** Under her trunk and round her paws: the page lays as much under whatever of her is on the floor. */
const SHADE: ShadePatch = { at: [0, -0.02], radii: [0.15, 0.19], dark: 0.5 }

function manifest(): MadeFile {
  const fields = { name: 'Puppy', renderer: '3d', model: 'model.gltf', pose: 'rest', yaw: STANCE }
  const text = JSON.stringify(fields, null, 2)
  return { path: 'manifest.json', bytes: new TextEncoder().encode(`${text}\n`) }
}

/** The skin in two meshes, parted under the collar, since only the head's is moved by the face; and the fur on both. */
async function furryPieces(skin: Skin): Promise<Piece[]> {
  const aboveCollar = (vertex: number) =>
    dot(sub(pointAt(skin.mesh.positions, vertex), COLLAR.centre), COLLAR.up) > 0
  const isHead = (a: number, b: number, c: number) => [a, b, c].filter(aboveCollar).length > 1
  const part = (keep: (a: number, b: number, c: number) => boolean) =>
    excerpt(skin.mesh.positions, trianglesWhere(skin.mesh, keep))
  const [head, body] = [part(isHead), part((a, b, c) => !isHead(a, b, c))]
  const sheets = [bodySheet(skin, body), ...earSheets(), faceSheet(skin, head), ...lidSheets()]
  const { furry, picture } = paintCoat(sheets)
  // Half as large: all of it has to be handed to the graphics card before she is seen.
  const plain = { path: 'coat.webp', bytes: await webp(halved(picture)) }
  const coat = { path: 'coat.ktx2', type: 'image/ktx2' as const, bytes: await ktx2(picture), plain }
  const under: Look = {
    name: 'skin',
    picture: coat,
    roughness: 0.95,
    // All her colours are mixed for the lighting she usually has.
    extras: { avatarPortraitProfile: 'painted' },
  }
  const fur: Look = {
    name: 'fur',
    picture: coat,
    roughness: 0.95,
    finish: (material) => material.setAlphaMode('BLEND'),
  }
  const furBackToFront = async (part: Furry, ahead: (point: Vec3) => boolean) =>
    merged([await furOf(part, fur, (point) => !ahead(point)), await furOf(part, fur, ahead)])
  const [trunk, leftEar, rightEar, face, ...eyelids] = furry
  const ears = [leftEar, rightEar]
  return [
    { name: 'puppy_body', surfaces: [skinOf(trunk, under)] },
    { name: 'puppy_head', surfaces: [merged([face, ...ears].map((part) => skinOf(part, under)))] },
    { name: 'eyelids', surfaces: [merged(eyelids.map((part) => skinOf(part, under)))] },
    { name: 'puppy_body_fur', layered: true, surfaces: [await furBackToFront(trunk, inFront)] },
    { name: 'puppy_head_fur', layered: true, surfaces: [await furBackToFront(face, onMuzzle)] },
    {
      name: 'puppy_ears_fur',
      layered: true,
      surfaces: [merged(await Promise.all(ears.map((ear) => furOf(ear, fur, everywhere))))],
    },
  ]
}

const everywhere = () => true
/** What stands before the rest of her body and of her head when she is seen from the front, as she mostly is. */
const inFront = ([, , z]: Vec3) => z > -0.03
const onMuzzle = ([, y, z]: Vec3) => z > 0.13 && y < 0.27

/**
 * Shapes are rounded to these steps (metres, shares), so that they pack well. Fur hides more than skin, and what moves
 * all of her hides more than what moves her face.
 */
const SHAPE_STEP = {
  skin: { face: 2 ** -12, body: 2 ** -11 },
  fur: { face: 2 ** -11, body: 2 ** -10 },
  shading: { face: 2 ** -5, body: 2 ** -4 },
}

/** Shapes that are played at about half their strength at most: theirs may be twice as long, but where pieces lie close, as in her eyes. */
const SOFT: readonly string[] = [
  'Brow.up',
  'Eye.happy',
  'Mth.BitLi-1',
  'browOuterUpLeft',
  'mouthFrownLeft',
  'mouthFrownRight',
]

/** A shape that moves no point of a piece farther than this leaves that piece alone, metres: it couldn't be seen. */
const LEAST = 0.001

/** Pieces that have their part in every shape already. */
const WHOLE: readonly string[] = ['eyelids', 'eyeballs', 'catchlights']

/** From the sculptor's metres to her true size, and with a face for everything she feels. */
function grown(piece: Piece): Piece {
  const grow = (values: ArrayLike<number>) => Float64Array.from(values, (v) => v * GROWTH)
  const whole = WHOLE.includes(piece.name)
  const steps = piece.layered ? SHAPE_STEP.fur : SHAPE_STEP.skin
  return {
    ...piece,
    surfaces: piece.surfaces.map((surface) => ({
      ...surface,
      mesh: { positions: grow(surface.mesh.positions), triangles: surface.mesh.triangles },
      shapes:
        surface.weights &&
        new Map(
          [...((whole && surface.shapes) || withFeelings(withBody(surface)))].flatMap(([name, shape]) => {
            const moved = !whole && movesBody(name) ? 'body' : 'face'
            const step = steps[moved] * (!whole && SOFT.includes(name) ? 2 : 1)
            const positions = rounded(grow(shape.positions), step)
            const normals = shape.normals && rounded(shape.normals, SHAPE_STEP.shading[moved])
            return positions.some((v) => Math.abs(v) > LEAST) ? [[name, { positions, normals }] as const] : []
          }),
        ),
    })),
  }
}

const movesBody = (shape: string) => Object.keys(ingredients(shape)).some((part) => BODY_SHAPES.has(part))

const rounded = (values: ArrayLike<number>, step: number) =>
  Float64Array.from(values, (v) => Math.round(v / step) * step)
