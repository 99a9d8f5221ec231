import { createHash } from 'node:crypto'
import { readFile } from 'node:fs/promises'
import { createRequire } from 'node:module'
import { KTX2Loader } from 'three/addons/loaders/KTX2Loader.js'
import { WorkerPool } from 'three/addons/utils/WorkerPool.js'

const require = createRequire(import.meta.url)

/** Its first message, which `src/renderer/textures/ktx2.ts` waits for. */
const RUNS = 'runs'

const CONSTANTS = ['EngineFormat', 'EngineType', 'TranscoderFormat', 'BasisFormat'] as const

/** The texture decoder's worker body and constants: statics that the loader's type leaves out. */
type LoaderInternals = Record<(typeof CONSTANTS)[number], object> & { BasisWorker: () => void }

/** Of the loader's private parts in the release that `src/renderer/textures/ktx2.ts` was written for. */
const KNOWN = '1cf2c5f55eda58f6'

/**
 * The script of the texture decoder's worker. Throws when the rendering library starts that worker in another way than
 * the page's own loader was written for: no compressed texture would come.
 */
export async function decoderWorker(): Promise<string> {
  const loader = KTX2Loader as unknown as LoaderInternals
  const { _initWorker: start } = WorkerPool.prototype as unknown as Record<'_initWorker', () => void>
  const parts = [KTX2Loader.prototype.init, WorkerPool.prototype.setWorkerCreator, start, loader.BasisWorker]
  const found = createHash('sha256').update(parts.join('\n')).digest('hex').slice(0, 16)
  if (found !== KNOWN) {
    const advice = `Compare it with src/renderer/textures/ktx2.ts, then note ${found} in vite.decoder.ts.`
    throw new Error(`The rendering library starts its texture decoder in another way now. ${advice}`)
  }
  const decoder = await readFile(require.resolve('three/examples/jsm/libs/basis/basis_transcoder.js'), 'utf8')
  const constants = CONSTANTS.map((name) => `const _${name} = ${JSON.stringify(loader[name])}`)
  return [...constants, decoder, `;(${loader.BasisWorker})()`, `self.postMessage('${RUNS}')`].join('\n')
}
