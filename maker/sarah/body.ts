import type { Vec3 } from '../forms/vec3'
import { type Look, modelFiles, type Piece } from '../gltf/model'
import { png } from '../gltf/png'
import { joinMeshes } from '../mesh/cut'
import { type Mesh, vertexCount } from '../mesh/mesh'
import { buildBody, hairWeights, headWeights } from '../person/body'
import { bodyField } from '../person/body-field'
import { type Draft, headDraft, rigid, surfaceOf } from '../person/draft'
import { ear } from '../person/ear'
import { PLAIN_SKIN_UV } from '../person/face-paint'
import { type Cloth, type Garment, sew } from '../person/garment'
import { hair, strandPicture } from '../person/hair'
import { buildHead } from '../person/head'
import { headField } from '../person/head-field'
import { type ShadeOptions, Surroundings, shaded } from '../person/shade'
import type { MadeFile, MakePart } from '../recipe'
import { transferWeights } from '../rig/transfer-weights'
import { strongestFour } from '../rig/weights'
import { shirt, shoes, soles, trousers } from './clothes'
import { BROW, EYES, FACE_PALETTE } from './colours'
import { FACE } from './face'
import { HAIR_STYLE } from './hair'
import { library } from './library'
import { BROWS, CORNEA, cloth, GLINT, hairLook, irisLook, LASH, SHADE, skinLook, TEETH } from './looks'
import { MOUTH } from './mouth'
import { BODY, EAR, HEAD } from './shape'
import { SKELETON } from './skeleton'

/** How each kind of surface darkens in folds and under others: skin turns red before it turns dark. */
const SKIN_SHADE: Vec3 = [0.5, 1, 1.15]
const HAIR_SHADE: Vec3 = [0.55, 0.68, 0.75]
const CLOTH_SHADE: Vec3 = [0.9, 0.95, 0.95]

const FAR: ShadeOptions = { reach: 0.14, lift: 0.0015 }
const IN_HAIR: ShadeOptions = { reach: 0.05, lift: 0.002 }

/** Sarah: her model with body, face, hair and clothes, and what the page knows of her. */
export const make: MakePart = async (progress) => {
  const fields = bodyField(BODY)
  const head = headField(HEAD, fields.trunk)
  const skull = SKELETON.findIndex((joint) => joint.name === 'head.x')

  progress('modelling her head')
  const face = buildHead(
    head,
    { moves: FACE, palette: FACE_PALETTE, brow: BROW, eyes: EYES, mouth: MOUTH, pictureSize: 2048 },
    {
      skin: skinLook,
      iris: irisLook,
      cornea: CORNEA,
      glint: GLINT,
      shade: SHADE,
      lash: LASH,
      brow: BROWS,
      teeth: TEETH,
    },
    SKELETON,
    (mesh) => strongestFour(headWeights(mesh, SKELETON), SKELETON.length),
  )
  const skinOfFace = face[0]!

  progress('modelling her body')
  const body = await buildBody(fields.body, BODY, head, SKELETON)
  const skin = (name: string, mesh: Mesh, normals: Float64Array, weights: Draft['weights']): Draft => ({
    name,
    look: skinOfFace.look,
    mesh,
    normals,
    uvs: Array.from({ length: vertexCount(mesh) }, () => PLAIN_SKIN_UV).flat(),
    weights,
  })
  const ears = await ear(HEAD, EAR)
  const bothEars = [ears, mirrored(ears)]

  progress('sewing her clothes')
  const legs = trousers(fields)
  const wear = async (
    name: string,
    look: Look,
    edgeLook: Look,
    garments: readonly Garment[],
    loose: number,
  ) => {
    const sewn = await Promise.all(garments.map(sew))
    return sewn.flatMap(({ cloth, edges }, i): Draft[] =>
      [cloth, edges].flatMap((piece, k) => {
        if (!piece.mesh.triangles.length) return []
        const weights = strongestFour(transferWeights(body, piece.mesh, loose), SKELETON.length)
        return [{ name, look: i || k ? edgeLook : look, ...piece, weights }]
      }),
    )
  }
  const clothes = [
    ...(await wear(
      'Fem-A_Top_Ac_Tshtt',
      cloth('Top_Ac_Tshtt', '#7fb3ac'),
      cloth('Top_Ac_Tshtt_Hem', '#74a79f'),
      [shirt(fields, legs.field)],
      6,
    )),
    ...(await wear(
      'Fem-A_Bot_Ac_ChnPnts_1',
      cloth('Bot_Ac_ChnPnts', '#5d7396'),
      cloth('Bot_Ac_ChnPnts_Hem', '#566b8d'),
      [legs],
      8,
    )),
    ...(await wear(
      'Fem-A_Fot_Ac_Sndlhl',
      cloth('Fot_Ac_Sndlhl', '#f1eee8'),
      cloth('Fot_Ac_Sndlhl_Sole', '#fbfaf7'),
      [shoes(), soles()],
      4,
    )),
  ]

  progress('laying her hair')
  const [ox, oy, oz] = HEAD.origin
  const k = HEAD.scale / 1000
  const shirtField = shirt(fields, legs.field).field
  const solid = (x: number, y: number, z: number) => {
    const bare = head.skin(x, y, z)
    return y < -90 ? Math.min(bare, shirtField(x * k + ox, y * k + oy, z * k + oz) / k) : bare
  }
  const locks = hair(HAIR_STYLE, solid)
  const strands = png(strandPicture(256, 512))
  const mane: Draft = {
    ...headDraft(
      'Hed_Hair',
      hairLook({ path: 'textures/hair.png', type: 'image/png', bytes: strands }),
      HEAD,
      locks,
      (mesh) => strongestFour(hairWeights(mesh, SKELETON), SKELETON.length),
    ),
    normals: locks.normals,
  }

  progress('working out the shade')
  const around = new Surroundings(
    [skinOfFace, mane, ...clothes]
      .map((draft) => draft.mesh)
      .concat(
        bothEars.map((piece) => piece.mesh),
        body.mesh,
      ),
  )
  const bare = new Surroundings([
    skinOfFace.mesh,
    mane.mesh,
    ...bothEars.map((piece) => piece.mesh),
    body.mesh,
  ])
  const shade = (draft: Draft, tint: Vec3, options = FAR, world = around): Draft => ({
    ...draft,
    colours: shaded(world.openness(draft.mesh, draft.normals, options), draft.colours, tint),
  })

  const pieces = grouped([
    shade(skinOfFace, SKIN_SHADE),
    ...bothEars.map((piece) =>
      shade(skin('Hed_Ears', piece.mesh, piece.normals, rigid([[skull, 1]])(piece.mesh)), SKIN_SHADE),
    ),
    ...face.slice(1),
    // Her skin shows with every outfit: it is shaded without one.
    shade(
      skin('Base_Body', body.mesh, body.normals, strongestFour(body.weights, SKELETON.length)),
      SKIN_SHADE,
      FAR,
      bare,
    ),
    shade(mane, HAIR_SHADE, IN_HAIR),
    ...clothes.map((draft) => shade(draft, CLOTH_SHADE)),
  ])
  progress('packing')
  return [info(), ...(await modelFiles({ joints: SKELETON, pieces, extras: { pellitonAvatar: library() } }))]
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

/** Drafts of one name become one node; those of one look among them one surface. */
function grouped(drafts: readonly Draft[]): Piece[] {
  const names = [...new Set(drafts.map((draft) => draft.name))]
  return names.map((name) => {
    const own = drafts.filter((draft) => draft.name === name)
    const looks = [...new Set(own.map((draft) => draft.look))]
    return {
      name,
      surfaces: looks.map((look) => surfaceOf(merged(own.filter((draft) => draft.look === look)))),
    }
  })
}

function merged(drafts: readonly Draft[]): Draft {
  if (drafts.length === 1) return drafts[0]!
  const list = (pick: (draft: Draft) => ArrayLike<number>) =>
    drafts.flatMap((draft) => Array.from(pick(draft)))
  return {
    ...drafts[0]!,
    mesh: joinMeshes(drafts.map((draft) => draft.mesh)),
    normals: Float64Array.from(list((draft) => draft.normals)),
    uvs: drafts[0]!.uvs && list((draft) => draft.uvs!),
    colours: drafts[0]!.colours && list((draft) => draft.colours!),
    weights: {
      joints: Uint16Array.from(list((draft) => draft.weights.joints)),
      shares: Float32Array.from(list((draft) => draft.weights.shares)),
    },
  }
}

function mirrored({ mesh, normals }: Cloth): Cloth {
  const flip = (values: Float64Array) => values.map((v, i) => (i % 3 ? v : -v))
  const triangles = mesh.triangles.map((_, i, all) => all[i % 3 === 0 ? i : i % 3 === 1 ? i + 1 : i - 1]!)
  return { mesh: { positions: flip(mesh.positions), triangles }, normals: flip(normals) }
}
