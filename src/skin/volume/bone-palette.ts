import { DataTexture, FloatType, RGBAFormat, Skeleton } from 'three'
import { writeDual } from './dual-quaternions'

/** Floats that a bone takes in either half of the texture. */
const PER_BONE = 16

const withPalette = new WeakSet<Skeleton>()

/**
 * Doubles a skeleton's bone texture in height. The lower half holds each bone's motion as a dual quaternion
 * in two texels, at the place where the upper half has its matrix; a bone that stretches has zeros there.
 *
 * The library binds this texture for every mesh and pass by itself and fills it once a frame. A texture of
 * our own would hang on the material, which several skeletons may share, and miss what only casts a shadow.
 */
export function addPalette(skeleton: Skeleton): void {
  if (withPalette.has(skeleton)) return
  withPalette.add(skeleton)
  skeleton.computeBoneTexture = () => {
    const width = Math.max(4, Math.ceil(Math.sqrt(skeleton.bones.length * 4) / 4) * 4)
    const data = new Float32Array(2 * width * width * 4)
    skeleton.boneMatrices = data
    skeleton.boneTexture = new DataTexture(data, width, 2 * width, RGBAFormat, FloatType)
    skeleton.update()
    return skeleton
  }
  skeleton.update = () => {
    Skeleton.prototype.update.call(skeleton)
    if (skeleton.boneTexture) fillPalette(skeleton.bones.length, skeleton.boneMatrices!)
  }
  skeleton.boneTexture?.dispose()
  skeleton.computeBoneTexture()
}

function fillPalette(bones: number, data: Float32Array): void {
  const half = data.length / 2
  for (let bone = 0; bone < bones; bone++) {
    const at = bone * PER_BONE
    if (!writeDual(data, at, data, half + at)) data.fill(0, half + at, half + at + 8)
  }
}
