import { mix3, type Vec3 } from '../../forms/vec3'
import { jpeg } from '../../gltf/jpeg'
import { ktx2 } from '../../gltf/ktx2'
import { linear, type Picture, srgb } from '../../gltf/png'
import { bodyField } from '../../person/body-field'
import { irisPicture } from '../../person/eyes'
import { type FacePalette, headUvs, PLAIN_SKIN_UV, paintFace } from '../../person/face-paint'
import { type HairColours, STRANDS_SIZE, strandPicture } from '../../person/hair-picture'
import { headField } from '../../person/head-field'
import { headMesh } from '../../person/head-mesh'
import type { MadeFile, MakePart } from '../../recipe'
import { BROW, EYES as EYE_PAINT, FACE_PALETTE } from '../colours'
import { SCALP_LINES } from '../hair'
import { BODY, HEAD } from '../shape'
import { EYES, HAIR, itemId, plainId, SKIN } from './items'
import { PACK } from './place'

/** Skin and make-up of each face: two complexions, each made up boldly, not at all, and as she usually is. */
const FACES: readonly Partial<FacePalette>[] = [
  { blush: srgb('#e0685f'), lip: srgb('#b3313c'), lidShadow: srgb('#a9583f') },
  { blush: srgb('#e6a08c'), lip: srgb('#d68f80'), lidShadow: srgb('#e5a68c'), liner: srgb('#8a5f4c') },
  {},
  { blush: srgb('#8f3a30'), lip: srgb('#8e2731'), lidShadow: srgb('#4f2618') },
  { blush: srgb('#935a42'), lip: srgb('#94584a'), lidShadow: srgb('#6b4630'), liner: srgb('#2b1a14') },
  { blush: srgb('#925041'), lip: srgb('#93504a'), lidShadow: srgb('#633f2b') },
]
const DARK: Partial<FacePalette> = {
  skin: srgb('#80573f'),
  lipDark: srgb('#4c1f20'),
  brow: srgb('#2c1a13'),
  scalp: srgb('#2c1a13'),
  freckle: srgb('#5b3623'),
}

/** The body of each iris. */
export const IRISES = [
  '#8f6a3c',
  '#5f3f25',
  '#3a2a1e',
  '#5b7f9c',
  '#3f6f8f',
  '#6f8b72',
  '#4f7a4c',
  '#8a8f78',
  '#7d8790',
  '#9a7440',
  '#6a5a86',
]

/** Roots and tips of each head of hair. */
export const MANES = [
  ['#6b4030', '#c79a74'],
  ['#2b201c', '#4a3730'],
  ['#8a6238', '#e0bd84'],
  ['#6e2f1e', '#b8623c'],
  ['#5d5147', '#a99a8a'],
] as const

const FACE_SIZE = 1024 // pixels a side
const IRIS_SIZE = 256 // pixels a side

/** Her other faces, eyes and hair. */
export const make: MakePart = async (progress) => {
  const files: MadeFile[] = []
  const add = async (name: string, picture: Picture) =>
    files.push({ path: `${PACK.folder}/${name}.ktx2`, bytes: await ktx2(picture) })

  progress('making up her face')
  const head = headField(HEAD, bodyField(BODY).trunk)
  const mesh = headMesh(head)
  const uvs = headUvs(mesh, HEAD.mouth.halfWidth)
  for (const [i, makeUp] of FACES.entries()) {
    const palette = { ...FACE_PALETTE, ...(i < 3 ? {} : DARK), ...makeUp }
    const face = paintFace(head, mesh, uvs, { palette, brow: BROW, scalp: SCALP_LINES }, FACE_SIZE)
    // Compressed as textures are, so smooth a skin would show blocks.
    const spot = spotOf(face, PLAIN_SKIN_UV)
    files.push({ path: `${PACK.folder}/${itemId(SKIN.slot, SKIN.first + i)}.jpg`, bytes: await jpeg(face) })
    files.push({ path: `${PACK.folder}/${plainId(SKIN.slot, SKIN.first + i)}.jpg`, bytes: await jpeg(spot) })
  }

  progress('colouring eyes and hair')
  for (const [i, hex] of IRISES.entries()) {
    const body = srgb(hex)
    const colours = { ...EYE_PAINT, body, rim: mix3(body, [0, 0, 0], 0.6), bright: mix3(body, LIGHT, 0.45) }
    await add(itemId(EYES.slot, EYES.first + i), irisPicture(HEAD.eye, colours, IRIS_SIZE))
  }
  for (const [i, mane] of MANES.entries())
    await add(itemId(HAIR.slot, HAIR.first + i), strandPicture(maneColours(mane), STRANDS_SIZE))
  return files
}

/** A few pixels in the colour that a picture has at a place. */
function spotOf({ width, height, pixels }: Picture, [u, v]: readonly [number, number]): Picture {
  const at = (Math.floor(v * height) * width + Math.floor(u * width)) * 4
  return { width: 4, height: 4, pixels: Uint8Array.from({ length: 64 }, (_, i) => pixels[at + (i % 4)]!) }
}

/** A mane from its roots through its lengths to its tips. */
export function maneColours([from, to]: (typeof MANES)[number]): HairColours {
  const [root, tip] = [linear(from), linear(to)]
  return [root, mix3(root, tip, 0.4), tip]
}

const LIGHT: Vec3 = [1, 0.95, 0.82]
