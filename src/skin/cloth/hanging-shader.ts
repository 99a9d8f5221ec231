import type { IUniform, Matrix4, Texture } from 'three'
import type { MaterialHook } from '../material-hooks'

/**
 * From so far above the floor on down a garment's own folds flatten, metres: they are higher than the layers in which it
 * lies there are apart, which would cut through one another.
 */
export const FLATTENS = 0.08

const DECLARATIONS = '#include <skinning_pars_vertex>'
const SHAPED = '#include <morphtarget_vertex>'
const PROJECTION = '#include <project_vertex>'

/** The sums of `ClothSheet.frameAt`. A geometry without places reads 1 in w and stays where it is. */
const SHEET = `
attribute vec4 avatarClothPlace;
attribute vec3 avatarClothOffset;
attribute vec4 avatarClothFacing;
uniform highp sampler2D avatarClothSheet;
uniform bool avatarClothClosed;
uniform float avatarClothFloor;
uniform mat4 avatarClothFromModel;
uniform mat4 avatarClothCarried;
vec4 avatarClothShares( const in float t ) {
  float s = 1.0 - t;
  return vec4( s * s * s, 3.0 * t * t * t - 6.0 * t * t + 4.0, 3.0 * s * s * s - 6.0 * s * s + 4.0, t * t * t ) / 6.0;
}
vec4 avatarClothSlopes( const in float t ) {
  float s = 1.0 - t;
  return vec4( - s * s, 3.0 * t * t - 4.0 * t, 4.0 * s - 3.0 * s * s, t * t ) / 2.0;
}
vec3 avatarClothTurned( const in vec4 turn, const in vec3 v ) {
  return v + 2.0 * cross( turn.xyz, cross( turn.xyz, v ) + turn.w * v );
}
// Where the sheet is pressed together its own folds are as much lower: as high as cut, they would stand on edge and cross.
// Under her hands they are flat.
mat3 avatarClothFrame( out vec4 point, out float pressed ) {
  ivec2 size = textureSize( avatarClothSheet, 0 );
  ivec2 first = ivec2( floor( avatarClothPlace.xy ) ) - 1;
  vec2 t = fract( avatarClothPlace.xy );
  vec4 across = avatarClothShares( t.x );
  vec4 down = avatarClothShares( t.y );
  vec4 acrossSlope = avatarClothSlopes( t.x );
  vec4 downSlope = avatarClothSlopes( t.y );
  point = vec4( 0.0 );
  vec3 column = vec3( 0.0 );
  vec3 row = vec3( 0.0 );
  for ( int j = 0; j < 4; j ++ ) {
    int y = clamp( first.y + j, 0, size.y - 1 );
    for ( int i = 0; i < 4; i ++ ) {
      int x = first.x + i;
      x = avatarClothClosed ? ( x + size.x ) % size.x : clamp( x, 0, size.x - 1 );
      vec4 joint = texelFetch( avatarClothSheet, ivec2( x, y ), 0 );
      point += across[ i ] * down[ j ] * joint;
      column += acrossSlope[ i ] * down[ j ] * joint.xyz;
      row -= across[ i ] * downSlope[ j ] * joint.xyz;
    }
  }
  pressed = min( 1.0, length( column ) / avatarClothPlace.z ) * ( 1.0 - point.w );
  vec3 away = normalize( cross( column, row ) );
  column = normalize( column );
  return mat3( column, cross( away, column ), away );
}`

/** How far the garment's own shapes have moved a vertex from where it was cut: her body goes the same way beneath. */
const SHIFT = `
#ifdef USE_SKINNING
vec3 avatarClothShift = transformed - position;
#endif`

const LAY = `#ifdef USE_SKINNING
if ( avatarClothPlace.w < 1.0 ) {
  vec4 middle;
  float pressed;
  mat3 frame = avatarClothFrame( middle, pressed );
  vec3 cloth = middle.xyz + frame * ( avatarClothOffset * vec3( 1.0, 1.0, pressed ) ) + mat3( avatarClothCarried ) * avatarClothShift;
  cloth.y = mix( middle.y, cloth.y, smoothstep( 0.0, ${FLATTENS}, middle.y - avatarClothFloor ) );
  cloth.y = max( cloth.y, avatarClothFloor );
  vec3 laid = ( bindMatrixInverse * ( avatarClothFromModel * vec4( cloth, 1.0 ) ) ).xyz;
  transformed = mix( laid, transformed, avatarClothPlace.w );
  #if defined( STANDARD ) && ! defined( FLAT_SHADED )
    mat3 toView = mat3( viewMatrix ) * mat3( avatarClothFromModel ) * frame;
    vNormal = normalize( mix( toView * avatarClothTurned( avatarClothFacing, normal ), vNormal, avatarClothPlace.w ) );
    #ifdef USE_TANGENT
      vTangent = normalize( mix( toView * avatarClothTurned( avatarClothFacing, tangent.xyz ), vTangent, avatarClothPlace.w ) );
      vBitangent = normalize( cross( vNormal, vTangent ) * tangent.w );
    #endif
  #endif
}
#endif`

/** What the shader reads of one garment. */
export interface SheetUniforms extends Record<string, IUniform> {
  /** The sheet's joints: null until it is cut. */
  readonly avatarClothSheet: IUniform<Texture | null>
  readonly avatarClothClosed: IUniform<boolean>
  readonly avatarClothFloor: IUniform<number>
  readonly avatarClothFromModel: IUniform<Matrix4>
  /** From the model's space as she was loaded to now, as her pelvis carries it. */
  readonly avatarClothCarried: IUniform<Matrix4>
}

/** Lays a garment's vertices beside its sheet, after all that moves skin. */
export function sheetHook(uniforms: SheetUniforms): MaterialHook {
  return {
    name: 'Hanging cloth',
    key: 'hanging-cloth-v5',
    uniforms,
    vertex: [
      [DECLARATIONS, `${DECLARATIONS}\n#ifdef USE_SKINNING${SHEET}\n#endif`],
      [SHAPED, `${SHAPED}${SHIFT}`],
      [PROJECTION, `${LAY}\n${PROJECTION}`],
    ],
  }
}
