import { Matrix4, type Object3D } from 'three'

/** Tells where a bone has taken what lay about it when this was made. Its world matrix must be up to date then. */
export class RestCarrier {
  /** From the scene as it was to the model's space now. */
  readonly matrix = new Matrix4()
  private readonly restInverse: Matrix4

  constructor(readonly bone: Object3D) {
    this.restInverse = bone.matrixWorld.clone().invert()
  }

  /** @param toModel From the world to the model's space. */
  update(toModel: Matrix4): void {
    this.matrix.multiplyMatrices(this.bone.matrixWorld, this.restInverse).premultiply(toModel)
  }
}
