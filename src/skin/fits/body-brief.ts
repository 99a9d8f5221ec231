import { type Material, type Mesh, SkinnedMesh } from 'three'
import { type MaterialHook, setHook } from '../material-hooks'

const COMMON = '#include <common>'
const BEGIN = '#include <begin_vertex>'
const SKINNED = '#include <skinning_vertex>'
const CLIPPING = '#include <clipping_planes_fragment>'

/**
 * Draws of a copy of her body only what lies between the waistband and the legs of a brief, 1.5 mm off her skin.
 * The lines are given by the rest pose, in metres, so they follow every pose.
 */
const BRIEF: MaterialHook = Object.freeze({
  name: 'Body brief',
  key: 'body-fitted-brief-v2',
  vertex: [
    [COMMON, `${COMMON}\nvarying vec3 avatarBriefRest;`],
    [BEGIN, `${BEGIN}\navatarBriefRest = position;`],
    [SKINNED, `${SKINNED}\ntransformed += 0.0015 * normalize( objectNormal );`],
  ],
  fragment: [
    [COMMON, `${COMMON}\nvarying vec3 avatarBriefRest;`],
    [
      CLIPPING,
      `${CLIPPING}
{
  float side = abs( avatarBriefRest.x );
  float front = smoothstep( 0.035, 0.078, avatarBriefRest.z );
  float leg = 0.947 + 0.109 * pow( clamp( ( side - 0.02 ) / 0.115, 0.0, 1.0 ), 0.58 )
    + 0.007 * front * smoothstep( 0.025, 0.05, side ) * ( 1.0 - smoothstep( 0.06, 0.11, side ) );
  float waist = mix( 1.061 + 0.006 * smoothstep( 0.03, 0.13, side ), 1.025 + 0.043 * smoothstep( 0.0, 0.13, side ), front );
  if ( avatarBriefRest.y < leg || avatarBriefRest.y > waist ) discard;
}`,
    ],
  ],
} satisfies MaterialHook)

const briefs = new WeakSet<Material>()

/** Makes a brief of a mesh that is marked as one: a copy of her body, with materials of its own from now on. */
export function bindSarahBodyBrief(mesh: Mesh): void {
  if (!(mesh instanceof SkinnedMesh) || !mesh.userData.avatarBodyFittedUnderlayer) return
  const { material } = mesh
  mesh.material = Array.isArray(material) ? material.map(briefOf) : briefOf(material)
}

function briefOf(material: Material): Material {
  if (briefs.has(material)) return material
  const brief = material.clone()
  briefs.add(brief)
  setHook(brief, 'body-brief', BRIEF)
  return brief
}
