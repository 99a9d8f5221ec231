import { PoseAnswers } from './pose-answers'
import type { SolveRequest } from './pose-messages'

/** Solves poses off the page's thread, so that she keeps moving while a hard one is worked out. */
const answers = new PoseAnswers()

self.onmessage = ({ data }: MessageEvent<SolveRequest>) => self.postMessage(answers.answer(data))
