import { bodyFromRecord, type SolveAnswer, type SolveRequest, type WorkerRequest } from './pose-messages'
import { PoseProblem } from './pose-solve'

/**
 * Answers requests for poses on the last body it was sent, one after the other. What is dropped meanwhile it
 * lets go, also half-way, and gives no answer to.
 */
export class PoseAnswers {
  private held: { readonly key: string; readonly problem: PoseProblem } | null = null
  /** The ids of what is still to be answered. */
  private readonly wanted = new Set<number>()
  private last: Promise<void> = Promise.resolve()

  /** @param letIn Lets the messages in that came meanwhile. */
  constructor(
    private readonly reply: (answer: SolveAnswer) => void,
    private readonly letIn: () => Promise<void>,
  ) {}

  take(request: WorkerRequest): void {
    if ('drop' in request) {
      this.wanted.delete(request.drop)
      return
    }
    this.wanted.add(request.id)
    this.last = this.last.then(() => this.answer(request))
  }

  private async answer(request: SolveRequest): Promise<void> {
    const { id } = request
    try {
      const problem = this.problemFor(request)
      if (!problem) return this.reply({ id, missing: true })
      const work = problem.solving(request.spec)
      while (this.wanted.has(id)) {
        const { done, value } = work.next()
        if (done) return this.reply({ id, ...value })
        await this.letIn()
      }
    } catch (error) {
      this.reply({ id, error: error instanceof Error && error.message ? error.message : String(error) })
    } finally {
      this.wanted.delete(id)
    }
  }

  private problemFor({ key, body }: SolveRequest): PoseProblem | null {
    if (body && this.held?.key !== key) {
      this.held = null // so that a body that can't be built leaves no other one to be taken for it
      this.held = { key, problem: new PoseProblem(bodyFromRecord(body)) }
    }
    return this.held?.key === key ? this.held.problem : null
  }
}
