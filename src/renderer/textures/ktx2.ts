import { LoadingManager, type WebGLRenderer } from 'three'
import { KTX2Loader } from 'three/addons/loaders/KTX2Loader.js'
import { Unanswered, unlessSilent } from '../patience'

/** The fields that the loader hands its workers; its type leaves them out. */
interface DecoderSetup {
  workerPool: { setWorkerCreator(create: () => Worker): void; _initWorker(at: number): void }
  workerConfig: object
  transcoderBinary: ArrayBuffer
}

/** What a worker says first, before it is asked for anything. */
const RUNS = 'runs'

/**
 * A loader for KTX2 textures whose decoder runs under the page's content policy:
 * its workers start from the page's own file instead of a blob. For the texture decoder alone.
 * Rejects when its first worker doesn't start.
 */
export async function createKtx2Loader(renderer: WebGLRenderer, workers: number): Promise<KTX2Loader> {
  // Asked for again at the same address, a file that never came would be waited for once more.
  const files = new LoadingManager().setURLModifier((address) => address + (globalThis.partTry ?? ''))
  const loader = new KTX2Loader(files).setWorkerLimit(workers).detectSupport(renderer)
  await loader.init()
  const setup = loader as unknown as DecoderSetup
  const running = new Promise<void>((runs, fails) => {
    setup.workerPool.setWorkerCreator(() => {
      const worker = new Worker(new URL(`/page/ktx2-worker.js${globalThis.partTry ?? ''}`, location.href))
      const transcoderBinary = setup.transcoderBinary.slice(0)
      worker.postMessage({ type: 'init', config: setup.workerConfig, transcoderBinary }, [transcoderBinary])
      return answering(worker, runs, fails)
    })
  })
  setup.workerPool._initWorker(0)
  try {
    await unlessSilent(running)
    return loader
  } catch (error) {
    loader.dispose()
    throw error
  }
}

/**
 * Has a worker refuse its textures when its script is missing or broken. The loader hears only answers, and would wait.
 * @param runs Hears that the script runs.
 * @param fails Hears that it is missing or broken.
 */
export function answering(worker: Worker, runs: () => void, fails: (why: Unanswered) => void): Worker {
  const post = worker.postMessage.bind(worker) as (...message: unknown[]) => void
  const broken = new Unanswered('The texture decoder is broken')
  let isBroken = false
  let isAsked = false
  const refuse = () => {
    const data = { type: 'error', error: broken, data: {} }
    worker.dispatchEvent(new MessageEvent('message', { data }))
  }
  worker.addEventListener('message', (message) => {
    if (message.data !== RUNS) {
      isAsked = false
      return
    }
    // The loader would take it for a texture.
    message.stopImmediatePropagation()
    runs()
  })
  worker.addEventListener('error', () => {
    isBroken = true
    fails(broken)
    if (isAsked) refuse()
  })
  const postMessage = (...message: unknown[]) => {
    isAsked = true
    if (isBroken) refuse()
    else post(...message)
  }
  return Object.assign(worker, { postMessage })
}
