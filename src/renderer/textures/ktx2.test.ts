/*
 * Checks that a broken decoder worker still answers every request, so that the loader never waits
 * in vain.
 */
import { expect, it, vi } from 'vitest'
import { answering } from './ktx2'

it('answers for a worker whose script is broken, be it asked before or after', () => {
  const fails = vi.fn()
  const target = Object.assign(new EventTarget(), { postMessage() {} }) as unknown as Worker
  const worker = answering(target, () => {}, fails)
  const answers: unknown[] = []
  worker.addEventListener('message', ({ data }) => answers.push(data.type))
  worker.postMessage('a texture')
  expect(answers).toEqual([])
  worker.dispatchEvent(new Event('error'))
  worker.postMessage('another')
  // One refusal is for the texture pending at the error, the other for the one posted later.
  expect(answers).toEqual(['error', 'error'])
  expect(fails).toHaveBeenCalledOnce()
})
