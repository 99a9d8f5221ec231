/*
 * Makes a folder of characters, puts them on stages in a browser and checks by numbers measured in
 * the page that they breathe, bow, speak, sit and draw without complaint. `beforeAll` prepares the
 * folder and the script that goes into a stage's `before`; `live` then plays the common scene, and
 * an entry of `RULES` goes on with the same page in the state that `live` leaves. Functions given
 * to `page.evaluate` run in the browser, so they take what they need as arguments or from `window`
 * and hand back plain data. Their movement is watched through callbacks of `simulation.run`, so
 * that a short fault between two poses counts too.
 */
import { readFileSync } from 'node:fs'
import { join, resolve } from 'node:path'
import type { Page } from 'playwright-core'
import { PNG } from 'pngjs'
import type { SkinnedMesh } from 'three'
import { afterAll, beforeAll, expect, it } from 'vitest'
import { withViewer } from '../maker/viewer'
import { drawnOnDemand, heldCharacter, herBones, simulatedTime } from './browser/simulation'
import type {} from './browser/skin-probe'
import { Lab } from './browser/stage'
import { makeElsewhere } from './fixtures/made-elsewhere'
import { makeStandIn } from './fixtures/make-stand-in'
import { plainPerson } from './fixtures/other-people'
import { STAND_INS } from './fixtures/stand-ins'

/**
 * Ties `RULES` to the characters that are made: a rule under a name that isn't in `STAND_INS`
 * doesn't compile.
 */
type Id = keyof typeof STAND_INS
/**
 * `Object.keys` gives plain strings, so the cast is needed to look up `STAND_INS` and `RULES` by
 * them.
 */
const IDS = Object.keys(STAND_INS) as Id[]
/**
 * Two rules play this clip. They pass it to `page.evaluate` as an argument, since a function that
 * runs in the page can't see the constants here.
 */
const HIP_CLIP = 'talk-with-left-hand-on-hip'
/**
 * Read once and kept as text, because that goes to the page as an ordinary argument and
 * `puppy.audio` is given it as it is.
 */
const speech = readFileSync(new URL('./fixtures/speech.pcm', import.meta.url)).toString('base64')

let lab: Lab
/**
 * The joined scripts, used again for every stage that this file opens through `lab`.
 */
let before: string

beforeAll(async () => {
  const scripts = [simulatedTime(), heldCharacter(), herBones(), drawnOnDemand()]
  // `Promise.all` keeps the order of the list whichever script is ready first, so they run in the
  // page in that order. The line break keeps the end of one from running into the start of the
  // next.
  before = (await Promise.all(scripts)).join('\n')
  lab = await Lab.open(async (characters) => {
    // One character after another, each in a folder named by its id, which is also the name that
    // `lab.stage` is asked for.
    for (const id of IDS) await makeStandIn(join(characters, id), id, STAND_INS[id])
    const [ours, theirs] = ['two-locks', 'elsewhere'].map((id) => join(characters, id))
    // Has to follow the loop, which fills the folder of `two-locks` that is handed over here. The
    // options make the hard case of the test below: a unit of 0.01 for centimetres, z as the
    // upright axis, and a figure that faces away.
    await makeElsewhere(ours, theirs, { ...plainPerson('mixamorig:'), unit: 0.01, zUp: true, away: true })
  })
})
// If `beforeAll` fails there is no lab yet. The question mark keeps a second error from hiding the
// first.
afterAll(() => lab?.close())

// One test for each id, so a character that fails doesn't keep the others from being tested.
it.each(IDS)('%s stands on the stage, lives, and is who she is', async (character) => {
  const stage = await lab.stage({ character, before, width: 100, height: 160 })
  await stage.until('ready')
  await stage.call('visible', true)

  // The speech goes along as an argument, because `live` is sent to the page without the constants
  // around it.
  const { breath, bow, mouth, seat } = await stage.page.evaluate(live, speech)
  expect(breath).toBeGreaterThan(0.001)
  expect(bow).toBeGreaterThan(0.1)
  expect(mouth).toBeGreaterThan(0.3)
  // One build keeps to a single stance.
  if (character !== 'hugh') expect(seat).toBeLessThan(0.5)
  else expect(seat).toBeGreaterThan(0.9)
  // Most of the order matters here: the rule runs after `live` and before the picture and the
  // complaints are looked at, so whatever it sets off in the page is checked as well. A character
  // without a rule just goes on.
  await RULES[character]?.(stage.page)

  // Three hundredths of 100 by 160 pixels are 480 of 16,000: enough to tell a figure from an empty
  // stage.
  expect(await inkOf(stage.page)).toBeGreaterThan(0.03)
  const told = (await stage.messages()).filter(({ type }) => type === 'warning' || type === 'error')
  // Both lists are compared with an empty one instead of being counted, so a failure prints what
  // was said.
  expect([...told, ...(await complaintsOf(stage.page))]).toEqual([])
  await stage.close()
})

// A turning joint keeps its distance from its parent. The test takes these distances from the
// skeleton at the start and compares them in every step that it watches, then checks by the
// heights of head and hips that the poses were really taken.
it('leads a figure by others through clips, a seat, a pose and a call, though its file is in centimetres, on its back and faces away', async () => {
  const stage = await lab.stage({ character: 'elsewhere', before, width: 100, height: 160 })
  await stage.until('ready')
  await stage.call('visible', true)
  const { heights, torn, steps, posed } = await stage.page.evaluate(async () => {
    const { character, puppy, simulation } = window
    const { bones } = character.options!
    const { head, hips } = character.bones
    // The bones whose parent is a bone of the list too, with their distance from it. A root has no
    // such parent, and a joint that lies on its parent has length 0: both are left out by the test
    // of `length`.
    const limbs = bones.flatMap(({ node, world }) => {
      const above = bones.find((bone) => bone.node === node.parent)
      // A copy serves as a vector to calculate with, as the page function can't import the class.
      const at = node.position.clone()
      // The parent's inverse times the bone's own matrix gives the bone as the parent sees it; the
      // length of that offset is the limb. A parent at height 1.0 and a bone at 0.6 straight below
      // give 0.4.
      const length = above && at.setFromMatrixPosition(above.world.clone().invert().multiply(world)).length()
      return length ? [{ node, length }] : []
    })
    let [torn, steps] = [0, 0]
    // Counts steps, not limbs: a step with three torn limbs adds one to `torn`.
    const watch = () => {
      steps++
      // What is no number is no limb either.
      if (!limbs.every(({ node, length }) => Math.abs(node.position.length() - length) < 0.02)) torn++
    }
    const heights: Record<string, number[]> = {}
    // Element 13 of a matrix stored by columns is the height, so each entry holds head and hips in
    // that order.
    const note = (when: string) => {
      heights[when] = [head!, hips!].map((bone) => bone.matrixWorld.elements[13])
    }
    await simulation.run(1000, watch)
    // The measure for the later entries: bowing, posing and talking are compared with these two
    // heights.
    note('stands')
    puppy.play('formal-bow')
    await simulation.run(1700, watch)
    note('bows')
    puppy.stop()
    puppy.look('body', 'Ps005.sit')
    await simulation.run(4000, watch)
    note('sits')
    let posed: boolean | undefined
    // Isn't awaited here, as the clock would stand still meanwhile. The loop below moves it on by
    // 100 ms at a time until the promise has given its answer.
    void puppy.pose('hands-on-hips').then((done) => {
      posed = done
    })
    while (posed === undefined) await simulation.run(100, watch)
    // Being told that the pose is done isn't the end of the watch: five more seconds show whether
    // she holds it without tearing.
    await simulation.run(5000, watch)
    note('poses')
    puppy.letGo()
    puppy.look('body', '')
    puppy.call(true)
    puppy.level(0.5)
    await simulation.run(4000, watch)
    note('talks')
    return { heights, torn, steps, posed }
  })
  // The fixed runs alone last 15.7 seconds, about 942 steps at 60 Hz. More than 900 shows that
  // `watch` was really called, without which `torn` would be 0 for nothing.
  expect([steps > 900, torn, posed]).toEqual([true, 0, true])
  const [head, hips] = heights.stands
  // Ten centimetres lower than she stood, so a clip that didn't reach her skeleton fails here.
  expect(heights.bows[0]).toBeLessThan(head - 0.1)
  expect(heights.sits[1]).toBeLessThan(0.4)
  // After the seat both have to come back up: head and hips together may be 5 cm off their
  // standing heights.
  for (const upright of [heights.poses, heights.talks])
    expect(Math.hypot(upright[0] - head, upright[1] - hips)).toBeLessThan(0.05)
  expect(await inkOf(stage.page)).toBeGreaterThan(0.03)
  await stage.close()
})

it('draws their skin, clothes and hair where the page measures them', async () => {
  const viewing = { script: resolve('test/browser/skin-probe.ts'), ready: 'compareOwn' }
  // The whole folder of characters is given as the one to view, so a single page can load several
  // of them by their paths.
  await withViewer({ ...viewing, character: join(lab.folder, 'characters') }, async (page) => {
    // Each id comes with the mesh that has to be deformed beyond plain skinning. The other meshes
    // of that model need only lie where they are measured.
    for (const [id, mesh] of [
      ['father', 'Layered_sweater'],
      ['hugh', 'Hair'],
      ['own-legs', 'Skirt'],
      ['own-capsules', 'Skirt'],
    ]) {
      const found = await page.evaluate((id) => window.compareOwn(`/${id}/model.gltf`), id)
      // Without this the comparison could pass on a mesh that nothing but its bones moves.
      expect(found[mesh].deformed, mesh).toBeGreaterThan(50)
      for (const [name, { apart }] of Object.entries(found))
        expect(apart, `${id} ${name}`).toBeLessThan(0.0005)
    }
  })
})

/** Some seconds of hers, in which she breathes (radians), bows, says something (0 to 1) and sits down (metres). */
async function live(speech: string) {
  const { character, puppy, simulation, placeOf } = window
  await simulation.run(1000)
  const { chest, hips } = character.bones
  // The bone's own quaternion changes as she moves, so the comparison needs a copy of it.
  const still = chest!.quaternion.clone()
  let breath = 0
  // The greatest angle on the way counts. At the end of the two seconds she might be back where
  // she began, which would look like no breath at all.
  await simulation.run(2000, () => {
    breath = Math.max(breath, chest!.quaternion.angleTo(still))
  })
  const standing = placeOf('head.x').y
  puppy.play('formal-bow')
  let bow = 0
  // `standing` was taken before the clip, so the result is how far her head came down at the
  // lowest moment: from 1.60 to 1.35 gives 0.25.
  await simulation.run(2500, () => {
    bow = Math.max(bow, standing - placeOf('head.x').y)
  })
  puppy.stop()
  puppy.call(true)
  // `performance.now` counts milliseconds, and the two times given to `audio` are in seconds. The
  // first lies a tenth of a second ahead.
  const now = performance.now() / 1000
  puppy.audio(speech, now + 0.1, now, 'reply')
  puppy.level(0.5)
  let mouth = 0
  await simulation.run(1500, () => {
    // Whichever viseme is the strongest in a step counts, so the check doesn't depend on which
    // sounds the recording holds.
    mouth = Math.max(mouth, ...Object.values(character.visemeWeights))
  })
  // The level and the call are ended before she sits down, so that the seat is measured without
  // them.
  puppy.level(0)
  puppy.call(false)
  puppy.look('body', 'Ps005.sit')
  await simulation.run(2500)
  // Hip height, taken after 2.5 seconds on the way to the seat. The test wants it under 0.5, and
  // over 0.9 for `hugh`.
  const seat = hips!.matrixWorld.elements[13]
  puppy.look('body', '')
  // Time to leave the seat, since a rule may go on with this page right after.
  await simulation.run(2500)
  return { breath, bow, mouth, seat }
}

/** The part of the picture that she takes, by its green: skin and a red dress have as much red as the page. */
async function inkOf(page: Page): Promise<number> {
  // Asks the page for a picture first, so that the screenshot shows her as she is now.
  await page.evaluate(() => window.drawOne())
  const { data } = PNG.sync.read(await page.screenshot())
  // The data holds four bytes a pixel, and the remainder 1 picks green. A skin pixel of 220, 170,
  // 150 counts by its 170; a page of 250, 250, 250 doesn't. The sum is divided by the number of
  // pixels, not of bytes.
  return data.filter((value, i) => i % 4 === 1 && value < 200).length / (data.length / 4)
}

/** What the page has complained of since it opened. */
async function complaintsOf(page: Page): Promise<string[]> {
  // Messages that begin with THREE come from the library and are left out; warnings and errors
  // from elsewhere remain.
  const logged = (await page.consoleMessages())
    .filter((message) => /warning|error/.test(message.type()) && !message.text().startsWith('THREE'))
    // The browser asks for it by itself.
    .filter((message) => !message.location().url.endsWith('/favicon.ico'))
    .map((message) => message.text())
  // Uncaught exceptions are kept apart from the console's messages, so they have to be added.
  return [...logged, ...(await page.pageErrors()).map(String)]
}

/** What only this character has, at work. */
const RULES: Partial<Record<Id, (page: Page) => Promise<void>>> = {
  // Looks at fingers, palm, elbow and colours in one visit to the page, then at the counts left by
  // the fits.
  async father(page) {
    const { curl, palm, bend, colours } = await page.evaluate(async (clip) => {
      const { character, puppy, simulation, placeOf, turnOf } = window
      const { bones, idle } = character.options!
      // `bones` and `idle` are in the same order, so one index finds the joint and its stance.
      const finger = bones.findIndex(({ name }) => name === 'index2.l')
      const curl = bones[finger].node.quaternion.angleTo(idle[finger].q)
      puppy.look('texture:sweater', 'builtin/sweater-navy')
      puppy.play(clip)
      await simulation.run(2500)
      // Halfway from the wrist to the first joint of the middle finger, which stands for the
      // middle of the palm.
      const palm = placeOf('hand.l').lerp(placeOf('middle1.l'), 0.5)
      const sweater = character.model!.getObjectByName('Layered_sweater') as SkinnedMesh
      const { color, position } = sweater.geometry.attributes
      const at = palm.clone()
      let nearest = Number.POSITIVE_INFINITY
      const colours = new Set<string>()
      for (let i = 0; i < position.count; i++) {
        // `getVertexPosition` gives the vertex as bones and morphs have moved it, in the mesh's
        // space; the world matrix brings it to where the palm was measured.
        sweater.getVertexPosition(i, at).applyMatrix4(sweater.matrixWorld)
        nearest = Math.min(nearest, at.distanceTo(palm))
        // Blue alone tells the colours apart. Rounding to two places joins values such as 0.3012
        // and 0.3049, which would else count as two.
        colours.add(color.getZ(i).toFixed(2))
      }
      const [upper, share, fore] = ['c_arm_stretch.l', 'father_elbow_share.l', 'c_forearm_stretch.l'].map(
        turnOf,
      )
      return { curl, palm: nearest, bend: [share.angleTo(upper), share.angleTo(fore)], colours: [...colours] }
    }, HIP_CLIP)
    // His stance has no fingers of its own.
    expect(curl).toBeGreaterThan(0.2)
    // The nearest vertex of the sweater has to be within 7 cm, so the hand rests at the body and
    // not in the air beside it.
    expect(palm).toBeLessThan(0.07)
    expect(bend[0]).toBeGreaterThan(0.5)
    // The joint between upper arm and forearm takes half of the bend: its angles to both may
    // differ by less than 0.0005 radians. The line before makes sure that there is a bend to
    // share.
    expect(bend[0]).toBeCloseTo(bend[1], 3)
    expect(colours).toHaveLength(2)
    const fits = await fitsOf(page)
    expect(fits.vozaShoulderSlope).toBeGreaterThan(10)
    expect(fits.avatarVozaCoverage).toBeGreaterThan(50)
  },

  /** His clips move no fingers; what he says does. */
  async tim(page) {
    // Lets him talk in clips with a text that counts its reasons, and looks for the largest turn
    // of one finger away from the stance he is drawn in.
    const most = await page.evaluate(async (speech) => {
      const { character, puppy, simulation } = window
      const { bones } = character.options!
      const finger = bones.findIndex(({ name }) => name === 'index2.r')
      puppy.talk({ style: 'clips' })
      puppy.call(true)
      const text = 'I have three reasons: it is warm, it is dry, and I like it.'
      puppy.transcript({ id: 'a', role: 'assistant', text, start_ms: 0, end_ms: 3000 })
      const now = performance.now() / 1000
      puppy.audio(speech, now + 0.1, now, 'reply')
      puppy.level(0.5)
      let most = 0
      await simulation.run(3000, () => {
        const { options, motion } = character
        // Steps in which no such clip plays are passed over. If there is none in all three seconds
        // `most` stays 0, and the test fails as it should.
        if (!motion!.active?.untouched) return
        most = Math.max(most, bones[finger].node.quaternion.angleTo(options!.drawn[finger].q))
      })
      puppy.call(false)
      return most
    }, speech)
    expect(most).toBeGreaterThan(0.1)
  },

  async iselda(page) {
    await expectHairWithHead(page)
    await expectSkirtOverThighs(page, 'Short_Skirt')
  },
  async 'ming-mei'(page) {
    await expectHairWithHead(page)
    expect((await fitsOf(page)).avatarMingMeiFit).toBeGreaterThan(10)
  },
  'own-legs': (page) => expectSkirtOverThighs(page, 'Skirt'),

  /** A talking clip moves front legs less than arms. */
  async 'cute-cat'(page) {
    // Follows the weight of the playing clip through two seconds of talk; a step without a clip
    // counts as 0.
    const most = await page.evaluate(async () => {
      const { character, puppy, simulation } = window
      puppy.call(true)
      puppy.level(0.5)
      let most = 0
      await simulation.run(2000, () => {
        most = Math.max(most, character.motion!.active?.weight ?? 0)
      })
      puppy.call(false)
      return most
    })
    // The lower bound shows that a clip played at all, the upper one that it was held back.
    expect(most).toBeGreaterThan(0.1)
    expect(most).toBeLessThan(0.75)
  },

  // The suit has joints of its own under the same names with `suit:` before them. They have to
  // stay within 5 mm of hers.
  async seraphim(page) {
    const apart = await page.evaluate(async (clip) => {
      const { puppy, simulation, placeOf } = window
      let apart = 0
      const watch = () => {
        for (const bone of ['hand.l', 'hand.r', 'thumb3.r'])
          apart = Math.max(apart, placeOf(bone).distanceTo(placeOf(`suit:${bone}`)))
      }
      puppy.play(clip)
      // `apart` keeps the worst distance over the clip, its end and the talk after it, so the
      // changes between them are covered too.
      await simulation.run(1500, watch)
      puppy.stop()
      puppy.call(true)
      puppy.level(0.5)
      await simulation.run(2500, watch)
      puppy.call(false)
      return apart
    }, HIP_CLIP)
    expect(apart).toBeLessThan(0.005)
  },

  async 'two-locks'(page) {
    const sorted = await page.evaluate(async () => {
      const { character, puppy, simulation } = window
      puppy.look('lighting', 'studio')
      await simulation.run(1000)
      const hair = character.model!.getObjectByName('Portrait hair') as SkinnedMesh
      // A vector to calculate with; its first value isn't used.
      const corner = hair.position.clone()
      /** How much nearer the part that is drawn last lies than the one that is drawn first, metres. */
      const order = () => {
        // Triangles are drawn in the order of the index, so its first entries are the hair drawn
        // first. Hair that blends needs the far parts first and the near ones over them.
        const index = hair.geometry.index!
        // The mean depth of the vertices from one place of the index to another. A camera looks
        // along its negative z, so the larger value is the nearer one.
        const depth = (from: number, to: number) => {
          let sum = 0
          for (let i = from; i < to; i++) {
            hair.getVertexPosition(index.getX(i), corner).applyMatrix4(hair.matrixWorld)
            sum += corner.applyMatrix4(character.camera.matrixWorldInverse).z
          }
          return sum / (to - from)
        }
        // Comparing the first tenth with the last leaves out the middle, where near and far lie
        // close together.
        const part = Math.floor(index.count / 10)
        // With a mean of -2.5 for the first part and -2.3 for the last this gives 0.2: right
        // order. A negative result would mean that near hair is drawn before far hair.
        return depth(index.count - part, index.count) - depth(0, part)
      }
      const before = order()
      // Turned so far, other locks are the near ones. An order kept from before would fail the
      // second check.
      puppy.turn(2.5, 0)
      await simulation.run(1500)
      return { visible: hair.visible, before, after: order() }
    })
    expect(sorted.visible).toBe(true)
    expect(sorted.before).toBeGreaterThan(0.1)
    expect(sorted.after).toBeGreaterThan(0.1)
  },

  /** Her hands hang beside thighs that only her bones tell of. */
  async 'no-hips'(page) {
    // Compares the stance as it was made with the one that is drawn. Both lists follow the order
    // of `bones`, so the index of the left hand holds for both.
    const [authored, shown] = await page.evaluate(() => {
      const { idle, drawn, bones } = window.character.options!
      const hand = bones.findIndex(({ name }) => name === 'hand.l')
      return [idle[hand].p.x, drawn[hand].p.x]
    })
    // The hand has to be drawn at least 3 cm further out along x than it was made.
    expect(shown - authored).toBeGreaterThan(0.03)
  },

  /** Without joints to turn, her arms go back by a way of their own. */
  async 'no-feet'(page) {
    const way = await page.evaluate(async () => {
      const { character, puppy, simulation, placeOf } = window
      const director = character.poseDirector!
      puppy.look('body', 'Ps007.stand')
      await simulation.run(2500)
      // Snapshot and hand position belong to the same moment: the first is what she is sent back
      // to, the second is how her return is measured.
      const [there, from] = [director.snapshot(), placeOf('hand.l')]
      puppy.look('body', 'Ps010.stand')
      await simulation.run(2500)
      director.restore(there)
      // Read straight after `restore`, so it is the length of this way back, and the wait below
      // can be made long enough for it.
      const { duration } = director.transition!
      // Then they still come to rest.
      await simulation.run(duration + 1500)
      return { duration, error: director.lastError, off: placeOf('hand.l').distanceTo(from) }
    })
    expect(way.error).toBeNull()
    // A jump or a hurried way would be shorter. That she gets there is the next check: within 3 cm
    // of where the hand was.
    expect(way.duration).toBeGreaterThanOrEqual(1100)
    expect(way.off).toBeLessThan(0.03)
  },
}

/** How much of their meshes was changed to make the clothes fit, by the counts that the fits leave there. */
const fitsOf = (page: Page): Promise<Record<string, number>> =>
  page.evaluate(() => {
    // Adds up the marks by the name of the fit over all meshes: 6 vertices on one and 7 on another
    // give 13. Nodes without geometry add nothing, and a fit that left no mark is missing from the
    // result, so comparing its count fails.
    const counts: Record<string, number> = {}
    window.character.model!.traverse((node) => {
      const marks = (node as SkinnedMesh).geometry?.userData ?? {}
      for (const [fit, mark] of Object.entries(marks))
        counts[fit] = (counts[fit] ?? 0) + (mark.vertices ?? mark.removedTriangles ?? 0)
    })
    return counts
  })

/** Her hair's joints lie beside her head, and go where it looks. */
async function expectHairWithHead(page: Page): Promise<void> {
  // Expresses the first root of the hair in the space of the head before and after a turn. If it
  // follows the head, that place stays the same however far the head goes.
  const { turned, moved } = await page.evaluate(async () => {
    const { character, puppy, simulation, turnOf } = window
    const { head } = character.bones
    const [lock] = character.headAttachments!.roots
    // As she was drawn last: between two pictures her joints are put back.
    const onHead = () =>
      lock.position
        .clone()
        .setFromMatrixPosition(lock.matrixWorld)
        .applyMatrix4(head!.matrixWorld.clone().invert())
    const [before, from] = [onHead(), turnOf('head.x')]
    puppy.turn(0.6, 0)
    await simulation.run(1500)
    const result = { turned: turnOf('head.x').angleTo(from), moved: onHead().distanceTo(before) }
    puppy.turn(-0.6, 0)
    return result
  })
  // Without a real turn of the head the next check would prove nothing. That one allows a single
  // millimetre.
  expect(turned).toBeGreaterThan(0.2)
  expect(moved).toBeLessThan(1e-3)
}

/** Seated, she has the skirt on her lap that hangs from her pelvis alone. */
async function expectSkirtOverThighs(page: Page, name: string): Promise<void> {
  // Measures the skirt twice in the same seat: as the page deforms it, and as its bones alone
  // would have it.
  const covered = await page.evaluate(async (name) => {
    const { character, puppy, simulation, placeOf } = window
    puppy.look('body', 'Ps004.sit')
    await simulation.run(3000)
    const skirt = character.model!.getObjectByName(name) as SkinnedMesh
    // Four places: six and eight tenths of the way from hip to knee on both sides.
    const thighs = ['l', 'r'].flatMap((side) =>
      [0.6, 0.8].map((t) => placeOf(`c_thigh_twist.${side}`).lerp(placeOf(`c_leg_stretch.${side}`), t)),
    )
    const at = skirt.position.clone()
    /** Of places along her thighs, how many have cloth over them. */
    const over = (place: (vertex: number) => void) => {
      // Takes each vertex of the skirt to the world, by whichever way of measuring `place` stands
      // for.
      const cloth = Array.from({ length: skirt.geometry.attributes.position.count }, (_, vertex) => {
        place(vertex)
        return at.applyMatrix4(skirt.matrixWorld).clone()
      })
      // A place is covered if some vertex is within 4 cm of it seen from above and more than 5 cm
      // higher, as the middle of a thigh lies well below its skin.
      return thighs.filter((thigh) =>
        cloth.some(({ x, y, z }) => Math.hypot(x - thigh.x, z - thigh.z) < 0.04 && y > thigh.y + 0.05),
      ).length
    }
    // The mesh's prototype still has the library's own `getVertexPosition`, even where this mesh
    // has been given another. Called on the skirt, it gives plain skinning.
    const plain = Object.getPrototypeOf(skirt) as SkinnedMesh
    return {
      worn: over((vertex) => skirt.getVertexPosition(vertex, at)),
      hanging: over((vertex) => plain.getVertexPosition.call(skirt, vertex, at)),
    }
  }, name)
  // The 0 matters as much as the 4: it shows that the cloth would miss her lap if it weren't moved
  // there.
  expect(covered).toEqual({ worn: 4, hanging: 0 })
}
