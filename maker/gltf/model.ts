import {
  type Accessor,
  type Buffer,
  Document,
  Logger,
  type Material,
  type Node,
  NodeIO,
  type Texture,
} from '@gltf-transform/core'
import { EXTMeshoptCompression, KHRTextureBasisu, KHRTextureTransform } from '@gltf-transform/extensions'
import { reorder } from '@gltf-transform/functions'
import { MeshoptEncoder } from 'meshoptimizer'
import type { Vec3 } from '../forms/vec3'
import { type Mesh, vertexCount } from '../mesh/mesh'
import type { MadeFile } from '../recipe'
import type { Joint } from '../rig/skeleton'
import type { SkinWeights } from '../rig/weights'
import { checkModel } from './check'
import { markVectors, vectorEncoder } from './pack-vectors'
import { addShadowShapes } from './shadow-shapes'

export interface TextureFile {
  /** Its path inside the character folder. */
  readonly path: string
  readonly type: 'image/png' | 'image/jpeg' | 'image/ktx2'
  /** None when another part of the recipe makes the file. */
  readonly bytes?: Uint8Array
  /** The same picture as browsers read it by themselves: she comes in it, and the compressed one takes its place. */
  readonly plain?: MadeFile
  /** The same picture in several sizes, of which the page loads the one that fits. */
  readonly variants?: readonly TextureSize[]
}

export interface TextureSize {
  /** Pixels a side. */
  readonly size: number
  readonly uri: string
  /** The same once more as a texture that stays packed on the graphics card. `uri` is what comes first. */
  readonly compressed?: string
  /** Of `uri`. None when another part of the recipe makes the file. */
  readonly bytes?: Uint8Array
}

/** How a surface looks. Two surfaces with the same material object share one material. */
export interface Look {
  readonly name: string
  /** Linear light, 0..1. White by default: paint comes from vertex colours or the picture. */
  readonly colour?: readonly [number, number, number]
  readonly picture?: TextureFile
  /** A normal map. */
  readonly relief?: TextureFile
  /** How often its pictures lie side by side on the map. */
  readonly repeat?: number
  readonly roughness?: number
  readonly metalness?: number
  /** Light of its own, linear. */
  readonly glow?: readonly [number, number, number]
  readonly bothSides?: boolean
  readonly extras?: Readonly<Record<string, unknown>>
  /** For what few materials need: extensions, further maps. */
  readonly finish?: (material: Material, document: Document) => void
}

/** One piece of a drawn mesh. Every list holds one entry a vertex of `mesh`. */
export interface Surface {
  readonly look: Look
  readonly mesh: Mesh
  readonly normals: ArrayLike<number>
  /** Linear light, three or four numbers a vertex; multiplies the look's colour. */
  readonly colours?: ArrayLike<number>
  readonly uvs?: ArrayLike<number>
  /** Four numbers a vertex, for looks with a normal map. */
  readonly tangents?: ArrayLike<number>
  /** Which joints carry it; without weights the surface stands still. */
  readonly weights?: SkinWeights
  /** Offsets in metres at full weight, by the face shape's name. */
  readonly shapes?: ReadonlyMap<string, ShapeOffsets>
  readonly extras?: Readonly<Record<string, unknown>>
}

export interface ShapeOffsets {
  readonly positions: ArrayLike<number>
  readonly normals?: ArrayLike<number>
}

/** A named node with a drawn mesh. All surfaces of one piece carry the same face shapes. */
export interface Piece {
  readonly name: string
  readonly surfaces: readonly Surface[]
  readonly extras?: Readonly<Record<string, unknown>>
  /** A buffer file of its own, which the page loads when the piece is first shown. */
  readonly deferred?: string
  /** Its triangles are to be drawn in the order given. Others are sorted so that they pack and draw well. */
  readonly layered?: boolean
  /** A piece that shows only with this one. */
  readonly inner?: Piece
}

export interface Model {
  readonly joints: readonly Joint[]
  readonly pieces: readonly Piece[]
  /** The document's own extras, such as the character's library. */
  readonly extras?: Readonly<Record<string, unknown>>
}

/**
 * Steps that numbers are rounded to, so that they pack well: 1/131072 m is finer than anyone can see.
 * Face shapes only add to them, and are most of the file: theirs are coarser.
 */
const STEP = { position: 2 ** -17, normal: 2 ** -9, moved: 2 ** -14, turned: 2 ** -7 }
/** The same for what each joint carries of a vertex, of 65,535. */
const CARRIED_STEP = 128

const MODEL = 'model.gltf'
/** The buffer of all that isn't deferred. */
const MAIN_BUFFER = 'model.bin'
/** Those of the shapes which wait until she is seen, half of her body's bytes, in the order in which they come. */
const LATE_BUFFERS = ['speech.bin', 'shapes.bin']
/** What her mouth does for sounds: she may be talked to at once. */
const SPEAKS = /^(viseme_|jawOpen|tongueOut|mouth(Pucker|Funnel|Close|Press|Roll|Stretch))/
/** What she does by herself from her first picture on. */
const AT_REST = /^(mouthSmile|cheekSquint|eyeBlink|body|head|naturalShift|tailWag|fingers)|Shown$/

/**
 * The model as a glTF document with its buffers and pictures.
 * Positions stay floats in metres: what measures or bends the body reads them as they are.
 */
export async function modelFiles(model: Model): Promise<MadeFile[]> {
  await MeshoptEncoder.ready
  const document = new Document().setLogger(new Logger(Logger.Verbosity.WARN))
  const writer = new Writer(document)
  const scene = document.createScene('character')
  document
    .getRoot()
    .setDefaultScene(scene)
    .setExtras({ ...model.extras })
  const armature = document.createNode('armature')
  scene.addChild(armature)
  const skin = writer.skin(model.joints, armature)
  const nodeOf = (piece: Piece): Node => {
    const node = writer.piece(piece)
    if (piece.surfaces.some((surface) => surface.weights)) node.setSkin(skin)
    return piece.inner ? node.addChild(nodeOf(piece.inner)) : node
  }
  const add = (piece: Piece) => scene.addChild(nodeOf(piece))
  model.pieces.filter(({ layered }) => !layered).forEach(add)
  await document.transform(reorder({ encoder: MeshoptEncoder, target: 'size' }))
  await addShadowShapes(document)
  model.pieces.filter(({ layered }) => layered).forEach(add)
  document
    .createExtension(EXTMeshoptCompression)
    .setRequired(true)
    .setEncoderOptions({ method: EXTMeshoptCompression.EncoderMethod.QUANTIZE })
  const io = new NodeIO()
    .registerExtensions([
      EXTMeshoptCompression,
      ...document.getRoot().listExtensionsUsed().map(constructorOf),
    ])
    .registerDependencies({ 'meshopt.encoder': vectorEncoder })
  const { json, resources } = await io.writeJSON(document)
  markVectors(json)
  const textures = document.getRoot().listTextures()
  textures.forEach((texture, i) => {
    json.images![i].uri ??= texture.getURI()
  })
  json.asset.generator = 'character maker'
  const files = [
    { path: MODEL, bytes: new TextEncoder().encode(JSON.stringify(json)) },
    ...Object.entries(resources).map(([name, bytes]) => ({ path: name, bytes })),
    ...writer.further,
  ]
  const elsewhere = textures.filter((texture) => !texture.getImage()).map((texture) => texture.getURI())
  await checkModel(MODEL, files, elsewhere)
  return files
}

type ExtensionClass = typeof EXTMeshoptCompression
const constructorOf = (extension: object) => extension.constructor as ExtensionClass

class Writer {
  readonly #document: Document
  readonly #materials = new Map<Look, Material>()
  readonly #pictures = new Map<string, Texture>()
  /** The files of pictures that the document itself doesn't ask for. */
  readonly further: MadeFile[] = []

  constructor(document: Document) {
    this.#document = document
    document.createBuffer(MAIN_BUFFER).setURI(MAIN_BUFFER)
  }

  skin(joints: readonly Joint[], armature: Node) {
    const skin = this.#document.createSkin('skeleton').setSkeleton(armature)
    const nodes = new Map<string, Node>()
    const inverses = new Float32Array(joints.length * 16)
    joints.forEach((joint, i) => {
      const turn = joint.turn ?? [0, 0, 0, 1]
      const parent = joints.find((other) => other.name === joint.parent)
      const node = this.#document.createNode(joint.name)
      const place = parent ? localTo(parent, joint) : { at: joint.at, turn }
      node
        .setTranslation([...place.at])
        .setRotation([...place.turn])
        .setExtras({ ...joint.extras })
      ;(parent ? nodes.get(parent.name)! : armature).addChild(node)
      nodes.set(joint.name, node)
      skin.addJoint(node)
      inverses.set(inverseMatrix(joint.at, turn), i * 16)
    })
    skin.setInverseBindMatrices(this.#accessor('MAT4', inverses, MAIN_BUFFER))
    return skin
  }

  piece(piece: Piece): Node {
    const mesh = this.#document.createMesh(piece.name)
    for (const surface of piece.surfaces) mesh.addPrimitive(this.#surface(surface, piece.deferred))
    const names = [...(piece.surfaces[0]?.shapes?.keys() ?? [])]
    mesh.setWeights(names.map(() => 0)).setExtras({
      ...(names.length ? { targetNames: names } : {}),
      ...(piece.deferred ? { pellitonDeferred: true } : {}),
    })
    return this.#document
      .createNode(piece.name)
      .setMesh(mesh)
      .setExtras({ ...piece.extras })
  }

  #surface(surface: Surface, buffer = MAIN_BUFFER) {
    const { mesh, normals, colours, uvs, tangents, weights, shapes } = surface
    const vectors = (values: ArrayLike<number>, step: number, file = buffer) =>
      this.#accessor('VEC3', rounded(values, step), file)
    const primitive = this.#document
      .createPrimitive()
      .setExtras({ ...surface.extras })
      .setMaterial(this.#material(surface.look))
      .setIndices(this.#accessor('SCALAR', narrow(mesh), buffer))
      .setAttribute('POSITION', vectors(mesh.positions, STEP.position))
      .setAttribute('NORMAL', vectors(normals, STEP.normal))
    if (colours) {
      const type = colours.length / vertexCount(mesh) === 4 ? 'VEC4' : 'VEC3'
      primitive.setAttribute('COLOR_0', this.#accessor(type, shares(colours), buffer).setNormalized(true))
    }
    if (uvs)
      primitive.setAttribute('TEXCOORD_0', this.#accessor('VEC2', shares(uvs), buffer).setNormalized(true))
    if (tangents)
      primitive.setAttribute('TANGENT', this.#accessor('VEC4', rounded(tangents, STEP.normal), buffer))
    if (weights) {
      primitive.setAttribute('JOINTS_0', this.#accessor('VEC4', Uint8Array.from(weights.joints), buffer))
      primitive.setAttribute(
        'WEIGHTS_0',
        this.#accessor('VEC4', jointShares(weights.shares), buffer).setNormalized(true),
      )
    }
    for (const [name, shape] of shapes ?? []) {
      const target = this.#document.createPrimitiveTarget(name)
      const late = LATE_BUFFERS[SPEAKS.test(name) ? 0 : 1]!
      const file = buffer === MAIN_BUFFER && !AT_REST.test(name) ? late : buffer
      target.setAttribute('POSITION', vectors(shape.positions, STEP.moved, file))
      if (shape.normals) target.setAttribute('NORMAL', vectors(shape.normals, STEP.turned, file))
      primitive.addTarget(target)
    }
    return primitive
  }

  #material(look: Look): Material {
    const known = this.#materials.get(look)
    if (known) return known
    const material = this.#document
      .createMaterial(look.name)
      .setBaseColorFactor([...(look.colour ?? [1, 1, 1]), 1])
      .setRoughnessFactor(look.roughness ?? 1)
      .setMetallicFactor(look.metalness ?? 0)
      .setEmissiveFactor([...(look.glow ?? [0, 0, 0])])
      .setDoubleSided(look.bothSides ?? false)
      .setExtras({ ...look.extras })
    if (look.picture) material.setBaseColorTexture(this.picture(look.picture))
    if (look.relief) material.setNormalTexture(this.picture(look.relief))
    if (look.repeat) this.#repeat(material, look.repeat)
    look.finish?.(material, this.#document)
    this.#materials.set(look, material)
    return material
  }

  #repeat(material: Material, times: number): void {
    const transform = this.#document
      .createExtension(KHRTextureTransform)
      .createTransform()
      .setScale([times, times])
    for (const info of [material.getBaseColorTextureInfo(), material.getNormalTextureInfo()])
      info?.setExtension('KHR_texture_transform', transform)
  }

  picture({ path, type, bytes, plain, variants }: TextureFile): Texture {
    const known = this.#pictures.get(path)
    if (known) return known
    if (type === 'image/ktx2') this.#document.createExtension(KHRTextureBasisu).setRequired(true)
    const texture = this.#document.createTexture(path).setURI(path).setMimeType(type)
    if (bytes) texture.setImage(bytes)
    if (plain) {
      texture.setExtras({ avatarPlain: plain.path })
      this.further.push(plain)
    }
    if (variants) {
      texture.setExtras({ pellitonVariants: variants.map(({ bytes, ...size }) => size) })
      for (const { uri, bytes } of variants) if (bytes) this.further.push({ path: uri, bytes })
    }
    this.#pictures.set(path, texture)
    return texture
  }

  #accessor(
    type: 'SCALAR' | 'VEC2' | 'VEC3' | 'VEC4' | 'MAT4',
    array: Float32Array | Uint8Array | Uint16Array | Uint32Array,
    file: string,
  ): Accessor {
    const buffers = this.#document.getRoot().listBuffers()
    const buffer = buffers.find((b) => b.getURI() === file) ?? this.#createBuffer(file)
    return this.#document
      .createAccessor()
      .setType(type)
      .setArray(array as Float32Array<ArrayBuffer>)
      .setBuffer(buffer)
  }

  #createBuffer(file: string): Buffer {
    const turn = LATE_BUFFERS.indexOf(file) + 1
    return this.#document
      .createBuffer(file)
      .setURI(file)
      .setExtras(turn > 0 ? { avatarLateShapes: turn } : {})
  }
}

const rounded = (values: ArrayLike<number>, step: number) =>
  Float32Array.from(values, (v) => Math.round(v / step) * step || 0)

/** Numbers in 0..1 as whole steps of 1/65535, of which so many are the least difference. */
const shares = (values: ArrayLike<number>, step = 1) =>
  Uint16Array.from(values, (v) =>
    Math.min(65535, Math.round((Math.min(1, Math.max(0, v)) * 65535) / step) * step),
  )

/** Four shares for each vertex, which sum to 1 also when each is rounded. */
function jointShares(values: ArrayLike<number>): Uint16Array<ArrayBuffer> {
  const steps = shares(values, CARRIED_STEP)
  for (let at = 0; at < steps.length; at += 4) {
    const four = steps.subarray(at, at + 4)
    four[four.indexOf(Math.max(...four))] += 65535 - four.reduce((sum, step) => sum + step, 0)
  }
  return steps
}

const narrow = (mesh: Mesh) =>
  vertexCount(mesh) < 65535 ? Uint16Array.from(mesh.triangles) : Uint32Array.from(mesh.triangles)

type Turn = readonly [number, number, number, number]

/** A joint's place as seen from its parent. */
function localTo(parent: Joint, joint: Joint): { at: Vec3; turn: Turn } {
  const [x, y, z, w] = parent.turn ?? [0, 0, 0, 1]
  const back: Turn = [-x, -y, -z, w]
  const offset = joint.at.map((v, i) => v - parent.at[i]) as [number, number, number]
  const [a, b, c] = times(times(back, [...offset, 0]), [x, y, z, w])
  return { at: [a, b, c], turn: times(back, joint.turn ?? [0, 0, 0, 1]) }
}

function times(a: Turn, b: Turn): Turn {
  return [
    a[3] * b[0] + a[0] * b[3] + a[1] * b[2] - a[2] * b[1],
    a[3] * b[1] - a[0] * b[2] + a[1] * b[3] + a[2] * b[0],
    a[3] * b[2] + a[0] * b[1] - a[1] * b[0] + a[2] * b[3],
    a[3] * b[3] - a[0] * b[0] - a[1] * b[1] - a[2] * b[2],
  ]
}

/** The inverse of a joint's rest placement, column after column. */
function inverseMatrix(at: readonly [number, number, number], [x, y, z, w]: Turn): number[] {
  const axes = [
    [1 - 2 * (y * y + z * z), 2 * (x * y + z * w), 2 * (x * z - y * w)],
    [2 * (x * y - z * w), 1 - 2 * (x * x + z * z), 2 * (y * z + x * w)],
    [2 * (x * z + y * w), 2 * (y * z - x * w), 1 - 2 * (x * x + y * y)],
  ] as const
  const moved = axes.map((axis) => -(axis[0] * at[0] + axis[1] * at[1] + axis[2] * at[2]))
  return [0, 1, 2].flatMap((column) => [...axes.map((axis) => axis[column]), 0]).concat(moved, 1)
}
