import { request } from '../patience'
import type { SpeechAnswer, SpeechRequest } from './lip-sync'
import { NativeSpeechAnalysis } from './speech-analysis'
import modelUrl from './visemes.bin?url'

const answer = (message: SpeechAnswer): void => self.postMessage(message)

/** Finds the mouth shapes in reply audio, off the page's thread. */
async function start(): Promise<void> {
  answer({ ready: false })
  const response = await request(modelUrl)
  if (!response.ok) throw new Error('Lip-sync model unavailable')
  const analysis = new NativeSpeechAnalysis(await response.arrayBuffer())
  self.onmessage = ({ data }: MessageEvent<SpeechRequest>) => {
    if ('type' in data) analysis.clear()
    else answer({ epoch: data.epoch, generation: data.generation, frames: analysis.accept(data) })
  }
  answer({ ready: true })
}

// The page learns of a failure only as the worker's error event, which a rejected promise doesn't raise.
start().catch((error: unknown) => reportError(error))
