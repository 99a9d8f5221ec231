import { Matrix4, Vector3 } from 'three'
import type { FrameSource, Frames } from '../../skeleton/frames'
import type { LimbBones, TorsoRig } from '../torso-rig'
import { worldOf } from './leg-solver'

/**
 * A pose while it is being changed. Whoever has a hand in her legs works on the same matrices, and her frames are
 * made from them once.
 */
export class PoseDraft {
  /** Every bone's matrix in the armature's space: metres, y up. Changed in place, after `touch`. */
  readonly world: Matrix4[] = []
  private source: Frames = []
  private readonly touched: boolean[] = []
  /** What touched bones were before. */
  private readonly old: Matrix4[] = []
  private readonly moved = new Vector3()

  constructor(private readonly rig: Pick<TorsoRig, 'par' | 'order' | 'mirror'>) {}

  /** Begins with a pose as it is. */
  take(source: Frames): this {
    this.source = source
    worldOf(this.rig, source, this.world)
    this.touched.fill(false)
    this.moved.set(0, 0, 0)
    return this
  }

  /** Must be called before a limb's matrices are changed. */
  touch({ thigh, shin, foot }: LimbBones): void {
    for (const i of thigh) this.keep(i)
    for (const i of shin) this.keep(i)
    for (const i of foot) this.keep(i)
  }

  /** The same for a single bone. Answers its matrix. */
  keep(i: number): Matrix4 {
    const matrix = this.world[i]
    if (this.touched[i]) return matrix
    this.touched[i] = true
    this.old[i] ??= new Matrix4()
    this.old[i].copy(matrix)
    return matrix
  }

  /** Moves all of her, metres. */
  move(x: number, y: number, z: number): void {
    this.moved.x += x
    this.moved.y += y
    this.moved.z += z
    for (const matrix of this.world) shift(matrix, x, y, z)
    this.old.forEach((matrix, i) => {
      if (this.touched[i]) shift(matrix, x, y, z)
    })
  }

  /** Her frames as she is now. The very list that was taken where nothing was changed. */
  frames(made: FrameSource): Frames {
    const { source, world, touched, moved } = this
    const { par, order } = this.rig
    const whole = moved.lengthSq() > 0
    if (!whole && !touched.includes(true)) return source
    this.carryCopies()
    const posed = [...source]
    for (const i of order) {
      const parent = world[par[i]]
      if (touched[i]) {
        const own = parent ? local.copy(parent).invert().multiply(world[i]) : world[i]
        posed[i] = made.next().set(own)
      } else if (parent) world[i].multiplyMatrices(parent, source[i].m)
      else if (whole) posed[i] = made.next().setMoved(source[i], moved)
    }
    return posed
  }

  /** Armour over her leg moves exactly as the leg does. */
  private carryCopies(): void {
    const { world, touched, old } = this
    for (const [i, copies] of this.rig.mirror) {
      if (!touched[i]) continue
      for (const copy of copies) {
        world[copy].premultiply(local.copy(old[i]).invert()).premultiply(world[i])
        touched[copy] = true
      }
    }
  }
}

const local = new Matrix4()

function shift({ elements }: Matrix4, x: number, y: number, z: number): void {
  elements[12] += x
  elements[13] += y
  elements[14] += z
}
