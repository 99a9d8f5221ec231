import { Unanswered, withinAwake } from '../renderer/patience'
import type { PoseBody } from './body/pose-body'
import {
  type PoseAnswer,
  type PoseProgress,
  type PoseRequest,
  recordBody,
  type WorkerTask,
} from './pose-messages'
import type { PoseProblem, SolvedPose } from './solve/pose-solve'
import type { PoseSpec } from './solve/pose-spec'
import type { Bends } from './ways/bent-way'
import { clearWay } from './ways/clear-way'
import type { Route } from './ways/route'

/** Her body for what she wears now. */
export interface Anatomy {
  /** Another outfit gives another one. */
  readonly id: string
  readonly body: PoseBody
  /** Null when her rig has no whole body. */
  readonly problem: PoseProblem | null
}

/** Solves a pose at once, on this thread. Throws for a body that can't be posed. */
export function solveSpec({ problem }: Anatomy, spec: PoseSpec): SolvedPose {
  if (!problem) throw new Error('This character does not have a body that can be posed.')
  return problem.solve(spec)
}

/** The worker tells at each step of its work that it is at it. */
const SILENCE = 8000 // ms awake
/** So long after a worker that failed or was silent no other one is tried: each pose would wait for it. */
const RETRY = 60_000 // ms

/**
 * Solves poses on a worker, which is started with the first one. Without a worker, or when it fails,
 * the same solver runs on this thread with the same result.
 */
export class PoseWorker {
  private worker: Worker | null = null
  private failedAt = Number.NEGATIVE_INFINITY
  private serial = 0
  /** Messages that have come from it. */
  private heard = 0
  /** The id of the body that the worker has. */
  private sent: string | null = null
  private readonly pending = new Map<number, (answer: PoseAnswer) => void>()

  constructor(private readonly createWorker: () => Worker) {}

  /** Fails with the signal's reason as soon as nobody waits for the pose any more. */
  async solve(anatomy: Anatomy, spec: PoseSpec, signal?: AbortSignal): Promise<SolvedPose> {
    signal?.throwIfAborted()
    const answer = await this.ask(anatomy, { spec }, signal)
    signal?.throwIfAborted()
    if (!answer || !('angles' in answer)) return solveSpec(anatomy, spec)
    const { angles, report } = answer
    return { angles, report }
  }

  /** How a way has to bend so that no part of her goes through another. */
  async clear(anatomy: Anatomy, route: Route): Promise<readonly Bends[]> {
    const { stations } = route
    const answer = await this.ask(anatomy, { stations })
    if (answer && 'bends' in answer) return answer.bends
    return clearWay(anatomy.problem!.volumes, route).bends
  }

  /** The worker's last word on something, or null when it can't be asked. */
  private async ask(
    { id: key, body, problem }: Anatomy,
    task: WorkerTask,
    signal?: AbortSignal,
  ): Promise<PoseAnswer | null> {
    if (!problem || performance.now() - this.failedAt < RETRY) return null
    const id = ++this.serial
    const post = (request: PoseRequest) =>
      withinAwake(SILENCE, this.post(request, signal), 'The pose worker is silent', {
        pulse: () => this.heard,
      })
    const withBody = () => post({ id: id + 0.5, key, ...task, body: recordBody(body) })
    try {
      let answer = await (this.sent === key ? post({ id, key, ...task }) : withBody())
      if ('missing' in answer) answer = await withBody()
      if (this.worker) this.sent = key // One that failed meanwhile has taken her body with it.
      return answer
    } catch (error) {
      if (error instanceof Unanswered) this.fail()
      return null
    }
  }

  private post(request: PoseRequest, signal?: AbortSignal): Promise<PoseAnswer> {
    return new Promise((resolve, reject) => {
      this.pending.set(request.id, resolve)
      try {
        this.worker ??= this.start()
        const { worker } = this
        worker.postMessage(request)
        signal?.addEventListener('abort', () => {
          if (!this.pending.delete(request.id)) return
          worker.postMessage({ drop: request.id })
          reject(signal.reason)
        })
      } catch (error) {
        this.pending.delete(request.id)
        reject(error)
      }
    })
  }

  private start(): Worker {
    const worker = this.createWorker()
    worker.onmessage = ({ data }: MessageEvent<PoseAnswer | PoseProgress>) => {
      this.heard++
      if ('busy' in data) return
      const resolve = this.pending.get(data.id)
      this.pending.delete(data.id)
      resolve?.(data)
    }
    worker.onerror = () => this.fail()
    worker.onmessageerror = () => this.fail()
    return worker
  }

  private fail(): void {
    this.failedAt = performance.now()
    this.worker?.terminate()
    this.worker = null
    this.sent = null
    for (const [id, resolve] of this.pending) resolve({ id, error: 'worker' })
    this.pending.clear()
  }
}

/** One for all characters of the page. */
const shared = new PoseWorker(
  () => new Worker(new URL('./pose-worker.ts', import.meta.url), { type: 'module' }),
)

/** Solves a pose without holding up the page. Fails for a body that can't be posed, without starting a worker. */
export const solveSpecAsync = (anatomy: Anatomy, spec: PoseSpec, signal?: AbortSignal): Promise<SolvedPose> =>
  shared.solve(anatomy, spec, signal)

/** Clears a way without holding up the page. */
export const clearAsync = (anatomy: Anatomy, route: Route): Promise<readonly Bends[]> =>
  shared.clear(anatomy, route)
