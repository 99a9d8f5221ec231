/** What is made as small as it can be: the sum of the squares of many terms. */
export interface LeastSquares {
  /** How many terms there are. */
  readonly terms: number
  /** The nearest allowed numbers. */
  project(x: Float64Array): Float64Array
  evaluate(x: Float64Array, out: Float64Array): void
  /** Called once before each slope is taken at `x`, which then asks for `evaluateNear`. */
  approach(x: Float64Array): void
  /** The terms a tiny step away from the numbers that were approached. */
  evaluateNear(x: Float64Array, out: Float64Array): void
}

/** The step by which slopes are measured. */
const STEP = 1e-4

/** Damping: large steps follow the steepest way down, small ones aim at the bottom. */
const DAMPING = { first: 0.5, least: 1e-7, better: 0.3, worse: 6, unsolvable: 10 }

/** How many steps are tried from one place. */
const TRIES = 8

/** Less of a gain than this, relative to the cost, isn't worth another iteration. */
const GAIN = 1e-10

/**
 * Levenberg and Marquardt's way to a minimum near `start`. Every step is projected into what is allowed.
 * `free` lists the places of the numbers that may change.
 */
export function minimize(
  problem: LeastSquares,
  start: Float64Array,
  { iterations, free }: { readonly iterations: number; readonly free: readonly number[] },
): Float64Array {
  const { terms } = problem
  let x = problem.project(start)
  let residuals = new Float64Array(terms)
  let tried = new Float64Array(terms)
  problem.evaluate(x, residuals)
  let cost = squares(residuals)
  let damping = DAMPING.first
  const slope = new Slope(free.length, terms)
  for (let iteration = 0; iteration < iterations; iteration++) {
    slope.measure(problem, x, residuals, free)
    let gain = 0
    for (let tries = 0; tries < TRIES && gain <= 0; tries++) {
      const step = slope.step(damping)
      if (!step) {
        damping *= DAMPING.unsolvable
        continue
      }
      const next = x.slice()
      for (let k = 0; k < free.length; k++) next[free[k]] += step[k]
      const candidate = problem.project(next)
      problem.evaluate(candidate, tried)
      const reached = squares(tried)
      if (!(reached < cost)) {
        damping *= DAMPING.worse
        continue
      }
      gain = cost - reached
      x = candidate
      cost = reached
      ;[residuals, tried] = [tried, residuals]
      damping = Math.max(DAMPING.least, DAMPING.better * damping)
    }
    if (gain < GAIN * (1 + cost)) break
  }
  return x
}

/** How the terms change with the free numbers at one place, as the normal equations. */
class Slope {
  /** One row of slopes for each term. */
  private readonly jacobian: Float64Array
  private readonly normal: Float64Array
  private readonly downhill: Float64Array
  private readonly damped: Float64Array
  private readonly near: Float64Array

  constructor(
    private readonly size: number,
    private readonly terms: number,
  ) {
    this.jacobian = new Float64Array(size * terms)
    this.normal = new Float64Array(size * size)
    this.damped = new Float64Array(size * size)
    this.downhill = new Float64Array(size)
    this.near = new Float64Array(terms)
  }

  measure(problem: LeastSquares, x: Float64Array, residuals: Float64Array, free: readonly number[]): void {
    const { size, terms, jacobian, near } = this
    problem.approach(x)
    const moved = x.slice()
    for (let k = 0; k < size; k++) {
      const own = moved[free[k]]
      moved[free[k]] = own + STEP
      problem.evaluateNear(moved, near)
      moved[free[k]] = own
      for (let i = 0; i < terms; i++) jacobian[i * size + k] = (near[i] - residuals[i]) / STEP
    }
    this.combine(residuals)
  }

  /** The step to where the terms would be least if they went on as straight lines, or null for none. */
  step(damping: number): Float64Array | null {
    const { size, normal, damped, downhill } = this
    damped.set(normal)
    for (let i = 0; i < size * size; i += size + 1) damped[i] += damping * (normal[i] + 1e-6)
    return solveCholesky(damped, downhill)
  }

  /** Most terms answer to few numbers, and a pair of parts that is apart to none. */
  private combine(residuals: Float64Array): void {
    const { size, terms, jacobian, normal, downhill } = this
    normal.fill(0)
    downhill.fill(0)
    const used = new Int32Array(size)
    for (let i = 0; i < terms; i++) {
      const row = i * size
      let count = 0
      for (let k = 0; k < size; k++) if (jacobian[row + k] !== 0) used[count++] = k
      for (let a = 0; a < count; a++) {
        const first = jacobian[row + used[a]]
        downhill[used[a]] -= first * residuals[i]
        for (let b = a; b < count; b++) normal[used[a] * size + used[b]] += first * jacobian[row + used[b]]
      }
    }
    for (let a = 0; a < size; a++) for (let b = 0; b < a; b++) normal[a * size + b] = normal[b * size + a]
  }
}

/**
 * Solves `matrix` × x = `right` for a symmetric, positive definite matrix given row by row, or gives
 * null when it isn't definite. Overwrites the matrix.
 */
function solveCholesky(matrix: Float64Array, right: Float64Array): Float64Array | null {
  const size = right.length
  for (let i = 0; i < size; i++) {
    for (let j = 0; j <= i; j++) {
      let sum = matrix[i * size + j]
      for (let k = 0; k < j; k++) sum -= matrix[i * size + k] * matrix[j * size + k]
      if (j < i) matrix[i * size + j] = sum / matrix[j * size + j]
      else if (sum > 0) matrix[i * size + i] = Math.sqrt(sum)
      else return null
    }
  }
  const x = right.slice()
  for (let i = 0; i < size; i++) {
    for (let k = 0; k < i; k++) x[i] -= matrix[i * size + k] * x[k]
    x[i] /= matrix[i * size + i]
  }
  for (let i = size - 1; i >= 0; i--) {
    for (let k = i + 1; k < size; k++) x[i] -= matrix[k * size + i] * x[k]
    x[i] /= matrix[i * size + i]
  }
  return x
}

function squares(terms: Float64Array): number {
  let sum = 0
  for (let i = 0; i < terms.length; i++) sum += terms[i] * terms[i]
  return sum
}
