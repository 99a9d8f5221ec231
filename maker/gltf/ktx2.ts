import { encodeToKTX2 } from 'ktx2-encoder'
import type { Picture } from './png'

export interface Ktx2Options {
  /** A map of numbers (normals, roughness) rather than of colours. */
  readonly data?: boolean
  /** The larger and finer of the two forms; for faces and whatever shows blocks in the smaller one. */
  readonly fine?: boolean
}

/** The encoder's own choice is 2 for either form, which takes twice as long and shows no difference. */
const EFFORT = 1
/**
 * How much of their exactness colours in the finer form give up for fewer bytes: a third of them go, and close up nobody
 * sees it. Five times as much takes half of them, and leaves blocks in the folds of her jeans.
 */
const THRIFT = 0.2

/** One texture at a time: the encoder is silenced meanwhile, through the console that all share. */
let turn: Promise<unknown> = Promise.resolve()

/** The picture as a KTX2 texture with all its smaller levels. Its sides are to be multiples of four. */
export function ktx2(picture: Picture, options: Ktx2Options = {}): Promise<Uint8Array> {
  const made = turn.then(() => encode(picture, options))
  turn = made.catch(() => undefined)
  return made
}

async function encode({ width, height, pixels }: Picture, { data = false, fine = false }: Ktx2Options) {
  const { log } = console
  console.log = () => {}
  try {
    return await encodeToKTX2(pixels, {
      isUASTC: fine,
      needSupercompression: fine,
      enableRDO: fine && !data,
      rdoQualityLevel: THRIFT,
      generateMipmap: true,
      isSetKTX2SRGBTransferFunc: !data,
      isPerceptual: !data,
      isNormalMap: data,
      compressionLevel: EFFORT,
      uastcLDRQualityLevel: EFFORT,
      imageDecoder: async () => ({ data: pixels, width, height }),
    })
  } finally {
    console.log = log
  }
}
