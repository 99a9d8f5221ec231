import {
  type BufferAttribute,
  type BufferGeometry,
  DataTexture,
  DataUtils,
  type InterleavedBufferAttribute,
  type Mesh,
  RGBAIntegerFormat,
  RGIntegerFormat,
  ShaderChunk,
  type Texture,
  UnsignedByteType,
  UnsignedIntType,
} from 'three'
import { type AttributeNumbers, numbersOf } from './attribute-numbers'

type Attribute = BufferAttribute | InterleavedBufferAttribute

/** What of the rendering library's compiled program is used here. */
interface Program {
  getUniforms(): {
    setValue(gl: WebGL2RenderingContext, name: string, value: unknown, textures?: unknown): void
  }
}

interface ShapeTexture {
  readonly texture: Texture
  readonly shapes: readonly Attribute[] | undefined
  /** As many shapes as the geometry had: a face may get more. */
  readonly count: number
  /** By shape, whether it is in there; null for all of them. */
  readonly packed: readonly boolean[] | null
}

/** Texels in a row. */
const ROW = 1024
/** The most shapes that a face may have. One number for all, or each would need a program of its own. */
const SHAPES = 192

/**
 * Moves the vertices of faces by their shapes, in place of the rendering library's own part for that. Most shapes
 * move few vertices, and the library would hold a place for every vertex in every shape: that took a quarter of
 * a second to pack and hand over before her first picture, and ten times the memory ever after.
 *
 * Each vertex has a texel that says where its moves begin and how many they are; a move is one texel with the
 * number of its shape, what that adds to the place (metres) and to the normal, as half floats.
 */
export class ShapeTextures {
  /** The weights that each program was given last. */
  private readonly given = new WeakMap<Program, Float32Array>()
  private readonly still = nothingMoves()

  constructor(
    private readonly gl: WebGL2RenderingContext,
    _capabilities: unknown,
    /** The library's, which binds one to a program. */
    private readonly textures: unknown,
  ) {
    Object.assign(ShaderChunk, SHADER)
  }

  /** Runs for every mesh with shapes whenever it is drawn. */
  update(mesh: Mesh, geometry: BufferGeometry, program: Program): void {
    const uniforms = program.getUniforms()
    const { morphTargetInfluences: weights = [] } = mesh
    // Most meshes keep still in most frames: with one texture for them all, nothing is bound and no vertex looked up.
    if (isStill(weights) && geometry.attributes.position.count <= ROW * this.still.image.height) {
      uniforms.setValue(this.gl, 'shapeMoves', this.still, this.textures)
      return
    }
    // A new program's are zero.
    const given = this.given.get(program) ?? new Float32Array(SHAPES)
    this.given.set(program, given)
    if (takeOver(weights, given)) uniforms.setValue(this.gl, 'shapeWeights', given)
    uniforms.setValue(this.gl, 'shapeMoves', textureFor(geometry, weights), this.textures)
  }
}

/**
 * Tells of each vertex of a mesh that no shape moves it. Not made before there is a renderer: the library imports this
 * module, whose first lines may run before the library has any textures.
 */
function nothingMoves(): DataTexture {
  const texture = new DataTexture(new Uint8Array(2 * ROW * 64), ROW, 64, RGIntegerFormat, UnsignedByteType)
  texture.internalFormat = 'RG8UI'
  texture.needsUpdate = true
  return texture
}

function isStill(weights: readonly number[]): boolean {
  for (let shape = 0; shape < weights.length; shape++) if (weights[shape]) return false
  return true
}

/** Copies weights and tells whether any differs. Behind the last stay those of other faces, which no move of this one asks for. */
function takeOver(weights: readonly number[], given: Float32Array): boolean {
  let differs = false
  for (let shape = 0; shape < weights.length && shape < SHAPES; shape++) {
    const weight = Math.fround(weights[shape])
    if (given[shape] === weight) continue
    given[shape] = weight
    differs = true
  }
  return differs
}

const made = new WeakMap<BufferGeometry, ShapeTexture>()

/**
 * A texture with all shapes that show. The first has only those: to pack them all takes a phone a quarter of a second,
 * which her first picture needn't wait for. So has the first after others came in place of them.
 */
function textureFor(geometry: BufferGeometry, weights: readonly number[]): Texture {
  const known = made.get(geometry)
  const { position } = geometry.morphAttributes
  if (!known || known.shapes !== position) return make(geometry, Array.from(weights, Boolean))
  const isCurrent = known.count === (position?.length ?? 0)
  return isCurrent && hasAll(known, weights) ? known.texture : make(geometry, null)
}

function hasAll({ packed }: ShapeTexture, weights: readonly number[]): boolean {
  if (!packed) return true
  for (let shape = 0; shape < weights.length; shape++) if (weights[shape] && !packed[shape]) return false
  return true
}

/** Packs all shapes of a geometry ahead, if that is still to be done. */
export function packShapes(geometry: BufferGeometry): void {
  if (made.get(geometry)?.packed !== null) make(geometry, null)
}

function make(geometry: BufferGeometry, packed: ShapeTexture['packed']): Texture {
  const { position: shapes, normal = [] } = geometry.morphAttributes
  const position = shapes ?? []
  const known = made.get(geometry)
  if (known) known.texture.dispose()
  else geometry.addEventListener('dispose', forget)
  if (!known && position.length > SHAPES)
    console.warn(`A face has ${position.length} shapes: those after the first ${SHAPES} don't show`)
  const texture = pack(geometry.attributes.position.count, position, normal, packed)
  made.set(geometry, { texture, shapes, count: position.length, packed })
  return texture
}

const forget = ({ target }: { target: BufferGeometry }): void => {
  target.removeEventListener('dispose', forget)
  made.get(target)?.texture.dispose()
  made.delete(target)
}

/** Packs the shapes of a mesh of so many vertices: those that `wanted` has true for, or all. */
export function pack(
  vertices: number,
  places: readonly Attribute[],
  normals: readonly Attribute[],
  wanted: readonly boolean[] | null = null,
): DataTexture {
  const shapes = places.slice(0, SHAPES).map((place, i) => ({
    place: numbersOf(place),
    normal: normals[i] && numbersOf(normals[i]),
  }))
  const counts = new Uint32Array(vertices)
  const wantedShapes = wanted ? wanted.filter(Boolean).length : shapes.length
  const touched = new Uint32Array(wantedShapes * vertices)
  let moves = 0
  const ends = shapes.map(({ place, normal = place }, shape) => {
    if (!wanted || wanted[shape]) moves = findMoved(place, normal, counts, touched, moves)
    return moves
  })
  const height = Math.ceil((vertices + moves) / ROW)
  const texels = new Uint32Array(4 * ROW * height)
  for (let vertex = 0, next = vertices; vertex < vertices; next += counts[vertex++]) {
    texels[4 * vertex] = next
  }
  let move = 0
  for (const [shape, { place, normal }] of shapes.entries()) {
    for (; move < ends[shape]; move++) {
      const vertex = touched[move]
      // The count rises as its moves are written, and is whole when all are there.
      const at = 4 * (texels[4 * vertex] + texels[4 * vertex + 1]++)
      const p = place.start + vertex * place.stride
      texels[at] = halves(place.values[p], place.values[p + 1], place.scale)
      texels[at + 1] = halves(place.values[p + 2], 0, place.scale) | (shape << 16)
      if (!normal) continue
      const n = normal.start + vertex * normal.stride
      texels[at + 2] = halves(normal.values[n], normal.values[n + 1], normal.scale)
      texels[at + 3] = halves(normal.values[n + 2], 0, normal.scale)
    }
  }
  const texture = new DataTexture(texels, ROW, height, RGBAIntegerFormat, UnsignedIntType)
  texture.internalFormat = 'RGBA32UI'
  texture.needsUpdate = true
  return texture
}

/**
 * Writes which vertices a shape moves after the first `moves` of `touched`, and gives how many there are then. Nearly
 * all of them stay, and there are a million: this loop is most of the work.
 */
function findMoved(
  { values: places, start, stride }: AttributeNumbers,
  { values: normals, start: first, stride: step }: AttributeNumbers,
  counts: Uint32Array,
  touched: Uint32Array,
  moves: number,
): number {
  let next = moves
  for (let vertex = 0, p = start, n = first; vertex < counts.length; vertex++, p += stride, n += step) {
    if (places[p] === 0 && places[p + 1] === 0 && places[p + 2] === 0)
      if (normals[n] === 0 && normals[n + 1] === 0 && normals[n + 2] === 0) continue
    counts[vertex]++
    touched[next++] = vertex
  }
  return next
}

const halves = (low: number, high: number, scale: number): number =>
  DataUtils.toHalfFloat(low * scale) | (DataUtils.toHalfFloat(high * scale) << 16)

/** The texts of the library that these stand in for have the same names. */
const SHADER = {
  morphtarget_pars_vertex: /* glsl */ `
#ifdef USE_MORPHTARGETS
	uniform vec4 shapeWeights[ ${SHAPES / 4} ];
	uniform highp usampler2D shapeMoves;

	uvec4 shapeTexel( const in uint at ) {
		return texelFetch( shapeMoves, ivec2( at % ${ROW}u, at / ${ROW}u ), 0 );
	}

	float shapeWeight( const in uvec4 move ) {
		uint shape = move.y >> 16u;
		return shapeWeights[ shape >> 2u ][ shape & 3u ];
	}

	vec3 shapesPlace( const in uint vertex ) {
		vec3 sum = vec3( 0.0 );
		uvec2 moves = shapeTexel( vertex ).xy;
		for ( uint i = 0u; i < moves.y; i ++ ) {
			uvec4 move = shapeTexel( moves.x + i );
			sum += shapeWeight( move ) * vec3( unpackHalf2x16( move.x ), unpackHalf2x16( move.y & 0xffffu ).x );
		}
		return sum;
	}

	vec3 shapesNormal( const in uint vertex ) {
		vec3 sum = vec3( 0.0 );
		uvec2 moves = shapeTexel( vertex ).xy;
		for ( uint i = 0u; i < moves.y; i ++ ) {
			uvec4 move = shapeTexel( moves.x + i );
			sum += shapeWeight( move ) * vec3( unpackHalf2x16( move.z ), unpackHalf2x16( move.w ).x );
		}
		return sum;
	}
#endif
`,
  morphtarget_vertex: /* glsl */ `
#ifdef USE_MORPHTARGETS
	transformed += shapesPlace( uint( gl_VertexID ) );
#endif
`,
  morphnormal_vertex: /* glsl */ `
#ifdef USE_MORPHNORMALS
	objectNormal += shapesNormal( uint( gl_VertexID ) );
#endif
`,
}
