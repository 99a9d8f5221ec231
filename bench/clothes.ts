import type { SkinnedMesh } from 'three'
import { heldCharacter } from '../test/browser/simulation'
import type { Lab } from '../test/browser/stage'
import { type Measurement, median } from './measurement'
import { drawn } from './picture'

const ROUNDS = 3
/** Pixels. Cloth costs by its vertices: a small picture tells the same sooner. */
const SIZE = { width: 195, height: 422 }

/** What keeps her clothes closed, by where the character holds it. */
const LAYERS = { 'cloth over skin': 'clothOcclusion', 'cloth off her body': 'clearance' } as const
type Layer = (typeof LAYERS)[keyof typeof LAYERS]

/**
 * The time that Sarah's picture takes in her coat, the widest of her clothes: against her picture without it, and
 * against the same one with one of the layers switched off.
 */
export async function measureClothes(lab: Lab): Promise<Measurement[]> {
  const { page, until, call, close } = await lab.stage({
    character: 'sarah',
    ...SIZE,
    query: { quality: 'balanced' },
    before: await heldCharacter(),
  })
  await until('ready')
  await call('visible', true)
  await until('shown')
  /** The first pictures after a change take longer: programs and textures come. */
  const wear = async (outfit: string) => {
    await call('look', 'outfit', outfit)
    await page.evaluate(untilDrawn)
    await draw()
  }
  const draw = () => drawn(page, 'character')
  await call('visible', false)
  await wear('casual')
  const without: number[] = []
  for (let at = 0; at < ROUNDS; at++) without.push(await draw())
  await wear('tactical')
  const rounds: { coat: number; off: number[] }[] = []
  for (let at = 0; at < ROUNDS; at++) {
    const off: number[] = []
    for (const layer of Object.values(LAYERS)) {
      await page.evaluate(switchOff, layer)
      off.push(await draw())
      await page.evaluate(() => window.switchOn())
    }
    rounds.push({ coat: await draw(), off })
  }
  await close()
  const value = median(rounds.map(({ coat }) => coat))
  const against = (label: string, times: readonly number[]): Measurement => ({
    label,
    value,
    against: median(times),
    unit: 'ms',
  })
  return [
    against('picture of sarah in her coat', without),
    ...Object.keys(LAYERS).map((name, i) =>
      against(
        `  ${name}`,
        rounds.map(({ off }) => off[i]),
      ),
    ),
  ]
}

// These run in her page.

declare global {
  interface Window {
    switchOn(): void
  }
}

/** What she changes into has yet to come: until then her last picture stays. */
async function untilDrawn(): Promise<void> {
  const { character } = window
  do {
    await new Promise((done) => setTimeout(done, 50))
    character.render(performance.now())
  } while (!character.resources?.ready)
  character.render(performance.now())
}

function switchOff(layer: Layer): void {
  const { character } = window
  if (layer === 'clothOcclusion') {
    const { renderProfile } = character
    character.renderProfile = { ...renderProfile, clothPass: 0 }
    window.switchOn = () => {
      character.renderProfile = renderProfile
    }
    return
  }
  // Without its measurements the shader leaves cloth where her bones have it.
  const { clearance } = character
  const undo: (() => void)[] = []
  character.model?.traverse((node) => {
    const { geometry } = node as SkinnedMesh
    const measured = geometry?.getAttribute('avatarClothAllowance')
    if (!measured) return
    geometry.deleteAttribute('avatarClothAllowance')
    undo.push(() => geometry.setAttribute('avatarClothAllowance', measured))
  })
  character.clearance = null
  window.switchOn = () => {
    for (const restore of undo) restore()
    character.clearance = clearance
  }
}
