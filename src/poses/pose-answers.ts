import {
  bodyFromRecord,
  type PoseAnswer,
  type PoseProgress,
  type PoseRequest,
  type WorkerMessage,
} from './pose-messages'
import { PoseProblem } from './solve/pose-solve'
import type { PoseSpec } from './solve/pose-spec'
import { PosedBody } from './solve/posed-body'
import { clearWay } from './ways/clear-way'
import { Route } from './ways/route'

/**
 * Answers requests on the last body it was sent. Poses are solved one after the other; what is dropped meanwhile
 * it lets go, also half-way. A way is cleared at once: she is on it already.
 */
export class PoseAnswers {
  private held: { readonly key: string; readonly problem: PoseProblem } | null = null
  /** The ids of the poses that are still to be solved. */
  private readonly wanted = new Set<number>()
  private last: Promise<void> = Promise.resolve()

  /** @param letIn Lets the messages in that came meanwhile. */
  constructor(
    private readonly reply: (answer: PoseAnswer | PoseProgress) => void,
    private readonly letIn: () => Promise<void>,
  ) {}

  take(message: WorkerMessage): void {
    if ('drop' in message) this.wanted.delete(message.drop)
    else if ('stations' in message) {
      const { id, stations } = message
      this.answer(message, ({ volumes }) => {
        const route = new Route(stations, new PosedBody(volumes))
        this.reply({ id, bends: clearWay(volumes, route).bends })
      })
    } else {
      this.wanted.add(message.id)
      this.last = this.last.then(() => this.answer(message, (problem) => this.solve(problem, message)))
    }
  }

  private async answer(
    request: PoseRequest,
    work: (problem: PoseProblem) => void | Promise<void>,
  ): Promise<void> {
    const { id } = request
    try {
      const problem = this.problemFor(request)
      if (problem) await work(problem)
      else this.reply({ id, missing: true })
    } catch (error) {
      this.reply({ id, error: error instanceof Error && error.message ? error.message : String(error) })
    }
    this.wanted.delete(id)
  }

  private async solve(problem: PoseProblem, { id, spec }: { id: number; spec: PoseSpec }): Promise<void> {
    const work = problem.solving(spec)
    while (this.wanted.has(id)) {
      const { done, value } = work.next()
      if (done) return this.reply({ id, ...value })
      this.reply({ busy: true })
      await this.letIn()
    }
  }

  private problemFor({ key, body }: PoseRequest): PoseProblem | null {
    if (body && this.held?.key !== key) {
      this.held = null // so that a body that can't be built leaves no other one to be taken for it
      this.held = { key, problem: new PoseProblem(bodyFromRecord(body)) }
    }
    return this.held?.key === key ? this.held.problem : null
  }
}
