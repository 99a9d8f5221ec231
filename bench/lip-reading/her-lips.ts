import { NodeIO } from '@gltf-transform/core'
import { ALL_EXTENSIONS } from '@gltf-transform/extensions'
import { MeshoptDecoder } from 'meshoptimizer'
import { VISEME_ALIASES, VISEMES, visemeChannel } from '../../src/renderer/face/face-channels'

/** Heights in the middle of her mouth, in millimetres above the line where her lips meet. */
export interface Lips {
  /** The upper lip's lower edge. */
  readonly upper: number
  /** The lower lip's upper edge: above the upper one where they press together. */
  readonly lower: number
}

const MIDDLE = 0.0015 // metres to each side
const FRONT = 0.104 // metres: what lies behind is the inside of her mouth
const LIP = 0.006 // metres above and below the line where they meet

/** Tells where Sarah's lips are with a face of these channel weights. */
export async function herLips(): Promise<(weights: ReadonlyMap<string, number>) => Lips> {
  const io = new NodeIO()
    .registerExtensions(ALL_EXTENSIONS)
    .registerDependencies({ 'meshopt.decoder': MeshoptDecoder })
  const model = await io.read('character/sarah/model.gltf')
  const face = model
    .getRoot()
    .listMeshes()
    .find((mesh) => mesh.getName() === 'Hed_Face')!
  const [skin] = face.listPrimitives()
  const { targetNames } = face.getExtras() as { targetNames: string[] }
  const rest = skin.getAttribute('POSITION')!.getArray()!
  const morphs = new Map(
    skin.listTargets().map((target, i) => [targetNames[i], target.getAttribute('POSITION')!.getArray()!]),
  )
  const jaw = morphs.get('jawOpen')!
  const middle = Array.from({ length: rest.length / 3 }, (_, v) => 3 * v).filter(
    (v) => Math.abs(rest[v]) < MIDDLE && rest[v + 2] > FRONT && jaw[v + 1] !== 0,
  )
  const lower = middle.filter((v) => jaw[v + 1] < 0)
  const seam = Math.max(...lower.map((v) => rest[v + 1]))
  const near = (v: number) => Math.abs(rest[v + 1] - seam) < LIP
  const [above, below] = [middle.filter((v) => jaw[v + 1] > 0 && near(v)), lower.filter(near)]

  const channels = new Map<string, ArrayLike<number>>(morphs)
  for (const viseme of VISEMES) {
    const own = [...morphs.keys()].find((name) => VISEME_ALIASES[viseme].includes(name.toLowerCase()))
    if (own) channels.set(visemeChannel(viseme), morphs.get(own)!)
  }
  return (weights) => {
    const height = (v: number) => {
      let y = rest[v + 1] - seam
      for (const [channel, weight] of weights) y += weight * (channels.get(channel)?.[v + 1] ?? 0)
      return 1000 * y
    }
    return { upper: Math.min(...above.map(height)), lower: Math.max(...below.map(height)) }
  }
}
