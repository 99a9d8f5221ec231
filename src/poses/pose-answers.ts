import { bodyFromRecord, type SolveAnswer, type SolveRequest } from './pose-messages'
import { PoseProblem } from './pose-solve'

/** Answers requests for poses on the last body it was sent. */
export class PoseAnswers {
  private held: { readonly key: string; readonly problem: PoseProblem } | null = null

  answer({ id, key, spec, body }: SolveRequest): SolveAnswer {
    try {
      if (body && this.held?.key !== key) {
        this.held = null // so that a body that can't be built leaves no other one to be taken for it
        this.held = { key, problem: new PoseProblem(bodyFromRecord(body)) }
      }
      if (this.held?.key !== key) return { id, missing: true }
      return { id, ...this.held.problem.solve(spec) }
    } catch (error) {
      return { id, error: error instanceof Error && error.message ? error.message : String(error) }
    }
  }
}
