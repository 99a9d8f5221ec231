import type { Primitive } from '@gltf-transform/core'
import { bodyField } from '../../person/body-field'
import { type Draft, joinDrafts } from '../../person/draft'
import type { FaceMove } from '../../person/face-shapes'
import { cheek, lips } from '../../person/face-strokes'
import { buildHead } from '../../person/head'
import { headField } from '../../person/head-field'
import { bothEars } from '../../person/person'
import type { MadeFile, MakePart } from '../../recipe'
import { BROW, EYES, FACE_PALETTE } from '../colours'
import { SCALP_LINES } from '../hair'
import { FACE_LOOKS } from '../looks'
import { MOUTH } from '../mouth'
import { BODY, EAR, HEAD } from '../shape'
import { SKELETON } from '../skeleton'
import { faceFile, type MovedNode, readShapes } from './expression'
import { FACIAL_RIG, PACK } from './place'

/** Whole expressions, each sculpted for this face at full strength, lids and brows and all. */
const SCULPTS: Readonly<Record<string, FaceMove>> = {
  portraitSmile: {
    lids: { upper: 9.6, lower: 5.8 },
    brow: [
      [0, 1.6, 0],
      [0, 1.8, 0],
      [0, 0.6, 0],
    ],
    jaw: 2.6,
    teeth: 8.2,
    roll: [0.22, 0.1],
    tongue: [0, -16, -6],
    lips: lips([8.6, 7.4, -6], [0, 2, -1.6], [0, -1.6, -1.2], 2.2, 0.8),
    pushes: cheek(1.15),
  },
  portraitLaugh: {
    lids: { upper: 8.2, lower: 3.6 },
    brow: [
      [0, 4, 0],
      [0, 3, 0],
      [0, 1, 0],
    ],
    jaw: 11,
    teeth: 9.5,
    roll: [0.25, 0.1],
    tongue: [0, -6, 4],
    lips: lips([8.4, 8, -6], [0, 2, -1.6], [0, -0.6, -1], 2.2, 0.8),
    pushes: cheek(1.35),
  },
  portraitGrin: {
    lids: { upper: 8.8, lower: 4.6 },
    jaw: 1.6,
    teeth: 7.8,
    roll: [0.3, 0.16],
    tongue: [0, -18, -8],
    lips: lips([10.4, 6.6, -7], [0, 3, -1.8], [0, -2.8, -1.2], 2.8, 1),
    pushes: cheek(1.2),
  },
}

/** Her sculpted expressions as files for the model that was made. */
export const make: MakePart = async (progress, made) => {
  progress('sculpting her smiles')
  const document = await readShapes(made)
  const colours = { palette: FACE_PALETTE, brow: BROW, scalp: SCALP_LINES, eyes: EYES }
  const face = { moves: SCULPTS, ...colours, mouth: MOUTH, pictureSize: 8 }
  const unweighed = () => ({ joints: new Uint16Array(), shares: new Float32Array() })
  const head = headField(HEAD, bodyField(BODY).trunk)
  const [skin, ...features] = (await buildHead(head, face, FACE_LOOKS, SKELETON, unweighed)) as [
    Draft,
    ...Draft[],
  ]
  const ears = await bothEars({ head: HEAD, ear: EAR, joints: SKELETON }, skin)
  const parts = [joinDrafts([{ ...skin, colours: undefined }, ears]), ...features]
    .filter(({ shapes }) => shapes?.size)
    .map((draft) => {
      const meshes = document.getRoot().listMeshes()
      const [surface] = meshes.find((mesh) => mesh.getName() === draft.name)!.listPrimitives()
      return { draft, order: orderOf(draft, surface!) }
    })
  return FACIAL_RIG.map(({ channel, file }): MadeFile => {
    const nodes = parts.flatMap(({ draft, order }) => moved(draft, channel, order))
    return { path: `${PACK.folder}/${file}`, bytes: faceFile(nodes) }
  })
}

/** How much a step on the skin's map counts beside one in space: lips that touch are apart there alone, metres. */
const MAP = 0.01
/** No vertex of the model may lie farther from its own one than this, metres. */
const SAME = 1e-5

/** For each vertex of the model's file the one of the draft that it was. */
function orderOf({ name, mesh, uvs }: Draft, surface: Primitive): Uint32Array {
  const places = surface.getAttribute('POSITION')!
  const map = uvs && surface.getAttribute('TEXCOORD_0')!
  return Uint32Array.from({ length: places.getCount() }, (_, i) => {
    const [x = 0, y = 0, z = 0] = places.getElement(i, [])
    const [u = 0, v = 0] = map?.getElement(i, []) ?? []
    let [found, nearest] = [0, Number.POSITIVE_INFINITY]
    for (let at = 0; at < mesh.positions.length / 3; at++) {
      const [px, py, pz] = [mesh.positions[at * 3]!, mesh.positions[at * 3 + 1]!, mesh.positions[at * 3 + 2]!]
      let away = (px - x) ** 2 + (py - y) ** 2 + (pz - z) ** 2
      if (away >= nearest) continue
      if (uvs) away += ((uvs[at * 2]! - u) * MAP) ** 2 + ((uvs[at * 2 + 1]! - v) * MAP) ** 2
      if (away < nearest) [found, nearest] = [at, away]
    }
    if (nearest > SAME ** 2) throw new Error(`${name} is not as the model has it.`)
    return found
  })
}

/** A part's way in one expression, in the order of the model's file. */
function moved({ name, shapes }: Draft, channel: string, order: Uint32Array): MovedNode[] {
  const shape = shapes!.get(channel)
  if (!shape) return []
  const inOrder = (values: ArrayLike<number>) =>
    Float32Array.from(
      { length: order.length * 3 },
      (_, i) => values[order[Math.floor(i / 3)]! * 3 + (i % 3)]!,
    )
  return [{ node: name, offsets: inOrder(shape.positions), normals: shape.normals && inOrder(shape.normals) }]
}
