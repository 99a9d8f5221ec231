/*
 * Sends one row repeatedly against the same list, which `isSent` itself fills in whenever it
 * answers false.
 */
import { expect, it } from 'vitest'
import { isSent } from './sent-rows'

it('knows a row only as it was sent last', () => {
  const sent: number[] = []
  const row = Float32Array.of(1, 0.1, 3)
  expect(isSent(sent, row)).toBe(false)
  expect(isSent(sent, row)).toBe(true)
  row[2] = 4
  expect(isSent(sent, row)).toBe(false)
  expect(isSent(sent, row)).toBe(true)
})
