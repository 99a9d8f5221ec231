/*
 * Checks poses by the heights of bones in the live scene instead of by pictures. The first two
 * tests drive a stage through its calls and run simulated time after each change, since a pose
 * needs time to be reached. The last one types sentences into the desktop page and waits there
 * until she has settled.
 */
import { afterAll, beforeAll, expect, it } from 'vitest'
import { simulatedClock, unseenCharacter } from './browser/simulation'
import { Lab, type Stage } from './browser/stage'

let lab: Lab
beforeAll(async () => {
  lab = await Lab.open()
})
afterAll(() => lab?.close())

/**
 * Without a catalogue this is undefined, which `toBeNull` refuses, so the puppy must have a
 * catalogue whose poses are null.
 */
const menu = (stage: Stage) => stage.page.evaluate(() => window.puppy.catalogue()?.studio.poses)
const live = (stage: Stage, ms: number) => stage.page.evaluate((time) => window.simulation.run(time), ms)
/**
 * Element 13 of a world matrix is its height. Measured from the centre of her head, a raised hand
 * is above zero and a hanging one well below.
 */
const hand = (stage: Stage) =>
  stage.page.evaluate(() => {
    const { options, headCenter } = window.character
    const wrist = options!.bones.find(({ name }) => name === 'hand.r')!.node.matrixWorld.elements[13]
    return wrist - headCenter!.y
  })

async function open(character: string): Promise<Stage> {
  const stage = await lab.stage({ character, before: await simulatedClock() })
  await stage.until('ready', 90)
  await stage.call('visible', true)
  await live(stage, 200)
  return stage
}

it('takes a pose of the library, keeps it, and has it again after a reload', async () => {
  const stage = await open('sarah')
  expect(await stage.call('pose', 'wave')).toBe(true)
  await live(stage, 2500)
  expect(await hand(stage)).toBeGreaterThan(0)
  // Nothing that she does by herself takes her out of it.
  await live(stage, 40_000)
  expect(await hand(stage)).toBeGreaterThan(0)
  expect(await stage.call('savePose', 'Hello')).toBe(true)
  // She has to drop the pose before the reload, and the low hand proves it; the raised hand later
  // can then only come from what was saved.
  await stage.call('letGo')
  await live(stage, 3000)
  expect(await hand(stage)).toBeLessThan(-0.4)
  await stage.close()

  const again = await open('sarah')
  const kept = (await menu(again))!.mine
  // Arrays must match in length too, so exactly one pose of her own was kept for the second stage
  // to find.
  expect(kept).toMatchObject([{ name: 'Hello' }])
  expect(await again.call('applyPose', kept[0].id)).toBe(true)
  await live(again, 2500)
  expect(await hand(again)).toBeGreaterThan(0)
  expect(await menu(again)).toMatchObject({ current: kept[0].id, holding: true })
  await again.close()
})

it('offers none for a puppy', async () => {
  const stage = await open('puppy')
  expect(await menu(stage)).toBeNull()
  expect(await stage.call('pose', 'wave')).toBe(false)
  await stage.close()
})

it('poses her as she is told: on a seat that shows, and with one arm a little higher', async () => {
  const page = await lab.newPage({ viewport: { width: 1000, height: 700 } })
  await page.addInitScript(await unseenCharacter())
  await page.goto(`${lab.host.origin}/desktop/?character=sarah`)
  await page.getByLabel('Tell her what to do').waitFor()
  const tell = async (line: string) => {
    // Clears the last answer, which would otherwise end the wait below before the new sentence was
    // dealt with.
    await page.evaluate(() => document.getElementById('status')!.replaceChildren())
    await page.getByLabel('Tell her what to do').fill(line)
    await page.keyboard.press('Enter')
    // An empty status, or one ending in an ellipsis, means that she is still at work. After that
    // the pose must be held, with no transition running and her feet at rest, or the heights would
    // be read halfway.
    await page.waitForFunction(() => {
      const { poseDirector, options } = window.character
      if (/^$|…$/.test(document.getElementById('status')!.textContent!)) return false
      return poseDirector!.held && !poseDirector!.transition && !options!.footing!.busy()
    })
    return page.evaluate(() => {
      const { model, options } = window.character
      const heightOf = (bone: string) =>
        options!.bones.find(({ name }) => name === bone)!.node.matrixWorld.elements[13]
      const stool = model!.children.find(({ userData }) => userData.poseSupport)
      const seat = stool?.children[0]
      return { hips: heightOf('root.x'), hand: heightOf('hand.l'), seat: seat?.matrixWorld.elements[13] }
    })
  }
  const sitting = await tell('take a seat')
  // One digit allows 0.05 either way, so the seat lies 0.10 to 0.20 below her hip bone. Without a
  // stool the difference is NaN and fails.
  expect(sitting.seat! - sitting.hips).toBeCloseTo(-0.15, 1)
  const raised = await tell('raise your left arm a little')
  // Far enough to be seen, and no wave yet.
  const way = raised.hand - sitting.hand
  expect(way).toBeGreaterThan(0.05)
  expect(way).toBeLessThan(0.22)
  expect(raised.hips).toBeCloseTo(sitting.hips, 2)
  const further = await tell('a bit more')
  // The second step must be about as large as the first: after a rise of 0.12, anything between
  // 0.07 and 0.17 passes.
  expect(Math.abs(further.hand - raised.hand - way)).toBeLessThan(0.05)
  // One undo for each of the two raises, which leaves her seated as after the first sentence.
  await tell('undo')
  const back = await tell('undo')
  // She breathes: her hands rise and fall by a few millimetres.
  expect(Math.abs(back.hand - sitting.hand)).toBeLessThan(0.012)
  expect(back.seat).toBeCloseTo(sitting.seat!, 2)
  await page.close()
})
