import { expect, it } from 'vitest'
import { answering } from './ktx2'

it('answers for a worker whose script is broken, be it asked before or after', () => {
  const worker = answering(Object.assign(new EventTarget(), { postMessage() {} }) as unknown as Worker)
  const answers: unknown[] = []
  worker.addEventListener('message', ({ data }) => answers.push(data.type))
  worker.postMessage('a texture')
  expect(answers).toEqual([])
  worker.dispatchEvent(new Event('error'))
  worker.postMessage('another')
  expect(answers).toEqual(['error', 'error'])
})
