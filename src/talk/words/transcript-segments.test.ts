/*
 * Feeds growing caption rows to the segmenter under fake timers and reads back one log of what it
 * reports. In the log "|" opens a fresh line, "+" one that goes on, and a closing full stop marks
 * a settled segment.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { TranscriptSegments } from './transcript-segments'

let heard: string[]
let segments: TranscriptSegments

beforeEach(() => {
  vi.useFakeTimers()
  heard = []
  segments = new TranscriptSegments({
    partial: (id, words, { continues }) => heard.push(`${id} ${continues ? '+' : '|'}${words}`),
    final: ({ id, text, continues }) => heard.push(`${id} ${continues ? '+' : '|'}${text}.`),
    later: (run, ms) => setTimeout(run, ms),
    cancel: (timer) => clearTimeout(timer as NodeJS.Timeout),
  })
})
afterEach(() => vi.useRealTimers())

function says(row: string, text: string, wait = 0): string | null {
  const id = segments.update(row, text)
  vi.advanceTimersByTime(wait)
  return id
}

it('settles a row once it stands still, and cuts what is added later into a segment of its own', () => {
  expect(says('a', '  ')).toBeNull()
  says('a', 'step', 1000)
  says('a', 'step  back', 1000)
  // These 200 ms make 1200 since the last change; had the repeat restarted the timer, nothing
  // would settle here.
  says('a', 'step back ', 200) // the same words don't keep it open
  expect(heard).toEqual(['a |step', 'a |step back', 'a |step back.'])

  heard = []
  expect(says('a', 'Step back', 1200)).toBe('a#1')
  says('a', 'Step', 5000) // it only shrank
  says('a', 'Step and turn', 0)
  expect(segments.currentSegmentFor('a')).toBe('a#2')
  expect(segments.currentSegmentFor('never seen')).toBe('never seen')
  expect(heard).toEqual(['a#1 +Step back', 'a#1 +Step back.', 'a#2 +and turn'])
})

it.each([
  ['put on the red', 'put on the read one', 'read one'],
  ['put on the red', 'put on the redder one', 'der one'],
  ['我想要红', '我想要蓝色', '蓝色'],
])('of "%s" becoming "%s" hears "%s" anew', (said, text, words) => {
  says('a', said, 1200)
  heard = []
  says('a', text)
  // "read" parts from "red" inside the word, so the cut goes back to the word's start, while
  // "redder" merely extends it. The pattern for word characters matches no Chinese ones, so there
  // the cut stays where the texts differ.
  expect(heard).toEqual([`a#1 +${words}`])
})

it('joins a new row to one that settled a moment before', () => {
  // The row settles after 1200 ms and b opens 2400 ms later, within the 2500; c comes 2600 ms
  // after b settled, too late to join.
  says('a', 'I would like', 1200 + 2400)
  says('b', 'a coat', 1200 + 2600)
  says('c', 'thanks')
  expect(heard.filter((line) => !line.endsWith('.'))).toEqual(['a |I would like', 'b +a coat', 'c |thanks'])
})

it('lets nothing settle that it forgot', () => {
  // The 25th row pushes out row 0 and its timer, so 24 settle.
  for (let row = 0; row < 25; row++) says(`${row}`, 'hello')
  expect(segments.rows.has('0')).toBe(false)
  vi.advanceTimersByTime(1200)
  expect(heard.filter((line) => line.endsWith('.'))).toHaveLength(24)

  says('new', 'hello')
  heard = []
  segments.reset()
  vi.advanceTimersByTime(5000)
  expect(heard).toEqual([])
})
