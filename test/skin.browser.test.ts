import { resolve } from 'node:path'
import { expect, it } from 'vitest'
import { withViewer } from '../maker/viewer'
import type { Agreement } from './browser/skin-probe'

const VIEWING = {
  character: 'character/sarah',
  script: resolve('test/browser/skin-probe.ts'),
  ready: 'compareSkin',
}

/** Cloth's way past a thigh is searched in steps as fine as this, metres. */
const ALIKE = 0.0005

/** Every drawn vertex lies where the page measures it, and on several meshes plain skinning would miss that place. */
function expectDeformed(found: Record<string, Agreement>): void {
  for (const [mesh, { apart }] of Object.entries(found)) expect(apart, mesh).toBeLessThan(ALIKE)
  expect(Object.values(found).filter(({ deformed }) => deformed > 50).length).toBeGreaterThan(1)
}

it('draws every vertex of Sarah where the page measures it', async () => {
  await withViewer(VIEWING, async (page) => {
    expectDeformed(await page.evaluate(() => window.compareSkin('/model.gltf')))
    // Armour on a skeleton of its own may share her material.
    expectDeformed(await page.evaluate(() => window.compareRigs()))
  })
})

it('keeps her skin, and compiles nothing more, however often her lighting changes', async () => {
  await withViewer(VIEWING, async (page) => {
    const { first, last, skin } = await page.evaluate(() => window.relightSkin('/model.gltf'))
    expect(last).toEqual(first)
    expectDeformed(skin)
  })
})

it('hides what comes through the clothes over it, but no hand', async () => {
  const script = resolve('test/browser/cloth-probe.ts')
  await withViewer({ character: 'character/sarah', script, ready: 'showPatches' }, async (page) => {
    const shown = (coat: 'worn' | 'seen from within' | 'off') =>
      page.evaluate((wear) => window.showPatches(wear), coat)
    expect(await shown('worn')).toEqual(['well before it', 'a raised hand'])
    expect(await shown('seen from within')).toEqual(['just before it', 'well before it', 'a raised hand'])
    expect(await shown('off')).toHaveLength(4)
    expect(await page.evaluate(() => window.showLayers())).toEqual(['skirt', 'coat'])
    expect(await page.evaluate(() => window.showSwimwear())).toBe('swimwear')
  })
})
