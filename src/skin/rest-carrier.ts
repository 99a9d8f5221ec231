import { Matrix4, type Object3D } from 'three'

/** Tells where a bone has taken what lay about it when this was made. Its world matrix must be up to date then. */
export class RestCarrier {
  /** From the model's space as she was loaded to the model's space now. */
  readonly matrix = new Matrix4()
  private readonly rest: Matrix4

  /** @param fromModel From the model's space to the world, as she is loaded. */
  constructor(
    readonly bone: Object3D,
    fromModel: Matrix4,
  ) {
    this.rest = bone.matrixWorld.clone().invert().multiply(fromModel)
  }

  /** @param toModel From the world to the model's space. */
  update(toModel: Matrix4): void {
    this.matrix.multiplyMatrices(this.bone.matrixWorld, this.rest).premultiply(toModel)
  }
}
