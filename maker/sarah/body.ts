import type { CharacterLibrary } from '../../src/options/character-library'
import { smoothstep } from '../forms/curve'
import type { Field } from '../forms/field'
import type { Vec3 } from '../forms/vec3'
import { contactShadow, type ShadePatch } from '../gltf/contact-shadow'
import { modelFiles } from '../gltf/model'
import type { BodyField } from '../person/body-field'
import { darkened, modelPerson, type PersonRecipe, shadePerson } from '../person/person'
import { type ShadeOptions, Surroundings } from '../person/shade'
import type { MadeFile, MakePart } from '../recipe'
import { alive } from './body-shapes'
import { BROW, EYES, FACE_PALETTE } from './colours'
import { FACE } from './face'
import { HAIR_STYLE, SCALP_LINES } from './hair'
import { library } from './library'
import { FACE_LOOKS, hairLook, NAILS, strandsLook } from './looks'
import { MOUTH } from './mouth'
import { BODY, EAR, HEAD } from './shape'
import { SKELETON } from './skeleton'
import { FEET_NAME } from './skin-names'
import { lapels } from './wardrobe/coat'
import { withDraped } from './wardrobe/draping'
import { fitted } from './wardrobe/fitted'
import { wardrobe } from './wardrobe/garments'
import { withSettled } from './wardrobe/settling'
import { shirt } from './wardrobe/shirt'
import { trousers } from './wardrobe/trousers'

const SARAH: PersonRecipe = {
  joints: SKELETON,
  body: BODY,
  head: HEAD,
  ear: EAR,
  face: {
    moves: FACE,
    palette: FACE_PALETTE,
    brow: BROW,
    scalp: SCALP_LINES,
    eyes: EYES,
    mouth: MOUTH,
    pictureSize: 2048,
  },
  hair: HAIR_STYLE,
  feet: { skin: FEET_NAME, below: 0.13 },
  looks: { ...FACE_LOOKS, hair: hairLook, strands: strandsLook, nails: NAILS },
}

/** What shades her hair. */
const UNDER_HAIR = 'Fem-A_Top_Ac_Tshtt'

/** How far a collar is out of her hair's way in front, metres. */
const COLLAR_AHEAD = 0.05

/** Round both feet, where she usually stands: the page lays as much under whatever of her is on the floor. */
const ON_FLOOR: ShadePatch = { at: [-0.01, 0.046], radii: [0.25, 0.23], dark: 0.5 }

const CLOTH_SHADE: Vec3 = [0.9, 0.95, 0.95]
/** Her thighs part: between them her jeans would be black. */
const ON_CLOTH: ShadeOptions = { reach: 0.14, lift: 0.0035, least: 0.4 }

/** Sarah: her model with body, face, hair and clothes, and what the page knows of her. */
export const make: MakePart = async (progress) => {
  const person = await modelPerson(SARAH, underHair, progress)
  progress('sewing her clothes')
  const clothes = await wardrobe(person.fields)

  progress('working out the shade')
  const cloth = (node: string) =>
    clothes.filter((worn) => worn.node === node).flatMap((worn) => worn.parts.map((part) => part.cloth.mesh))
  const { face, ears, hair, body } = person.drafts
  const bare = [face, ears, hair, body].map((draft) => draft.mesh)
  const wornPieces = clothes.map((worn) => {
    const around = new Surroundings([...bare, ...[worn.node, ...(worn.under ?? [])].flatMap(cloth)])
    return fitted(worn, person.skin, (draft) => darkened(draft, around, CLOTH_SHADE, ON_CLOTH))
  })
  const own = shadePerson(person, cloth(UNDER_HAIR))
  progress('letting her T-shirt fall')
  const pieces = [contactShadow(ON_FLOOR), ...withSettled([...own, ...wornPieces]).map(alive)]

  progress('laying her skirt and her coat over her legs')
  const known = library(withDraped(pieces))

  progress('packing')
  const extras = { pellitonResources: { version: 1 }, pellitonAvatar: known }
  return [info(known), ...(await modelFiles({ joints: SKELETON, pieces, extras }))]
}

/** What her hair rests on: her T-shirt, and behind her a coat's collar, which would cut off tips that lie any closer. */
function underHair(body: BodyField): Field {
  const top = shirt(body, trousers(body).field).field
  const [, collar] = lapels(body)
  return (x, y, z) =>
    Math.min(top(x, y, z), collar.field(x, y, z) + COLLAR_AHEAD * smoothstep(-0.06, -0.02, z))
}

/** The record by which the app knows a character that was downloaded. */
function info({ name }: CharacterLibrary): MadeFile {
  const record = {
    name,
    model: 'model.gltf',
    residentAvailable: true,
    pose: 'relaxed',
    yaw: 0,
    motions: 'runtime/motions/library.json',
    appearance: 'appearance/library.json',
  }
  return { path: 'info.json', bytes: new TextEncoder().encode(`${JSON.stringify(record, null, 2)}\n`) }
}
