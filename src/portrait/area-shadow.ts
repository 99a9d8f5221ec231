import type { MaterialHook } from '../skin/material-hooks'

const LIGHTS = '#include <lights_physical_pars_fragment>'
const SHADOWS = '#include <shadowmap_pars_fragment>'

const ARGUMENTS =
  'const in RectAreaLight rectAreaLight, const in vec3 geometryPosition, const in vec3 geometryNormal, ' +
  'const in vec3 geometryViewDir, const in vec3 geometryClearcoatNormal, const in PhysicalMaterial material, ' +
  'inout ReflectedLight reflectedLight'

/**
 * Area lights throw no shadows of their own: the first of them, the rig's key, borrows the shadow of the
 * directional key that shines from the same side. What of the tables depends on the surface alone is read
 * once for all of them. Varnished surfaces keep the library's own, which knows their second layer.
 */
export const AREA_SHADOW: MaterialHook = {
  name: 'Portrait shadow',
  key: 'authored-area-shadow-v4',
  needs: [
    `void RE_Direct_RectArea_Physical( ${ARGUMENTS} )`,
    'vec2 LTC_Uv( const in vec3 N',
    'float getShadowMask()',
    'reflectedLight.directDiffuse += lightColor * material.diffuseContribution * LTC_Evaluate(',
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
void RE_Direct_RectArea_Portrait( ${ARGUMENTS} ) {
  vec3 light = rectAreaLight.color;
  if ( ! areaBegun ) {
    areaBegun = true;
    light *= mix( 1.0, getShadowMask(), 0.8 );
    vec2 place = LTC_Uv( geometryNormal, geometryViewDir, material.roughness );
    vec4 shape = textureLod( ltc_1, place, 0.0 );
    vec4 fresnel = textureLod( ltc_2, place, 0.0 );
    areaShape = mat3( vec3( shape.x, 0, shape.y ), vec3( 0, 1, 0 ), vec3( shape.z, 0, shape.w ) );
    areaFresnel = material.specularColorBlended * fresnel.x + ( material.specularF90 - material.specularColorBlended ) * fresnel.y;
  }
  vec3 corners[ 4 ];
  corners[ 0 ] = rectAreaLight.position + rectAreaLight.halfWidth - rectAreaLight.halfHeight;
  corners[ 1 ] = rectAreaLight.position - rectAreaLight.halfWidth - rectAreaLight.halfHeight;
  corners[ 2 ] = rectAreaLight.position - rectAreaLight.halfWidth + rectAreaLight.halfHeight;
  corners[ 3 ] = rectAreaLight.position + rectAreaLight.halfWidth + rectAreaLight.halfHeight;
  reflectedLight.directSpecular += light * areaFresnel * LTC_Evaluate( geometryNormal, geometryViewDir, geometryPosition, areaShape, corners );
  reflectedLight.directDiffuse += light * material.diffuseContribution * LTC_Evaluate( geometryNormal, geometryViewDir, geometryPosition, mat3( 1.0 ), corners );
}
#undef RE_Direct_RectArea
#define RE_Direct_RectArea RE_Direct_RectArea_Portrait
#endif`,
    ],
    [
      SHADOWS,
      `${SHADOWS}\n#if NUM_RECT_AREA_LIGHTS > 0 && ! defined( USE_CLEARCOAT )\n#include <shadowmask_pars_fragment>\n#endif`,
    ],
  ],
}
