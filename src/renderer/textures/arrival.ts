import { withinAwake } from '../awake-time'

/** She isn't drawn while something that she wears is on its way. */
const PATIENCE = 8000 // ms awake

/** Rejects when a file of hers takes too long: an app that can't serve it may never answer. */
export const arrival = <T>(file: Promise<T>): Promise<T> =>
  withinAwake(PATIENCE, file, 'A file of her clothes never arrived.')

/**
 * Asks once more for a file that is lost on the way. For one lost picture she wouldn't come at all, and without the list
 * of her colours her look would forget them.
 */
export const request: typeof fetch = (...file) => fetch(...file).catch(() => fetch(...file))
