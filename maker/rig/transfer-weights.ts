import { type Mesh, vertexCount } from '../mesh/mesh'
import { smoothOver } from './weights'

/** How many of the body's vertices a cloth vertex asks, and how sharply the nearest one counts most. */
const ASKED = 4
const CELL = 0.03 // metres a side of the boxes in which near vertices are looked up

/**
 * Weights for cloth from those of the skin beneath, so that both move as one. `rounds` evens them out over the
 * cloth: more for what hangs loose, which should not show every joint under it.
 */
export function transferWeights(
  skin: { readonly mesh: Mesh; readonly weights: Float32Array },
  cloth: Mesh,
  rounds = 6,
): Float32Array {
  const size = skin.weights.length / vertexCount(skin.mesh)
  const nearest = nearestVertices(skin.mesh.positions)
  const weights = new Float32Array(vertexCount(cloth) * size)
  for (let v = 0; v < vertexCount(cloth); v++) {
    const near = nearest(cloth.positions, v)
    const shares = near.map(({ away }) => 1 / (away + 1e-4) ** 2)
    const sum = shares.reduce((a, b) => a + b, 0)
    near.forEach(({ vertex }, i) => {
      for (let b = 0; b < size; b++)
        weights[v * size + b] += (shares[i] / sum) * skin.weights[vertex * size + b]
    })
  }
  return smoothOver(cloth, weights, size, rounds)
}

interface Near {
  readonly vertex: number
  readonly away: number // metres
}

/** Finds the `ASKED` vertices nearest to a vertex of another mesh, the nearest first. */
function nearestVertices(skin: ArrayLike<number>): (cloth: ArrayLike<number>, v: number) => Near[] {
  const boxes = new Map<number, number[]>()
  for (let v = 0; v < skin.length / 3; v++) {
    const key = boxKey(boxAt(skin[v * 3]), boxAt(skin[v * 3 + 1]), boxAt(skin[v * 3 + 2]))
    const box = boxes.get(key)
    if (box) box.push(v)
    else boxes.set(key, [v])
  }
  return (cloth, v) => {
    const [px, py, pz] = [cloth[v * 3], cloth[v * 3 + 1], cloth[v * 3 + 2]]
    const [x, y, z] = [boxAt(px), boxAt(py), boxAt(pz)]
    let near: Near[] = []
    // Look one box further than the first that holds enough: a nearer one may lie just across its wall.
    for (let reach = 1, found = false; reach < 12 && !found; reach++) {
      found = near.length >= ASKED
      near = []
      for (let i = x - reach; i <= x + reach; i++)
        for (let j = y - reach; j <= y + reach; j++)
          for (let k = z - reach; k <= z + reach; k++)
            for (const vertex of boxes.get(boxKey(i, j, k)) ?? []) {
              const [dx, dy, dz] = [
                skin[vertex * 3] - px,
                skin[vertex * 3 + 1] - py,
                skin[vertex * 3 + 2] - pz,
              ]
              const away = Math.sqrt(dx * dx + dy * dy + dz * dz)
              if (near.length === ASKED && away >= near[ASKED - 1].away) continue
              near.push({ vertex, away })
              near.sort((a, b) => a.away - b.away)
              near.length = Math.min(near.length, ASKED)
            }
    }
    return near
  }
}

const boxAt = (metres: number) => Math.floor(metres / CELL)
/** One number a box, for bodies of up to 15 metres. */
const boxKey = (x: number, y: number, z: number) => ((x + 512) * 1024 + y + 512) * 1024 + z + 512
