/**
 * Plays each of her clips out of her stance and back at 60 frames a second, and lists its worst moments: what slides
 * under her weight, what leaps or sinks, and shins that meet. Flips and kicks leap by right.
 *
 *   npx tsx test/moves.ts [CLIP...]   after a build
 *   npx tsx test/moves.ts stances     the same for every change from one stance to another
 */
import { Line3, Matrix4, Vector3 } from 'three'
import { simulatedClock } from './browser/simulation'
import { Lab } from './browser/stage'

/** What counts as a fault, metres; movements are between two frames. */
const LIMITS = {
  slides: 0.003,
  leaps: 0.15,
  sinks: 0.02,
  /** Between the middles of her shins. */
  shins: 0.06,
}
/** What lies lower than this bears weight, metres. A knee rests on its flesh, which gives. */
const DOWN = { foot: 0.006, knee: 0.018 }
const FRAME = 1000 / 60 // ms
/** How long she rests before a move, and is watched after it, ms. */
const REST = 4000
const AFTER = 1500

interface Moment {
  /** Of every bone, in the stage's space. */
  readonly bones: readonly Matrix4[]
  /** How fast the floor passes below her, m/s. */
  readonly pace: number
}

interface Fault {
  joint: string
  metres: number
  /** Since the clip was asked for, ms. */
  at: number
  /** In how many frames any joint does it. */
  readonly frames: Set<number>
}

const lab = await Lab.open()
const query = { quality: 'balanced' }
const { page, until, call } = await lab.stage({ character: 'sarah', query, before: await simulatedClock() })
await until('ready', 90)
await call('visible', true)
const rest = await page.evaluate(() =>
  window.character.options!.bones.map(({ name, world }) => ({ name, world: world.elements })),
)
const bones = rest.map(({ name, world }) => ({ name, world: new Matrix4().fromArray(world) }))
const find = (name: string) => bones.findIndex((bone) => bone.name === name)

/** A point that goes along with a bone, given where it is at rest. */
const on = (bone: number, x: number, y: number, z: number) => {
  const from = new Vector3(x, y, z).applyMatrix4(bones[bone].world.clone().invert())
  return (moment: Moment) => from.clone().applyMatrix4(moment.bones[bone])
}
const placeOf = (matrix: Matrix4) => new Vector3().setFromMatrixPosition(matrix)

/** What she stands and kneels on. */
const soles = ['l', 'r'].flatMap((side) => {
  const [foot, toes, knee] = [`foot.${side}`, `toes_01.${side}`, `c_leg_stretch.${side}`].map(find)
  const [ankle, ball, cap] = [foot, toes, knee].map((i) => placeOf(bones[i].world))
  return [
    {
      what: `foot.${side}`,
      down: DOWN.foot,
      points: [
        on(foot, ankle.x, 0, ankle.z - 0.035),
        on(foot, ball.x - 0.03, 0, ball.z),
        on(foot, ball.x + 0.03, 0, ball.z),
        on(toes, ball.x, 0, ball.z + 0.05),
      ],
    },
    { what: `knee.${side}`, down: DOWN.knee, points: [on(knee, cap.x, cap.y, cap.z + 0.05)] },
  ]
})
const shins = ['l', 'r'].map((side) => [find(`c_leg_stretch.${side}`), find(`foot.${side}`)])

const asked = process.argv.slice(2)
if (asked[0] === 'stances') {
  const stances = await page.evaluate(() => window.puppy.catalogue()!.poses.map(({ id }) => id))
  for (const [i, one] of stances.entries()) {
    await record({ stance: one })
    for (const other of stances.slice(i + 1)) {
      report(`${one} to ${other}`, await record({ stance: other }))
      report(`${other} to ${one}`, await record({ stance: one }))
    }
  }
} else {
  const clips = asked.length ? asked : await call<string[]>('clips')
  for (const clip of clips) report(clip, await record({ clip }))
}
await lab.close()

function report(title: string, moments: readonly Moment[]): void {
  for (const [what, { joint, metres, at, frames }] of faultsOf(moments)) {
    const [cm, seconds] = [(metres * 100).toFixed(1), (at / 1000).toFixed(2)]
    console.log(`${title}: ${joint} ${what} ${cm} cm at ${seconds} s (${frames.size} frames)`)
  }
}

/** Lets her come to rest, then has her do it and takes down every frame until a while after. */
async function record(move: { clip?: string; stance?: string }): Promise<Moment[]> {
  const moments = await page.evaluate(
    async ({ clip, stance, FRAME, REST, AFTER }) => {
      const { options, motion } = window.character
      if (clip) await motion!.prepare(clip)
      await window.simulation.run(REST)
      if (clip) window.puppy.play(clip)
      else window.puppy.look('body', stance)
      const moments: { pace: number; bones: number[][] }[] = []
      for (let after = 0; after < AFTER; after += FRAME) {
        await window.simulation.run(FRAME)
        if (motion!.active || options!.transition) after = 0
        moments.push({
          pace: motion!.active?.clip.forwardSpeed ?? 0,
          bones: options!.bones.map(({ node }) => [...node.matrixWorld.elements]),
        })
      }
      return moments
    },
    { ...move, FRAME, REST, AFTER },
  )
  return moments.map(({ pace, bones }) => ({
    pace,
    bones: bones.map((elements) => new Matrix4().fromArray(elements)),
  }))
}

function faultsOf(moments: readonly Moment[]): Map<string, Fault> {
  const faults = new Map<string, Fault>()
  moments.forEach((now, i) => {
    const at = i * FRAME
    const note = (joint: string, what: string, metres: number, limit: number) => {
      if (metres <= limit) return
      const fault = faults.get(what) ?? { joint, metres: 0, at, frames: new Set() }
      faults.set(what, fault)
      fault.frames.add(i)
      if (metres > fault.metres) Object.assign(fault, { joint, metres, at })
    }
    const before = moments[Math.max(0, i - 1)]
    bones.forEach(({ name }, bone) => {
      const place = placeOf(now.bones[bone])
      note(name, 'leaps', place.distanceTo(placeOf(before.bones[bone])), LIMITS.leaps)
      note(name, 'sinks', -place.y, LIMITS.sinks)
    })
    for (const { what, down, points } of soles) {
      const moves = points.flatMap((point) => {
        const [from, to] = [point(before), point(now)]
        if (Math.max(from.y, to.y) > down) return []
        return [Math.hypot(to.x - from.x, to.z - from.z + (now.pace * FRAME) / 1000)]
      })
      // A foot turns about the point that moves least.
      if (moves.length) note(what, 'slides', Math.min(...moves), LIMITS.slides)
    }
    note('shins', 'too near by', LIMITS.shins - between(now), 0)
  })
  return faults
}

/** How near the middles of her shins are to each other. */
function between({ bones }: Moment): number {
  const [left, right] = shins.map(([knee, ankle]) => new Line3(placeOf(bones[knee]), placeOf(bones[ankle])))
  let near = Infinity
  for (let t = 0; t <= 1; t += 0.05) {
    const point = left.at(t, new Vector3())
    near = Math.min(near, point.distanceTo(right.closestPointToPoint(point, true, new Vector3())))
  }
  return near
}
