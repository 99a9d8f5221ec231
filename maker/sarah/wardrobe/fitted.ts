import { pointAt, type Vec3 } from '../../forms/vec3'
import type { Piece } from '../../gltf/model'
import { vertexCount } from '../../mesh/mesh'
import type { BodySkin } from '../../person/body'
import { laidFlat, tangents } from '../../person/cloth-map'
import { type Draft, joinDrafts } from '../../person/draft'
import { strongestFour } from '../../rig/weights'
import { SKELETON } from '../skeleton'
import type { Worn } from './garments'

/** Cut for her, her clothes need none of the air that the page gives to clothes of these names. */
const FITS = Object.freeze({ avatarGarmentFit: true })

/** A garment on her: one piece of the model, its parts of one look in one surface. */
export function fitted(worn: Worn, body: BodySkin, shaded: (draft: Draft) => Draft): Piece {
  const { node, parts, pattern, carried, deferred, lining } = worn
  const looks = [...new Set(parts.map((part) => part.look))]
  const surfaces = looks.map((look) => {
    const drafts = parts
      .filter((part) => part.look === look)
      .map(({ cloth: { mesh, normals }, paint, carried: own = carried }): Draft => {
        const tone = (v: number): Vec3 =>
          paint ? paint(pointAt(mesh.positions, v), pointAt(normals, v)) : [1, 1, 1]
        return {
          name: node,
          look,
          mesh,
          normals,
          colours: Array.from({ length: vertexCount(mesh) }, (_, v) => tone(v)).flat(),
          weights: strongestFour(own(mesh, body), SKELETON.length),
        }
      })
    const surface = laidFlat(shaded(joinDrafts(drafts)), pattern)
    return { ...surface, ...(look.relief && { tangents: tangents(surface) }), extras: FITS }
  })
  return { name: node, surfaces, deferred, inner: lining && fitted(lining, body, shaded) }
}
