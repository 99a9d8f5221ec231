/*
 * Runs withLength on tiny hand-made films, checking the rewritten bytes in one test and the
 * untouched Blob in the other.
 */
import { expect, it } from 'vitest'
import { withLength } from './film-length'

const INFO = [0x15, 0x49, 0xa9, 0x66]
const film = (bytes: readonly number[], type = 'video/webm;codecs=vp9,opus') =>
  new Blob([new Uint8Array(bytes)], { type })
const bytesOf = async (blob: Blob) => [...new Uint8Array(await blob.arrayBuffer())]

it('writes its length into the head of a recorded film, and nothing else', async () => {
  // Of two elements, in a file that goes on behind them.
  const made = await bytesOf(await withLength(film([9, ...INFO, 0x84, 1, 2, 3, 4, 7, 8]), 2500))
  // After 0x88, for eight bytes, comes 2500 as a big-endian float64; these 11 bytes and the 4
  // already there give the size 15.
  const length = [0x44, 0x89, 0x88, 0x40, 0xa3, 0x88, 0, 0, 0, 0, 0]
  expect(made).toEqual([9, ...INFO, 0x10, 0, 0, 15, ...length, 1, 2, 3, 4, 7, 8])
})

it.each([
  ['a film of another kind', film([...INFO, 0x81, 1], 'video/mp4')],
  ['one that has a length', film([...INFO, 0x83, 0x44, 0x89, 0x80])],
  ['one that is cut off before its head', film([0x1a, 0x45])],
])('leaves %s as it is', async (_, other) => {
  // Compares identity, so a rebuilt Blob with equal bytes would fail.
  expect(await withLength(other, 1000)).toBe(other)
})
