/*
 * Loads a generated mannequin in a real browser and checks its poses, clothing and idling there.
 * The measuring runs inside the page on a clock the test advances by hand, and only plain data
 * comes back for the assertions. The steps share one avatar and one clock, so their order matters.
 */
import { join } from 'node:path'
import { afterAll, beforeAll, expect, it } from 'vitest'
import type { Avatar3D } from '../src/renderer/avatar3d'
import { Lab, type Stage } from './browser/stage'
import { makeMannequin } from './fixtures/mannequin'

let lab: Lab
let stage: Stage

beforeAll(async () => {
  lab = await Lab.open((characters) => makeMannequin(join(characters, 'mannequin')))
  stage = await lab.stage({ character: 'mannequin' })
  await stage.until('ready')
})
// `lab` is still unset if opening it failed, hence the optional call.
afterAll(() => lab?.close())

it('sits, kneels, aims and idles on a loaded model, always with her soles or knees on the floor', async () => {
  const seen = await stage.page.evaluate(async () => {
    const avatar: Avatar3D = window.PellitonAvatar3D!.create({ width: 120, height: 180 })
    await avatar.load('/character/mannequin/model.gltf', { pose: 'relaxed' })
    const options = avatar.options!
    const shown = () =>
      ['Skirt', 'Belt', 'Rifle', 'Hat'].filter((name) =>
        options.nodes.get(name)!.every((node) => node.visible),
      )
    // World matrices are refreshed first, as the box is taken from posed vertices; the clone keeps
    // the avatar's own bounds untouched.
    const measure = () => {
      avatar.model!.updateWorldMatrix(true, true)
      const box = avatar.bounds.clone().setFromObject(avatar.model!, true)
      return { floor: box.min.y, top: box.max.y }
    }
    const heights: Record<string, { top: number; floors: number[] }> = {}
    let now = 1000
    // The empty body comes last and gives the standing height that the other two are compared
    // with.
    for (const body of ['Ps004.sit', 'kneel', '']) {
      options.select({ body, playTransitions: false }, now)
      const floors: number[] = []
      for (let step = 0; step <= 8; step++) {
        avatar.prepareMotionFrame(now + 100 * step, false)
        floors.push(measure().floor)
      }
      // Frames reach 800 ms past `now`, so a step of 1000 keeps time running forward.
      now += 1000
      heights[body] = { top: measure().top, floors }
    }
    const before = shown()
    options.select({ outfit: 'belt', accessory: 'hat', prop: 'rifle', body: 'aim' }, now)
    const dressed = shown()
    options.select({}, now)
    const idled = new Set<string | undefined>()
    // Covers 30 seconds in steps of 100 ms, long enough to collect each idle stance expected
    // below.
    for (let step = 0; step < 300; step++) {
      avatar.prepareMotionFrame(now + 100 * step, false)
      idled.add(options.standing?.body)
    }
    avatar.dispose()
    return { heights, before, dressed, idled: [...idled] }
  })

  const { 'Ps004.sit': sitting, kneel, '': standing } = seen.heights
  expect(standing!.top - sitting!.top).toBeGreaterThan(0.3)
  expect(standing!.top - kneel!.top).toBeGreaterThan(0.3)
  for (const { floors } of [sitting!, kneel!, standing!]) {
    // Allows 5 cm either way, so sinking fails as well as floating.
    for (const floor of floors) expect(Math.abs(floor)).toBeLessThan(0.05)
  }
  expect(seen.before).toEqual(['Skirt'])
  expect(seen.dressed).toEqual(['Belt', 'Rifle', 'Hat'])
  expect(new Set(seen.idled)).toEqual(new Set([undefined, 'Ps007.stand', 'Ps010.stand']))
})
