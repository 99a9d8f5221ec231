import { NativeSpeechPlayback } from '../renderer/speech/lip-sync'

/** What her mouth follows a reply's audio by. `onStatus` hears how far it is. */
export const createSpeechPlayer = (onStatus?: (status: string) => void): NativeSpeechPlayback =>
  new NativeSpeechPlayback({
    createWorker: () =>
      new Worker(new URL('../renderer/speech/speech-worker.ts', import.meta.url), { type: 'module' }),
    onStatus,
  })
