import { expect, it } from 'vitest'
import { isSent } from './sent-rows'

it('knows a row only as it was sent last', () => {
  const uniform = {}
  const row = Float32Array.of(1, 0.1, 3)
  expect(isSent(uniform, row)).toBe(false)
  expect(isSent(uniform, [1, 0.1, 3])).toBe(true)
  row[2] = 4
  expect(isSent(uniform, row)).toBe(false)
  expect(isSent(uniform, row)).toBe(true)
  expect(isSent(uniform, [1, 0.1])).toBe(false)
})
