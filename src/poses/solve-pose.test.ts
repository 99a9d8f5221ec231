import { describe, expect, it, vi } from 'vitest'
import { flatRig } from '../../test/fixtures/anatomy'
import { zeroAngles } from './body/joint-angles'
import { PoseBody } from './body/pose-body'
import { PoseAnswers } from './pose-answers'
import type { PoseAnswer, PoseProgress, PoseRequest, WorkerMessage } from './pose-messages'
import { PoseProblem } from './solve/pose-solve'
import { PosedBody } from './solve/posed-body'
import { type Anatomy, PoseWorker, solveSpec } from './solve-pose'
import { clearWay } from './ways/clear-way'
import { routeBetween } from './ways/route-between'
import { poseById } from './written/pose-library'

const body = new PoseBody(flatRig())
const sarah: Anatomy = { id: 'dress', body, problem: new PoseProblem(body) }
const spec = { contacts: [{ part: 'hand.r', on: 'heart' }] }

/** A worker on this thread that copies every message, as a real one does, and notes what it was sent. */
function fakeWorker() {
  const sent: WorkerMessage[] = []
  const answered: number[] = []
  // Resolves in a later task, so a message that is waiting as a microtask gets in first.
  const letIn = () => new Promise<void>((done) => setTimeout(done))
  const answers = new PoseAnswers((answer) => {
    if ('id' in answer) answered.push(answer.id)
    // The worker is declared further down, which works because this runs only once a message has
    // been taken.
    worker.onmessage({ data: structuredClone(answer) })
  }, letIn)
  const worker = {
    onmessage: (_: { data: PoseAnswer | PoseProgress }) => {},
    terminate() {},
    onerror: () => {},
    postMessage(request: WorkerMessage) {
      sent.push(request)
      // Copied at once but delivered in a microtask, so postMessage returns before the message is
      // taken.
      const copy = structuredClone(request)
      queueMicrotask(() => answers.take(copy))
    },
  }
  return { worker, answers, answered, sent, create: () => worker as unknown as Worker }
}

const ids = (sent: readonly WorkerMessage[]) =>
  sent.map((request) =>
    'drop' in request ? `drop ${request.drop}` : [request.id, request.body !== undefined],
  )

describe('the pose worker', () => {
  it('gives just what this thread gives, and is sent her body once for an outfit', async () => {
    const { sent, create } = fakeWorker()
    const poses = new PoseWorker(create)
    const here = JSON.stringify(solveSpec(sarah, spec))
    expect(JSON.stringify(await poses.solve(sarah, spec))).toBe(here)
    expect(JSON.stringify(await poses.solve(sarah, spec))).toBe(here)
    await poses.solve({ ...sarah, id: 'coat' }, {})
    // The half marks a request with her body: 1 finds no body sent and becomes 1.5, 2 finds the
    // same outfit, and 3 finds another one and becomes 3.5.
    expect(ids(sent)).toEqual([
      [1.5, true],
      [2, false],
      [3.5, true],
    ])
  })

  it('gets her body again when it has lost it', async () => {
    const { answers, sent, create } = fakeWorker()
    const poses = new PoseWorker(create)
    await poses.solve(sarah, {})
    // Goes past PoseWorker, which still believes that the worker has this outfit. So it asks 2
    // without a body, hears that it is missing and asks again as 2.5.
    answers.take({ id: 0, key: 'other', spec: {}, body: (sent[0] as PoseRequest).body })
    expect((await poses.solve(sarah, {})).report.ok).toBe(true)
    expect(ids(sent).slice(1)).toEqual([
      [2, false],
      [2.5, true],
    ])
  })

  it('solves to its end only what is still waited for', async () => {
    const { sent, answered, create } = fakeWorker()
    const poses = new PoseWorker(create)
    const taps = Array.from({ length: 3 }, () => new AbortController())
    // All three are posted before any answer can come, so each of them brings her body.
    const solved = taps.map(({ signal }) => poses.solve(sarah, spec, signal))
    for (const tap of taps.slice(0, 2)) tap.abort()
    expect(await Promise.allSettled(solved)).toMatchObject([
      { status: 'rejected', reason: { name: 'AbortError' } },
      { status: 'rejected' },
      { status: 'fulfilled', value: { report: { ok: true } } },
    ])
    expect(ids(sent)).toEqual([[1.5, true], [2.5, true], [3.5, true], 'drop 1.5', 'drop 2.5'])
    expect(answered).toEqual([3.5])
  })

  it('clears a way that she is on while a pose is still being solved', async () => {
    const { answered, create } = fakeWorker()
    const poses = new PoseWorker(create)
    const { volumes } = sarah.problem!
    const crossed = solveSpec(sarah, poseById('arms-crossed')!.solve).angles
    const route = routeBetween(new PosedBody(volumes), crossed, zeroAngles(), () => 1000)
    const solved = poses.solve(sarah, spec)
    expect(await poses.clear(sarah, route)).toEqual(clearWay(volumes, route).bends)
    // The pose is answered last, so its id is noted only after this.
    await solved
    expect(answered).toEqual([2.5, 1.5])
  })

  it('leaves every pose to this thread once it has crashed', async () => {
    const { worker, sent, create } = fakeWorker()
    const poses = new PoseWorker(create)
    worker.postMessage = (request) => {
      sent.push(request)
      queueMicrotask(() => worker.onerror())
    }
    // The first error settles both requests, and each is then solved here. The third pose falls
    // within RETRY and is not sent.
    const both = await Promise.all([poses.solve(sarah, {}), poses.solve(sarah, {})])
    for (const { report } of both) expect(report.ok).toBe(true)
    await poses.solve(sarah, {})
    expect(sent).toHaveLength(2)
  })

  it.each([
    ['never says a word', () => {}],
    ['fails', (worker: { onerror(): void }) => queueMicrotask(() => worker.onerror())],
  ])('is given up when it %s, and another one is tried a while later', async (_, fault) => {
    vi.useFakeTimers()
    const { worker, create } = fakeWorker()
    const { postMessage } = worker
    const poses = new PoseWorker(create)
    worker.postMessage = () => fault(worker)
    const solved = poses.solve(sarah, {})
    // Longer than the 8 s of SILENCE.
    await vi.advanceTimersByTimeAsync(20_000)
    expect((await solved).report.ok).toBe(true)
    const asked = vi.fn(postMessage)
    worker.postMessage = asked
    await poses.solve(sarah, {})
    expect(asked).not.toHaveBeenCalled()
    // Until now at most 20 s had passed since the fault; these 60 s take it past RETRY.
    await vi.advanceTimersByTimeAsync(60_000)
    const again = poses.solve(sarah, {})
    await vi.advanceTimersByTimeAsync(1000)
    await again
    expect(asked).toHaveBeenCalledOnce()
    vi.useRealTimers()
  })

  it('fails with what is wrong with the pose or the body', async () => {
    const { sent, create } = fakeWorker()
    const poses = new PoseWorker(create)
    const unclear = { contacts: [{ part: 'foot', on: 'floor' }] }
    await expect(poses.solve(sarah, unclear)).rejects.toThrow('foot')
    const puppy = { ...sarah, problem: null }
    await expect(poses.solve(puppy, {})).rejects.toThrow('does not have a body that can be posed')
    // Without a problem nothing is posted, so the one message is that of the unclear foot.
    expect(sent).toHaveLength(1)
  })
})
