import { copyFile } from 'node:fs/promises'
import { setTimeout as wait } from 'node:timers/promises'
import { startHost } from '../host/host'
import type { Lab } from '../test/browser/stage'
import { buildPage } from './build-page'
import type { FrameCosts } from './frame-page/measure'
import type { Measurement } from './measurement'

/**
 * What one frame costs on the page's thread, whole and by phase, each against drawing
 * the same skinned model with the rendering library alone.
 */
export async function measureFrame(lab: Lab, character: string): Promise<Measurement[]> {
  const { plain, whole, phases } = await costsOf(lab, `/character/${character}/model.gltf`)
  const against = (label: string, value: number) => ({ label, value, against: plain, unit: 'ms' })
  return [
    against(`frame of ${character}`, whole),
    ...Object.entries(phases).map(([phase, value]) => against(`  ${phase}`, value)),
  ]
}

async function costsOf(lab: Lab, model: string): Promise<FrameCosts> {
  const outDir = await buildPage('frame-page')
  // The worker that decodes compressed textures is built with the stage page.
  await copyFile('dist/page/ktx2-worker.js', `${outDir}/ktx2-worker.js`)
  const host = await startHost({ port: 0, page: outDir })
  const page = await lab.browser.newPage()
  try {
    await page.goto(`${host.origin}/page/`)
    while ((await page.title()) !== 'ready') await wait(20)
    return await page.evaluate((address) => {
      const { measureFrame } = window as unknown as { measureFrame(address: string): Promise<FrameCosts> }
      return measureFrame(address)
    }, model)
  } finally {
    await page.close()
    await host.close()
  }
}
