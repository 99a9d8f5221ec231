import { BufferAttribute, Matrix4, type Object3D, SkinnedMesh, Vector3, Vector4 } from 'three'
import { HandsOffHips } from '../../hands/rest/hands-off-hips'
import type { Avatar3D } from '../../renderer/avatar3d'
import type { AvatarClearance as Clearance, HipEnvelope } from '../../renderer/slots'
import { nameOf } from '../../skeleton/frames'
import { hookSurface, layMesh } from '../deform-mesh'
import type { MaterialHook } from '../material-hooks'
import { shiftPlaces } from '../sweep-vertices'
import { type ClearanceConfig, soundClearance } from './clearance-config'
import { clearanceHook } from './clearance-shader'
import { ClothCapsules } from './cloth-capsules'
import { CLOTH_FLOOR, clothFloor, clothOnFloor } from './cloth-floor'
import { HangingClothes } from './hanging-clothes'
import { measureLegs } from './leg-profile'
import { LINING_HOOK } from './lining-shader'
import { SettledCloth } from './settled-cloth'
import { ThighContact } from './thigh-contact'

type Host = Pick<Avatar3D, 'model' | 'bones' | 'boneGroups' | 'options'>

/** The vertex attributes that tell the shader how a vertex lay at rest. */
const ALLOWANCE = 'avatarClothAllowance'
const WAY = 'avatarClothWay'

const LAYER = 'cloth-contact'
const LINING_LAYER = 'cloth-lining'

/** How a garment meets her and the floor. */
interface Lying {
  /** Her middle's x and z, the floor's height in y, the spread in w; the model's space. */
  readonly floor: Vector4 | null
  readonly hook: MaterialHook
}

interface Garment extends Lying {
  readonly mesh: SkinnedMesh
  /** From the mesh's space to the model's, as she was loaded. */
  readonly restToModel: Matrix4
}

const point = new Vector3()
const normal = new Vector3()
const allowance = new Vector4()
const way = new Vector4()

/**
 * Keeps garments, or rigid hair, out of her body and off the floor in any pose. What lay in her at rest may go on
 * doing so as far as it did: the fit is never changed, and nothing is pulled towards her.
 */
export class AvatarClearance implements Clearance {
  private readonly garments: readonly Garment[]
  private readonly contact: ClothCapsules | ThighContact
  /** From the world to the model's space and back. */
  private readonly toModel = new Matrix4()
  private readonly fromModel = new Matrix4()
  private readonly hanging: HangingClothes | null
  private readonly settled: SettledCloth | null
  /** The garments it is made of, by name. */
  private readonly sheets: ReadonlySet<string>
  private readonly hipGuard: HandsOffHips | null

  /** To be made while she stands as she was loaded: the configuration's points are where they lie then. */
  constructor(
    private readonly avatar: Host,
    config: ClearanceConfig,
  ) {
    const model = avatar.model!
    model.updateWorldMatrix(true, true)
    this.fromModel.copy(model.matrixWorld)
    this.toModel.copy(model.matrixWorld).invert()
    const bones = bonesByName(model)
    const sound = soundClearance(
      config,
      (name) => bones.has(name),
      (what) => console.warn('3D clearance, left out:', what),
    )
    const { garments, handEnvelope, hanging, settled } = sound
    this.contact = thighContact(model, bones, sound) ?? new ClothCapsules(sound, bones, this.fromModel)
    const ground = sound.floor ? clothFloor(model, garments) : null
    const lying = this.layers(garments.length, ground?.y)
    this.garments = skinnedMeshes(model, garments).map((mesh) =>
      this.bind(mesh, lying[garments.indexOf(nameOf(mesh))]),
    )
    const meshesOf = (garment: string) => skinnedMeshes(model, [garment])
    this.hanging =
      hanging && ground
        ? new HangingClothes(hanging, meshesOf, bones, this.toModel, this.fromModel, ground.y)
        : null
    this.settled = settled
      ? new SettledCloth(
          settled,
          [settled.garment, ...(settled.alongside ?? [])].flatMap(meshesOf),
          bones,
          this.fromModel,
        )
      : null
    this.sheets = new Set(this.hanging && hanging!.sheets.map(({ garment }) => garment))
    this.hipGuard = handEnvelope
      ? new HandsOffHips(avatar, handEnvelope, bones.get(handEnvelope.bone)!)
      : null
  }

  get hipEnvelope(): HipEnvelope | null {
    return this.isWorn ? this.hipGuard : null
  }

  hangs(mesh: Object3D): boolean {
    return this.sheets.has(nameOf(mesh))
  }

  hands(now: number): void {
    const { options } = this.avatar
    if (!options || options.heldProp() || !this.isWorn) return
    this.hipGuard?.guard(now)
  }

  update(now: number): void {
    if (this.isWorn) this.follow()
    this.hanging?.update(now)
    this.settled?.update(this.toModel.copy(this.avatar.model!.matrixWorld).invert())
  }

  forEachFold(visit: (at: Vector3) => void): void {
    this.hanging?.forEachFold(visit)
  }

  stand(): void {
    if (!this.isWorn) return
    this.follow()
    this.hanging?.letStill()
  }

  private follow(): void {
    const { model, bones } = this.avatar
    this.fromModel.copy(model!.matrixWorld)
    this.toModel.copy(model!.matrixWorld).invert()
    this.contact.update(this.toModel)
    const middle =
      bones.hips && point.setFromMatrixPosition(bones.hips.matrixWorld).applyMatrix4(this.toModel)
    for (const { floor } of this.garments)
      if (middle) floor?.set(middle.x, floor.y, middle.z, CLOTH_FLOOR.spread)
    for (const garment of this.garments) {
      this.prepareGeometry(garment)
      this.hook(garment)
    }
  }

  private get isWorn(): boolean {
    return this.garments.some(({ mesh }) => mesh.visible) || this.hanging?.isWorn === true
  }

  dispose(): void {
    this.hanging?.dispose()
    for (const { mesh } of this.garments) mesh.customDepthMaterial?.dispose()
    if (this.contact instanceof ThighContact) this.contact.profile.dispose()
  }

  private hook({ mesh, hook }: Pick<Garment, 'mesh' | 'hook'>): void {
    layMesh(mesh, LAYER, hook)
    if (this.contact instanceof ThighContact) hookSurface(mesh, LINING_LAYER, LINING_HOOK)
  }

  /** From the innermost garment out, each a little higher over the floor. Without one all lie alike, and can share a material. */
  private layers(count: number, ground: number | undefined): readonly Lying[] {
    const { toModel, fromModel, contact } = this
    const over = (floor: Vector4 | null): Lying => ({
      floor,
      hook: clearanceHook({ toModel, fromModel, floor, contact }),
    })
    if (ground === undefined) return new Array<Lying>(count).fill(over(null))
    return Array.from({ length: count }, (_, layer) =>
      over(new Vector4(0, ground + layer * CLOTH_FLOOR.layer, 0, 0)),
    )
  }

  /** Whoever asks for the mesh's vertices gets them as they are drawn. */
  private bind(mesh: SkinnedMesh, { floor, hook }: Lying): Garment {
    // At once: programs are compiled before her first frame.
    this.hook({ mesh, hook })
    shiftPlaces(mesh, (index, place) => {
      const { [ALLOWANCE]: rest, [WAY]: ways } = mesh.geometry.attributes as Record<string, BufferAttribute>
      if (!rest) return place
      place.applyMatrix4(mesh.matrixWorld).applyMatrix4(this.toModel)
      if (ways) way.fromBufferAttribute(ways, index)
      this.contact.touch(place, allowance.fromBufferAttribute(rest, index), way)
      if (floor) clothOnFloor(place, floor)
      return place.applyMatrix4(this.fromModel).applyMatrix4(mesh.bindMatrixInverse)
    })
    return {
      mesh,
      floor,
      hook,
      restToModel: new Matrix4().multiplyMatrices(this.toModel, mesh.matrixWorld),
    }
  }

  /** Measures how a garment's vertices lie at rest, once it has come. */
  private prepareGeometry({ mesh: { geometry }, restToModel }: Garment): void {
    const { position, normal: normals } = geometry.attributes
    if (!position || geometry.hasAttribute(ALLOWANCE)) return
    const [rest, ways] = [0, 1].map(() => new BufferAttribute(new Float32Array(position.count * 4), 4))
    for (let i = 0; i < position.count; i++) {
      point.fromBufferAttribute(position, i).applyMatrix4(restToModel)
      if (normals) normal.fromBufferAttribute(normals, i).transformDirection(restToModel)
      this.contact.measure(point, normal, allowance, way)
      rest.setXYZW(i, ...allowance.toArray())
      ways.setXYZW(i, ...way.toArray())
    }
    geometry.setAttribute(ALLOWANCE, rest)
    if (this.contact instanceof ThighContact) geometry.setAttribute(WAY, ways)
  }
}

function thighContact(
  model: Object3D,
  bones: ReadonlyMap<string, Object3D>,
  { legs }: ClearanceConfig,
): ThighContact | null {
  const pelvis = legs && bones.get(legs.pelvis)
  const profile = pelvis && measureLegs(model, bones, legs)
  return profile ? new ThighContact(profile, legs, pelvis, model.matrixWorld) : null
}

function bonesByName(model: Object3D): ReadonlyMap<string, Object3D> {
  const bones = new Map<string, Object3D>()
  model.traverse((node) => {
    if ('isBone' in node) bones.set(nameOf(node), node)
  })
  return bones
}

function skinnedMeshes(model: Object3D, names: readonly string[]): SkinnedMesh[] {
  const meshes: SkinnedMesh[] = []
  model.traverse((node) => {
    if (node instanceof SkinnedMesh && names.includes(nameOf(node))) meshes.push(node)
  })
  return meshes
}
