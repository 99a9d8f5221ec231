/*
 * Tests her looks in a browser page, mostly by the colours that are really drawn. Setup writes a
 * small model to disk, opens one stage, and loads a further avatar into the same page with helpers
 * hung on the window; some tests use that avatar directly, others send commands to the stage and
 * read its messages. Functions passed to evaluate run in the page, so they reach the helpers
 * through the window and get CLOTH as an argument. The page is shared, so a test can begin with
 * what the one before left on her. The last two tests open stages of their own, as fetch has to be
 * replaced before she loads.
 */
import { readFile, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, it } from 'vitest'
import type { Avatar3D } from '../src/renderer/avatar3d'
import type { MenuCatalogue } from '../src/stage/menus'
import { Lab, type Stage } from './browser/stage'
import { writeArm } from './fixtures/arm'

interface Bench extends Window {
  her: Avatar3D
  /** Draws a frame and tells what shows at a point of the model. */
  colourAt(x: number, y: number, height?: number): 'red' | 'green' | 'blue' | 'nothing'
  wear(look: Record<string, string>): void
  /** Draws until she shows all that her look needs. */
  settle(): Promise<void>
  /** Waits until a colour shows. */
  painted(id: string): Promise<void>
  /** How many things she holds on the graphics card, and its first complaint. */
  held(): { textures: number; geometries: number; error: number }
}

let lab: Lab
let stage: Stage

beforeAll(async () => {
  lab = await Lab.open(async (characters) => {
    await writeArm(join(characters, 'arm'))
    const info = {
      model: 'model.gltf',
      residentAvailable: true,
      pose: 'rest',
      appearance: 'packs/index.json',
    }
    await writeFile(join(characters, 'arm/info.json'), JSON.stringify(info))
  })
  stage = await lab.stage({ character: 'arm' })
  await stage.until('ready')
  await stage.page.evaluate(async () => {
    const bench = window as unknown as Bench
    const size = { width: 300, height: 300 }
    const { her } = Object.assign(bench, {
      her: await window.PellitonAvatar3D!.create(size).load('/character/arm/model.gltf', {
        resources: true,
        appearanceLibrary: '/character/arm/packs/index.json',
        pixels: 1200,
      }),
    })
    const still = { reduce: true, gaze: { x: 0, y: 0 } }
    const whole = { x: 0, y: 0, w: size.width, h: size.height }
    // Drawn as if 1200 high unless a test says otherwise; a smaller height lets her do with
    // coarser textures.
    const draw = (projectedHeight = 1200) =>
      her.render(performance.now(), still, { ...whole, projectedHeight })
    bench.colourAt = (x, y, height) => {
      // The point lies in the model's plane z = 0. Cloning the camera's position only serves to
      // get a vector; set() overwrites all of it.
      const point = her.project(her.model!.localToWorld(her.camera.position.clone().set(x, y, 0)))
      const copy = new OffscreenCanvas(size.width, size.height).getContext('2d')!
      copy.drawImage(draw(height), 0, 0)
      const [red, green, blue, alpha] = copy.getImageData(point.x, point.y, 1, 1).data
      if (!alpha) return 'nothing'
      // Red has to beat both others and green has to beat blue, so an even grey counts as blue.
      return red! > Math.max(green!, blue!) ? 'red' : green! > blue! ? 'green' : 'blue'
    }
    bench.wear = (look) => {
      // Laid over the current selection, so whatever a test doesn't name stays as it was.
      her.options!.select({ ...her.options!.selection, ...look })
    }
    bench.settle = async () => {
      // Three ready frames in a row are needed; one that isn't ready starts the count again.
      for (let frames = 0; frames < 3; ) {
        draw()
        frames = her.resources!.ready ? frames + 1 : 0
        await new Promise((resolve) => setTimeout(resolve, 30))
      }
    }
    bench.painted = async (id) => {
      // Asks what is really worn, not what was chosen, and draws nothing itself. It has no limit
      // of its own, so a colour that never comes ends in the test's timeout.
      while (her.appearance!.textures.wornUnder('texture:color') !== id) {
        await new Promise((resolve) => setTimeout(resolve, 20))
      }
    }
    bench.held = () => {
      const { textures, geometries } = her.renderer.info.memory
      // WebGL clears the error it returns, so each call speaks only for the time since the last
      // one; 0 means none.
      return { textures, geometries, error: her.renderer.getContext().getError() }
    }
  })
})
afterAll(() => lab?.close())

const CLOTH = [0.1, 1.3] as const

// One page for all: loading her takes longer than any of these. The first needs her very first frame.
it('cuts the skin under a sleeve from the first frame on, and never her hand', async () => {
  const seen = await stage.page.evaluate(async () => {
    const { colourAt, wear, settle } = window as unknown as Bench
    // At height 1 the point at 0.1 lies under the sleeve, the other two outside it. Where the skin
    // is cut the pixel stays transparent, which reads as "nothing".
    const arm = () => [0.1, 0.28, 0.4].map((x) => colourAt(x, 1) !== 'nothing')
    // Each reading draws anew and nothing is awaited in between, so the very first frame already
    // has to show the cut.
    const frames = [arm(), arm(), arm()]
    wear({ outfit: 'coat' })
    await settle()
    return { frames, bare: arm() }
  })
  const covered = [false, true, true]
  expect(seen).toEqual({ frames: [covered, covered, covered], bare: [true, true, true] })
})

it('comes back to the same light, however often it changes', async () => {
  const { first, last, programs } = await stage.page.evaluate(() => {
    const { her, wear, colourAt } = window as unknown as Bench
    const programs: number[] = []
    const pictures: string[] = []
    for (let round = 0; round < 20; round++) {
      for (const lighting of ['soft', 'classic', 'studio']) {
        wear({ lighting })
        colourAt(0.4, 1)
      }
      // Each round ends in studio light, so the pictures of all twenty rounds should be alike.
      pictures.push(her.render(performance.now()).toDataURL())
      programs.push(her.renderer.info.programs!.length)
    }
    return { first: pictures[0], last: pictures.at(-1), programs }
  })
  // Compared to true, so that a failure doesn't print two whole pictures as text.
  expect(last === first).toBe(true)
  // The number of shader programs is the same after each round: sixty changes of light leave no
  // more of them behind than the first three.
  expect(new Set(programs).size).toBe(1)
})

it('shows the colour chosen last, and frees all the others', async () => {
  // Red takes at least 700 ms, so it arrives long after blue was chosen. The wait of 900 ms
  // further down outlasts it, and the late red must not replace the blue.
  await stage.page.route('**/red.png', async (route) => {
    await new Promise((resolve) => setTimeout(resolve, 700))
    await route.continue()
  })
  const seen = await stage.page.evaluate(async (cloth) => {
    const { colourAt, wear, settle, painted, held } = window as unknown as Bench
    const wait = (time: number) => new Promise((resolve) => setTimeout(resolve, time))
    wear({ 'texture:color': 'basic/red' })
    await wait(50)
    wear({ 'texture:color': 'basic/blue' })
    await painted('basic/blue')
    await wait(900)
    await settle()
    const colour = colourAt(...cloth)
    const before = held()
    for (let change = 0; change < 30; change++) {
      // Odd changes are blue, so the last, number 29, is too. Changes 0, 10 and 20 leave red time
      // to arrive; the others are followed by the next one at once.
      wear({ 'texture:color': change % 2 ? 'basic/blue' : 'basic/red' })
      if (change % 10 === 0) await wait(900)
      colourAt(...cloth)
    }
    for (let change = 0; change < 10; change++) {
      wear({ outfit: change % 2 ? 'knit' : 'coat' })
      colourAt(...cloth)
      // The pauses grow from 0 to 45 ms, so the changes catch the loading at different moments.
      await wait(change * 5)
    }
    await painted('basic/blue')
    await settle()
    return { colour, before, after: held(), last: colourAt(...cloth) }
  }, CLOTH)
  expect(seen).toMatchObject({ colour: 'blue', last: 'blue', before: { error: 0 } })
  // After forty changes she holds exactly as many textures and geometries as before, so nothing
  // taken off has piled up.
  expect(seen.after).toEqual(seen.before)
  await stage.page.unroute('**/red.png')
})

it('shows a look that was prepared unseen at once', async () => {
  const colours = await stage.page.evaluate(async (cloth) => {
    const { her, colourAt, wear } = window as unknown as Bench
    const look = { ...her.options!.selection, 'texture:color': 'basic/red' }
    // Loads the look without showing it: the reading below still gives the blue left by the test
    // before.
    const prepared = await her.appearance!.prepareSelection(look)
    const before = colourAt(...cloth)
    prepared.commit()
    wear(look as Record<string, string>)
    prepared.dispose()
    // Nothing is awaited after the preparation, so the red can only come from what was loaded
    // then.
    const after = colourAt(...cloth)
    return { before, after }
  }, CLOTH)
  expect(colours).toEqual({ before: 'blue', after: 'red' })
})

it('gets finer textures when she is larger, without a missed frame', async () => {
  const colours = await stage.page.evaluate(async (cloth) => {
    const { her, colourAt } = window as unknown as Bench
    // Not through wear(), which would keep the old choices: an empty selection takes the red off.
    her.options!.select({})
    // Her own colour comes back before the next frame.
    await new Promise((resolve) => setTimeout(resolve))
    await her.resources!.update('balanced', 300, true)
    const colours = [colourAt(...cloth, 300)]
    while (colours.at(-1) !== 'blue') {
      const colour = colourAt(...cloth, 1200)
      // The coarse texture is green and the fine one blue. Each change of colour is noted, so a
      // frame without a texture would show up between the two.
      if (colour !== colours.at(-1)) colours.push(colour)
      await new Promise((resolve) => setTimeout(resolve, 20))
    }
    return colours
  }, CLOTH)
  expect(colours).toEqual(['green', 'blue'])
})

it('keeps what she wears when a colour is missing, and takes it once it is there', async () => {
  const refused = await stage.page.evaluate(async (cloth) => {
    const { her, colourAt, wear, painted } = window as unknown as Bench
    wear({ 'texture:color': 'basic/blue' })
    await painted('basic/blue')
    // Listens before the choice is made, so that the refusal can't be missed.
    const refused = new Promise((resolve) => {
      her.appearance!.onRefusal = ({ id }) => resolve(id)
    })
    wear({ 'texture:color': 'basic/lost' })
    return { id: await refused, worn: her.options!.selection['texture:color'], colour: colourAt(...cloth) }
  }, CLOTH)
  expect(refused).toEqual({ id: 'basic/lost', worn: 'basic/blue', colour: 'blue' })

  const packs = join(lab.folder, 'characters/arm/packs/basic')
  // The missing file is now there with red's picture, so red on the cloth proves that it was
  // fetched again after the refusal.
  await writeFile(join(packs, 'lost.png'), await readFile(join(packs, 'red.png')))
  const colour = await stage.page.evaluate(async (cloth) => {
    const { colourAt, wear, painted } = window as unknown as Bench
    wear({ 'texture:color': 'basic/lost' })
    await painted('basic/lost')
    return colourAt(...cloth)
  }, CLOTH)
  expect(colour).toBe('red')
})

it('holds back only the clothes that could not be fetched', async () => {
  const seen = await stage.page.evaluate(async (cloth) => {
    const { her, wear, colourAt } = window as unknown as Bench
    const ask = () =>
      her.resources!.update('balanced', 1200, true).then(
        () => 'there',
        () => 'refused',
      )
    const answers: string[] = []
    // Torn has to be refused each time, yet must not hold back the coat, which follows right after
    // it twice.
    for (const outfit of ['torn', 'torn', 'coat', 'torn', 'coat']) {
      wear({ outfit })
      answers.push(await ask())
    }
    return { answers, colour: colourAt(...cloth) }
  }, CLOTH)
  expect(seen).toEqual({ answers: ['refused', 'refused', 'there', 'refused', 'there'], colour: 'blue' })
})

it('puts her back into what she wore, and says so, when chosen clothes cannot be fetched', async () => {
  const worn = async () => (await stage.call<MenuCatalogue>('catalogue')).current.outfit
  const before = await worn()
  // At once: the refusal may come before another call from here.
  const chosen = await stage.page.evaluate(() => {
    const { puppy } = window
    puppy.look('outfit', 'torn')
    puppy.look('lighting', 'soft')
    // Read in the same call: the choice shows at once and is taken back only when the fetch has
    // failed.
    return puppy.catalogue()!.current.outfit
  })
  expect(chosen).toBe('torn')
  expect(await stage.until('notice')).toMatchObject({ message: 'This look could not be loaded', user: true })
  expect(await worn()).toBe(before)
})

it('never puts a look on that cannot be fetched whole, and goes on drawing her meanwhile', async () => {
  const worn = async () => (await stage.call<MenuCatalogue>('catalogue')).current.outfit
  const before = await worn()
  expect(await stage.call('wearLook', 'builtin:torn')).toBe(false)
  expect((await stage.messages()).filter(({ type }) => type === 'notice').at(-1)).toMatchObject({
    message: 'That look could not load. Her look is unchanged.',
  })
  expect(await worn()).toBe(before)
  expect(await stage.page.evaluate(() => (window as unknown as Bench).her.resources!.ready)).toBe(true)
  expect(await stage.call('wearLook', 'builtin:coat')).toBe(true)
  expect(await worn()).toBe('coat')
  await stage.call('look', 'outfit', before)
})

it('shapes her by a sculpted expression, and gives her own shape back', async () => {
  const seen = await stage.page.evaluate(async () => {
    const { her, colourAt, wear } = window as unknown as Bench
    // At this height there is nothing to see until the expression lifts her, so any colour means
    // that she is lifted.
    const lifted = () => colourAt(0.4, 1.1) !== 'nothing'
    wear({ expression: 'basic/lift', expressionStrength: '1' })
    while (!her.appearance!.sculpted.active) await new Promise((resolve) => setTimeout(resolve, 20))
    const worn = lifted()
    wear({ 'texture:color': 'basic/red' })
    const kept = lifted()
    wear({ expression: 'neutral' })
    return { worn, kept, after: lifted(), status: her.appearance!.status }
  })
  expect(seen).toEqual({ worn: true, kept: true, after: false, status: '' })
})

it('lets the app keep what she wears, not what could not be loaded', async () => {
  // Chosen first so that there is something to keep: the last selection told to the app has to
  // name this one, not basic/gone.
  await stage.call('look', 'expression', 'neutral')
  await stage.call('look', 'expression', 'basic/gone')
  const kept = async () =>
    (await stage.messages()).flatMap(({ type, selection }) =>
      type === 'look' && selection ? [selection] : [],
    )
  await expect.poll(async () => (await kept()).at(-1)).toMatchObject({ expression: 'neutral' })
})

it('takes the packs asked for last, whichever come first', async () => {
  await stage.page.route('**/index.json?old', async (route) => {
    await new Promise((resolve) => setTimeout(resolve, 300))
    await route.fulfill({ json: { version: 1, packs: [] } })
  })
  const packs = await stage.page.evaluate(async () => {
    const { appearance } = (window as unknown as Bench).her
    const index = '/character/arm/packs/index.json'
    // The empty old index is asked for first but answers at least 300 ms later. Both are awaited,
    // so one pack means that the late answer was ignored.
    await Promise.all([appearance!.loadPacks(`${index}?old`), appearance!.loadPacks(index)])
    return appearance!.packs.length
  })
  expect(packs).toBe(1)
})

it('has the colours of her packs though their surroundings can’t be had', async () => {
  await stage.page.route('**/index.json?none', (route) => route.fulfill({ json: { version: 1, packs: [] } }))
  await stage.page.route('**/sky.bin', (route) => route.abort())
  const { before, after, failed } = await stage.page.evaluate(async () => {
    const { appearance } = (window as unknown as Bench).her
    const index = '/character/arm/packs/index.json'
    const colours = () => appearance!.items.filter(({ kind }) => kind === 'texture').length
    // Empties the list first, so that colours counted afterwards come from the second load, even
    // though that load as a whole fails.
    await appearance!.loadPacks(`${index}?none`)
    const before = colours()
    const failed = await appearance!.loadPacks(index).catch(() => 'failed')
    return { before, after: colours(), failed }
  })
  expect(before).toBe(0)
  expect(after).toBeGreaterThan(0)
  expect(failed).toBe('failed')
})

it('comes in the colours she wore last though each of them is lost on the way at first', async () => {
  // Page source as text, hence the doubled backslash. The first request for each pack or ktx2
  // address is rejected with a TypeError, as fetch does when the network fails, and the second
  // goes through, so only trying again gets her the colour.
  const before = `{
    const load = window.fetch
    const failed = new Set()
    window.fetch = (file, options) => {
      const address = String(file.url ?? file)
      if (!/packs|\\.ktx2/.test(address) || failed.has(address)) return load(file, options)
      failed.add(address)
      return Promise.reject(new TypeError('Load failed'))
    }
  }`
  const shaky = await lab.stage({
    character: 'arm',
    before,
    query: { look: '{"texture:color":"basic/red"}' },
  })
  const ready = (await shaky.until('ready')) as unknown as { catalogue: MenuCatalogue }
  // The colour has to be on by the time she reports ready, not some time later.
  expect(ready.catalogue.current).toMatchObject({ 'texture:color': 'basic/red' })
  await shaky.close()
})

it('comes without the clothes she wore last when neither they nor the stores answer, and puts them on later', async () => {
  // Requests for the coat and the stores hang without an answer until answerAll(), which first
  // lets new ones pass and then sends off those held.
  const before = `{
    const load = window.fetch
    const held = []
    let isSilent = true
    window.answerAll = () => {
      isSilent = false
      held.splice(0).forEach((go) => go())
    }
    window.fetch = (file, options) =>
      isSilent && /coat\\.bin|host\\/store/.test(file.url ?? file)
        ? new Promise((resolve) => held.push(() => resolve(load(file, options))))
        : load(file, options)
  }`
  const late = await lab.stage({ character: 'arm', before, query: { look: '{"outfit":"coat"}' } })
  const ready = (await late.until('ready')) as unknown as { catalogue: MenuCatalogue }
  expect(ready.catalogue.current.outfit).not.toBe('coat')
  expect(await late.until('notice')).toMatchObject({
    message: expect.stringContaining('could not be loaded yet'),
    user: true,
  })
  // The app goes on keeping the coat.
  expect((await late.messages()).filter(({ selection }) => selection)).toEqual([])
  // Also when she is asked for something else meanwhile.
  await late.call('look', 'lighting', 'studio')
  // The coat isn't on yet, but what the app is told to keep still names it beside the new light.
  const kept = async () => (await late.messages()).findLast(({ selection }) => selection)
  expect(await kept()).toMatchObject({ selection: { outfit: 'coat', lighting: 'studio' } })
  // Only messages after this point count, as the earlier ones may hold a look too.
  const heard = (await late.messages()).length
  await late.page.evaluate(() => (window as unknown as { answerAll(): void }).answerAll())
  await expect
    .poll(async () => (await late.messages()).slice(heard).map(({ type }) => type))
    .toContain('look')
  await late.call('visible', true)
  await expect
    .poll(async () => (await late.call<MenuCatalogue>('catalogue')).current)
    .toMatchObject({ outfit: 'coat', lighting: 'studio' })
  await late.close()
})
