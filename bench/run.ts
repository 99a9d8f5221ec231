import { Lab } from '../test/stage'
import { measureLoad } from './load'
import type { Measurement } from './measurement'
import { measureMemory } from './memory'

const lab = await Lab.open()
try {
  for (const character of ['puppy', 'sarah']) tell(await measureLoad(lab, character))
  for (const character of ['puppy', 'sarah']) tell(await measureMemory(lab, character))
} finally {
  await lab.close()
}

function tell({ label, value, against, unit }: Measurement): void {
  const figures = `${value.toFixed(1)} ${unit} against ${against.toFixed(1)} ${unit}`
  console.log(`${label.padEnd(40)} ${(value / against).toFixed(2)}  (${figures})`)
}
