/*
 * Runs the thigh contact on the graphics card: a piece of GLSL text and the uniforms that feed it.
 * For a skinned point, avatarClothTouch takes left and right in turn, twice, so its literal 4 has
 * to stay twice the PASSES of ThighContact. Each step moves the point into a thigh's space, swings
 * cloth from behind the thigh, pushes it to where its way leaves the skin, and brings it back. The
 * text reads avatarClothAllowance without declaring it, so it must be joined in after that
 * declaration. A change to the sums here needs the same change in ThighContact, and the other way
 * round.
 */
import type { IUniform } from 'three'
import { AHEAD, NEAR, SEARCH, SLACK, TAPER, type ThighContact } from './thigh-contact'

/**
 * GLSL ES doesn't mix whole numbers with floats, so a constant needs its decimal point: 16 becomes
 * 16.000000, where plain text would give 16 and fail to compile. SLACK becomes 0.000200; anything
 * under half a millionth would turn into 0. The loop bounds from SEARCH go in without this, since
 * they are compared with an int.
 */
const float = (value: number): string => value.toFixed(6)

/** The sums of `ThighContact.touch` and of the profile's `legRadius`. */
export const THIGHS = `
attribute vec4 avatarClothWay;
uniform highp sampler2D avatarLegProfile;
uniform mat4 avatarLegFrom[ 2 ];
uniform mat4 avatarLegTo[ 2 ];
uniform mat3 avatarLegTurn[ 2 ];
uniform vec4 avatarLegShape; // rows, columns, top, bottom
uniform vec4 avatarLegLength; // left, right, drag, reach
float avatarLegRadius( const in int leg, const in float t, const in float angle ) {
  int rows = int( avatarLegShape.x );
  int columns = int( avatarLegShape.y );
  float row = clamp( ( t - avatarLegShape.z ) / ( avatarLegShape.w - avatarLegShape.z ), 0.0, 1.0 ) * float( rows - 1 );
  int above = min( int( row ), rows - 2 );
  float column = fract( angle / 6.28318530718 ) * avatarLegShape.y;
  int left = min( int( column ), columns - 1 );
  int right = ( left + 1 ) % columns;
  int y = leg * rows + above;
  vec4 skin = vec4(
    texelFetch( avatarLegProfile, ivec2( left, y ), 0 ).r, texelFetch( avatarLegProfile, ivec2( right, y ), 0 ).r,
    texelFetch( avatarLegProfile, ivec2( left, y + 1 ), 0 ).r, texelFetch( avatarLegProfile, ivec2( right, y + 1 ), 0 ).r );
  vec2 rowsAt = mix( skin.xz, skin.yw, column - float( left ) );
  return mix( rowsAt.x, rowsAt.y, row - float( above ) );
}
float avatarLegWidest( const in int leg, const in float t ) {
  int rows = int( avatarLegShape.x );
  float row = clamp( ( t - avatarLegShape.z ) / ( avatarLegShape.w - avatarLegShape.z ), 0.0, 1.0 ) * float( rows - 1 );
  ivec2 at = ivec2( int( avatarLegShape.y ), leg * rows + min( int( row ), rows - 2 ) );
  return max( texelFetch( avatarLegProfile, at, 0 ).r, texelFetch( avatarLegProfile, at + ivec2( 0, 1 ), 0 ).r );
}
float avatarLegGap( const in int leg, const in float t, const in vec2 point, const in float clearance ) {
  return length( point ) - avatarLegRadius( leg, t, atan( point.y, point.x ) ) - clearance;
}
vec2 avatarLegExit( const in int leg, const in float t, const in vec2 way, const in vec2 middle, const in float clearance ) {
  float reach = avatarLegLength.w;
  float stride = 2.0 * reach / ${float(SEARCH.samples - 1)};
  float last = 1000.0;
  float lowest = 1000.0;
  float at = 0.0;
  float ahead = 1000.0;
  float behind = 1000.0;
  float previous = 1000.0;
  for ( int i = 0; i < ${SEARCH.samples}; i ++ ) {
    float along = float( i ) * stride - reach;
    float gap = avatarLegGap( leg, t, middle + along * way, clearance );
    if ( gap < 0.0 ) last = along;
    if ( gap < lowest ) {
      ahead = previous;
      behind = 1000.0;
      lowest = gap;
      at = along;
    } else if ( behind == 1000.0 && previous == lowest ) behind = gap;
    previous = gap;
  }
  if ( last == 1000.0 ) {
    float bend = ahead - 2.0 * lowest + behind;
    float shift = ahead < 999.0 && behind < 999.0 && bend > 1e-9 ? clamp( 0.5 * ( ahead - behind ) / bend, - 0.5, 0.5 ) : 0.0;
    return vec2( at + shift * stride, 1.0 - smoothstep( 0.0, ${float(NEAR)}, lowest - 0.25 * ( ahead - behind ) * shift ) );
  }
  float outside = last + stride;
  float deep = avatarLegGap( leg, t, middle + last * way, clearance );
  float off = avatarLegGap( leg, t, middle + outside * way, clearance );
  for ( int i = 0; i < ${SEARCH.halvings}; i ++ ) {
    float center = 0.5 * ( last + outside );
    float gap = avatarLegGap( leg, t, middle + center * way, clearance );
    if ( gap >= 0.0 ) {
      outside = center;
      off = gap;
    } else {
      last = center;
      deep = gap;
    }
  }
  return vec2( last + ( outside - last ) * deep / ( deep - max( 0.0, off ) ), 1.0 );
}
vec3 avatarLegStep( const in int leg, const in vec3 from, const in vec2 way, const in float clearance, const in float slack ) {
  vec2 side = vec2( - way.y, way.x );
  float beside = dot( from.xy, side );
  float along = dot( from.xy, way );
  float z = from.z;
  float size = avatarLegLength[ leg ];
  if ( along >= 0.0 && length( from.xy ) > avatarLegWidest( leg, z / size ) + clearance ) return from;
  if ( along < 0.0 ) {
    float radius = length( vec2( z, along ) );
    float angle = atan( along, z );
    vec2 towards = beside >= 0.0 ? side : - side;
    float off = max( 0.0, abs( beside ) - avatarLegRadius( leg, z / size, atan( towards.y, towards.x ) ) );
    float turn = min( - angle, 3.14159265359 + angle );
    angle += turn * exp( - off / ( avatarLegLength.z + radius * turn ) );
    along = radius * sin( angle );
    z = radius * cos( angle );
  }
  float t = z / size;
  float top = avatarLegShape.z;
  float bottom = avatarLegShape.w;
  float here = avatarLegGap( leg, t, beside * side + along * way, clearance );
  float ahead = avatarLegGap( leg, t, beside * side + ( along + ${float(AHEAD)} ) * way, clearance );
  if ( t > top && t < bottom && ( here < 0.0 || ahead <= here ) ) {
    vec2 outcome = avatarLegExit( leg, t, way, beside * side, clearance );
    float taper = smoothstep( top, top + ${float(TAPER)}, t ) * ( 1.0 - smoothstep( bottom - ${float(TAPER)}, bottom, t ) );
    along += max( 0.0, max( 0.0, outcome.x - along - ${float(SLACK)} ) * outcome.y * taper - slack );
  }
  return vec3( beside * side + along * way, z );
}
uniform mat4 avatarClothRest;
uniform vec4 avatarClothMiddle;
// How far the way out of one point is turned against another's.
float avatarClothBeside( const in vec3 of, const in vec3 against ) {
  vec3 a = ( avatarClothRest * vec4( against, 1.0 ) ).xyz;
  vec3 b = ( avatarClothRest * vec4( of, 1.0 ) ).xyz;
  vec2 from = a.xz - avatarClothMiddle.xy - avatarClothMiddle.zw * a.y;
  vec2 to = b.xz - avatarClothMiddle.xy - avatarClothMiddle.zw * b.y;
  return atan( from.x * to.y - from.y * to.x, dot( from, to ) );
}
// Where the last point would hang if nothing were in its way.
vec3 avatarClothFree;
vec3 avatarClothTouch( const in vec3 skinned, const in vec3 vertex ) {
  avatarClothFree = skinned;
  if ( avatarClothAllowance.w >= 1.0 ) return skinned;
  vec3 point = skinned;
  float beside = skinned == vertex ? 0.0 : avatarClothBeside( skinned, vertex );
  for ( int i = 0; i < 4; i ++ ) {
    int leg = i % 2;
    float angle = avatarClothWay[ leg ] + beside;
    vec2 way = ( avatarLegTurn[ leg ] * vec3( cos( angle ), sin( angle ), 0.0 ) ).xy;
    float size = length( way );
    if ( size < 0.0001 ) continue;
    vec3 local = ( avatarLegFrom[ leg ] * vec4( point, 1.0 ) ).xyz;
    vec3 laid = avatarLegStep( leg, local, way / size, avatarClothAllowance[ leg ], avatarClothWay[ leg + 2 ] );
    point = ( avatarLegTo[ leg ] * vec4( laid, 1.0 ) ).xyz;
  }
  return mix( point, skinned, avatarClothAllowance.w );
}`

/**
 * The matrices, the middle line and the texture are handed over by reference, not copied.
 * ThighContact.update writes into those same matrices, so one call here serves later frames, as
 * long as update runs before the draw. Putting a new Matrix4 in place of one of them would leave
 * the shader with the old pose. The rows, columns, range, lengths, drag and reach are copied as
 * numbers, so later changes to them don't arrive. The toRest matrix and the middle line serve
 * points other than the vertex itself, whose way out is turned by the angle between the two.
 */
export function thighUniforms({
  toRest,
  middle,
  thighs,
  profile,
  spec,
  drag,
  reach,
}: ThighContact): Record<string, IUniform> {
  // Index 0 is left and 1 is right throughout: in the three matrix arrays, in avatarLegLength, in
  // the parts of avatarClothWay, and in the texture, where the right thigh's rows follow all the
  // left one's.
  const [left, right] = profile.thighs
  // The order inside both vec4s is fixed by how the shader reads them. With 32 rows and a range of
  // -0.15 to 1, t = 0.5 gives 0.65 / 1.15 * 31, about 17.5, so rows 17 and 18 are mixed. Columns
  // wrap round, and the texel just after the last column holds the row's widest radius. The reach
  // is wider than any skin plus margin, so both ends of the search lie outside: for 0.08 and 0.008
  // it is 0.093, sampled every 0.0116, which four halvings narrow to about 0.0007.
  return {
    avatarLegProfile: { value: profile.texture },
    avatarLegFrom: { value: thighs.map(({ from }) => from) },
    avatarLegTo: { value: thighs.map(({ to }) => to) },
    avatarLegTurn: { value: thighs.map(({ turn }) => turn) },
    avatarClothRest: { value: toRest },
    avatarClothMiddle: { value: middle },
    avatarLegShape: { value: [spec.rows, spec.columns, ...spec.range] },
    avatarLegLength: { value: [left.length, right.length, drag, reach] },
  }
}
