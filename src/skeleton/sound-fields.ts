/*
 * Tests for values of unknown type, and a filter that copies a record and drops each field that
 * fails its test.
 */
import { isRecord } from './record'

export type Test = (value: unknown) => boolean

export const isText: Test = (value) => typeof value === 'string'
export const isFlag: Test = (value) => typeof value === 'boolean'
export const isId: Test = (value) => isText(value) && value !== ''
export const isList: Test = Array.isArray
export const isNames: Test = (value) => Array.isArray(value) && value.every(isText)
/**
 * Number.isFinite converts nothing, so "1" fails as NaN does; an empty record passes.
 */
export const isWeights: Test = (value) => isRecord(value) && Object.values(value).every(Number.isFinite)

/** A copy without the fields that fail their test. `warn` hears of each, as `place` and its name. */
export function soundFields<Fields extends object>(
  record: Fields,
  tests: Readonly<Record<string, Test>>,
  place: string,
  warn: (what: string) => void,
): Fields {
  const sound = { ...record } as Record<string, unknown>
  for (const [field, test] of Object.entries(tests)) {
    // An absent field is skipped without a warning, so no test makes a field required.
    if (sound[field] === undefined || test(sound[field])) continue
    delete sound[field]
    warn(place + field)
  }
  return sound as Fields
}
