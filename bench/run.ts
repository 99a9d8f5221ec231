/*
 * Runs the benchmarks one after another and prints a line for each figure as soon as it is there.
 * The browser lab is opened once, shared by the measurements that need it, and closed even when
 * one of them throws.
 */
import { Lab } from '../test/browser/stage'
import { measureArrival } from './arrival'
import { measureClothes } from './clothes'
import { measureLife } from './life'
import { measureLipReading } from './lip-reading'
import type { Measurement } from './measurement'
import { measureMemory } from './memory'
import { measurePicture } from './picture'
import { measurePoses } from './poses'

// These two take no lab, so they are done before the browser is there to compete with them for the
// processor.
for (const cost of measurePoses()) tell(cost)
for (const part of await measureLipReading()) tell(part)

const lab = await Lab.open()
try {
  for (const character of ['puppy', 'sarah']) {
    for (const cost of await measureArrival(lab, character)) tell(cost)
    for (const cost of await measureLife(lab, character)) tell(cost)
    tell(await measurePicture(lab, character))
    tell(await measureMemory(lab, character))
  }
  for (const cost of await measureLife(lab, 'sarah', 'dress')) tell(cost)
  for (const cost of await measureClothes(lab)) tell(cost)
} finally {
  await lab.close()
}

function tell({ label, value, against, unit }: Measurement): void {
  const figures = `${figure(value)} ${unit} against ${figure(against)} ${unit}`
  // The ratio comes first: 12 ms against 8 ms prints 1.50. Below one is good for times and memory,
  // but above one is good for a rate in "/s".
  console.log(`${label.padEnd(40)} ${(value / against).toFixed(2)}  (${figures})`)
}

/** Three digits that count, whether of milliseconds or of megabytes. */
function figure(value: number): string {
  // So 1234.5 becomes "1,230" and 0.04567 becomes "0.0457".
  return value.toLocaleString('en', { maximumSignificantDigits: 3 })
}
