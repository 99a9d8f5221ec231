import { expect, it } from 'vitest'
import { CHANGES } from '../poses/change'
import { POSE_NAMES, POSE_PARTS } from '../poses/known'
import { meaningsOf } from './meaning'
import { examplesIn, likeliest, namesOf } from './mind'
import { Net, type Vocabulary } from './net'
import { ALL_WANTS } from './wants'
import { readWeights } from './weight-file'

const SAMPLE = 250 // examples
/** What a net reads rightly at least of the examples that it was taught. */
const RIGHT = 0.7

// A few sentences more count by their words until they are learned. Many, or a new thing to mean, can't wait.
it.each([ALL_WANTS, POSE_NAMES, POSE_PARTS, CHANGES])(
  'has learned what $learned now means; if not, run: npm run learn',
  async (choice) => {
    const { options } = readWeights<Vocabulary>(choice.learned).words
    expect(options).toEqual(namesOf(choice))

    const net = Net.read(choice.learned)
    const all = await examplesIn(choice, async (texts) => texts.map(() => new Float32Array()))
    const few = all.filter((_, i) => i % Math.ceil(all.length / SAMPLE) === 0)
    const right = await Promise.all(
      few.map(async ({ text, fits, meaning }) => {
        const [known] = meaning ? await meaningsOf([text]) : []
        return fits.includes(likeliest(net.chances({ text, meaning: known }))[0])
      }),
    )
    expect(right.filter(Boolean).length / few.length).toBeGreaterThan(RIGHT)
  },
)
