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
  const boxes = new Map<string, number[]>()
  const boxOf = (mesh: Mesh, v: number) =>
    [0, 1, 2].map((k) => Math.floor(mesh.positions[v * 3 + k]! / CELL)) as [number, number, number]
  for (let v = 0; v < vertexCount(skin.mesh); v++) {
    const key = boxOf(skin.mesh, v).join()
    const box = boxes.get(key)
    if (box) box.push(v)
    else boxes.set(key, [v])
  }
  const weights = new Float32Array(vertexCount(cloth) * size)
  for (let v = 0; v < vertexCount(cloth); v++) {
    const [x, y, z] = boxOf(cloth, v)
    let near: { vertex: number; away: number }[] = []
    // Look one box further than the first that holds anything: a nearer one may lie just across its wall.
    for (let reach = 1, found = false; reach < 12 && !found; reach++) {
      found = near.length >= ASKED
      near = []
      for (let i = x - reach; i <= x + reach; i++)
        for (let j = y - reach; j <= y + reach; j++)
          for (let k = z - reach; k <= z + reach; k++)
            for (const vertex of boxes.get(`${i},${j},${k}`) ?? []) {
              const away = Math.hypot(
                ...[0, 1, 2].map(
                  (axis) => skin.mesh.positions[vertex * 3 + axis]! - cloth.positions[v * 3 + axis]!,
                ),
              )
              near.push({ vertex, away })
            }
    }
    near = near.sort((a, b) => a.away - b.away).slice(0, ASKED)
    const shares = near.map(({ away }) => 1 / (away + 1e-4) ** 2)
    const sum = shares.reduce((a, b) => a + b, 0)
    near.forEach(({ vertex }, i) => {
      for (let b = 0; b < size; b++)
        weights[v * size + b]! += (shares[i]! / sum) * skin.weights[vertex * size + b]!
    })
  }
  return smoothOver(cloth, weights, size, rounds)
}
