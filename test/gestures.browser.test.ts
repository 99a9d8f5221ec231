import { setTimeout as wait } from 'node:timers/promises'
import type { CDPSession, Frame, Page } from 'playwright-core'
import { afterAll, beforeAll, expect, it } from 'vitest'
import { unseenCharacter } from './browser/simulation'
import { Lab } from './browser/stage'

let lab: Lab
let phone: Page
let stage: Frame
let screen: CDPSession

beforeAll(async () => {
  lab = await Lab.open()
  phone = await lab.newPage({ viewport: { width: 390, height: 844 }, hasTouch: true })
  await phone.addInitScript(await unseenCharacter())
  await phone.goto(`${lab.host.origin}/?character=sarah`)
  stage = phone.frames()[1]
  for (let tries = 0; tries < 600; tries++) {
    if (await stage.evaluate(() => window.character?.currentView != null).catch(() => false)) break
    await wait(100)
  }
  // What she does by herself now and then would move her head between two looks at it.
  await stage.evaluate(() => window.character.motion!.clips.clear())
  screen = await phone.context().newCDPSession(phone)
  await settled()
})
afterAll(() => lab?.close())

/** A slow display may take any time for them, and what glides moves with each. */
async function frames(count: number): Promise<void> {
  await stage.evaluate(async (frames) => {
    for (let i = 0; i < frames; i++) await new Promise(requestAnimationFrame)
  }, count)
}

/** How she shows once nothing glides any more. */
async function settled() {
  let last = ''
  for (let tries = 0; tries < 100; tries++) {
    const now = await stage.evaluate(() => {
      const { currentView: view, width, height, orbit } = window.character
      const head = window.character.headProjection()!
      const { x, y, w, h } = view!
      return {
        zoom: width / w,
        yaw: Math.round(1000 * orbit.yaw) / 1000 || 0, // A turn back may end a hair from the front, or at -0.
        head: { x: (head.x - x) / w, y: (head.y - y) / h },
        middle: { x: (width / 2 - x) / w, y: (height / 2 - y) / h },
        changed: window.puppy.viewChanged(),
      }
    })
    const text = JSON.stringify(now, (_, value) => (typeof value === 'number' ? value.toFixed(3) : value))
    if (text === last) return now
    last = text
    await frames(30)
  }
  throw new Error(`She never rests: ${last}`)
}

type Finger = readonly [x: number, y: number]

/** Puts fingers down, moves them from one place to another and lifts them. */
async function fingers(from: readonly Finger[], to: readonly Finger[], steps = 10): Promise<void> {
  const send = (type: 'touchStart' | 'touchMove' | 'touchEnd', places: readonly Finger[]) =>
    screen.send('Input.dispatchTouchEvent', { type, touchPoints: places.map(([x, y], id) => ({ x, y, id })) })
  const between = (a: Finger, b: Finger, step: number): Finger => [
    a[0] + ((b[0] - a[0]) * step) / steps,
    a[1] + ((b[1] - a[1]) * step) / steps,
  ]
  await send('touchStart', from)
  for (let step = 1; step <= steps; step++) {
    await send(
      'touchMove',
      from.map((place, index) => between(place, to[index], step)),
    )
  }
  await wait(100) // At rest, so that nothing coasts on.
  await send('touchEnd', [])
}

/** Both clicks are sent at once: a page that is slow to take the first one must not part them. */
async function doubleClick(at: { x: number; y: number }): Promise<void> {
  const [x, y] = [at.x * 390, at.y * 844]
  const clicks = [1, 2].flatMap((clickCount) =>
    (['mousePressed', 'mouseReleased'] as const).map(
      (type) => ({ type, x, y, button: 'left', clickCount }) as const,
    ),
  )
  await Promise.all(clicks.map((event) => screen.send('Input.dispatchMouseEvent', event)))
}

async function say(line: string): Promise<void> {
  await phone.fill('#line', line)
  await phone.press('#line', 'Enter')
}

it('is zoomed, moved, turned and reset by fingers', async () => {
  const whole = await settled()
  const two: Finger[] = [
    [150, 422],
    [240, 422],
  ]
  await fingers(two, [
    [105, 422],
    [285, 422],
  ])
  const close = await settled()
  expect(close.zoom / whole.zoom).toBeCloseTo(2, 1)
  expect(close.changed).toBe(true)
  expect(close.middle.y).toBeCloseTo(0.5 + (whole.middle.y - 0.5) * 2, 1)

  await fingers(two, [
    [210, 422],
    [300, 422],
  ])
  const moved = await settled()
  expect(moved.middle.x - close.middle.x).toBeCloseTo(60 / 390, 1)
  expect(moved.yaw).toBe(0)

  await phone.evaluate(() => document.getElementById('whole')!.click())
  expect((await settled()).zoom).toBeCloseTo(whole.zoom, 1)
  // A quick finger is seen in few places.
  await fingers([[100, 422]], [[200, 422]], 2)
  const turned = await settled()
  // Her near side has gone with the finger, to the right.
  expect(turned.yaw).toBeLessThan(-0.8)
  expect(turned.zoom).toBeCloseTo(whole.zoom, 1)
  await phone.evaluate(() => document.getElementById('whole')!.click())
  expect(await settled()).toMatchObject({ changed: false, yaw: 0 })
})

it('is zoomed, moved and turned by a mouse, and a double click on her face goes there and back', async () => {
  const whole = await settled()
  const drag = async (x: number, button: 'left' | 'right') => {
    await phone.mouse.move(200, 422)
    await phone.mouse.down({ button })
    await phone.mouse.move(200 + x, 422, { steps: 10 })
    await wait(100)
    await phone.mouse.up({ button })
  }
  await phone.mouse.move(195, 422)
  await phone.mouse.wheel(0, -500)
  const close = await settled()
  expect(close.zoom).toBeGreaterThan(1.8 * whole.zoom)
  await drag(-60, 'right')
  const moved = await settled()
  expect(moved.middle.x).toBeLessThan(close.middle.x - 0.1)
  expect(moved.yaw).toBe(0)
  await drag(-60, 'left')
  expect((await settled()).yaw).toBeGreaterThan(0.3)
  await phone.evaluate(() => document.getElementById('whole')!.click())

  const { head } = await settled()
  await doubleClick(head)
  const face = await settled()
  expect(face.zoom).toBeGreaterThan(2 * whole.zoom)
  expect(face.head.x).toBeCloseTo(0.5, 1)
  await doubleClick(face.head)
  expect(await settled()).toMatchObject({ changed: false })
})

it('comes closer in a call, waist-up, and steps back from there when she is told to', async () => {
  const whole = await settled()
  await phone.evaluate(() => document.getElementById('call')!.click())
  const call = await settled()
  expect(call.zoom).toBeGreaterThan(1.2 * whole.zoom)
  expect(call.head.y).toBeLessThan(0.5)

  await say('step back')
  const zoom = () => stage.evaluate(() => window.character.width / window.character.currentView!.w)
  await expect.poll(zoom).toBeLessThan(0.8 * call.zoom)
})

it('goes back from her face for a pose that she is asked for', async () => {
  await phone.evaluate(() => document.getElementById('hang-up')!.click())
  const changed = () => stage.evaluate(() => window.puppy.viewChanged())
  await say('come closer')
  await expect.poll(changed).toBe(true)
  await say('sit on the floor')
  await expect.poll(changed).toBe(false)
})
