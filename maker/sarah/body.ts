import type { Field } from '../forms/field'
import { pointAt, type Vec3 } from '../forms/vec3'
import { modelFiles } from '../gltf/model'
import { png } from '../gltf/png'
import { type Mesh, trianglesWhere, vertexCount } from '../mesh/mesh'
import { buildBody, hairWeights, headWeights } from '../person/body'
import { type BodyField, bodyField } from '../person/body-field'
import { type Draft, grouped, headDraft, joinDrafts, mirrored, rigid } from '../person/draft'
import { ear } from '../person/ear'
import { PLAIN_SKIN_UV } from '../person/face-paint'
import { hair, strandPicture } from '../person/hair'
import { buildHead } from '../person/head'
import { type HeadField, headField } from '../person/head-field'
import { nails } from '../person/nails'
import { type ShadeOptions, Surroundings, shaded } from '../person/shade'
import type { MadeFile, MakePart } from '../recipe'
import { rightName } from '../rig/skeleton'
import { strongestFour } from '../rig/weights'
import { BROW, EYES, FACE_PALETTE } from './colours'
import { FACE } from './face'
import { HAIR_STYLE } from './hair'
import { library } from './library'
import { FACE_LOOKS, hairLook, NAILS } from './looks'
import { MOUTH } from './mouth'
import { BODY, EAR, HEAD } from './shape'
import { SKELETON } from './skeleton'
import { fitted } from './wardrobe/fitted'
import { wardrobe } from './wardrobe/garments'
import { LEGS } from './wardrobe/outfits'
import { shirt } from './wardrobe/shirt'
import { trousers } from './wardrobe/trousers'

/** How each kind of surface darkens in folds and under others: skin turns red before it turns dark. */
const SHADES = {
  skin: [0.56, 0.8, 0.88],
  hair: [0.55, 0.68, 0.75],
  cloth: [0.9, 0.95, 0.95],
} as const satisfies Record<string, Vec3>

/** What her hair rests on, and what shades it. */
const OVER_SKIN = ['Fem-A_Top_Ac_Tshtt']

const FAR: ShadeOptions = { reach: 0.14, lift: 0.0035 }
/** The neck's skin begins beneath the head's. */
const UNDER_HEAD: ShadeOptions = { reach: 0.14, lift: 0.006 }
const IN_HAIR: ShadeOptions = { reach: 0.05, lift: 0.002 }

const PICTURE_SIZE = 2048 // pixels a side

/** Sarah: her model with body, face, hair and clothes, and what the page knows of her. */
export const make: MakePart = async (progress) => {
  const fields = bodyField(BODY)
  const head = headField(HEAD, fields.trunk)

  progress('modelling her head')
  const [face, ...features] = buildHead(
    head,
    { moves: FACE, palette: FACE_PALETTE, brow: BROW, eyes: EYES, mouth: MOUTH, pictureSize: PICTURE_SIZE },
    FACE_LOOKS,
    SKELETON,
    (mesh) => strongestFour(headWeights(mesh, SKELETON), SKELETON.length),
  ) as [Draft, ...Draft[]]
  const ears = await bothEars(face)
  const mane = hairDraft(head, fields)

  progress('modelling her body')
  const body = await buildBody(fields.body, BODY, head, SKELETON)
  const skin = plainSkin('Base_Body', face, body, strongestFour(body.weights, SKELETON.length))

  progress('sewing her clothes')
  const clothes = await wardrobe(fields)

  progress('working out the shade')
  const meshes = [face, ears, mane].map((draft) => draft.mesh)
  const cloth = (node: string) =>
    clothes.filter((worn) => worn.node === node).flatMap((worn) => worn.parts.map((part) => part.cloth.mesh))
  const dressedWorld = new Surroundings([...meshes, uncovered(body.mesh), ...OVER_SKIN.flatMap(cloth)])
  // Her skin shows with every outfit, so it is shaded as if she wore none.
  const bareWorld = new Surroundings([...meshes, body.mesh])
  const bodyPieces = grouped([
    darkened(face, bareWorld, SHADES.skin, FAR),
    darkened(ears, bareWorld, SHADES.skin, FAR),
    ...features,
    darkened(skin, bareWorld, SHADES.skin, UNDER_HEAD),
    ...nailDrafts(),
    darkened(mane, dressedWorld, SHADES.hair, IN_HAIR),
  ])
  const wornPieces = clothes.map((worn) => {
    const around = new Surroundings([
      ...meshes,
      body.mesh,
      ...[worn.node, ...(worn.under ?? [])].flatMap(cloth),
    ])
    return fitted(worn, body, (draft) => darkened(draft, around, SHADES.cloth, FAR))
  })
  progress('packing')
  const extras = { pellitonResources: { version: 1 }, pellitonAvatar: library() }
  const pieces = [...bodyPieces, ...wornPieces]
  return [info(), ...(await modelFiles({ joints: SKELETON, pieces, extras }))]
}

/** The record by which the app knows a character that was downloaded. */
function info(): MadeFile {
  const record = {
    name: 'Sarah',
    model: 'model.gltf',
    residentAvailable: true,
    pose: 'relaxed',
    yaw: 0,
    motions: 'runtime/motions/library.json',
    appearance: '',
  }
  return { path: 'info.json', bytes: new TextEncoder().encode(`${JSON.stringify(record, null, 2)}\n`) }
}

async function bothEars(face: Draft): Promise<Draft> {
  const left = await ear(HEAD, EAR)
  const skull = rigid([[SKELETON.findIndex((joint) => joint.name === 'head.x'), 1]])
  return joinDrafts([left, mirrored(left)].map((one) => plainSkin('Hed_Ears', face, one, skull(one.mesh))))
}

function nailDrafts(): Draft[] {
  return nails(BODY).flatMap((nail) =>
    [nail, { ...mirrored(nail), bone: rightName(nail.bone) }].map((one) => {
      const weights = rigid([[SKELETON.findIndex((joint) => joint.name === one.bone), 1]])(one.mesh)
      return { name: 'Base_Nails', look: NAILS, mesh: one.mesh, normals: one.normals, weights }
    }),
  )
}

/** Skin without a picture of its own: it lies on a plain spot of the face's. */
function plainSkin(
  name: string,
  { look }: Draft,
  { mesh, normals }: Pick<Draft, 'mesh' | 'normals'>,
  weights: Draft['weights'],
): Draft {
  const uvs = Array.from({ length: vertexCount(mesh) }, () => PLAIN_SKIN_UV).flat()
  return { name, look, mesh, normals, uvs, weights }
}

function hairDraft(head: HeadField, body: BodyField): Draft {
  const [ox, oy, oz] = HEAD.origin
  const k = HEAD.scale / 1000
  const top = shirt(body, trousers(body).field).field
  const solid: Field = (x, y, z) => {
    const skin = head.skin(x, y, z)
    return y < -90 ? Math.min(skin, top(x * k + ox, y * k + oy, z * k + oz) / k) : skin
  }
  const locks = hair(HAIR_STYLE, solid)
  const look = hairLook({ path: 'textures/hair.png', type: 'image/png', bytes: png(strandPicture(256, 512)) })
  const weights = (mesh: Mesh) => strongestFour(hairWeights(mesh, SKELETON), SKELETON.length)
  return { ...headDraft('Hed_Hair', look, HEAD, locks, weights), normals: locks.normals }
}

function darkened(draft: Draft, world: Surroundings, tint: Vec3, options: ShadeOptions): Draft {
  const open = world.openness(draft.mesh, draft.normals, options)
  return { ...draft, colours: shaded(open, draft.colours, tint) }
}

/** Her skin without what her usual clothes cover and the page leaves out. */
function uncovered(mesh: Mesh): Mesh {
  const covered = (v: number) => {
    const point = pointAt(mesh.positions, v)
    return LEGS.min.every((low, k) => point[k]! >= low && point[k]! <= LEGS.max[k]!)
  }
  return { ...mesh, triangles: trianglesWhere(mesh, (...corners) => !corners.every(covered)) }
}
