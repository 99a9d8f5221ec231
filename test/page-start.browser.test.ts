/*
 * Checks how the page starts, with a good character, with broken ones, and with files that are
 * lost on the way. The lab is opened with a folder of characters written for this purpose, and
 * each test has its own stage. Requests are held, dropped or altered by routes; since the stage
 * has loaded once by then, a reload follows to bring the route into play. Most tests move a
 * simulated clock, while files and the browser's database still take real time.
 */
import { cp, mkdir, readFile, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import type { BufferGeometry, Mesh, MeshStandardMaterial } from 'three'
import { afterAll, beforeAll, describe, expect, it } from 'vitest'
import { simulatedClock } from './browser/simulation'
import { Lab } from './browser/stage'

let lab: Lab
beforeAll(async () => {
  lab = await Lab.open(writeCharacters)
})
afterAll(() => lab?.close())

/** The puppy, and some that are broken. */
async function writeCharacters(characters: string): Promise<void> {
  await cp('character/puppy', join(characters, 'puppy'), { recursive: true })
  const folder = async (slug: string, files: Record<string, string>) => {
    await mkdir(join(characters, slug))
    for (const [name, text] of Object.entries(files)) await writeFile(join(characters, slug, name), text)
  }
  // Each folder fails one step later than the one before: a manifest that is cut off, a manifest
  // for another renderer, a model that isn't JSON, and a model that can be read but has a bare
  // node and no mesh.
  await folder('torn', { 'manifest.json': '{"renderer"' })
  await folder('flat', { 'manifest.json': '{"renderer":"2d"}' })
  await folder('hollow', { 'manifest.json': '{"renderer":"3d"}', 'model.gltf': 'a model' })
  const empty = { asset: { version: '2.0' }, scenes: [{ nodes: [0] }], nodes: [{ name: 'head.x' }] }
  await folder('empty', { 'manifest.json': '{"renderer":"3d"}', 'model.gltf': JSON.stringify(empty) })
}

/** What a member gives before she is here, where that is more than nothing. */
const ANSWERS = {
  play: false,
  clips: [],
  express: false,
  feel: null,
  handOff: null,
  catalogue: null,
  look: false,
  newLook: false,
  keepLook: false,
  putBack: false,
  saveLook: false,
  wearLook: false,
  removeLook: false,
  show: false,
  pose: false,
  savePose: false,
  applyPose: false,
  renamePose: false,
  removePose: false,
  discardPose: false,
  previewTalk: 'This character has no such motion',
  tap: '',
  viewChanged: false,
  closeup: false,
  photo: '',
  snapshot: null,
  agentCommand: 'Avatar is still loading',
  bodyCommand: 'The Avatar is not ready.',
}

/** Notes every graphics context that the page opens. */
const KEEP_GRAPHICS = `
  window.graphics = []
  const { getContext } = HTMLCanvasElement.prototype
  HTMLCanvasElement.prototype.getContext = function (...asked) {
    const context = getContext.apply(this, asked)
    if (context instanceof WebGL2RenderingContext) graphics.push(context)
    return context
  }
`

declare global {
  interface Window {
    /**
     * Exists only on a stage that was opened with KEEP_GRAPHICS.
     */
    graphics: WebGL2RenderingContext[]
  }
}

describe('the page', () => {
  it('answers every call before she is here, and shows her only when the app does', async () => {
    const stage = await lab.stage({ before: await simulatedClock() })
    // A promise runs its function at once, so the real resolver has taken this place before
    // anything can call it.
    let letIn = () => {}
    const answered = new Promise<void>((resolve) => {
      letIn = resolve
    })
    // Holds back the answer to these requests, so that she can't arrive while the members are
    // being called.
    await stage.page.route('**/info/*', async (route) => {
      await answered
      await route.continue()
    })
    await stage.page.reload()
    const answers = await stage.page.evaluate(async () => {
      const given: Record<string, unknown> = {}
      // Each member is called with the same "x" and awaited in turn. Whatever it throws or rejects
      // with counts as its answer, by its message.
      for (const [name, member] of Object.entries(window.puppy)) {
        try {
          given[name] = await (member as (...values: unknown[]) => unknown)('x')
        } catch (error) {
          given[name] = (error as Error).message
        }
      }
      // The loop has also called visible with "x". This takes it back, or the check for zero
      // frames below would have no footing.
      window.puppy.visible(false)
      return given
    })
    // The manual has to mention each member of the page, written as its name with an opening
    // bracket.
    const manual = await readFile('docs/app.md', 'utf8')
    for (const name of Object.keys(answers)) expect(manual).toContain(`${name}(`)
    // Members that answer undefined are left out. The rest have to match ANSWERS exactly, so a new
    // member that gives anything else needs its line there.
    expect(Object.fromEntries(Object.entries(answers).filter(([, answer]) => answer !== undefined))).toEqual(
      ANSWERS,
    )

    letIn()
    await stage.until('ready')
    const frames = (ms: number) =>
      stage.page.evaluate(async (time) => {
        // The renderer counts its frames upwards, so the difference is what was drawn in the given
        // stretch of simulated time.
        const { render } = window.character.renderer.info
        const before = render.frame
        await window.simulation.run(time)
        return render.frame - before
      }, ms)
    expect(await frames(2000)).toBe(0)
    await stage.call('visible', true)
    expect(await frames(100)).toBeGreaterThan(0)
    // Hiding her and showing her again must not bring a second "shown"; the list of types below
    // proves that.
    await stage.call('visible', false)
    await stage.call('visible', true)
    await frames(100)
    const types = (await stage.messages())
      .map(({ type }) => type)
      .filter((type) => !['look', 'lipsync', 'opacity', 'notice'].includes(type))
    expect(types.slice(types.indexOf('ready'))).toEqual(['ready', 'shown'])
    await stage.close()
  })

  // A plain string has only to occur somewhere in the message, and a pattern has to match it.
  it.each([
    ['nobody', "The character isn't available (404)"],
    ['torn', /JSON/],
    ['flat', 'The character is not a 3D avatar'],
    ['hollow', /^This character's file is damaged\. .*JSON/],
    ['empty', "This character's file is damaged. There is nothing in it to show."],
  ])(
    'says once what is wrong with the character "%s", and frees what it had of her',
    async (character, message) => {
      const stage = await lab.stage({ character, before: KEEP_GRAPHICS })
      expect((await stage.until('error')).message).toMatch(message)
      // One entry means that the page opened a single WebGL 2 context, and true that it has been
      // given up.
      expect(await stage.page.evaluate(() => window.graphics.map((gl) => gl.isContextLost()))).toEqual([true])
      // Real time, in which a second complaint could still arrive before the messages are counted.
      await wait(200)
      expect(await stage.messages()).toHaveLength(1)
      expect(await stage.call('catalogue')).toBeNull()
      await stage.close()
    },
  )

  it('knows her measures on the next visit, and takes them anew once any of her files has changed', async () => {
    const stage = await lab.stage({ before: await simulatedClock() })
    const height = async () => {
      await stage.until('ready')
      return stage.page.evaluate(() => window.character.bounds.max.y)
    }
    const right = await height()
    await stage.call('visible', true)
    await stage.page.evaluate(() => window.simulation.run(3000))
    // The measures are kept some time after she is shown, so this asks again until there is
    // something to change. The function is sent to the page as text and can use nothing from
    // outside itself.
    await expect.poll(() => stage.page.evaluate(growByOne)).toBe(true)
    await stage.page.reload()
    // A metre too tall: she was built from the kept measures. Had she been measured anew, the
    // change would not show.
    expect(await height()).toBeCloseTo(right + 1)
    await stage.page.route('**/model.gltf', async (route) => {
      const response = await route.fetch()
      // A space after the JSON leaves the model as it was but makes it another file, which is
      // enough for the kept measures not to count.
      await route.fulfill({ response, body: `${await response.text()} ` })
    })
    await stage.page.reload()
    expect(await height()).toBeCloseTo(right)
    await stage.close()
  })

  it('comes without the motions that nobody answers for, and has them as soon as they are there', async () => {
    const stage = await lab.stage({ before: await simulatedClock() })
    // Set after the first load, so it covers the first two requests from the reload on. The third
    // goes through.
    let losses = 2
    await stage.page.route('**/motions/library.json', (route) =>
      losses-- > 0 ? route.abort() : route.continue(),
    )
    await stage.page.reload()
    expect(await stage.until('ready')).toMatchObject({ clips: [], catalogue: { clips: [] } })
    const menu = await stage.page.evaluate(async () => {
      window.puppy.visible(true)
      await window.simulation.run(21_000)
      // Takes the latest "look" message, since earlier ones may still carry a catalogue without
      // clips.
      return window.hostMessages.findLast(({ type }) => type === 'look')?.catalogue
    })
    expect(menu).toMatchObject({ clips: expect.arrayContaining([expect.objectContaining({ id: 'wave' })]) })
    await stage.close()
  })

  it('comes without a picture and a part of her code that are lost, says so once, and has both later', async () => {
    const stage = await lab.stage({ before: await simulatedClock() })
    const lost = /coat\.|late-layers/
    await stage.page.route(lost, (route) => route.abort())
    await stage.page.reload()
    await stage.until('ready')
    // She has come without them by now. From here on a new request for either gets its file.
    await stage.page.unroute(lost)
    // Looks at the narrowest texture on her: a picture of one pixel counts as not painted. Nodes
    // without a material are passed over.
    const has = () =>
      stage.page.evaluate(() => {
        const { character } = window
        let smallest = Number.POSITIVE_INFINITY
        character.model!.traverse((node) => {
          const { map } = (node as Mesh<BufferGeometry, MeshStandardMaterial>).material ?? {}
          if (map) smallest = Math.min(smallest, (map.image as ImageBitmap).width)
        })
        return { poses: character.poseDirector !== null, isPainted: smallest > 1 }
      })
    const before = await has()
    await stage.call('visible', true)
    // Files take their own time, whatever the clock says: she would give up on them.
    for (let second = 0; second < 40; second++) {
      // Forty turns of a simulated second and 50 real milliseconds: 40 s for her, and some two
      // seconds for the files to arrive.
      await stage.page.evaluate(() => window.simulation.run(1000))
      await wait(50)
    }
    const after = await has()
    expect(before).toEqual({ poses: false, isPainted: false })
    expect(after).toEqual({ poses: true, isPainted: true })
    // Two things were lost, but just one message may be meant for the user.
    expect((await stage.messages()).filter(({ user }) => user)).toHaveLength(1)
    await stage.close()
  })

  it('takes no time away from the app for time alone: she naps after a minute with nobody, not at once', async () => {
    const stage = await lab.stage({ before: await simulatedClock() })
    await stage.until('ready')
    const naps = (away: boolean, ms: number) =>
      stage.page.evaluate(
        async ([hidden, time]) => {
          // An own property covers the one the browser provides. It has to be configurable because
          // the next call defines it again, and the event is needed because setting a value sends
          // none.
          Object.defineProperty(document, 'hidden', { value: hidden, configurable: true })
          document.dispatchEvent(new Event('visibilitychange'))
          await window.simulation.run(time)
          return window.hostMessages.some(({ type }) => type === 'napping')
        },
        [away, ms] as const,
      )
    await stage.call('visible', true)
    // A minute hidden brings no nap, and neither do the first 20 s after she is back. Another 60 s
    // in view do, so the hidden time wasn't counted.
    expect(await naps(true, 60_000)).toBe(false)
    expect(await naps(false, 20_000)).toBe(false)
    expect(await naps(false, 60_000)).toBe(true)
    await stage.close()
  })

  it('hardly wakes for a resting character, with reduced motion too', async () => {
    const stage = await lab.stage({ before: await simulatedClock() })
    await stage.page.emulateMedia({ reducedMotion: 'reduce' })
    await stage.until('ready')
    const { draws, callbacks } = await stage.page.evaluate(async () => {
      const { puppy, simulation } = window
      const { render } = window.character.renderer.info
      puppy.visible(true)
      puppy.express('smile')
      // Feelings fade, and then nothing of her moves.
      await simulation.run(20_000)
      // Taken after the smile has faded, so that only the resting state is measured.
      const before = { draws: render.frame, callbacks: simulation.callbacks }
      await simulation.run(10_000)
      return { draws: render.frame - before.draws, callbacks: simulation.callbacks - before.callbacks }
    })
    // 39 to 42 draws in 10 s, about four a second.
    expect(draws).toBeGreaterThan(38)
    expect(draws).toBeLessThan(43)
    // At most two callbacks more than draws, so the page hardly ever wakes without drawing.
    expect(callbacks).toBeLessThan(draws + 3)
    await stage.close()
  })
})

/** Makes her a metre taller in what is kept of her. False as long as nothing is. */
async function growByOne(): Promise<boolean> {
  // Turns a request to the database into a promise.
  const done = <T>(request: IDBRequest<T>) =>
    new Promise<T>((resolve, reject) => {
      request.onsuccess = () => resolve(request.result)
      request.onerror = () => reject(request.error)
    })
  const database = await done(indexedDB.open('avatar'))
  // A transaction ends by itself once no request is left in it. The steps below therefore wait for
  // nothing but its own requests.
  const store = database.transaction('measures', 'readwrite').objectStore('measures')
  const [address] = await done(store.getAllKeys())
  // Nothing is kept yet, and the poll in the test tries again.
  if (!address) return false
  const kept: { measures: Map<string, number[]> } = await done(store.get(address))
  // The fifth number of a box is its top, which the test reads back as bounds.max.y.
  for (const [name, box] of kept.measures) if (name.startsWith('bounds')) box[4] += 1
  await done(store.put(kept, address))
  database.close()
  return true
}
