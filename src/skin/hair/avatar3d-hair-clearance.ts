import { BufferAttribute, Matrix4, type Object3D, SkinnedMesh, Vector3, Vector4 } from 'three'
import type { Avatar3D } from '../../renderer/avatar3d'
import { measured } from '../../renderer/kept-measures'
import { forEachVertex } from '../../renderer/rig/posed-vertices'
import type { AvatarHairClearance as HairClearance } from '../../renderer/slots'
import { nameOf } from '../../skeleton/frames'
import { layMesh } from '../deform-mesh'
import type { MaterialHook } from '../material-hooks'
import { shiftPlaces } from '../sweep-vertices'
import { weightOn } from '../weight-on'
import { type HairBand, hairShift, measureBands, restSide, type TorsoPoint } from './hair-bands'
import { floorLift, hairContactHook } from './hair-contact-shader'

/** The vertex attribute that tells the shader on which side of her a vertex hangs. */
const SIDE = 'avatarHairRest'

const HAIR = /hair/i
/** What may have more vertices than her body and isn't it. */
const WORN = /hair|dress|pants|pnts|coat|top|fot|bag|weap/i
const TORSO = /^(c_)?(root|spine|neck|hips|pelvis|breast)/i
/** The least weight on torso bones with which skin counts as torso. */
const TORSO_WEIGHT = 0.65
/** From below her hip joints to below her neck, metres. */
const TORSO_ENDS = Object.freeze({ hips: -0.035, neck: -0.008 })

interface Hair {
  readonly mesh: SkinnedMesh
  /** From the mesh's space to the model's, as she was loaded. */
  readonly restToModel: Matrix4
}

const point = new Vector3()
const shifted = new Vector3()

/**
 * Keeps long hair on the side of her torso, front or back, on which it was modelled, so that it slides over her
 * when her head turns, and over the floor. What lay in her at rest may go on doing so as far as it did. Does nothing for
 * a rig or a body that it can't measure.
 */
export class AvatarHairClearance implements HairClearance {
  private readonly hair: readonly Hair[]
  private readonly bands: readonly HairBand[]
  private readonly chest: Object3D | null
  /** From the model as she was loaded to her chest's own space. */
  private readonly restToChest = new Matrix4()
  /** Her chest's world matrix that the two below were made for. */
  private readonly carried = new Matrix4()
  /** From the world to the model as she was loaded, carried along by her chest, and back. */
  private readonly toRest = new Matrix4()
  private readonly fromRest = new Matrix4()
  /** How high the floor under her is in the world. */
  private readonly floor = { value: 0 }
  private readonly hook: MaterialHook

  private readonly model: Object3D

  /** To be made while she stands as she was loaded. */
  constructor({ model, bones }: Pick<Avatar3D, 'model' | 'bones'>) {
    this.model = model!
    model!.updateWorldMatrix(true, true)
    const toModel = model!.matrixWorld.clone().invert()
    const { hair, body } = findMeshes(model!)
    this.chest = bones.chest
    const bands = measured(model!, 'hair bands', () =>
      ((body && torsoBands(body, bones, toModel)) || []).map((band) => band.toArray()),
    )
    this.bands = bands.map((band) => new Vector4(...band))
    this.hook = hairContactHook(this.bands, this.toRest, this.fromRest, this.floor)
    this.hair = this.bands.length
      ? hair.map((mesh) => ({
          mesh,
          restToModel: new Matrix4().multiplyMatrices(toModel, mesh.matrixWorld),
        }))
      : []
    if (!this.chest) return
    this.restToChest.copy(this.chest.matrixWorld).invert().multiply(model!.matrixWorld)
    for (const { mesh } of this.hair) this.followOnCpu(mesh)
    this.update()
  }

  update(): void {
    if (this.hair.length) this.follow()
    for (const hair of this.hair) {
      this.prepareGeometry(hair)
      layMesh(hair.mesh, 'hair-contact', this.hook)
    }
  }

  dispose(): void {
    for (const { mesh } of this.hair) mesh.customDepthMaterial?.dispose()
  }

  /** Whoever asks for the mesh's vertices gets them as they are drawn, between frames too. */
  private followOnCpu(mesh: SkinnedMesh): void {
    shiftPlaces(mesh, (index, place) => {
      const side = mesh.geometry.attributes[SIDE]?.getX(index)
      if (side === undefined) return place
      this.follow()
      shifted.copy(place).applyMatrix4(mesh.matrixWorld)
      point.copy(shifted).applyMatrix4(this.toRest)
      const shift = hairShift(this.bands, point, side)
      if (shift)
        shifted
          .copy(point)
          .setZ(point.z + shift)
          .applyMatrix4(this.fromRest)
      const lift = floorLift(shifted.y - this.floor.value)
      if (!shift && !lift) return place
      return place
        .copy(shifted)
        .setY(shifted.y + lift)
        .applyMatrix4(mesh.bindMatrixInverse)
    })
  }

  private follow(): void {
    this.floor.value = this.model.matrixWorld.elements[13]
    const { matrixWorld } = this.chest!
    if (this.carried.equals(matrixWorld)) return
    this.carried.copy(matrixWorld)
    this.fromRest.multiplyMatrices(matrixWorld, this.restToChest)
    this.toRest.copy(this.fromRest).invert()
  }

  /** Hair may be drawn with another geometry than before. */
  private prepareGeometry({ mesh: { geometry }, restToModel }: Hair): void {
    const { position } = geometry.attributes
    if (!position || geometry.hasAttribute(SIDE)) return
    const sides = new Float32Array(position.count)
    for (let i = 0; i < sides.length; i++)
      sides[i] = restSide(this.bands, point.fromBufferAttribute(position, i).applyMatrix4(restToModel))
    geometry.setAttribute(SIDE, new BufferAttribute(sides, 1))
  }
}

/** Her hair, and the largest of her meshes that is neither hair nor worn. */
function findMeshes(model: Object3D): { hair: SkinnedMesh[]; body: SkinnedMesh | null } {
  const hair: SkinnedMesh[] = []
  let body: SkinnedMesh | null = null
  model.traverse((node) => {
    if (!(node instanceof SkinnedMesh)) return
    if (HAIR.test(nameOf(node))) hair.push(node)
    else if (!WORN.test(nameOf(node)) && (!body || sizeOf(node) > sizeOf(body))) body = node
  })
  return { hair, body }
}

const sizeOf = ({ geometry }: SkinnedMesh): number => geometry.attributes.position?.count ?? 0

function torsoBands(
  body: SkinnedMesh,
  { hips, neck }: Avatar3D['bones'],
  toModel: Matrix4,
): HairBand[] | null {
  if (!hips || !neck) return null
  const heightOf = (bone: Object3D) => point.setFromMatrixPosition(bone.matrixWorld).applyMatrix4(toModel).y
  return measureBands(
    torsoSkin(body, toModel),
    heightOf(hips) + TORSO_ENDS.hips,
    heightOf(neck) + TORSO_ENDS.neck,
  )
}

function torsoSkin(body: SkinnedMesh, toModel: Matrix4): TorsoPoint[] {
  const weight = weightOn(body, (name) => TORSO.test(name))
  const skin: TorsoPoint[] = []
  forEachVertex(
    body,
    (at) => {
      const { x, y, z } = at.applyMatrix4(toModel)
      skin.push({ x, y, z })
    },
    (vertex) => weight(vertex) >= TORSO_WEIGHT,
  )
  return skin
}
