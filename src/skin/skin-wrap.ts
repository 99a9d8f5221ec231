import type { MaterialHook } from './material-hooks'

const LIGHTS = '#include <lights_physical_pars_fragment>'
/** What the library hands to a function that lights a surface by one lamp. */
export const DIRECT_ARGUMENTS =
  'const in IncidentLight directLight, const in vec3 geometryPosition, const in vec3 geometryNormal, ' +
  'const in vec3 geometryViewDir, const in vec3 geometryClearcoatNormal, const in PhysicalMaterial material, ' +
  'inout ReflectedLight reflectedLight'

/**
 * Light that enters skin leaves it again a little beside, also where the surface has already turned
 * away: a soft reddish edge between light and shade. Bounded and without a further pass, so phones
 * can afford it. The unmapped normal counts, because pores are finer than this scattering.
 */
export const SKIN_WRAP: MaterialHook = Object.freeze({
  name: 'Skin',
  key: 'pelliton-skin-wrap-v1',
  needs: [
    `void RE_Direct_Physical( ${DIRECT_ARGUMENTS} )`,
    'vec3 diffuseContribution;',
    'varying vec3 vNormal;',
  ],
  fragment: [
    [
      LIGHTS,
      `${LIGHTS}
void RE_Direct_Skin( ${DIRECT_ARGUMENTS} ) {
  RE_Direct_Physical( directLight, geometryPosition, geometryNormal, geometryViewDir, geometryClearcoatNormal, material, reflectedLight );
  #ifdef FLAT_SHADED
    vec3 skinNormal = geometryNormal;
  #else
    vec3 skinNormal = normalize( vNormal );
    #ifdef DOUBLE_SIDED
      skinNormal *= gl_FrontFacing ? 1.0 : - 1.0;
    #endif
  #endif
  float facing = dot( skinNormal, directLight.direction );
  float edge = max( 0.0, max( 0.0, ( facing + 0.4 ) / 1.4 ) - saturate( facing ) );
  reflectedLight.directDiffuse += 0.22 * edge * directLight.color * vec3( 1.0, 0.42, 0.28 ) * BRDF_Lambert( material.diffuseContribution );
}
#undef RE_Direct
#define RE_Direct RE_Direct_Skin`,
    ],
  ],
} satisfies MaterialHook)
