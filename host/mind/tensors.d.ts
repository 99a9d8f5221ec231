/** The engine that the meanings are read by. The types that its package names don't come with it. */
declare module '@energetic-ai/core' {
  export interface Tensor {
    readonly shape: readonly number[]
    dataSync(): Float32Array
    dispose(): void
  }
  type Size = readonly number[]
  export function ready(): Promise<void>
  export function tidy<Result>(work: () => Result): Result
  export function tensor2d(numbers: Float32Array, shape: Size): Tensor
  export function slice(of: Tensor, from: Size, size?: Size): Tensor
  export function concat(parts: readonly Tensor[], axis: number): Tensor
  export function matMul(a: Tensor, b: Tensor): Tensor
  export function sub(a: Tensor, b: Tensor): Tensor
  export function transpose(of: Tensor): Tensor
}
