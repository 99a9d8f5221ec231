import { heldCharacter } from '../test/browser/simulation'
import type { Lab } from '../test/browser/stage'
import { type Measurement, median } from './measurement'
import { drawn } from './picture'

const ROUNDS = 7

/**
 * The time that a picture of Sarah takes in her coat, which is laid over her legs and hides what pokes through it,
 * against one in her T-shirt, and against one in the coat that hides nothing.
 */
export async function measureClothes(lab: Lab): Promise<Measurement[]> {
  const stage = await lab.stage({
    character: 'sarah',
    query: { quality: 'balanced' },
    before: await heldCharacter(),
  })
  await stage.until('ready')
  await stage.call('visible', true)
  await stage.until('shown')
  const wear = async (outfit: string) => {
    await stage.call('look', 'outfit', outfit)
    await stage.page.waitForFunction(() => window.character.resources?.stats().ready)
  }
  const rounds: { shirt: number; coat: number; open: number }[] = []
  for (let at = 0; at <= ROUNDS; at++) {
    await wear('casual')
    const shirt = await drawn(stage.page, 'character')
    await wear('tactical')
    const coat = await drawn(stage.page, 'character')
    const cover = await stage.page.evaluateHandle(() => {
      const { clothOcclusion } = window.character
      window.character.clothOcclusion = null
      return clothOcclusion
    })
    rounds[at] = { shirt, coat, open: await drawn(stage.page, 'character') }
    await stage.page.evaluate((layer) => {
      window.character.clothOcclusion = layer
    }, cover)
  }
  await stage.close()
  // The first one doesn't count: programs are compiled in it.
  const of = (what: keyof (typeof rounds)[0]) => median(rounds.slice(1).map((round) => round[what]))
  return [
    { label: 'picture of sarah in her coat', value: of('coat'), against: of('shirt'), unit: 'ms' },
    { label: '  cloth over skin', value: of('coat'), against: of('open'), unit: 'ms' },
  ]
}
