/*
 * Loads a character straight into the page's renderer and compares the pictures that it draws.
 * Each character gets one stage, and its avatar stays on the page's window, where the tests of
 * that group share it. They run in order and pass its state on: the card test leaves her turned,
 * and the last test disposes of her, so a new test has to stand before that one. Functions given
 * to `evaluate` run in the page and see nothing of this module but their arguments.
 */
import { afterAll, beforeAll, describe, expect, it } from 'vitest'
import type { Avatar3D } from '../src/renderer/avatar3d'
import type { ViewRect } from '../src/renderer/view/camera'
import { Lab, type Stage } from './browser/stage'

/** What the tests keep on the page between their steps. */
interface Bench extends Window {
  /**
   * Both members are set by the group's `beforeAll`; the cast to this type checks nothing, so they
   * exist only once that has finished.
   */
  her: Avatar3D
  pixels(view: ViewRect | null, width: number, height: number): Uint8ClampedArray
}

const SIZE = { width: 400, height: 700 }
/** A part of the picture with her face and shoulders in it, at its own pixels. */
const PART = { x: 90, y: 40, w: 240, h: 320 }

let lab: Lab
beforeAll(async () => {
  lab = await Lab.open()
})
afterAll(() => lab?.close())

describe.each(['puppy', 'sarah'])('%s, drawn by herself', (character) => {
  let stage: Stage
  beforeAll(async () => {
    stage = await lab.stage({ character })
    await stage.page.evaluate(
      async ([model, size]) => {
        const bench = window as unknown as Bench
        bench.her = await window.PellitonAvatar3D!.create(size).load(model, {
          resources: true,
          appearanceLibrary: model.replace('model.gltf', 'appearance/library.json'),
        })
        const now = performance.now()
        // Always the same moment, so that two pictures differ only by their rectangle.
        const still = { reduce: true, gaze: { x: 0, y: 0 }, blink: { l: 0, r: 0 } }
        // Draws her and copies the result, scaled to the given size, onto a 2D canvas of its own.
        // The bytes returned are therefore a separate copy, which a later drawing does not change,
        // and two calls can be compared.
        bench.pixels = (view, width, height) => {
          const copy = new OffscreenCanvas(width, height).getContext('2d')!
          copy.drawImage(bench.her.render(now, still, view), 0, 0, width, height)
          return copy.getImageData(0, 0, width, height).data
        }
      },
      [`/character/${character}/model.gltf`, SIZE] as const,
    )
  })
  afterAll(() => stage?.close())

  it('stands whole on a transparent canvas', async () => {
    const { edge, covered } = await stage.page.evaluate(({ width, height }) => {
      const data = (window as unknown as Bench).pixels(null, width, height)
      let edge = 0
      let covered = 0
      for (let at = 0; at < width * height; at++) {
        // Any trace of opacity counts as her, even a faint one. An edge count above zero means
        // that she touches the border and may be cut off.
        if (!data[at * 4 + 3]) continue
        covered++
        const [x, y] = [at % width, Math.floor(at / width)]
        if (x === 0 || y === 0 || x === width - 1 || y === height - 1) edge++
      }
      return { edge, covered: covered / (width * height) }
    }, SIZE)
    expect(edge).toBe(0)
    expect(covered).toBeGreaterThan(0.08)
  })

  it('shows in a part of the picture just what the whole picture shows there', async () => {
    const difference = await stage.page.evaluate(
      ([{ width, height }, part]) => {
        const { pixels } = window as unknown as Bench
        // Both pictures are read at half size, which smooths out small differences in sampling.
        const half = (side: number) => side / 2
        const whole = pixels(null, half(width), half(height))
        const cut = pixels(part, half(part.w), half(part.h))
        let sum = 0
        for (let y = 0; y < half(part.h); y++) {
          for (let at = 0; at < half(part.w) * 4; at++) {
            // Finds the same byte in the whole picture, whose rows are 200 pixels long here. The
            // first byte of the part lies at (20 * 200 + 45) * 4 = 16180.
            const there = ((y + half(part.y)) * half(width) + half(part.x)) * 4 + at
            sum += Math.abs(cut[y * half(part.w) * 4 + at] - whole[there])
          }
        }
        // The mean difference per byte, alpha included, on a scale of 0 to 255.
        return sum / cut.length
      },
      [SIZE, PART] as const,
    )
    expect(difference).toBeLessThan(3)
  })

  it('gives the same card of her face from every side, and then the stage its view back', async () => {
    const { cards, view, orbit } = await stage.page.evaluate((part) => {
      const { her } = window as unknown as Bench
      const cards = [her.snapshot(256)]
      // Turns her away and narrows the view before the second card. It must equal the first, and
      // both settings must still stand after it.
      her.setOrbit({ yaw: 3 })
      her.applyView(part)
      cards.push(her.snapshot(256))
      return { cards, view: her.currentView, orbit: her.orbit }
    }, PART)
    expect(cards[0]).toMatch(/^data:image\/png/)
    // Compared inside the call, so that a failure prints a boolean and not two long data URLs.
    expect(cards[1] === cards[0]).toBe(true)
    expect(view).toMatchObject({ ...PART, pixelWidth: PART.w, pixelHeight: PART.h })
    expect(orbit).toEqual({ yaw: 3, pitch: 0 })
  })

  it('keeps the colours of a plain light in those of a studio', async () => {
    const strengths = await stage.page.evaluate(({ width, height }) => {
      const { her, pixels } = window as unknown as Bench
      const worn = her.options!.selection
      const strengthIn = (lighting: string) => {
        her.options!.select({ ...worn, lighting })
        const data = pixels(null, width / 2, height / 2)
        let [strength, covered] = [0, 0]
        for (let at = 0; at < data.length; at += 4) {
          // Half-transparent pixels at her outline are left out, as their colours are blurred by
          // the blending.
          if (data[at + 3]! < 255) continue
          const channels = [...data.subarray(at, at + 3)]
          strength += Math.max(...channels) - Math.min(...channels)
          covered++
        }
        return strength / covered
      }
      // The first lighting is the measure for the other two: a strength of 45 against 50 gives 0.9
      // and passes, 40 gives 0.8 and does not.
      const [plain, ...studio] = ['classic', 'soft', 'studio'].map(strengthIn)
      // Puts her own selection back for the tests that follow.
      her.options!.select({ ...worn })
      return studio.map((strength) => strength / plain!)
    }, SIZE)
    for (const strength of strengths) expect(strength).toBeGreaterThan(0.8)
  })

  it('looks as before when the graphics card comes back to her', async () => {
    const { before, after, errors } = await stage.page.evaluate(async ({ width, height }) => {
      const { her, pixels } = window as unknown as Bench
      const before = pixels(null, width, height)
      const gl = her.renderer.getContext()
      const context = gl.getExtension('WEBGL_lose_context')!
      context.loseContext()
      // The loss is reported by an event of its own, which has to arrive before the context can be
      // restored.
      await new Promise((resolve) => setTimeout(resolve, 50))
      // Listens before asking for the context, so that the event cannot be missed.
      const back = new Promise((resolve) => her.canvas.addEventListener('webglcontextrestored', resolve))
      context.restoreContext()
      await back
      const light = (data: Uint8ClampedArray) => data.reduce((sum, value) => sum + value, 0)
      const after = light(pixels(null, width, height))
      const errors: number[] = []
      // Each call hands out one error and clears it, so it is asked until none is left.
      for (let error = gl.getError(); error; error = gl.getError()) errors.push(error)
      return {
        before: light(before),
        after,
        errors: errors.filter((error) => error === gl.INVALID_OPERATION),
      }
    }, SIZE)
    // Three digits leave the summed light a difference of less than 0.0005, so textures or
    // materials lost with the context would show.
    expect(after / before).toBeCloseTo(1, 3)
    expect(errors).toEqual([])
  })

  it('is gone for good once disposed, and has no face to give', async () => {
    const left = await stage.page.evaluate(() => {
      const { her } = window as unknown as Bench
      her.dispose()
      // A second call must do no harm.
      her.dispose()
      return { width: her.render(performance.now()).width, card: her.snapshot(64), model: her.model }
    })
    expect(left).toEqual({ width: 1, card: null, model: null })
  })
})
