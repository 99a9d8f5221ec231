import { PIECE } from '../looks/garment-wishes'
import { HUE } from './clothes-words'

const LEADS = '(?:(?:an?|some|the|your|maybe|even|perhaps) )*'
const ONE = `(?:(?:light|dark|soft|hot|bright|pale) )?(?:(?:${HUE}) )?(?:${PIECE}|${HUE})`
const EITHER = new RegExp(`\\b${LEADS}${ONE}(?:,? or ${LEADS}${ONE})+\\b`, 'i')

/** A line once for each of several things that it names with "or", in their order; only the line where it names none. */
export function waysToMean(line: string): readonly string[] {
  // Building so large a pattern takes 50 ms, and few lines need it.
  const [either] = (/ or /i.test(line) && EITHER.exec(line)) || []
  return either ? either.split(/,? or /i).map((one) => line.replace(either, () => one)) : [line]
}
