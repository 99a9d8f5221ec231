import { PoseAnswers } from './pose-answers'
import type { WorkerMessage } from './pose-messages'

/** Solves poses and clears ways off the page's thread, so that she keeps moving meanwhile. */
const answers = new PoseAnswers((answer) => self.postMessage(answer), letIn)

self.onmessage = ({ data }: MessageEvent<WorkerMessage>) => answers.take(data)

/** A message of its own, behind those that wait. A timer would rest for 4 ms each time. */
function letIn(): Promise<void> {
  return new Promise((done) => {
    port1.onmessage = () => done()
    port2.postMessage(null)
  })
}

const { port1, port2 } = new MessageChannel()
