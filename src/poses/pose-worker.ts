import { letIn } from '../skeleton/let-in'
import { PoseAnswers } from './pose-answers'
import type { WorkerMessage } from './pose-messages'

/** Solves poses and clears ways off the page's thread, so that she keeps moving meanwhile. */
const answers = new PoseAnswers((answer) => self.postMessage(answer), letIn)

self.onmessage = ({ data }: MessageEvent<WorkerMessage>) => answers.take(data)
