import type { PoseDecision } from '../../src/poses/written/pose-in-words'
import { likeliest, Mind } from '../mind/mind'
import { examplesOf } from '../mind/read-examples'

const SURE = 0.5

const EXAMPLES = examplesOf('pose-changes')
const OPTIONS = Object.fromEntries(Object.keys(EXAMPLES).map((name) => [name, name === 'none' ? '' : name]))

/** The small change to her head or her hands that a sentence means; null for any other sentence. */
export async function changeMeant(sentence: string): Promise<PoseDecision | null> {
  const mind = await Mind.open()
  const [name, chance] = likeliest(await mind.chances(sentence, { options: OPTIONS, examples: EXAMPLES }))
  const [what, way] = name.split(' ')
  if (chance < SURE || !way) return null
  if (what === 'head') return { tilt: 'center', turn: 'center', nod: 'center' }
  if (what !== 'hand') return { [what]: what === 'nod' ? way : `more_${way}` }
  const [side] = /\b(?:left|right)\b/.exec(sentence.toLowerCase()) ?? []
  const shift = way as PoseDecision['leftShift']
  return side ? { [`${side}Shift`]: shift } : { leftShift: shift, rightShift: shift }
}
