/*
 * Builds one mesh of her head and measures two pictures from it, which go back as PNG files in the
 * pack's folder. Both use the same map coordinates, so a spot on her skin lies at the same place
 * in either.
 */
import { png } from '../../gltf/png'
import { bodyField } from '../../person/body-field'
import { headUvs } from '../../person/face-paint'
import { headField } from '../../person/head-field'
import { headMesh } from '../../person/head-mesh'
import { creaseMap, scatterMap } from '../../person/skin-maps'
import type { MakePart } from '../../recipe'
import { BODY, HEAD } from '../shape'
import { PACK, SKIN_MAPS } from './place'

const SIZE = 512 // pixels a side

/** What a portrait needs to know of her skin beyond its colour. */
export const make: MakePart = async (progress) => {
  progress('measuring her skin')
  // The trunk goes in too, since the head's field is built upon it.
  const mesh = headMesh(headField(HEAD, bodyField(BODY).trunk))
  const uvs = headUvs(mesh, HEAD.mouth.halfWidth)
  return [
    { path: `${PACK.folder}/${SKIN_MAPS.skinAO}`, bytes: png(creaseMap(mesh, uvs, SIZE), true) },
    { path: `${PACK.folder}/${SKIN_MAPS.skinScatter}`, bytes: png(scatterMap(mesh, uvs, SIZE), true) },
  ]
}
