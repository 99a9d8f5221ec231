import { readFile, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { strToU8, zipSync } from 'fflate'
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, it } from 'vitest'
import { unseenCharacter } from './browser/simulation'
import { Lab } from './browser/stage'
import { writeArm } from './fixtures/arm'

let lab: Lab
beforeAll(async () => {
  const info = { model: 'model.gltf', residentAvailable: true, pose: 'rest', appearance: 'packs/index.json' }
  lab = await Lab.open(async (characters) => {
    await writeArm(join(characters, 'arm'))
    await writeFile(join(characters, 'arm/info.json'), JSON.stringify(info))
  })
})
afterAll(() => lab?.close())

async function open(seen = false): Promise<Page> {
  const page = await lab.newPage({ viewport: { width: 1000, height: 700 } })
  if (!seen) await page.addInitScript(await unseenCharacter())
  await arrive(page)
  return page
}

async function arrive(page: Page): Promise<void> {
  await page.goto(`${lab.host.origin}/desktop/?character=arm`)
  await page.waitForFunction(() => document.getElementById('status')?.textContent === 'here')
}

const worn = (page: Page) => page.evaluate(() => window.character.options!.selection)

it('changes all that the panel lists by keyboard alone, and keeps it over a reload', async () => {
  const page = await open()
  const selectors = page.locator('#options select')
  const count = await selectors.count()
  expect(count).toBeGreaterThan(4)
  for (let at = 0; at < count; at++) {
    const before = await worn(page)
    await selectors.nth(at).focus()
    await page.keyboard.press('ArrowDown')
    expect(await worn(page)).not.toEqual(before)
  }
  await page.getByLabel('Expression intensity').press('Home')
  await page.getByLabel('Follow cursor').press('Space')
  const chosen = await worn(page)
  expect(chosen).toMatchObject({ expressionStrength: '0', followCursor: 'true', performance: 'eco' })
  await arrive(page)
  expect(await worn(page)).toEqual(chosen)

  await page.getByText('Reset appearance & pose').press('Enter')
  expect(await worn(page)).toEqual({ playTransitions: 'false', followCursor: 'true' })
  await page.close()
})

it('keeps a look in My Looks, and wears it again from there', async () => {
  const page = await open()
  await page.getByText('Looks & poses').click()
  const press = (name: string) => page.locator('#looks').getByRole('button', { name, exact: true }).click()
  await press('coat')
  await page.waitForFunction(() => window.character.options!.selection.outfit === 'coat')
  await press('Save this look')
  await page.locator('#looks').getByText('Saved as “My look”.').waitFor()
  await press('Her usual look')
  expect((await worn(page)).outfit).toBeUndefined()
  await press('My look')
  await page.waitForFunction(() => window.character.options!.selection.outfit === 'coat')
  await press('Remove My look')
  await page.locator('#looks').getByText('My Looks').waitFor({ state: 'detached' })
  await page.close()
})

async function pack(): Promise<Buffer> {
  const red = await readFile(join(lab.folder, 'characters/arm/packs/basic/red.png'))
  const item = {
    id: 'red',
    label: 'Cherry',
    kind: 'texture',
    slot: 'knit',
    material: 'knit',
    file: 'red.png',
  }
  const files = { 'red.png': { bytes: red.length } }
  const packs = [{ id: 'summer', label: 'Summer', directory: 'summer', items: [item], files }]
  const index = strToU8(JSON.stringify({ version: 1, packs }))
  return Buffer.from(zipSync({ 'index.json': index, 'summer/red.png': red }))
}

it('takes a pack from a file, offers and paints what is in it, and removes it', async () => {
  const page = await open()
  const status = page.locator('#options .status')
  const offer = async (buffer: Buffer) => {
    const file = { name: 'summer.pnlook', mimeType: 'application/zip', buffer }
    await page.locator('#options input[type=file]').setInputFiles(file)
  }
  await page.getByText('Import or download appearance assets').click()
  const whole = await pack()
  await offer(whole.subarray(0, whole.length / 2))
  await status.getByText('The archive is broken or incomplete.').waitFor()
  await offer(whole)
  await status.getByText('Installed Summer').waitFor()
  await page.getByLabel('knit color').selectOption({ label: 'Cherry' })
  await page.waitForFunction(
    () => window.character.appearance!.textures.wornUnder('texture:knit') === 'summer/red',
  )

  const row = page.locator('#options li', { hasText: 'Summer' })
  await row.getByText('Remove pack').click()
  await row.waitFor({ state: 'detached' })
  await status.getByText('Removed Summer').waitFor()
  // Those that she came with stay.
  expect(await page.locator('#options li').count()).toBeGreaterThan(0)
  expect(await page.getByText('Remove pack').count()).toBe(0)
  expect(await worn(page)).not.toHaveProperty('texture:knit')
  await page.close()
})

it('says how a download goes, and sends nothing for a link that is not secure', async () => {
  const page = await open()
  const status = page.locator('#options .status')
  const asked: unknown[] = []
  let answer = ''
  await page.route('**/download', async (route) => {
    asked.push(route.request().postDataJSON())
    await route.fulfill({ body: answer })
  })
  const download = async (url: string) => {
    await page.getByLabel('Appearance pack download link').fill(url)
    await page.getByText('Download appearance pack').click()
  }
  await page.getByText('Import or download appearance assets').click()
  for (const url of [
    'http://packs.example/a.zip',
    'https://packs.example/a.zip#b',
    'https://me:you@packs.example/a',
  ]) {
    await download(url)
    await status.getByText('Enter a direct HTTPS link.').waitFor()
  }
  // The last line was cut off: nobody knows what it would have said.
  answer = '{"received":100,"total":100}\n{"installed":"Summer"}'
  await download('https://packs.example/a.zip')
  await status.getByText('The download ended before installation. Try again.').waitFor()
  answer = '{"received":100,"total":100}\n{"error":"The link answered 404."}\n'
  await download('https://packs.example/a.zip')
  await status.getByText('The link answered 404.').waitFor()
  expect(asked).toEqual([{ url: 'https://packs.example/a.zip' }, { url: 'https://packs.example/a.zip' }])
  await page.close()
})

it('records a film of her that plays', async () => {
  const page = await open(true)
  await page.getByText('Record a show').click()
  await page.getByLabel('Background').selectOption('current')
  await page.getByRole('button', { name: 'Record' }).click()
  await page.getByText(/Stop · (?!0:0[0-2])/).click()
  await page.locator('#film video').waitFor()
  const film = await page.evaluate(async () => {
    const player = document.querySelector('video')!
    player.muted = true
    await player.play()
    await new Promise((resolve) => {
      player.onended = resolve
    })
    const { videoWidth, videoHeight, currentTime } = player
    const copy = new OffscreenCanvas(videoWidth, videoHeight).getContext('2d')!
    copy.drawImage(player, 0, 0)
    const { data } = copy.getImageData(0, 0, videoWidth, videoHeight)
    let blue = 0
    for (let at = 0; at < data.length; at += 4) if (data[at + 2] - data[at] > 100) blue++
    return { currentTime, blue: blue / (videoWidth * videoHeight) }
  })
  expect(film.currentTime).toBeGreaterThan(2)
  // Her garment, before a dark stage.
  expect(film.blue).toBeGreaterThan(0.05)
  await page.close()
})
