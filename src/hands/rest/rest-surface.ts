import { type BufferGeometry, Matrix4, type Object3D, SkinnedMesh, Vector3 } from 'three'
import type { Avatar3DOptions } from '../../options/avatar3d-options'
import type { Avatar3D } from '../../renderer/avatar3d'
import { measured, measuredNodes } from '../../renderer/kept-measures'
import { forEachVertex, withoutShapes } from '../../renderer/rig/posed-vertices'
import { localName } from '../../skeleton/bone-names'
import { type BoneRecord, nameOf } from '../../skeleton/frames'
import type { HandModel } from '../fingers/hand-anatomy'
import { handThickness } from '../fingers/hand-thickness'
import { heaviestBone } from '../heaviest-bone'
import { CARRIER, type RestGrid, RestHull } from './rest-hull'

/** Height of a band (metres), and directions in a ring. */
const BAND = 0.01
const SECTORS = 120
/** From above her knees (metres) to this far up from her pelvis to her neck. */
const REACH = Object.freeze({ knee: 0.03, trunk: 0.4 })

/** How far a skirt gives way to a hand that lies on it: held off its whole width, her arms would stand out. Metres. */
const GIVE = 0.03

/** Meshes that never lie about her hips. */
const SKIP_MESH =
  /hair|eye|teeth|tongue|lash|brow|tear|prop|weapon|weap_|rifle|pistol|revolver|bullet|unica|bag/i
/** Bones whose skin the arms carry along, or that are too high. An armour plate rides on her pelvis. */
const LIMB =
  /arm(?!ou?r)|elbow|wrist|hand|index|middle|ring|pinky|thumb|finger|head|neck|eye|jaw|lip|tong|teeth|hair|ear|nose|cheek|brow|lid|chin|mouth/i

/**
 * Her hips and thighs in what she wears now, as they are drawn while she stands in Natural, whatever she is doing.
 * Each mesh is measured once, when it first shows; after that, asking costs a look at what is visible.
 */
export class RestSurface {
  private readonly grid: RestGrid | null
  private readonly meshes: readonly SkinnedMesh[]
  /** By geometry, because a garment's own arrives after the mesh that will wear it. */
  private readonly measured = new WeakMap<BufferGeometry, RestHull>()
  private shown: BufferGeometry[] = []
  private joined: RestHull | null = null
  private handRadii: ReadonlyMap<Object3D, number> | null = null

  constructor(
    private readonly avatar: Pick<Avatar3D, 'clearance'>,
    private readonly model: Object3D,
    private readonly options: Avatar3DOptions,
  ) {
    this.grid = restGrid(options.bones)
    const meshes: SkinnedMesh[] = []
    model.traverse((node) => {
      if (node instanceof SkinnedMesh && !isAside(node) && !isAside(node.parent)) meshes.push(node)
    })
    this.meshes = meshes
  }

  /** Her rig has the bones that tell where her hips are. */
  get ok(): boolean {
    return this.grid !== null
  }

  /** The outermost of all that shows; the same object until that changes. Null for a rig that can't be measured. */
  get hull(): RestHull | null {
    if (!this.grid) return null
    if (this.changed() || !this.joined) {
      const visible = this.visible()
      const unknown = visible.filter(({ geometry }) => !this.measured.has(geometry))
      if (unknown.length) {
        const names = unknown.map(({ name }) => name)
        const hulls = measured(this.model, `hips ${names}`, () => this.measure(unknown, this.grid!))
        this.putBack()
        unknown.forEach(({ geometry }, i) => {
          this.measured.set(geometry, new RestHull(this.grid!, hulls[i]))
        })
      }
      this.shown = visible.map(({ geometry }) => geometry)
      this.joined = RestHull.union(
        this.grid,
        this.shown.map((geometry) => this.measured.get(geometry)!),
      )
      this.handRadii = null
    }
    return this.joined
  }

  /** How thick her skin, or the glove on it, is about each bone of her hands, metres. Bones with little skin are missing. */
  radii(hands: readonly HandModel[]): ReadonlyMap<Object3D, number> {
    if (!this.hull) return NONE
    this.handRadii ??= measuredNodes(this.model, 'hands', () =>
      handThickness(this.model, this.visible(), hands),
    )
    return this.handRadii
  }

  private changed(): boolean {
    let count = 0
    for (const mesh of this.meshes) {
      if (isShown(mesh, this.model) && mesh.geometry !== this.shown[count++]) return true
    }
    return count !== this.shown.length
  }

  private visible(): SkinnedMesh[] {
    return this.meshes.filter((mesh) => isShown(mesh, this.model))
  }

  /** Puts her into Natural for it, unseen: cloth lies over her thighs as they stand, by more than its bones say. */
  private measure(meshes: readonly SkinnedMesh[], grid: RestGrid): RestHull['radii'][] {
    const { avatar, options } = this
    const { bones, idle } = options
    options.write(idle)
    avatar.clearance?.stand()
    const carrier = bones.find(({ name }) => name === CARRIER)!
    const toRest = new Matrix4().copy(carrier.node.matrixWorld).invert().premultiply(carrier.world)
    const hulls = meshes.map((mesh) => {
      const hull = hullOf(mesh, grid, toRest)
      return (avatar.clearance?.hangs(mesh) ? hull.narrow(GIVE) : hull).radii
    })
    return hulls
  }

  /** Even if she was measured on a visit before: whatever is measured next finds her the same. */
  private putBack(): void {
    this.options.write(this.options.current)
    this.avatar.clearance?.stand()
  }
}

/** The hull of one mesh as she has it on now. `toRest` takes the world to where her pelvis is at rest. */
function hullOf(mesh: SkinnedMesh, grid: RestGrid, toRest: Matrix4): RestHull {
  const hull = new RestHull(grid)
  const isLimb = mesh.skeleton.bones.map((bone) => LIMB.test(localName(nameOf(bone))))
  const carrierOf = heaviestBone(mesh)
  const { index, attributes } = mesh.geometry
  const places: (Vector3 | undefined)[] = Array(attributes.position.count)
  const measure = (at: Vector3, vertex: number) => {
    if (!hull.covers(at.applyMatrix4(toRest).y)) return
    hull.add(at)
    places[vertex] = at.clone()
  }
  withoutShapes(mesh, () => forEachVertex(mesh, measure, (vertex) => isLimb[carrierOf(vertex)] === false))
  // Most of her meshes belong to her head.
  if (!places.some(Boolean)) return new RestHull(grid, new Float32Array())
  const corners = index?.array ?? places.map((_, vertex) => vertex)
  for (let i = 0; i < corners.length; i += 3) {
    const a = places[corners[i]]
    const b = places[corners[i + 1]]
    const c = places[corners[i + 2]]
    if (a && b && c) addFace(hull, a, b, c)
  }
  return hull.fill()
}

const point = new Vector3()
const across = new Vector3()
const aside = new Vector3()

/** Takes in what lies between the corners of a face: those of a light garment are farther apart than a band is high. */
function addFace(hull: RestHull, a: Vector3, b: Vector3, c: Vector3): void {
  const steps = Math.ceil(Math.max(a.distanceTo(b), b.distanceTo(c), c.distanceTo(a)) / BAND)
  if (steps < 2) return
  across.subVectors(b, a).divideScalar(steps)
  aside.subVectors(c, a).divideScalar(steps)
  for (let i = 0; i <= steps; i++) {
    for (let j = 0; j <= steps - i; j++) {
      hull.add(point.copy(a).addScaledVector(across, i).addScaledVector(aside, j))
    }
  }
}

const NONE: ReadonlyMap<Object3D, number> = new Map()

const isAside = (node: Object3D | null): boolean => node !== null && SKIP_MESH.test(localName(nameOf(node)))

/** A mesh whose geometry is still on its way has nothing to show. */
function isShown(mesh: SkinnedMesh, model: Object3D): boolean {
  const { position, skinIndex, skinWeight } = mesh.geometry.attributes
  if (!position?.count || !skinIndex || !skinWeight) return false
  for (let node: Object3D | null = mesh; node; node = node.parent) {
    if (!node.visible) return false
    if (node === model) return true
  }
  return false
}

/** The rings about the middle of her hips, from above her knees to her waist. Null without the bones for it. */
function restGrid(bones: readonly BoneRecord[]): RestGrid | null {
  const place = (name: string) => {
    const bone = bones.find((record) => record.name === name)
    return bone && new Vector3().setFromMatrixPosition(bone.world)
  }
  const [hipL, hipR] = [place('c_thigh_twist.l'), place('c_thigh_twist.r')]
  const [kneeL, kneeR] = [place('c_leg_stretch.l'), place('c_leg_stretch.r')]
  const [root, neck] = [place('root.x'), place('neck.x') ?? place('head.x')]
  if (!hipL || !hipR || !kneeL || !kneeR || !root || !neck) return null
  const y0 = Math.min(kneeL.y, kneeR.y) + REACH.knee
  const y1 = root.y + REACH.trunk * (neck.y - root.y)
  return {
    y0,
    dy: BAND,
    bands: Math.max(4, Math.ceil((y1 - y0) / BAND)),
    sectors: SECTORS,
    cx: (hipL.x + hipR.x) / 2,
    cz: (hipL.z + hipR.z) / 2,
  }
}
