/*
 * Builds the GLSL that moves a cloth vertex clear of two thighs, and the uniforms it reads.
 * `avatarClothTouch` is the entry: it turns the skinned point about the hips, then runs
 * `avatarLegStep` on legs 0, 1, 0, 1, so that a point pushed off one leg is tried against the
 * other again. Each step works in the thigh's own space, where `avatarLegExit` samples the gap to
 * the measured skin and narrows down the way out by halving. Fall and drape follow only while
 * `avatarClothFalls` is above 0. `avatarClothAllowance` is read but not declared here, so the
 * including shader has to declare it first.
 */
import type { IUniform } from 'three'
import { KNEE, SWELL } from './knee-drape'
import { AHEAD, FALL, NEAR, SEARCH, SLACK, TAPER, type ThighContact } from './thigh-contact'

/**
 * GLSL ES does not turn an integer literal into a float, so a whole number needs its decimal
 * point: 1 becomes 1.000000. Six decimals also mean that a size under 0.0000005 is written as
 * zero. `SEARCH.samples` and `SEARCH.halvings` go in bare because they bound integer loops, while
 * `SEARCH.samples - 1` divides a float and passes through here; a single sample would make that
 * divisor 0. These constants become text when the module loads, so unlike a uniform they cannot
 * change in a shader that is already built.
 */
const float = (value: number): string => value.toFixed(6)

/** The sums of `ThighContact.touch` and of the profile's `radius`. */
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
uniform vec4 avatarClothHang;
uniform vec3 avatarClothHips;
uniform mat4 avatarClothRest;
uniform vec4 avatarClothMiddle;
vec3 avatarClothHung( const in vec3 v ) {
  vec4 turn = normalize( mix( vec4( 0.0, 0.0, 0.0, 1.0 ), avatarClothHang, avatarClothAllowance.z ) );
  return v + 2.0 * cross( turn.xyz, cross( turn.xyz, v ) + turn.w * v );
}
// How far the way out of one point is turned against another's.
float avatarClothBeside( const in vec3 of, const in vec3 against ) {
  vec3 a = ( avatarClothRest * vec4( against, 1.0 ) ).xyz;
  vec3 b = ( avatarClothRest * vec4( of, 1.0 ) ).xyz;
  vec2 from = a.xz - avatarClothMiddle.xy - avatarClothMiddle.zw * a.y;
  vec2 to = b.xz - avatarClothMiddle.xy - avatarClothMiddle.zw * b.y;
  return atan( from.x * to.y - from.y * to.x, dot( from, to ) );
}
uniform float avatarClothFalls;
vec3 avatarClothFall( const in int leg, const in vec3 point, const in vec3 free, const in float angle ) {
  float outer = leg == 0 ? - 1.0 : 1.0;
  float share = smoothstep( 0.0, ${float(FALL.lift)}, point.y - free.y ) * smoothstep( 0.0, 0.5, outer * sin( angle ) );
  if ( share <= 0.0 ) return point;
  vec3 local = ( avatarLegFrom[ leg ] * vec4( point, 1.0 ) ).xyz;
  vec3 down = - avatarLegFrom[ leg ][ 1 ].xyz;
  vec2 side = vec2( - down.y, down.x );
  if ( dot( side, side ) < 0.0001 ) return point;
  side = normalize( side ) * ( dot( side, ( avatarLegTurn[ leg ] * vec3( 0.0, outer, 0.0 ) ).xy ) < 0.0 ? - 1.0 : 1.0 );
  float t = local.z / avatarLegLength[ leg ];
  float skin = avatarLegRadius( leg, clamp( t, 0.0, 1.0 ), atan( side.y, side.x ) );
  float stands = max( 0.0, dot( local.xy, side ) - skin - avatarClothAllowance[ leg ] );
  float falls = stands * share * ${float(FALL.share)} * smoothstep( ${float(FALL.above)}, ${float(FALL.from)}, t );
  return ( avatarLegTo[ leg ] * vec4( local + falls * ( down - vec3( side, 0.0 ) ), 1.0 ) ).xyz;
}
uniform vec3 avatarClothKnees[ 2 ];
vec3 avatarClothDrape( const in int leg, const in vec3 point ) {
  vec3 local = ( avatarLegFrom[ leg ] * vec4( point, 1.0 ) ).xyz;
  vec2 cap = avatarClothKnees[ leg ].xy;
  float ahead = dot( local.xy, cap );
  float past = local.z - avatarLegLength[ leg ];
  float over = smoothstep( ${float(-KNEE.above)}, ${float(KNEE.over - KNEE.above)}, past );
  float angle = avatarClothKnees[ leg ].z * over * smoothstep( ${float(-KNEE.behind)}, ${float(KNEE.ahead)}, ahead );
  if ( angle <= 0.0 ) return point;
  float c = cos( angle );
  float s = sin( angle );
  float lever = max( 0.0, ahead );
  float swollen = lever * ( 1.0 + ${float(SWELL)} * angle * ( 1.0 - over ) );
  vec3 moved = vec3( ( swollen * c - past * s - lever ) * cap, swollen * s + past * c - past );
  return point + mat3( avatarLegTo[ leg ] ) * moved;
}
// Where the last point would hang if nothing were in its way.
vec3 avatarClothFree;
vec3 avatarClothTouch( const in vec3 skinned, const in vec3 vertex ) {
  avatarClothFree = skinned;
  if ( avatarClothAllowance.w >= 1.0 ) return skinned;
  vec3 from = avatarClothHips + avatarClothHung( skinned - avatarClothHips );
  avatarClothFree = from;
  vec3 point = from;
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
  if ( avatarClothFalls > 0.0 ) {
    for ( int leg = 0; leg < 2; leg ++ ) point = avatarClothFall( leg, point, from, avatarClothWay[ leg ] + beside );
    float left = smoothstep( 0.0, 1.0, 0.5 - sin( avatarClothWay[ 0 ] + beside ) );
    float right = smoothstep( 0.0, 1.0, 0.5 + sin( avatarClothWay[ 1 ] + beside ) );
    point += left * ( avatarClothDrape( 0, point ) - point ) + right * ( avatarClothDrape( 1, point ) - point );
  }
  return mix( point, from, avatarClothAllowance.w );
}`

/**
 * Entry 0 of each pair belongs to the leg whose rows come first in the profile's texture and entry
 * 1 to the other, because the shader picks matrices, lengths and rows by the same `leg` number.
 * Vectors and matrices are handed on as the same objects, so a change made to them in place shows
 * in the next draw, while a new object put into the contact does not. `drag`, `reach`, the lengths
 * and the numbers of `spec` are read once, at this call; a later change has to be written to the
 * uniform's value.
 */
export function thighUniforms({
  hang,
  hips,
  toRest,
  middle,
  thighs,
  profile,
  spec,
  drag,
  reach,
}: ThighContact): Record<string, IUniform> {
  // The shader divides a height in metres by these lengths: on a thigh of 0.4 m, z = 0.1 gives t =
  // 0.25. The rows, columns and range have to be those the profile was measured with. With 10
  // rows, 16 columns and a range of 0 to 1, that t falls on row 2.25, so leg 1 blends texture rows
  // 12 and 13, a quarter of the way to the second, and column 16 holds the widest radius. `drag`
  // sets how far beside the thigh a point behind its line is still swung along, and a `reach` of
  // 0.2 searches from -0.2 to 0.2.
  const [left, right] = profile.thighs
  return {
    avatarLegProfile: { value: profile.texture },
    avatarLegFrom: { value: thighs.map(({ from }) => from) },
    avatarLegTo: { value: thighs.map(({ to }) => to) },
    avatarClothKnees: { value: thighs.map(({ knee }) => knee.bend) },
    avatarLegTurn: { value: thighs.map(({ turn }) => turn) },
    avatarClothFalls: { value: spec.hangs ? 1 : 0 },
    avatarClothHang: { value: hang },
    avatarClothHips: { value: hips },
    avatarClothRest: { value: toRest },
    avatarClothMiddle: { value: middle },
    avatarLegShape: { value: [spec.rows, spec.columns, ...spec.range] },
    avatarLegLength: { value: [left.length, right.length, drag, reach] },
  }
}
