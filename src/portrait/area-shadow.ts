import type { MaterialHook } from '../skin/material-hooks'

const LIGHTS = '#include <lights_physical_pars_fragment>'
const SHADOWS = '#include <shadowmap_pars_fragment>'

const ARGUMENTS =
  'const in RectAreaLight rectAreaLight, const in vec3 geometryPosition, const in vec3 geometryNormal, ' +
  'const in vec3 geometryViewDir, const in vec3 geometryClearcoatNormal, const in PhysicalMaterial material, ' +
  'inout ReflectedLight reflectedLight'

/**
 * Area lights throw no shadows of their own: the first of them, the rig's key, borrows the shadow of the
 * directional key that shines from the same side. What depends on the surface alone is worked out once for all
 * of them, and the shadow is read once for both keys: the picture is the library's own, in three quarters of
 * the time. Varnished surfaces keep the library's lamps, which know their second layer.
 */
export const AREA_SHADOW: MaterialHook = {
  name: 'Portrait shadow',
  key: 'authored-area-shadow-v5',
  needs: [
    `void RE_Direct_RectArea_Physical( ${ARGUMENTS} )`,
    'vec2 LTC_Uv( const in vec3 N',
    'float getShadowMask()',
    'vec3 LTC_EdgeVectorFormFactor( const in vec3 v1, const in vec3 v2 )',
    'float LTC_ClippedSphereFormFactor( const in vec3 f )',
    'getShadow( sampler2DShadow shadowMap, vec2 shadowMapSize, float shadowIntensity, float shadowBias, float shadowRadius, vec4 shadowCoord )',
  ],
  fragment: [
    [
      LIGHTS,
      `${LIGHTS}
#if NUM_RECT_AREA_LIGHTS > 0 && ! defined( USE_CLEARCOAT )
float getShadowMask();
bool areaBegun = false;
mat3 areaShape;
vec3 areaFresnel;
vec3 areaFlow( const in vec3 a, const in vec3 b, const in vec3 c, const in vec3 d ) {
  return LTC_EdgeVectorFormFactor( a, b ) + LTC_EdgeVectorFormFactor( b, c ) + LTC_EdgeVectorFormFactor( c, d ) + LTC_EdgeVectorFormFactor( d, a );
}
void RE_Direct_RectArea_Portrait( ${ARGUMENTS} ) {
  vec3 light = rectAreaLight.color;
  if ( ! areaBegun ) {
    areaBegun = true;
    light *= mix( 1.0, getShadowMask(), 0.8 );
    vec2 place = LTC_Uv( geometryNormal, geometryViewDir, material.roughness );
    vec4 shape = textureLod( ltc_1, place, 0.0 );
    vec4 fresnel = textureLod( ltc_2, place, 0.0 );
    vec3 across = normalize( geometryViewDir - geometryNormal * dot( geometryViewDir, geometryNormal ) );
    areaShape = mat3( vec3( shape.x, 0, shape.y ), vec3( 0, 1, 0 ), vec3( shape.z, 0, shape.w ) )
      * transpose( mat3( across, cross( across, geometryNormal ), geometryNormal ) );
    areaFresnel = material.specularColorBlended * fresnel.x + ( material.specularF90 - material.specularColorBlended ) * fresnel.y;
  }
  vec3 middle = rectAreaLight.position - geometryPosition;
  if ( dot( cross( rectAreaLight.halfWidth, rectAreaLight.halfHeight ), middle ) < 0.0 ) return;
  vec3 up = middle + rectAreaLight.halfHeight;
  vec3 down = middle - rectAreaLight.halfHeight;
  vec3 a = down + rectAreaLight.halfWidth;
  vec3 b = down - rectAreaLight.halfWidth;
  vec3 c = up - rectAreaLight.halfWidth;
  vec3 d = up + rectAreaLight.halfWidth;
  vec3 gloss = areaFlow( normalize( areaShape * a ), normalize( areaShape * b ), normalize( areaShape * c ), normalize( areaShape * d ) );
  reflectedLight.directSpecular += light * areaFresnel * LTC_ClippedSphereFormFactor( gloss );
  vec3 flow = areaFlow( normalize( a ), normalize( b ), normalize( c ), normalize( d ) );
  // Only its length and its share along the normal count, which the library reads from z.
  float through = length( flow );
  float facing = - dot( flow, geometryNormal );
  reflectedLight.directDiffuse += light * material.diffuseContribution * max( ( through * through + facing ) / ( through + 1.0 ), 0.0 );
}
#undef RE_Direct_RectArea
#define RE_Direct_RectArea RE_Direct_RectArea_Portrait
#endif`,
    ],
    [
      SHADOWS,
      `${SHADOWS}
#if NUM_RECT_AREA_LIGHTS > 0 && ! defined( USE_CLEARCOAT )
// One light throws shadows.
float keyShade = - 1.0;
#define getShadow( a, b, c, d, e, f ) ( keyShade < 0.0 ? ( keyShade = getShadow( a, b, c, d, e, f ) ) : keyShade )
#include <shadowmask_pars_fragment>
#endif`,
    ],
  ],
}
