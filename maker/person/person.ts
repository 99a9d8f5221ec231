import type { Field } from '../forms/field'
import type { Vec3 } from '../forms/vec3'
import type { Look, TextureFile } from '../gltf/model'
import { png } from '../gltf/png'
import { type Mesh, vertexCount } from '../mesh/mesh'
import type { Progress } from '../recipe'
import { type Joint, jointIndex, rightName } from '../rig/skeleton'
import { type SkinWeights, strongestFour } from '../rig/weights'
import { type BodySkin, buildBody, hairWeights, headWeights } from './body'
import { type BodyField, type BodyShape, bodyField } from './body-field'
import { complexion } from './complexion'
import { type Draft, excerptOf, grouped, headDraft, joinDrafts, mirrored, rigid } from './draft'
import { type EarShape, ear } from './ear'
import { PLAIN_SKIN_UV } from './face-paint'
import { type HairPart, type HairStyle, hair } from './hair'
import { STRANDS_SIZE, strandPicture } from './hair-picture'
import { buildHead, type HeadLooks, type HeadRecipe } from './head'
import { type HeadField, type HeadShape, headField, toModel } from './head-field'
import { nails } from './nails'
import { type ShadeOptions, Surroundings, shaded } from './shade'

/** Everything that makes one person and not another, but for her clothes, poses and motions. */
export interface PersonRecipe {
  readonly joints: readonly Joint[]
  readonly body: BodyShape
  readonly head: HeadShape
  readonly ear: EarShape
  readonly face: HeadRecipe
  readonly hair: HairStyle
  readonly feet: Feet
  readonly looks: HeadLooks & {
    readonly hair: (picture: TextureFile) => Look
    readonly strands: (picture: TextureFile) => Look
    readonly nails: Look
  }
}

/** Her feet's skin as a surface of its own, so that shoes can leave out what they hide while her clothes do the same. */
interface Feet {
  /** Their material's name; it looks like the rest of her skin. */
  readonly skin: string
  /** Up to this height, metres. */
  readonly below: number
}

/** A person without clothes, not yet shaded by what is around her. */
export interface Person {
  /** Her surfaces as functions: what clothes are cut from and hair rests on. */
  readonly fields: BodyField
  /** Her skin below the head with all its weights: what carries clothes. */
  readonly skin: BodySkin
  readonly drafts: {
    readonly face: Draft
    /** Eyes, lashes, brows, teeth: they need no shade. */
    readonly features: readonly Draft[]
    readonly ears: Draft
    readonly hair: Draft
    /** What lies loose on her hair: too fine to shade anything. */
    readonly strands: Draft
    readonly body: Draft
    readonly feet: Feet
    readonly nails: readonly Draft[]
  }
}

/** How each kind of surface darkens in folds and under others: skin turns red before it turns dark. */
const SHADES = {
  skin: [0.36, 0.5, 0.54],
  hair: [0.55, 0.68, 0.75],
} as const satisfies Record<string, Vec3>

/** Her lips part: what lies between them at rest would be a black line round a laugh. */
const ON_SKIN: ShadeOptions = { reach: 0.14, lift: 0.0035, least: 0.45 }
/** The neck's skin begins beneath the head's. Her armpits open as her arms hang. */
const ON_BODY: ShadeOptions = { reach: 0.14, lift: 0.006, least: 0.45 }
const IN_HAIR: ShadeOptions = { reach: 0.05, lift: 0.002, least: 0.6 }

/** Models a person. `worn` is what her hair falls over besides herself, given her body (model space, metres). */
export async function modelPerson(
  recipe: PersonRecipe,
  worn: (body: BodyField) => Field,
  progress: Progress,
): Promise<Person> {
  const { joints, looks } = recipe
  const fields = bodyField(recipe.body)
  const head = headField(recipe.head, fields.trunk)
  progress('modelling her head')
  const [face, ...features] = (await buildHead(head, recipe.face, looks, joints, (mesh) =>
    strongestFour(headWeights(mesh, joints), joints.length),
  )) as [Draft, ...Draft[]]
  const ears = await bothEars(recipe, face)
  const [mane, strands] = hairDrafts(recipe, head, worn(fields))
  progress('modelling her body')
  const skin = await buildBody(fields.body, recipe.body, head, joints)
  const body = {
    ...plainSkin('Base_Body', face, skin, strongestFour(skin.weights, joints.length)),
    colours: complexion(skin, fields.body, recipe.body.marks),
  }
  const { feet } = recipe
  const drafts = { face, features, ears, hair: mane, strands, body, feet, nails: nailDrafts(recipe) }
  return { fields, skin, drafts }
}

/**
 * Her own pieces, shaded. Skin shows with every outfit and is shaded as if she wore none; `clothes` are what
 * usually lies under her hair.
 */
export function shadePerson({ drafts }: Person, clothes: readonly Mesh[]) {
  const { face, features, ears, hair: mane, strands, body, feet } = drafts
  const bare = new Surroundings([face, ears, mane, body].map((draft) => draft.mesh))
  const dressed = new Surroundings([...[face, ears, mane, body].map((draft) => draft.mesh), ...clothes])
  return grouped([
    darkened(face, bare, SHADES.skin, ON_SKIN),
    darkened(ears, bare, SHADES.skin, ON_SKIN),
    ...features,
    ...apart(darkened(body, bare, SHADES.skin, ON_BODY), feet),
    ...drafts.nails,
    darkened(mane, dressed, SHADES.hair, IN_HAIR),
    darkened(strands, dressed, SHADES.hair, IN_HAIR),
  ])
}

/** Her skin without her feet, and they: shaded as one, so that nobody sees where they part. */
function apart(body: Draft, { skin, below }: Feet): Draft[] {
  const low = (...corners: number[]) => corners.every((v) => body.mesh.positions[v * 3 + 1]! < below)
  // Nobody would miss their shadow, for which they would be drawn once more.
  const look = { ...body.look, name: skin, extras: { ...body.look.extras, avatarShadowless: true } }
  return [
    excerptOf(body, (...corners) => !low(...corners)),
    { ...excerptOf(body, low), name: 'Base_Feet', look },
  ]
}

/** Steps of colour too small to show, with which colours pack to a third. Linear light. */
const COLOUR_STEP = 2 ** -7

/** A surface darkened where its surroundings keep the light away. */
export function darkened(draft: Draft, world: Surroundings, tint: Vec3, options: ShadeOptions): Draft {
  const open = world.openness(draft.mesh, draft.normals, options)
  const colours = shaded(open, draft.colours, tint)
  return { ...draft, colours: colours.map((v) => Math.round(v / COLOUR_STEP) * COLOUR_STEP) }
}

/** They go by the face's name, and so become one mesh with it: each that is drawn takes its time in every frame. */
export async function bothEars(
  { head, ear: shape, joints }: Pick<PersonRecipe, 'head' | 'ear' | 'joints'>,
  face: Draft,
): Promise<Draft> {
  const left = await ear(head, shape)
  const skull = rigid([[jointIndex(joints, 'head.x'), 1]])
  return joinDrafts([left, mirrored(left)].map((one) => plainSkin(face.name, face, one, skull(one.mesh))))
}

function nailDrafts({ body, joints, looks }: PersonRecipe): Draft[] {
  return nails(body).flatMap((nail) =>
    [nail, { ...mirrored(nail), bone: rightName(nail.bone) }].map((one) => {
      const weights = rigid([[jointIndex(joints, one.bone), 1]])(one.mesh)
      return { name: 'Base_Nails', look: looks.nails, mesh: one.mesh, normals: one.normals, weights }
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

function hairDrafts(
  { hair: style, head: shape, joints, looks }: PersonRecipe,
  head: HeadField,
  worn: Field,
): readonly [mass: Draft, strands: Draft] {
  const [ox, oy, oz] = shape.origin
  const k = shape.scale / 1000
  const solid: Field = (x, y, z) => {
    const skin = head.skin(x, y, z)
    return y < NECK ? Math.min(skin, worn(x * k + ox, y * k + oy, z * k + oz) / k) : skin
  }
  const { mass, strands, onSkin } = hair(style, solid)
  const bytes = png(strandPicture(style.colours, STRANDS_SIZE))
  const picture: TextureFile = { path: 'textures/hair.png', type: 'image/png', bytes }
  const draft = (name: string, look: Look, part: HairPart, weights: SkinWeights): Draft => ({
    ...headDraft(name, look, shape, part, () => weights),
    normals: part.normals,
  })
  const hanging = ({ cores, mesh: { triangles } }: HairPart) => {
    const places = { positions: toModel(shape, cores.slice()), triangles }
    return strongestFour(hairWeights(places, joints, style.chains), joints.length)
  }
  const look = looks.strands(picture)
  const skull = rigid([[jointIndex(joints, 'head.x'), 1]])
  return [
    draft('Hed_Hair', looks.hair(picture), mass, hanging(mass)),
    joinDrafts([
      draft('Hed_Hair_Strands', look, strands, hanging(strands)),
      draft('Hed_Hair_Strands', look, onSkin, skull(onSkin.mesh)),
    ]),
  ]
}

/** Clothes begin below this, head millimetres. */
const NECK = -90
