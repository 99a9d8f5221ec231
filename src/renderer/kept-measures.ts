import type { Mesh, Object3D } from 'three'

/** What a browser's storage takes as it is. */
type Plain =
  | number
  | boolean
  | string
  | Float32Array<ArrayBuffer>
  | Float64Array<ArrayBuffer>
  | readonly Plain[]
  | { readonly [name: string]: Plain }

/** One character's measures, as they lie in the storage. */
interface Kept {
  /** What the page's code was then: another one may measure otherwise. */
  readonly code: string
  /** By all that they follow from: what was measured, of which files, in which stance and clothes. */
  readonly measures: ReadonlyMap<string, Plain>
}

const DATABASE = 'avatar'
const STORE = 'measures'
/** The build names this part of the code after all that it leads to. */
const CODE = import.meta.url

/** Where a hash begins, and what carries each number into its higher bits. */
const SEED = 0x811c9dc5
const PRIME = 0x01000193

const keepers = new WeakMap<Object3D, KeptMeasures>()

/**
 * What measuring a character came to, kept from one visit to the next: on a slow phone it is a second's work before her
 * first picture. Nothing old is ever taken: any byte of her files, any turn of a joint and any other code makes it
 * another measure. Where nothing can be kept, all is measured each time.
 */
export class KeptMeasures {
  private before: Kept['measures'] = new Map()
  private readonly found = new Map<string, Plain>()
  private files = 0
  private isNew = false

  /** What was kept comes meanwhile. Nobody waits for it: some browsers' storage never answers. */
  constructor(private readonly address: string) {
    inStore<Kept | undefined>('readonly', (store) => store.get(address)).then(
      (kept) => {
        if (kept?.code === CODE) this.before = kept.measures
      },
      () => {},
    )
  }

  /** To be told of each file that she is built from, in any order. */
  readonly saw = (file: ArrayBuffer): void => {
    this.files =
      (this.files + hash(new Int32Array(file, 0, file.byteLength >> 2), SEED + file.byteLength)) | 0
  }

  /** From now on `measured` asks here for this model. */
  of(model: Object3D): void {
    keepers.set(model, this)
  }

  take<T extends Plain>(model: Object3D, name: string, measure: () => T): T {
    const key = `${name} ${this.files} ${stateOf(model)}`
    const known = this.before.get(key) as T | undefined
    this.isNew ||= known === undefined
    const value = known ?? measure()
    this.found.set(key, value)
    return value
  }

  /** Keeps what has been measured until now, and only that. Everything after it is measured as if there were no storage. */
  async keep(model: Object3D): Promise<void> {
    keepers.delete(model)
    if (!this.isNew) return
    const kept: Kept = { code: CODE, measures: this.found }
    await inStore('readwrite', (store) => store.put(kept, this.address)).catch(() => {})
  }
}

/**
 * What measuring this model as it stands now comes to, or came to on a visit before. The measure may follow from nothing
 * but the model, what is told in its name, and code.
 */
export function measured<T extends Plain>(model: Object3D, name: string, measure: () => T): T {
  return keepers.get(model)?.take(model, name, measure) ?? measure()
}

/** The same for what is found for single nodes of the model. */
export function measuredNodes<T extends Plain>(
  model: Object3D,
  name: string,
  measure: () => ReadonlyMap<Object3D, T>,
): Map<Object3D, T> {
  const nodes = nodesOf(model)
  const found = measured(model, name, () =>
    [...measure()].map(([node, value]) => [nodes.indexOf(node), value]),
  )
  return new Map(found.map(([place, value]) => [nodes[place as number], value as T]))
}

/** Every node of a model, in an order that goes with its file. */
export function nodesOf(model: Object3D): Object3D[] {
  const nodes: Object3D[] = []
  model.traverse((node) => nodes.push(node))
  return nodes
}

/** Keeps what was measured of a model while it was loaded. */
export const keepMeasures = async (model: Object3D): Promise<void> => keepers.get(model)?.keep(model)

const numbers = new Float64Array(16)
const words = new Int32Array(numbers.buffer)

/** One number for how a model stands and what of it shows. */
function stateOf(model: Object3D): number {
  numbers.set(model.matrixWorld.elements)
  let state = hash(words, SEED)
  model.traverse((node) => {
    const { position, quaternion, scale, visible } = node
    position.toArray(numbers as unknown as number[], 0)
    quaternion.toArray(numbers, 3)
    scale.toArray(numbers as unknown as number[], 7)
    numbers[10] = Number(visible)
    const { geometry, morphTargetInfluences = [] } = node as Partial<Mesh>
    numbers[11] = geometry?.attributes.position?.count ?? 0
    state = hash(words, state)
    for (const influence of morphTargetInfluences) state = Math.imul(state ^ (influence * 1e6), PRIME)
  })
  return state
}

function hash(values: Int32Array, seed: number): number {
  let state = seed
  for (let i = 0; i < values.length; i++) {
    state = Math.imul(state ^ values[i], PRIME)
    // And back into its lower ones: two numbers that change their signs would else be none the wiser.
    state ^= state >>> 15
  }
  return state
}

async function inStore<T>(mode: IDBTransactionMode, act: (store: IDBObjectStore) => IDBRequest): Promise<T> {
  const opening = indexedDB.open(DATABASE)
  opening.onupgradeneeded = () => opening.result.createObjectStore(STORE)
  const database = await answerTo<IDBDatabase>(opening)
  try {
    return await answerTo<T>(act(database.transaction(STORE, mode).objectStore(STORE)))
  } finally {
    database.close()
  }
}

const answerTo = <T>(request: IDBRequest): Promise<T> =>
  new Promise((resolve, reject) => {
    request.onsuccess = () => resolve(request.result)
    request.onerror = () => reject(request.error)
  })
