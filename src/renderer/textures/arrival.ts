import { withinAwake } from '../awake-time'

/** She isn't drawn while something that she wears is on its way. */
const PATIENCE = 8000 // ms awake

/** Rejects when a file of hers takes too long: an app that can't serve it may never answer. */
export const arrival = <T>(file: Promise<T>): Promise<T> =>
  withinAwake(PATIENCE, file, 'A file of her clothes never arrived.')
