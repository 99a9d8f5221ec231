/*
 * Builds the vertex shader code that pushes skinned cloth out of the limbs and up onto the floor
 * while it is drawn. `clearanceHook` puts together one of two contact functions and, if there is a
 * floor, the one that lays points on it, behind the single entry `avatarClothAt`. Each vertex goes
 * through the world into the model's space, is corrected there and goes back before it is
 * projected. With thighs, `FACE` calls the same entry for two neighbouring points to find the new
 * normal, so whatever is added to it shapes the shading too.
 */
import type { IUniform, Matrix4, Vector4 } from 'three'
import type { MaterialHook } from '../material-hooks'
import type { ClothCapsules } from './cloth-capsules'
import { ThighContact } from './thigh-contact'
import { THIGHS, thighUniforms } from './thigh-shader'

/**
 * Both must match three's include lines to the letter. Each is repeated in its replacement, so the
 * library's own chunk stays: functions go after the first, outside `main`, and the correction
 * before the second, which projects `transformed`.
 */
const DECLARATIONS = '#include <skinning_pars_vertex>'
const PROJECTION = '#include <project_vertex>'

/** The sums of `ClothCapsules.touch`. A geometry without allowances reads 1 in w and stays where it is. */
const CAPSULES = `
uniform vec4 avatarClothA[ 3 ];
uniform vec4 avatarClothB[ 3 ];
vec3 avatarClothTouch( const in vec3 from, const in vec3 vertex ) {
  if ( avatarClothAllowance.w >= 1.0 ) return from;
  vec3 point = from;
  for ( int i = 0; i < 6; i ++ ) {
    vec4 a = avatarClothA[ i % 3 ];
    vec4 b = avatarClothB[ i % 3 ];
    vec3 axis = b.xyz - a.xyz;
    float along = clamp( dot( point - a.xyz, axis ) / max( dot( axis, axis ), 0.000001 ), 0.0, 1.0 );
    vec3 way = point - a.xyz - along * axis;
    float off = length( way );
    float radius = mix( a.w, b.w, along ) - avatarClothAllowance[ i % 3 ];
    if ( off > 0.000001 && off < radius ) point += way * ( radius / off - 1.0 );
  }
  return mix( point, from, avatarClothAllowance.w );
}`

/** The sums of `clothOnFloor`. */
const FLOOR = `
uniform vec4 avatarClothFloor;
vec3 avatarClothLay( const in vec3 point ) {
  float depth = avatarClothFloor.y - point.y;
  if ( depth <= 0.0 ) return point;
  vec2 way = point.xz - avatarClothFloor.xz;
  float reach = length( way );
  way *= reach > 0.000001 ? depth * avatarClothFloor.w / reach : 0.0;
  return vec3( point.x + way.x, avatarClothFloor.y, point.z + way.y );
}`

/** Cloth that was moved faces as it lies there: its neighbours are moved too, this far off (metres). */
const FACE = `
  #if defined( STANDARD ) && ! defined( FLAT_SHADED )
    mat3 toView = mat3( viewMatrix ) * mat3( avatarClothFromModel );
    mat3 turn = mat3( avatarClothToModel ) * mat3( modelMatrix );
    if ( distance( cloth, avatarClothFree ) < 0.001 ) {
      vNormal = normalize( toView * turn * objectNormal );
    } else {
      vec3 outwards = normalize( turn * objectNormal );
      #ifdef USE_TANGENT
        vec3 along = normalize( turn * objectTangent );
      #else
        vec3 along = normalize( cross( outwards, abs( outwards.y ) < 0.9 ? vec3( 0.0, 1.0, 0.0 ) : vec3( 1.0, 0.0, 0.0 ) ) );
      #endif
      vec3 u = avatarClothAt( skinned + 0.008 * along, skinned ) - cloth;
      vec3 v = avatarClothAt( skinned + 0.008 * cross( outwards, along ), skinned ) - cloth;
      vec3 face = cross( u, v );
      if ( dot( face, face ) > 1e-14 ) {
        vNormal = normalize( toView * face );
        #ifdef USE_TANGENT
          vTangent = normalize( toView * u );
          vBitangent = normalize( cross( vNormal, vTangent ) * tangent.w );
        #endif
      }
    }
  #endif`

/** What the contact reads. The objects are shared: a change shows in the next frame. */
export interface ClearanceUniforms {
  /** From the world to the model's space and back. */
  readonly toModel: Matrix4
  /**
   * Has to be the inverse of `toModel` in the same frame: vertices that touch nothing make the
   * round trip too, and would drift.
   */
  readonly fromModel: Matrix4
  /**
   * y is the floor's height, x and z the middle from which sunken cloth spreads, w how far it
   * spreads for its depth: 0.02 below with w 0.5 goes up 0.02 and out 0.01. Null leaves the floor
   * out of the shader, which is settled when the hook is made.
   */
  readonly floor: Vector4 | null
  readonly contact: ClothCapsules | ThighContact
}

/** Keeps cloth out of her body and off the floor, after all that moves skin. */
export function clearanceHook({ toModel, fromModel, floor, contact }: ClearanceUniforms): MaterialHook {
  // Declarations, uniforms, normals and key all hang on this one choice and must agree.
  const hasThighs = contact instanceof ThighContact
  const uniforms: Record<string, IUniform> = {
    avatarClothToModel: { value: toModel },
    avatarClothFromModel: { value: fromModel },
    ...(hasThighs ? thighUniforms(contact) : capsuleUniforms(contact)),
  }
  if (floor) uniforms.avatarClothFloor = { value: floor }
  // The names are the parameters of `avatarClothAt`. The floor comes after the limbs, so cloth
  // that a limb pushes below it still ends on it.
  const touched = 'avatarClothTouch( point, vertex )'
  return {
    name: 'Cloth contact',
    key: `${hasThighs ? 'cloth-legs-v6' : 'cloth-contact-v2'}${floor ? '-floor-v1' : ''}`,
    uniforms,
    vertex: [
      [
        DECLARATIONS,
        `${DECLARATIONS}
#ifdef USE_SKINNING
attribute vec4 avatarClothAllowance;
uniform mat4 avatarClothToModel;
uniform mat4 avatarClothFromModel;${hasThighs ? THIGHS : CAPSULES}${floor ? FLOOR : ''}
vec3 avatarClothAt( const in vec3 point, const in vec3 vertex ) {
  return ${floor ? `avatarClothLay( ${touched} )` : touched};
}
#endif`,
      ],
      [
        PROJECTION,
        `#ifdef USE_SKINNING
{
  vec3 skinned = ( avatarClothToModel * ( modelMatrix * vec4( transformed, 1.0 ) ) ).xyz;
  vec3 cloth = avatarClothAt( skinned, skinned );
  // For a bound mesh that is the inverse of its own matrix.
  transformed = ( bindMatrixInverse * ( avatarClothFromModel * vec4( cloth, 1.0 ) ) ).xyz;${hasThighs ? FACE : ''}
}
#endif
${PROJECTION}`,
      ],
    ],
  }
}

/**
 * Three of each, xyz an end and w its radius. The shader goes round them twice, as leaving one can
 * lead into another. With radii 0.08 and 0.06, halfway along, and an allowance of 0.01, a point
 * 0.05 off the axis moves out to 0.06.
 */
const capsuleUniforms = ({ starts, ends }: ClothCapsules): Record<string, IUniform> => ({
  avatarClothA: { value: starts },
  avatarClothB: { value: ends },
})
