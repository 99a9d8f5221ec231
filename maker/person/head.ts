import { mix, smoothstep } from '../forms/curve'
import { mix3, type Vec3 } from '../forms/vec3'
import { jpeg } from '../gltf/jpeg'
import type { Look, TextureFile } from '../gltf/model'
import type { Picture } from '../gltf/png'
import { type Mesh, trianglesWhere } from '../mesh/mesh'
import { type Joint, jointIndex } from '../rig/skeleton'
import type { SkinWeights } from '../rig/weights'
import { type Draft, headDraft, rigid } from './draft'
import { cornea, type EyePaint, eyeball, glints, irisPicture, lashes, lashRoots, lidShade } from './eyes'
import { halved } from './fabric'
import {
  type BrowShape,
  browHairs,
  type FacePalette,
  headUvs,
  paintFace,
  type ScalpLines,
} from './face-paint'
import { isUpperLip, lipShare } from './face-rings'
import { type FaceMove, FaceShapes } from './face-shapes'
import type { HeadField } from './head-field'
import { type HeadMark, type HeadMesh, headMesh } from './head-mesh'
import { type HeadPart, joinedParts, partOf } from './head-part'
import { withEyes } from './lid-follow'
import { type MouthParts, mouthParts } from './mouth-parts'

export interface HeadRecipe {
  readonly moves: Readonly<Record<string, FaceMove>>
  readonly palette: FacePalette
  readonly brow: BrowShape
  readonly scalp: ScalpLines
  readonly eyes: EyePaint
  readonly mouth: MouthParts
  /** Pixels a side of the skin's picture. */
  readonly pictureSize: number
}

export interface HeadLooks {
  /** The skin's look, given its picture. */
  readonly skin: (picture: TextureFile) => Look
  readonly iris: (picture: TextureFile) => Look
  readonly cornea: Look
  readonly glint: Look
  readonly shade: Look
  readonly lash: Look
  readonly brow: Look
  readonly teeth: Look
}

/** The whole head but its hair: skin, eyes, lashes, brows, teeth and tongue, with everything the face can do. */
export async function buildHead(
  head: HeadField,
  recipe: HeadRecipe,
  looks: HeadLooks,
  joints: readonly Joint[],
  skinWeights: (mesh: Mesh) => SkinWeights,
): Promise<Draft[]> {
  const { shape } = head
  const mesh = headMesh(head)
  const shapes = new FaceShapes(head, mesh, recipe.moves)
  const skin = shapes.skin()
  const uvs = headUvs(mesh, shape.mouth.halfWidth)
  const picture = paintFace(head, mesh, uvs, recipe, recipe.pictureSize)
  const look = {
    skin: looks.skin(await inSizes('textures/skin', picture)),
    iris: looks.iris({
      path: 'textures/iris.jpg',
      type: 'image/jpeg',
      bytes: await jpeg(irisPicture(shape.eye, recipe.eyes, IRIS_SIZE)),
    }),
  }
  const brows = browHairs(recipe.brow, BROW_HAIRS, head.frontAt)

  const wornAt = (name: string) => recipe.moves[name.replace(/Right$/, 'Left')]?.wornAt ?? 1
  const bone = (name: string) => jointIndex(joints, name)
  const bones = { skull: bone('head.x'), left: bone('c_eye.l'), right: bone('c_eye.r') }
  const lidBones = { ...bones, left: bone('c_eyelid.l'), right: bone('c_eyelid.r') }
  const { skull } = bones
  // Both go by one name, and so become one mesh: each that is drawn takes its time in every frame.
  const eyes = ([1, -1] as const).flatMap((side) => {
    const onEye = rigid([[side === 1 ? bones.left : bones.right, 1]])
    return [
      headDraft('Hed_Eyes', look.iris, shape, eyeball(shape.eye, side, shapes), onEye),
      headDraft('Hed_Corneas', looks.cornea, shape, cornea(shape.eye, side, shapes), onEye),
      // Held back half the way, as a reflection is, they sank into an eye that looks aside.
      headDraft('Hed_Glints', looks.glint, shape, glints(shape.eye, side, shapes), onEye),
    ]
  })
  const still = (name: string, its: Look, part: HeadPart) =>
    headDraft(name, its, shape, part, rigid([[skull, 1]]))
  const onLids = (part: HeadPart, weights: (mesh: Mesh) => SkinWeights) => (mesh: Mesh) =>
    withEyes(weights(mesh), part.mesh, shape.eye, lidBones)
  const lid = (name: string, its: Look, part: HeadPart) =>
    headDraft(name, its, shape, part, onLids(part, rigid([[skull, 1]])))
  const inMouth = (...corners: number[]) => corners.every((v) => isLining(mesh.marks[v]!))
  const face = partOf(
    { mesh, uvs: [...uvs], colours: byRow(mesh, LIP_SHADE), shapes: skin },
    trianglesWhere(mesh, (...corners) => !inMouth(...corners)),
  )
  const lining = partOf({ mesh, colours: byRow(mesh, LINING), shapes: skin }, trianglesWhere(mesh, inMouth))
  const fringe = lashes(head, mesh.rings, shapes)
  return [
    headDraft('Hed_Face', look.skin, shape, face, onLids(face, skinWeights), wornAt),
    ...eyes,
    lid('Hed_Eye_Shade', looks.shade, lidShade(head, mesh.rings, shapes)),
    headDraft('Hed_Lash', looks.lash, shape, fringe, () =>
      withEyes(rigid([[skull, 1]])(fringe.mesh), lashRoots(fringe.mesh), shape.eye, lidBones),
    ),
    still('Hed_Brow', looks.brow, { ...brows, shapes: shapes.onSkin(brows.mesh.positions, skin) }),
    still('Hed_Teeth_Tongue', looks.teeth, joinedParts(mouthParts(recipe.mouth, shapes), lining)),
  ]
}

/** A picture in every size, the smallest first: a phone never loads more of it than it shows. */
async function inSizes(name: string, largest: Picture): Promise<TextureFile> {
  const sizes = [largest]
  while (sizes[0]!.width > SMALLEST_SKIN) sizes.unshift(halved(sizes[0]!))
  const made = sizes.map(async (picture) => ({
    size: picture.width,
    uri: `${name}-${picture.width}.jpg`,
    bytes: await jpeg(picture),
  }))
  const variants = await Promise.all(made)
  return { path: variants[0]!.uri, type: 'image/jpeg', variants }
}

/**
 * What lines the mouth from behind the lips on. It belongs to the teeth: the page draws both as lying deeper where they
 * are steep, or single samples of them come through her cheeks.
 */
const isLining = ({ part, row }: HeadMark) => part === 'pocket' && row >= LIP_BACKS

/** Rows behind the parting that are still lip. */
const LIP_BACKS = 1

/**
 * One colour a vertex: that of its row behind the parting, and none but light on the open skin. Above the corners even
 * the deepest lies just behind the lips: as dark as the throat, it would be a crumb at each end of a laugh.
 */
const byRow = ({ marks }: HeadMesh, rows: readonly Vec3[]): number[] =>
  marks.flatMap(({ part, row, column }) => {
    if (part !== 'pocket') return LIT
    const lit = isUpperLip(column) ? mix(1, 0.3, smoothstep(2, 4, row)) : smoothstep(4, 2, row)
    const corner = smoothstep(0.85, 1, lipShare(column))
    return mix3(rows[Math.min(row, rows.length - 1)]!, rows[0]!, CORNER * corner * lit)
  })

/** How much of the light on the lips' backs reaches there: all of it would wall up an open mouth on both sides. */
const CORNER = 0.6

const LIT: Vec3 = [1, 1, 1]
/** What is left of the light on the backs of the lips; linear. */
const LIP_SHADE: readonly Vec3[] = [
  [0.92, 0.68, 0.66],
  [0.62, 0.38, 0.36],
]
/** The lining's own colour, darker the deeper it lies; linear. */
const LINING: readonly Vec3[] = [
  [0.46, 0.13, 0.12],
  [0.34, 0.085, 0.08],
  [0.2, 0.042, 0.039],
  [0.055, 0.008, 0.008],
  [0.02, 0.003, 0.003],
]

const SMALLEST_SKIN = 512 // pixels a side
const IRIS_SIZE = 256 // pixels a side
const BROW_HAIRS = 69 // on each side
