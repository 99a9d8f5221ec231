/*
 * Measures where she lies in the picture while she is tapped, posed, called or danced with, and
 * checks that the view keeps her in it without jumps. Positions on the screen are set against
 * `currentView`: less its corner and divided by its size, 0 to 1 is inside the picture, and
 * `her.width / w` is the zoom. The first tests share one stage and run in order, so what one
 * changes there has to be put back or set anew by the next. The later ones on a puppy open and
 * close stages of their own. Time is moved on by `simulation.run`, whose callback sees the steps
 * in between.
 */
import { afterAll, beforeAll, describe, expect, it } from 'vitest'
import { regionFor } from '../src/stage/body-regions'
import { landmarks } from '../src/stage/landmarks'
import { simulatedClock } from './browser/simulation'
import { Lab, type Stage } from './browser/stage'

let lab: Lab
let stage: Stage
// Loading her once saves time, at the price that the tests below share her state.
beforeAll(async () => {
  lab = await Lab.open()
  stage = await lab.stage({ character: 'sarah', width: 390, height: 844, before: await simulatedClock() })
  await stage.until('ready')
  await stage.page.evaluate(async () => {
    window.puppy.visible(true)
    window.puppy.naps(false)
    await window.simulation.run(500)
  })
})
// The lab may be missing if it failed to open; then that first error is the one to see.
afterAll(() => lab?.close())

/** The middles of her parts between two bones, and what a tap there is, from the front and from behind. */
const PARTS = [
  ['spine_01.x', 'spine_03.x', 'belly', 'back'],
  ['spine_05.x', 'neck.x', 'chest', 'chest'],
  ['head.x', 'c_eye.l', 'head', 'head'],
  ['c_thigh_twist.l', 'c_leg_stretch.l', 'thigh l', 'thigh l'],
  ['c_leg_stretch.r', 'foot.r', 'calf r', 'calf r'],
  ['foot.l', 'toes_01.l', 'foot l', 'foot l'],
  ['c_arm_twist.l', 'c_arm_stretch.l', 'upperArm l', 'upperArm l'],
  ['c_forearm_stretch.r', 'hand.r', 'forearm r', 'forearm r'],
  ['hand.l', 'middle1.l', 'hand l', 'hand l'],
] as const

describe('a tap', () => {
  // The last number is the column of `PARTS` to expect: from behind, the belly becomes the back,
  // while the other parts keep their names.
  it.each([
    ['the front', 0, 2],
    ['behind', Math.PI, 3],
  ] as const)('on the middle of a body part is on that part, from %s', async (_, yaw, column) => {
    const { bones, hits } = await stage.page.evaluate(
      async ([turn, parts]) => {
        const her = window.character
        her.setOrbit({ yaw: turn, pitch: 0 })
        const bones = her.bonePositions()
        // Takes the middle between two bones to the screen and asks what a tap there hits, so the
        // test needs no pixel positions of its own.
        const hits = parts.map(([a, b]) => {
          const [from, to] = [a, b].map((name) => bones.find((bone) => bone.name === name)!.position)
          // The camera's position is copied just to have a vector to fill. The middle is taken
          // axis by axis: heights of 1.0 and 1.4 give 1.2.
          const middle = her.camera.position.clone().fromArray(from!.map((at, axis) => (at + to![axis]) / 2))
          return her.bodyHitAt(her.project(middle))
        })
        // Turned back before leaving, as the next tests use the same stage.
        her.setOrbit({ yaw: 0, pitch: 0 })
        return { bones, hits }
      },
      [yaw, PARTS] as const,
    )
    const body = landmarks(bones)
    // The names are found outside the page from the raw hits. A tap that misses stays empty in its
    // place, so the comparison shows which part it was.
    const found = hits.map((hit) => {
      const part = hit && regionFor(hit, body)
      // Parts in the middle of the body have no side; the filter keeps them as `belly` instead of
      // adding an empty word.
      return part && [part.region, part.side].filter(Boolean).join(' ')
    })
    expect(found).toEqual(PARTS.map((part) => part[column]))
  })
})

describe('the view', () => {
  /** Runs moves of the user one after another, and gives where her head is on the screen after each. */
  async function follow(...moves: [member: string, ...values: unknown[]][]) {
    // The moves are sent as names with their values, because functions can't be handed to the
    // page.
    return stage.page.evaluate(async (asked) => {
      const her = window.character
      const places = []
      for (const [member, ...values] of asked) {
        ;(window.puppy as unknown as Record<string, (...values: unknown[]) => unknown>)[member](...values)
        // Four seconds let her and the view come to rest before the place is noted.
        await window.simulation.run(4000)
        const { x, y, w, h } = her.currentView!
        const head = her.headProjection()!
        // With a view that begins at 0 and is 390 wide, a head at 195 gives 0.5, the middle. A
        // view of 195 on a screen of 390 gives a zoom of 2.
        places.push({
          x: (head.x - x) / w,
          y: (head.y - y) / h,
          zoom: her.width / w,
          changed: window.puppy.viewChanged(),
        })
      }
      return places
    }, moves)
  }

  it('goes to her face wherever it is, and back', async () => {
    // The same call goes to her face and back again, so the third place has to match the first.
    const [sits, close, back] = await follow(['look', 'body', 'Ps004.sit'], ['closeup'], ['closeup'])
    // One decimal allows 0.05 to either side; the way back is held to 0.005.
    expect(close!.x).toBeCloseTo(0.5, 1)
    expect(close!.y).toBeCloseTo(0.5, 1)
    expect(close!.zoom).toBeGreaterThan(1.8 * sits!.zoom)
    expect(back!.zoom).toBeCloseTo(sits!.zoom)
    expect(back!.y).toBeCloseTo(sits!.y)
  })

  it('finds her again after a pan beside her', async () => {
    // Zooms in beside her and then pans far away, starting from a view that doesn't depend on the
    // test before.
    await follow(['resetView'], ['zoom', 4, 0.5, 0.2], ['pan', -5, 5])
    const seen = await stage.page.evaluate(() => {
      const { x, y, w, h } = window.character.currentView!
      // Strictly inside: a point on the very edge doesn't count as seen.
      const inside = (at: { x: number; y: number }) => at.x > x && at.x < x + w && at.y > y && at.y < y + h
      return window.character.bodyPoints().filter(inside).length
    })
    expect(seen).toBeGreaterThan(0)
    // Gives the next test the ordinary view again.
    await follow(['resetView'])
  })

  it('shows her face close in her part of the stage, and moves it when that changes', async () => {
    const faces = await stage.page.evaluate(async () => {
      const { puppy, simulation, character: her } = window
      // Lets a second pass before measuring, so the view has time to follow the change of area or
      // pose.
      const face = async () => {
        await simulation.run(1000)
        const { x, y, w, h } = her.currentView!
        const head = her.headProjection()!
        return { x: (head.x - x) / w, y: (head.y - y) / h, zoom: her.width / w }
      }
      puppy.area(0, 0.1, 1, 0.4)
      puppy.closeup()
      const above = await face()
      puppy.area(0, 0.1, 1, 0.7)
      const lower = await face()
      puppy.look('body', 'Ps004.sit')
      await simulation.run(4000)
      const seated = await face()
      // From here on the pose, the area and the view are put back for the tests that follow.
      puppy.look('body', '')
      await simulation.run(4000)
      puppy.area(0, 0, 1, 1)
      puppy.resetView()
      await simulation.run(1000)
      return { above, lower, seated }
    })
    expect(faces.above.zoom).toBeGreaterThan(2)
    expect(faces.above.x).toBeCloseTo(0.5, 1)
    // The area begins at 0.1 and is 0.4 high, so its middle is at 0.3. With a height of 0.7 the
    // middle is at 0.45, which makes the difference of 0.15 below.
    expect(Math.abs(faces.above.y - 0.3)).toBeLessThan(0.1)
    expect(faces.lower.y - faces.above.y).toBeCloseTo(0.15)
    expect(faces.seated.y).toBeCloseTo(faces.lower.y, 1)
  })

  it('stays close on her face while she gets up from the floor, lies down and sits', async () => {
    const ways = await stage.page.evaluate(async () => {
      const { puppy, simulation, character: her } = window
      const ways: Record<string, { room: number; size: number }> = {}
      /** At the worst moment: how much of the screen is free beside her head, and how much of its width that fills. */
      const watch = async (name: string, ms: number) => {
        // Both begin at 1, more than a head inside the picture can leave or fill, so the first
        // step already replaces them.
        const least = { room: 1, size: 1 }
        ways[name] = least
        // Each step is looked at, because a head that is cut off for a moment would be back in
        // place by the end.
        await simulation.run(ms, () => {
          const { x, y, w, h } = her.currentView!
          const head = her.headProjection()!
          const { radius } = head
          // The smaller of the two free edges, as a part of the width. A head of radius 30 in the
          // middle of a view 100 wide leaves 0.2 and fills 0.6; one that is cut gives a negative
          // number.
          const aside = Math.min(head.x - radius - x, x + w - head.x - radius) / w
          const below = Math.min(head.y - radius - y, y + h - head.y - radius) / h
          least.room = Math.min(least.room, aside, below)
          least.size = Math.min(least.size, (2 * radius) / w)
        })
      }
      puppy.play('nap')
      await simulation.run(8000)
      // The close view begins while she lies, so the whole way up is seen from near.
      puppy.closeup()
      await simulation.run(400)
      await watch('wakes', 32_000)
      puppy.play('nap')
      await watch('lies down', 8000)
      puppy.stop()
      await simulation.run(1000)
      puppy.look('body', 'Ps004.sit')
      await watch('sits', 4000)
      puppy.look('body', '')
      await watch('stands up', 4000)
      puppy.resetView()
      await simulation.run(1000)
      return ways
    })
    for (const [way, { room, size }] of Object.entries(ways)) {
      // While she leans to the viewer her head may come near the edge: all of it is seen.
      expect(room, way).toBeGreaterThan(0)
      // Room alone could be had by going far away. Her head has to fill over half of the width at
      // the same time.
      expect(size, way).toBeGreaterThan(0.5)
    }
  })

  it('never jumps: not when she moves, sits or dances, nor when her part of the stage changes', async () => {
    const steps = await stage.page.evaluate(async () => {
      const { puppy, simulation, character: her } = window
      const largest: Record<string, number> = {}
      const watch = async (name: string, ms: number) => {
        // Taken before the first step, so a jump right after the change is counted as well.
        let last = her.currentView!
        largest[name] = 0
        // One picture at a time: a longer run would add up several small moves and look like a
        // jump.
        for (let passed = 0; passed < ms; passed += 1000 / 60) {
          await simulation.run(1000 / 60)
          const { x, y, w } = her.currentView!
          // Compares corner and width, so a sudden zoom counts like a sudden shift. Moving 39 in a
          // view 390 wide is a step of 0.1.
          const step = Math.max(Math.abs(x - last.x), Math.abs(y - last.y), Math.abs(w - last.w))
          largest[name] = Math.max(largest[name], step / w)
          last = her.currentView!
        }
      }
      puppy.area(0, 0.1, 0.85, 0.5)
      await watch('area', 1000)
      for (const pose of ['Ps007.stand', 'Ps009.crawl', 'Ps001.heart']) {
        puppy.look('body', pose)
        await watch(pose, 3000)
      }
      puppy.turn(0.8, 0.2)
      await watch('after a turn', 1500)
      puppy.resetView()
      await watch('reset', 1500)
      return largest
    })
    // The same bound for all of the ways; the crawl has a stricter one of its own below.
    for (const [name, step] of Object.entries(steps)) expect(step, name).toBeLessThan(0.25)
    expect(steps['Ps009.crawl']).toBeLessThan(0.05)
  })
})

it('shows her as large as she stands there when the phone is turned while she dances', async () => {
  const upright = { width: 390, height: 844, area: [0, 0.08, 1, 0.64] } as const
  const across = { width: 844, height: 390, area: [0, 0.17, 0.48, 0.83] } as const
  // Gives her zoom on a screen of this shape, with the part of the stage that goes with it.
  const sizeIn = async (screen: typeof upright | typeof across) => {
    await stage.page.setViewportSize(screen)
    return stage.page.evaluate(async ({ width, area }) => {
      const { puppy, simulation, character: her } = window
      // The page learns of the new size a little later. Measuring before that would mix the old
      // width with the new area.
      while (her.width !== width) await simulation.run(16)
      const [x, y, w, h] = area
      puppy.area(x, y, w, h)
      await simulation.run(3000)
      return her.width / her.currentView!.w
    }, screen)
  }
  // One after the other, as both change the same page.
  const standing = [await sizeIn(upright), await sizeIn(across)]
  await stage.call('play', 'hip-hop-dance', true)
  const dancing = [await sizeIn(upright), await sizeIn(across)]
  await stage.call('stop')
  // Brings back the upright screen, which the next tests count on.
  await sizeIn(upright)
  // Compared with her standing on the same screen, so only the dance can make the difference: 0.05
  // at most.
  for (const [turn, size] of dancing.entries()) expect(size / standing[turn]!).toBeCloseTo(1, 1)
})

it('has her in her place after a call that began in the middle of a backflip', async () => {
  const [first, last] = await stage.page.evaluate(async () => {
    const { puppy, simulation, character: her } = window
    puppy.turn(1.2, 0)
    puppy.play('backflip')
    // Stops in the middle of the clip, so the call begins while she is in the air or turned over.
    await simulation.run(1400)
    puppy.bust(true, 0)
    await simulation.run(6000)
    puppy.bust(false, 0)
    await simulation.run(400)
    // Noted soon after the call and again a second later. If the view were still on its way the
    // two would differ.
    const first = her.currentView!
    await simulation.run(1000)
    const last = her.currentView!
    puppy.resetView()
    await simulation.run(1000)
    return [first, last]
  })
  // No decimals means less than half a unit of difference.
  for (const side of ['x', 'y', 'w'] as const) expect(first![side]).toBeCloseTo(last![side], 0)
})

it('goes down with her in a call: her face stays where it is while she sits down on the floor', async () => {
  const lowered = await stage.page.evaluate(async () => {
    const { puppy, simulation, character: her } = window
    // 0 is the top of the picture and 1 its lower edge, so a larger number means that her face has
    // sunk.
    const height = () => (her.headProjection()!.y - her.currentView!.y) / her.currentView!.h
    puppy.bust(true, 0)
    puppy.area(0, 0.08, 1, 0.68)
    await simulation.run(1000)
    const standing = height()
    let lowest = 0
    await simulation.hold(puppy.pose('cross-legged'))
    // Keeps the lowest place on the way, since the view may catch up with her by the end.
    await simulation.run(4000, () => {
      lowest = Math.max(lowest, height())
    })
    puppy.look('body', '')
    await simulation.run(4000)
    puppy.bust(false, 0)
    return lowest - standing
  })
  // She goes down to the floor, yet in the picture her face may sink by no more than 15 hundredths
  // of its height.
  expect(lowered).toBeLessThan(0.15)
})

it('keeps her in the middle in a call when she stands up beside where she stood', async () => {
  const middle = await stage.page.evaluate(async () => {
    const { puppy, simulation, character: her } = window
    puppy.bust(true, 0)
    puppy.area(0, 0.08, 1, 0.68)
    puppy.look('body', 'Ps007.stand')
    await simulation.run(6000)
    const { x, w } = her.currentView!
    // Measured while she stands in that pose; afterwards she is sent back and the call is ended.
    const middle = (her.headProjection()!.x - x) / w
    puppy.look('body', '')
    await simulation.run(4000)
    puppy.bust(false, 0)
    return middle
  })
  expect(Math.abs(middle - 0.5)).toBeLessThan(0.05)
})

it('shows all of her in a pose and on the way there, as large as that allows', async () => {
  const seen = await stage.page.evaluate(async () => {
    const { puppy, simulation, character: her } = window
    const look = () => {
      // The bounds of what is drawn of her, so hair, clothes and fingertips count and not just her
      // joints.
      const { left, right, top, bottom } = her.options!.visiblePoints(true, true).tight!
      const { x, y, w, h } = her.currentView!
      return {
        left: (left - x) / w,
        right: (right - x) / w,
        top: (top - y) / h,
        bottom: (bottom - y) / h,
        size: her.width / w,
      }
    }
    // The tests before leave a smaller part of the stage behind, so the whole of it is set here.
    puppy.area(0, 0, 1, 1)
    await simulation.run(1000)
    const ways = []
    for (const pose of ['cross-legged', 'star-jump', 'arms-crossed', 'disco']) {
      await simulation.hold(puppy.pose(pose))
      // One entry for each step, the last of which is the pose at rest.
      const way: ReturnType<typeof look>[] = []
      await simulation.run(7000, () => way.push(look()))
      ways.push(way)
    }
    return ways
  })
  // On the way a fingertip that swings may leave the picture for a moment.
  const most = { onTheWay: 0.03, inThePose: 0.02 }
  for (const way of seen) {
    way.forEach(({ left, right, top, bottom }, frame) => {
      // The last entry is held to the stricter bound, the ones before it to the looser.
      const beyond = frame < way.length - 1 ? most.onTheWay : most.inThePose
      // The greatest overhang on the four sides. A left edge at -0.01 gives 0.01; if all of her is
      // inside the number is negative.
      expect(Math.max(-left, -top, right - 1, bottom - 1)).toBeLessThan(beyond)
    })
  }
  // One that only goes where it is to stay doesn't leave it at all.
  expect(Math.min(...seen[3]!.map(({ left }) => left))).toBeGreaterThan(0)
  // The star jump, at rest: she has to fill over eight tenths of the width, so staying far away
  // isn't a way to pass.
  const jumps = seen[1]!.at(-1)!
  expect(jumps.right - jumps.left).toBeGreaterThan(0.8)
  // The picture hardly goes away from her to come back, and has her in its middle.
  for (const way of seen) {
    const sizes = way.map(({ size }) => size)
    // Compared with the smaller of first and last, so a pose that needs a wider view isn't counted
    // as a fault, but a detour beyond both is.
    expect(Math.min(...sizes)).toBeGreaterThan(0.7 * Math.min(sizes[0]!, sizes.at(-1)!))
    const { left, right } = way.at(-1)!
    // The middle of her bounds, not of her head, may lie a tenth beside that of the picture.
    expect(Math.abs((left + right) / 2 - 0.5)).toBeLessThan(0.1)
  }
})

it('makes room for the rifle that comes while she gets up with it', async () => {
  const beyond = await stage.page.evaluate(async () => {
    const { puppy, simulation, character: her } = window
    puppy.look('body', 'Ps004.sit')
    await simulation.run(5000)
    // Asked for while she sits, so that getting up and taking the rifle happen together.
    puppy.look('prop', 'rifle')
    let most = 0
    await simulation.run(6000, () => {
      const { x, w } = her.currentView!
      // Until it is there, nothing is drawn anew.
      const seen = her.options!.visiblePoints(true, true).tight
      // How far the right edge of what is drawn goes beyond the picture, as a part of its width:
      // 1.04 gives 0.04. Inside, `most` stays at 0.
      if (seen) most = Math.max(most, (seen.right - x) / w - 1)
    })
    puppy.look('prop', '')
    puppy.look('body', '')
    await simulation.run(5000)
    return most
  })
  // Its muzzle may leave the picture for a moment as her hand swings.
  expect(beyond).toBeLessThan(0.06)
})

it('has her in its middle when a clip begins on her way back from a pose', async () => {
  const middles = await stage.page.evaluate(async () => {
    const { puppy, simulation, character: her } = window
    await simulation.hold(puppy.pose('superhero-landing'))
    await simulation.run(6000)
    puppy.letGo()
    // Just 1.2 seconds after she is let go, so the clip begins before a longer way back would be
    // over.
    await simulation.run(1200)
    puppy.play('listening-gesture')
    await simulation.run(4500)
    const { x, w } = her.currentView!
    return her.bodyPoints().map((point) => (point.x - x) / w)
  })
  // Halfway between the outermost points: 0.2 and 0.7 give 0.45, which is 0.05 beside the middle.
  expect(Math.abs((Math.min(...middles) + Math.max(...middles)) / 2 - 0.5)).toBeLessThan(0.1)
})

it('keeps a long animal near while it is turned, and puts it where it was afterwards', async () => {
  const puppy = await lab.stage({ width: 390, height: 560, before: await simulatedClock() })
  await puppy.until('ready')
  const seen = await puppy.page.evaluate(async () => {
    const { puppy, simulation, character: her } = window
    puppy.visible(true)
    const look = async () => {
      await simulation.run(2500)
      // The radius of the head in pixels of the screen, since a view half as wide shows it twice
      // as large.
      return { size: (her.headProjection()!.radius * her.width) / her.currentView!.w, view: her.currentView }
    }
    const before = await look()
    // Ten small turns with a little time between them, as a finger makes them, 0.8 in all.
    for (let turns = 0; turns < 10; turns++) {
      puppy.turn(0.08, 0)
      await simulation.run(30)
    }
    const aside = await look()
    puppy.turn(0.7, 0)
    await look()
    // After a further turn the view is reset, and the last look shows whether it finds its first
    // place again.
    puppy.resetView()
    return { before, aside, after: await look() }
  })
  expect(seen.aside.size).toBeGreaterThan(0.7 * seen.before.size)
  // To half a pixel: she breathes meanwhile.
  for (const side of ['x', 'y', 'w'] as const)
    expect(seen.after.view![side]).toBeCloseTo(seen.before.view![side], 0)
  await puppy.close()
})

it('keeps all of a turned puppy that shakes himself and dances, and never jumps when a finger turns him meanwhile', async () => {
  const puppy = await lab.stage({ width: 390, height: 844, before: await simulatedClock() })
  await puppy.until('ready')
  const seen = await puppy.page.evaluate(async () => {
    const { puppy, simulation, character: her } = window
    puppy.visible(true)
    puppy.turn(-1.05, 0)
    puppy.play('formal-bow')
    await simulation.run(4500)
    puppy.play('shake-off')
    let cut = 0
    // Counts the steps in which any of his body points is beside the picture, left or right.
    const seePaws = () => {
      const { x, w } = her.currentView!
      const joints = her.bodyPoints().map((joint) => (joint.x - x) / w)
      if (Math.min(...joints) < 0 || Math.max(...joints) > 1) cut++
    }
    await simulation.run(1900, seePaws)
    puppy.play('hip-hop-dance')
    await simulation.run(3000, seePaws)
    // The last view is kept across the five turns, so a jump between one turn and the next is seen
    // too.
    let [last, step] = [her.currentView!, 0]
    for (let turns = 0; turns < 5; turns++) {
      puppy.turn(0.02, 0)
      await simulation.run(30, () => {
        const view = her.currentView!
        step = Math.max(step, Math.abs(view.x - last.x) / view.w)
        last = view
      })
    }
    return { cut, step }
  })
  // Not a single step may cut him off, neither in the shake nor in the dance that follows it.
  expect(seen.cut).toBe(0)
  expect(seen.step).toBeLessThan(0.05)
  await puppy.close()
})

it('keeps her size in a trick that begins while she is on her way back from another', async () => {
  const puppy = await lab.stage({ width: 390, height: 844, before: await simulatedClock() })
  await puppy.until('ready')
  const widths = await puppy.page.evaluate(async () => {
    const { puppy, simulation, character: her } = window
    puppy.visible(true)
    await simulation.run(2000)
    // The width of the view at rest comes first; the widths within the two clips are held against
    // it.
    const seen = [her.currentView!.w]
    for (const clip of ['listening-gesture', 'finger-wag-no']) {
      puppy.play(clip)
      await simulation.run(1500)
      seen.push(her.currentView!.w)
      puppy.stop()
      // Too short to be back at rest, so the second clip begins on the way.
      await simulation.run(300)
    }
    return seen
  })
  // The view may be less than half a unit wider or narrower than at rest.
  for (const width of widths) expect(width).toBeCloseTo(widths[0]!, 0)
  await puppy.close()
})

it('goes on from where it was when a puppy gets up again before he lies', async () => {
  const puppy = await lab.stage({ width: 390, height: 844, before: await simulatedClock() })
  await puppy.until('ready')
  const step = await puppy.page.evaluate(async () => {
    const { puppy, simulation, character: her } = window
    puppy.visible(true)
    await simulation.run(2000)
    puppy.play('nap')
    await simulation.run(1250)
    // Ends the nap after 1.25 seconds, on the way down. The view is noted before the clock goes
    // on, so the very first step of the return counts.
    puppy.stop()
    let last = her.currentView!
    let largest = 0
    await simulation.run(1000, () => {
      const view = her.currentView!
      // Sideways shift and change of width, both as parts of the present width.
      largest = Math.max(largest, Math.abs(view.x - last.x) / view.w, Math.abs(view.w - last.w) / view.w)
      last = view
    })
    return largest
  })
  // In a view 390 wide this allows a little under 6 units in one step.
  expect(step).toBeLessThan(0.015)
  await puppy.close()
})

it('keeps a jumping puppy whole where a wide page leaves no room above him', async () => {
  const puppy = await lab.stage({ width: 600, height: 400, before: await simulatedClock() })
  await puppy.until('ready')
  const lowest = await puppy.page.evaluate(async () => {
    const { puppy, simulation, character: her } = window
    puppy.visible(true)
    await simulation.run(1000)
    puppy.play('happy-jump-female')
    let lowest = 0
    await simulation.run(3000, () => {
      const { y, h } = her.currentView!
      // A larger number is further down, so this finds the lowest point of his body in the whole
      // jump.
      lowest = Math.max(lowest, ...her.bodyPoints().map((point) => (point.y - y) / h))
    })
    return lowest
  })
  // A view that went up with him too far would lose his lowest points: they may be 5 hundredths of
  // the height below the edge at most.
  expect(lowest).toBeLessThan(1.05)
  await puppy.close()
})
