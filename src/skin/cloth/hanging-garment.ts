import {
  BufferAttribute,
  Matrix3,
  Matrix4,
  Mesh,
  Quaternion,
  type SkinnedMesh,
  Vector3,
  Vector4,
} from 'three'
import { lerp, smoothstep } from '../../skeleton/easing'
import { hookSurface, layMesh } from '../deform-mesh'
import type { MaterialHook } from '../material-hooks'
import { shiftPlaces } from '../sweep-vertices'
import type { SheetSpec } from './clearance-config'
import type { ClothBody } from './cloth-body'
import type { ClothShape } from './cloth-shape'
import { ClothSheet, FARTHEST, nearest } from './cloth-sheet'
import { ClothSwing } from './cloth-swing'
import { DrapedSheet } from './draped-sheet'
import { FLATTENS, type SheetUniforms, sheetHook } from './hanging-shader'
import type { KnownPoses } from './known-poses'
import { LINING_HOOK } from './lining-shader'

const LAYER = 'cloth-contact'
const LINING_LAYER = 'cloth-lining'
/**
 * The vertex attributes that tell where beside the sheet a vertex lies and how wide a column is there at rest, and how to
 * turn what it faces.
 */
const PLACE = 'avatarClothPlace'
const OFFSET = 'avatarClothOffset'
const FACING = 'avatarClothFacing'

/** Rows of the sheet that go with her skin. */
const HELD = 2
/** From the sheet's top on so far down a vertex comes to go with the sheet, metres. */
const FADE = 0.05
/** So long it takes to come to lie as it was laid anew, seconds. */
const FADES = 0.4
/** How far under the floor she stands at first as it is laid anew, metres: no farther down than her hem hangs. */
const DEEP = 0.7

/** A vertex of one of its meshes. */
interface Holder {
  readonly mesh: SkinnedMesh
  readonly vertex: number
}

const point = new Vector3()
const shift = new Vector3()
const place = new Vector4()
const frame = new Matrix4()
const turned = new Matrix3()
const turn = new Quaternion()

/** Whether a mesh hangs free of her bones: where it lies, only its vertices tell. */
export const hangsFree = ({ geometry }: Mesh): boolean => geometry.hasAttribute(PLACE)

/** One skirt or coat whose lower part hangs free. */
export class HangingGarment {
  private readonly uniforms: SheetUniforms
  private readonly hook: MaterialHook
  private readonly carried = new Matrix4()
  private cloth: ClothSwing | null = null
  /** The same cloth as it is laid on her anew; once it lies, as it hung before. */
  private other: ClothSwing | null = null
  /** How it was laid on her as it was made. */
  private draped: DrapedSheet | null = null
  /** How much of the other still shows, 0 to 1. */
  private fading = 0
  /** Whose skin carries each joint of the held rows. */
  private holders: readonly Holder[] = []
  private wasWorn = false
  /** As cut: its vertices are asked for where her bones alone put them. */
  private isStill = false

  /**
   * @param toModel From the world to the model's space, kept up to date; and `fromModel` back.
   * @param floor The height it comes to lie at, in the model's space, and `off` how far from her body; metres.
   */
  constructor(
    private readonly meshes: readonly SkinnedMesh[],
    private readonly spec: SheetSpec,
    private readonly toModel: Matrix4,
    private readonly fromModel: Matrix4,
    private readonly floor: number,
    private readonly off: number,
    private readonly poses: KnownPoses,
  ) {
    this.uniforms = {
      avatarClothSheet: { value: null },
      avatarClothClosed: { value: spec.open === 0 },
      avatarClothFloor: { value: floor },
      avatarClothFromModel: { value: fromModel },
      avatarClothCarried: { value: this.carried },
    }
    this.hook = sheetHook(this.uniforms)
    for (const mesh of meshes) {
      // At once: programs are compiled before her first frame.
      this.bind(mesh)
      shiftPlaces(mesh, (index, at) => this.placeOf(mesh, index, at))
    }
  }

  get isWorn(): boolean {
    return this.meshes.some(({ visible }) => visible)
  }

  /** Has been put on since the last frame. */
  get isFresh(): boolean {
    return this.cloth !== null && this.isWorn && !this.wasWorn
  }

  /** Whether a leg has come through it. */
  get isTorn(): boolean {
    return this.cloth !== null && this.isWorn && this.cloth.isTorn
  }

  /** Whether a leg has come through it as it is laid anew. */
  get isTornAnew(): boolean {
    return this.other !== null && this.isWorn && this.other.isTorn
  }

  /** Is still on its way to lie as it was laid anew. */
  get isChanging(): boolean {
    return this.fading > 0
  }

  /** Takes in what has come since the last frame: geometry, and the materials of a look or a style. */
  takeIn(): void {
    if (!this.isWorn || !this.cloth) return
    for (const mesh of this.meshes) {
      this.measure(mesh, this.cloth.sheet)
      this.bind(mesh)
    }
  }

  /** Before the steps of a frame: finds out where her skin and its own cut have it now. */
  prepare(shape: ClothShape): void {
    this.isStill = false
    if (!this.isWorn) return
    if (!this.cloth) {
      this.cloth = this.cut(shape)
      this.takeIn()
    }
    if (!this.cloth) return
    const { sheet, goal } = this.cloth
    shape.write(sheet.rest, this.spec, goal)
    this.carried.copy(shape.carried)
    for (let i = 0; i < this.holders.length; i++) {
      const { mesh, vertex } = this.holders[i]
      point.fromArray(sheet.rest, 4 * i)
      mesh.applyBoneTransform(vertex, point)
      point.applyMatrix4(mesh.matrixWorld).applyMatrix4(this.toModel)
      goal[4 * i] = point.x
      goal[4 * i + 1] = point.y
      goal[4 * i + 2] = point.z
    }
  }

  startOver(): void {
    this.cloth?.startOver()
  }

  /** When she puts it on again it is fresh: how it last hung is of no use. */
  putAway(): void {
    this.wasWorn = false
    this.fading = 0
  }

  /**
   * @param share How much of what is left of the frame's way this step goes.
   * @param under The garment that it lies over.
   */
  step(seconds: number, share: number, body: ClothBody, under: HangingGarment | null): void {
    this.wasWorn = true
    this.cloth?.step(seconds, share, body, this.floor, under?.cloth ?? null)
  }

  /** Evens out its hem by a step. */
  level(): void {
    if (this.isWorn) this.cloth?.level(this.floor)
  }

  /** Begins to lay it on her anew, which doesn't show yet: as it would hang if she stood. */
  hang(): void {
    this.other?.lead(0, this.carried)
    this.other?.startOver()
  }

  /**
   * A step in which she takes her pose under it.
   * @param share How far she has taken it after the step, 0 to 1.
   */
  lay(seconds: number, share: number, body: ClothBody, under: HangingGarment | null): void {
    this.other?.lead(share, this.carried)
    this.other?.step(seconds, 1, body, this.floor - (1 - share) * DEEP, under?.other ?? null)
    if (share === 1) this.other?.level(this.floor)
  }

  /** Lets it come to lie as it was laid anew. */
  change(): void {
    const { cloth, other } = this
    this.cloth = other
    this.other = cloth
    this.fading = 1
  }

  /** After the steps of a frame of so many seconds; answers how far any of it has swung in it, metres. */
  settle(seconds: number, body: ClothBody): number {
    if (!this.isWorn || !this.cloth) return 0
    const swing = this.cloth.settle()
    this.draw(this.cloth, seconds, body)
    return swing
  }

  /** Instead of a frame's steps: goes along with her as it hangs. */
  rest(seconds: number, body: ClothBody): void {
    if (!this.isWorn || !this.cloth) return
    this.cloth.rest()
    this.draw(this.cloth, seconds, body)
  }

  /**
   * Shows it as it was laid on her in the poses that she is near, by so much, 0 to 1. With all of it, it goes on from there.
   * @param body Keeps out of it what hangs between.
   */
  lie(share: number, body: ClothBody): void {
    const { cloth, draped } = this
    if (!this.isWorn || !cloth || !draped) return
    const { joints, columns } = cloth.sheet
    const held = 4 * HELD * columns
    this.wasWorn = true
    const laid = draped.lay(cloth.goal, held)
    for (let i = 0; i < joints.length; i++) joints[i] = lerp(cloth.joints[i], laid[i], share)
    const { pressed } = cloth.sheet
    body.holdDown(joints, held, pressed)
    body.clear(joints, laid, held, pressed)
    for (let i = 0; i < pressed.length; i++) pressed[i] *= share
    for (let at = 1; at < joints.length; at += 4) joints[at] = Math.max(joints[at], this.floor)
    if (share === 1) cloth.takeUp(joints)
    cloth.sheet.update()
  }

  forEachFold(visit: (at: Vector3) => void): void {
    if (!this.isWorn || !this.cloth) return
    const { joints } = this.cloth.sheet
    for (let i = 0; i < joints.length; i += 8) visit(point.fromArray(joints, i).applyMatrix4(this.fromModel))
  }

  letStill(): void {
    this.isStill = true
  }

  dispose(): void {
    for (const { customDepthMaterial } of this.meshes) customDepthMaterial?.dispose()
    this.cloth?.sheet.texture.dispose()
  }

  /** Brings the sheet to where the cloth lies now, so many seconds after the last time. */
  private draw({ sheet, joints }: ClothSwing, seconds: number, body: ClothBody): void {
    sheet.joints.set(joints)
    sheet.pressed.fill(0)
    this.fading = Math.max(0, this.fading - seconds / FADES)
    if (this.fading && this.other) {
      this.other.rest()
      const share = smoothstep(this.fading)
      for (let i = 0; i < joints.length; i++) sheet.joints[i] += (this.other.joints[i] - joints[i]) * share
      // A leg may lie between the two.
      body.clear(sheet.joints, joints, 4 * HELD * sheet.columns, sheet.pressed)
    }
    sheet.update()
  }

  private bind(mesh: SkinnedMesh): void {
    layMesh(mesh, LAYER, this.hook)
    hookSurface(mesh, LINING_LAYER, LINING_HOOK)
  }

  private cut(shape: ClothShape): ClothSwing | null {
    const holders: Holder[] = []
    const vertices: number[] = []
    for (const mesh of this.meshes) {
      const { position } = mesh.geometry.attributes
      for (let vertex = 0; vertex < (position?.count ?? 0); vertex++) {
        point.fromBufferAttribute(position, vertex)
        if (Math.hypot(point.x, point.z) > FARTHEST) continue
        vertices.push(point.x, point.y, point.z)
        holders.push({ mesh, vertex })
      }
    }
    if (!holders.length) return null
    const sheet = new ClothSheet(this.spec, vertices)
    this.uniforms.avatarClothSheet.value = sheet.texture
    this.holders = Array.from(
      { length: HELD * sheet.columns },
      (_, joint) => holders[nearest(sheet.rest, 4 * joint, vertices, 3)],
    )
    const goal = sheet.rest.slice()
    const { draped } = this.spec
    // Laid on another cut it would be torn.
    if (draped?.columns === sheet.columns) this.draped = new DrapedSheet(sheet, draped.places, this.poses)
    this.other = new ClothSwing(sheet, goal, HELD, this.off, shape)
    return new ClothSwing(sheet, goal, HELD, this.off, shape)
  }

  /** Notes where beside the sheet each vertex lies at rest. */
  private measure({ geometry }: SkinnedMesh, sheet: ClothSheet): void {
    const { position } = geometry.attributes
    if (!position || geometry.hasAttribute(PLACE)) return
    const [places, facings] = [0, 1].map(() => new BufferAttribute(new Float32Array(position.count * 4), 4))
    const offsets = new BufferAttribute(new Float32Array(position.count * 3), 3)
    for (let i = 0; i < position.count; i++) {
      point.fromBufferAttribute(position, i)
      const isSleeve = Math.hypot(point.x, point.z) > FARTHEST
      const stays = isSleeve ? 1 : smoothstep((point.y - this.spec.top + FADE) / FADE)
      places.setW(i, stays)
      // All above its sheet, half of a dress, has no use for the rest.
      if (stays === 1) continue
      sheet.find(point, place)
      turn.setFromRotationMatrix(sheet.frameAt(place, frame, 'rest')).invert()
      places.setXYZ(i, place.x, place.y, sheet.width)
      facings.setXYZW(i, turn.x, turn.y, turn.z, turn.w)
      point.applyMatrix4(frame.invert())
      offsets.setXYZ(i, point.x, point.y, point.z)
    }
    geometry.setAttribute(PLACE, places).setAttribute(OFFSET, offsets).setAttribute(FACING, facings)
  }

  /** Where a vertex is drawn that her bones put at `at`, in the mesh's space: the sum of the shader. */
  private placeOf(mesh: SkinnedMesh, index: number, at: Vector3): Vector3 {
    const {
      position,
      [PLACE]: places,
      [OFFSET]: offsets,
    } = mesh.geometry.attributes as Record<string, BufferAttribute>
    const { cloth, isStill } = this
    if (!places || !cloth || isStill) return at
    place.fromBufferAttribute(places, index)
    if (place.w >= 1) return at
    Mesh.prototype.getVertexAttribute.call(mesh, 'position', index, shift)
    shift.sub(point.fromBufferAttribute(position, index)).applyMatrix3(turned.setFromMatrix4(this.carried))
    cloth.sheet.frameAt(place, frame)
    point.fromBufferAttribute(offsets, index)
    point.z *= Math.min(1, cloth.sheet.width / place.z) * (1 - cloth.sheet.flat)
    point.applyMatrix4(frame).add(shift)
    const level = frame.elements[13]
    point.y = level + (point.y - level) * smoothstep((level - this.floor) / FLATTENS)
    point.y = Math.max(point.y, this.floor)
    return at.lerp(point.applyMatrix4(this.fromModel).applyMatrix4(mesh.bindMatrixInverse), 1 - place.w)
  }
}
