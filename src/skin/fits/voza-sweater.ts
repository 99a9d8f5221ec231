import { BufferAttribute, type BufferGeometry, Color, type Material, type Mesh } from 'three'
import { nameOf } from '../../skeleton/frames'
import { materialsOf } from '../materials-of'
import { forEachTriangle } from './fitted-geometry'

interface Knitwear {
  /** For each vertex, whether it is the shirt beneath. */
  readonly isShirt: readonly boolean[]
  readonly original: BufferGeometry['attributes'][string] | undefined
  painted: { readonly key: string; readonly colours: BufferAttribute } | null
}

const knitwear = new WeakMap<BufferGeometry, Knitwear>()
/** Whether each material that was ever painted showed its vertices' colours before. */
const authored = new WeakMap<Material, boolean>()

/** Colours his sweater, and the shirt whose collar, cuffs and hem show. Without a colour it goes back to its own. */
export function colorVozaSweater(mesh: Mesh, color: string | null = null, shirt = '#ffffff'): void {
  const { geometry, userData } = mesh
  if (nameOf(mesh) !== 'Layered_sweater' || !geometry.attributes.position?.count) return
  if (!color) {
    userData.vozaSweaterColors = undefined
    const known = knitwear.get(geometry)
    if (known?.original) geometry.setAttribute('color', known.original)
    else if (known) geometry.deleteAttribute('color')
    for (const material of materialsOf(mesh)) showColours(material, authored.get(material))
    return
  }
  userData.vozaSweaterColors = { color, shirt }
  const known = knitwear.get(geometry) ?? readKnitwear(geometry)
  const key = `${color}:${shirt}`
  if (known.painted?.key !== key) known.painted = { key, colours: paint(known.isShirt, color, shirt) }
  geometry.setAttribute('color', known.painted.colours)
  for (const material of materialsOf(mesh)) {
    if (!authored.has(material)) authored.set(material, material.vertexColors)
    showColours(material, true)
  }
}

function showColours(material: Material, on: boolean | undefined): void {
  if (on === undefined || material.vertexColors === on) return
  material.vertexColors = on
  material.needsUpdate = true
}

function paint(isShirt: readonly boolean[], color: string, shirt: string): BufferAttribute {
  const [knit, under] = [new Color(color), new Color(shirt)].map((colour) => colour.toArray())
  return new BufferAttribute(Float32Array.from(isShirt.flatMap((is) => (is ? under : knit))), 3)
}

function readKnitwear(geometry: BufferGeometry): Knitwear {
  const known = { isShirt: parts(geometry), original: geometry.attributes.color, painted: null }
  knitwear.set(geometry, known)
  return known
}

/** The knit is the largest connected surface; all that doesn't hang together with it is shirt. */
function parts(geometry: BufferGeometry): boolean[] {
  const { position } = geometry.attributes
  const above = Array.from({ length: position.count }, (_, i) => i)
  const rootOf = (vertex: number): number => {
    let root = vertex
    while (above[root] !== root) {
      above[root] = above[above[root]]
      root = above[root]
    }
    return root
  }
  // The lower one stays, so that each surface goes by its first vertex.
  const join = (a: number, b: number) => {
    const [x, y] = [rootOf(a), rootOf(b)]
    above[Math.max(x, y)] = Math.min(x, y)
  }
  // A seam of the texture has its vertices twice.
  const places = new Map<string, number>()
  for (let i = 0; i < position.count; i++) {
    const place = [position.getX(i), position.getY(i), position.getZ(i)]
      .map((v) => Math.round(v * 1e5))
      .join()
    const first = places.get(place)
    if (first === undefined) places.set(place, i)
    else join(first, i)
  }
  forEachTriangle(geometry, (a, b, c) => {
    join(a, b)
    join(b, c)
  })
  const roots = above.map((_, vertex) => rootOf(vertex))
  const sizes = new Map<number, number>()
  for (const root of roots) sizes.set(root, (sizes.get(root) ?? 0) + 1)
  const [knit] = [...sizes].reduce((most, one) => (one[1] > most[1] ? one : most))
  return roots.map((root) => root !== knit)
}
