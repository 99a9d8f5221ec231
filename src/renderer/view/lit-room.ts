import { type CompressedCubeTexture, DataUtils } from 'three'
import { lightOf, mirroredLight } from './mirrored-light'
import file from './room.bin?url&inline'

/** What she mirrors where nobody brings other surroundings. All of it is grey, so a byte is a texel. */
export function litRoom(): CompressedCubeTexture {
  const bytes = atob(file.slice(file.indexOf(',') + 1))
  const greys = Array.from({ length: 256 }, (_, steps) => DataUtils.toHalfFloat(lightOf(steps)))
  const opaque = DataUtils.toHalfFloat(1)
  // Two values at once, red with green and blue with alpha: one by one they took as long as the rest of it.
  const pairs = new Uint32Array(2 * bytes.length)
  for (let texel = 0; texel < bytes.length; texel++) {
    const grey = greys[bytes.charCodeAt(texel)]
    pairs[2 * texel] = grey | (grey << 16)
    pairs[2 * texel + 1] = grey | (opaque << 16)
  }
  return mirroredLight(new Uint16Array(pairs.buffer))
}
