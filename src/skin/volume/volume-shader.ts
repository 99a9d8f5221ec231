import type { MaterialHook } from '../material-hooks'

const DECLARATIONS = '#include <skinning_pars_vertex>'
const BONES = '#include <skinbase_vertex>'

/**
 * Gives a vertex whose `avatarVolumeWeight` is above 0 that share of volume-preserving skinning, from the
 * palette in its bone texture. The blend is one matrix, put in the place of the four bones' own, so that the
 * library's steps for position, normal and tangent stay as they are.
 *
 * Matrices are read only where they are needed: fetching them first doubles the texture reads of an arm.
 */
export const VOLUME_SKIN: MaterialHook = Object.freeze({
  name: 'Volume skinning',
  key: 'dq-palette-v3',
  vertex: [
    [
      DECLARATIONS,
      `${DECLARATIONS}
#ifdef USE_SKINNING
attribute float avatarVolumeWeight;

void avatarBoneMotion( const in float bone, out vec4 rotation, out vec4 dual ) {
  ivec2 size = textureSize( boneTexture, 0 );
  int texel = int( bone ) * 4;
  ivec2 at = ivec2( texel % size.x, texel / size.x + size.y / 2 );
  rotation = texelFetch( boneTexture, at, 0 );
  dual = texelFetch( boneTexture, at + ivec2( 1, 0 ), 0 );
}

// False when a bone that moves this vertex stretches: its skin has to stretch along.
bool avatarVolumeMatrix( out mat4 volume ) {
  vec4 rotations[ 4 ];
  vec4 duals[ 4 ];
  vec4 reference = vec4( 0.0 );
  float heaviest = 0.0;
  for ( int i = 0; i < 4; i ++ ) {
    if ( skinWeight[ i ] == 0.0 ) continue;
    avatarBoneMotion( skinIndex[ i ], rotations[ i ], duals[ i ] );
    if ( rotations[ i ] == vec4( 0.0 ) ) return false;
    if ( skinWeight[ i ] > heaviest ) {
      heaviest = skinWeight[ i ];
      reference = rotations[ i ];
    }
  }
  vec4 r = vec4( 0.0 );
  vec4 d = vec4( 0.0 );
  for ( int i = 0; i < 4; i ++ ) {
    if ( skinWeight[ i ] == 0.0 ) continue;
    float weight = dot( rotations[ i ], reference ) < - 0.000001 ? - skinWeight[ i ] : skinWeight[ i ];
    r += weight * rotations[ i ];
    d += weight * duals[ i ];
  }
  float size = max( length( r ), 0.000001 );
  r /= size;
  d /= size;
  d -= r * dot( r, d );
  volume = mat4(
    1.0 - 2.0 * ( r.y * r.y + r.z * r.z ), 2.0 * ( r.x * r.y + r.w * r.z ), 2.0 * ( r.x * r.z - r.w * r.y ), 0.0,
    2.0 * ( r.x * r.y - r.w * r.z ), 1.0 - 2.0 * ( r.x * r.x + r.z * r.z ), 2.0 * ( r.y * r.z + r.w * r.x ), 0.0,
    2.0 * ( r.x * r.z + r.w * r.y ), 2.0 * ( r.y * r.z - r.w * r.x ), 1.0 - 2.0 * ( r.x * r.x + r.y * r.y ), 0.0,
    2.0 * ( r.w * d.xyz - d.w * r.xyz + cross( r.xyz, d.xyz ) ), 1.0 );
  return true;
}
#endif`,
    ],
    [
      BONES,
      `#ifdef USE_SKINNING
mat4 boneMatX = mat4( 0.0 );
mat4 boneMatY = mat4( 0.0 );
mat4 boneMatZ = mat4( 0.0 );
mat4 boneMatW = mat4( 0.0 );
mat4 avatarVolume = mat4( 0.0 );
float avatarVolumeShare = avatarVolumeWeight;
if ( avatarVolumeShare > 0.0 && ! avatarVolumeMatrix( avatarVolume ) ) avatarVolumeShare = 0.0;
if ( avatarVolumeShare < 1.0 ) {
  float rest = 1.0 - avatarVolumeShare;
  boneMatX = rest * getBoneMatrix( skinIndex.x );
  boneMatY = rest * getBoneMatrix( skinIndex.y );
  boneMatZ = rest * getBoneMatrix( skinIndex.z );
  boneMatW = rest * getBoneMatrix( skinIndex.w );
}
if ( avatarVolumeShare > 0.0 ) {
  // The steps that follow weigh each matrix again; stored weights don't add up to 1 exactly.
  avatarVolume *= avatarVolumeShare / dot( skinWeight, vec4( 1.0 ) );
  boneMatX += avatarVolume;
  boneMatY += avatarVolume;
  boneMatZ += avatarVolume;
  boneMatW += avatarVolume;
}
#endif`,
    ],
  ],
} satisfies MaterialHook)
