import { resolve } from 'node:path'
import { expect, it } from 'vitest'
import { withViewer } from '../maker/viewer'

it('draws every vertex of Sarah where the page measures it', async () => {
  const script = resolve('test/browser/skin-probe.ts')
  await withViewer({ character: 'character/sarah', script, ready: 'compareSkin' }, async (page) => {
    const found = await page.evaluate(() => window.compareSkin('/model.gltf'))
    for (const [mesh, { apart }] of Object.entries(found)) expect(apart, mesh).toBeLessThan(0.0001)
    // Her skin and her shirt have arms.
    const deformed = Object.values(found).filter((agreement) => agreement.deformed > 50)
    expect(deformed.length).toBeGreaterThan(1)
  })
})

it('hides skin just before a coat that is worn, but no hand', async () => {
  const script = resolve('test/browser/cloth-probe.ts')
  await withViewer({ character: 'character/sarah', script, ready: 'showPatches' }, async (page) => {
    const shown = (isWorn: boolean) => page.evaluate((worn) => window.showPatches(worn), isWorn)
    expect(await shown(true)).toEqual(['well before it', 'a raised hand'])
    expect(await shown(false)).toHaveLength(4)
  })
})
