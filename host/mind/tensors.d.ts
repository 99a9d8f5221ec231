/** The engine that the meanings are read by. The types that its package names don't come with it. */
declare module '@energetic-ai/core' {
  export interface Tensor {
    dataSync(): Float32Array
    dispose(): void
  }
  export function ready(): Promise<void>
  export function tidy<Result>(work: () => Result): Result
  export function tensor2d(numbers: Float32Array, shape: readonly number[]): Tensor
  export function matMul(a: Tensor, b: Tensor): Tensor
  export function transpose(of: Tensor): Tensor
}
