import { Matrix4, type Object3D, Quaternion, Vector3 } from 'three'
import { clamp, lerp, ramp, smoothstep } from '../../skeleton/easing'
import { RestCarrier } from '../rest-carrier'
import type { HangingSpec, SheetSpec } from './clearance-config'
import { limbSwing } from './limb-swing'

const SHAPE = Object.freeze({
  /** Cloth keeps its cut while her thighs and her back lead this steeply down (sines), and not at all below the first. */
  upright: [0.55, 0.85],
  /** Heights at rest: below the first it falls over her knees, above the second it lies on her thighs. Metres. */
  knee: [0.44, 0.54],
  /** From the first height at rest her pelvis carries it, from the second her thighs. Metres. */
  hip: [0.95, 0.83],
  /** About her hips it fits so many times as firmly as it keeps its cut while she stands. */
  fits: 20,
  /** On a folded thigh it lies so many times as near to its line as it hung before it: else it would hover over her lap. */
  near: 0.25,
  /**
   * Before her it comes so near while the thigh leads down less steeply than the first of these, and wholly from the second
   * on (sines): else it stands out from her thighs as she sits up on her heels. Behind her not until they lie almost level:
   * sooner, it would bare her shins.
   */
  slopes: [0.75, 0.55],
  level: [0.55, 0.4],
  /**
   * And once the thigh has swung no faster than this (radians a second) for so long (seconds). Sooner, a thigh on its way
   * up would leave it beneath.
   */
  calm: 1.5,
  settles: 0.6,
  /**
   * Half as far apart lie what goes with her left thigh and what goes with her right, metres. With less, too little of it
   * is left between them, and it spans from knee to knee.
   */
  between: 0.15,
  /** In front of a coat that is open so much less: each of its fronts lies on a thigh of its own, flat to its edge. */
  parted: 0.4,
  /**
   * An open front falls open over a folded thigh: its edge goes so far round her, radians, as much as the thigh is folded by up
   * to one, and less towards her back. From her waist on that sets in over so many metres. With less, the fronts lay over her
   * lap, and what is under them came out between in a wedge.
   */
  opens: 0.65,
  waist: 0.2,
  /**
   * Midway between them it sinks into her lap by so much of how far they take it apart, and is held so much less. With
   * nothing to hold it there it falls behind her shins before she has crossed them, and bares them. What is behind her
   * sinks as well: held up there, her hem came out through her lap.
   */
  sinks: 0.25,
  loose: 0.7,
  /**
   * Above her knees it spans from thigh to thigh, raised by so much of how far it hung before them, while they take it apart
   * by less than between these, metres. Sunk in between them all along, it looked like trousers.
   */
  spans: 0.75,
  sideBySide: [0.4, 0.22],
  /**
   * Cloth is pulled on over the shin, and goes with it, where the thigh leads up more steeply than between these (sines)
   * and the shin falls more steeply than between those. Left free there it flies up as she draws up her knees, and stands
   * open for half a second. Not where she sits on a chair: its hem stood off from her shins and curled. Nor where she kneels:
   * her shins lie level then, folded back under her.
   */
  rises: [0.1, 0.35],
  falls: [0, 0.3],
  /**
   * Lying down she has drawn it on over her shins too, but where they lead up more steeply than between these (sines): there it
   * falls back. Left free it stood open over her thighs as she slept curled up.
   */
  lies: [0.5, 0.2],
  /**
   * There it lies over her leg like a tent: once she rests, what is beside her at rest isn't held but falls to the floor,
   * past her arm. On her way a knee would come out there. The first tells how far beside her middle, the second how far
   * before it, metres.
   */
  flank: [0.06, 0.16],
  front: [0, 0.1],
  /** Only while her hips are low over the floor, between these, metres: as she squats it would slip off her knees. */
  low: [0.24, 0.16],
  /**
   * Behind her it is held only while she sits: she has drawn it in under her. From so far behind her middle to so far
   * before it that changes, metres.
   */
  ahead: 0.15,
  /** Her hems are off the floor while her hips are so high over it, between these, metres. */
  high: [0.6, 0.75],
  /** She sits while both thighs lead down less steeply than between these (sines). */
  seated: [0.75, 0.5],
  /**
   * And, if it ends below her knees, her shins fall more steeply than between these (sines), or her legs are stretched:
   * folded back under her they would be bared.
   */
  beneath: [0.25, 0.55],
  /**
   * What is behind her hangs from her hips to the floor as she squats: her shins fall more steeply than between the first then,
   * and lead back along her thighs by more than between the second (cosines). Drawn in under them it was rolled up in the bends
   * of her knees; with nothing to hold it, its weight drew it off them. From so far behind her middle to so far before it, metres.
   */
  squats: [0.62, 0.78],
  closed: [-0.25, -0.5],
  rear: [0.06, -0.12],
  /** A leg is stretched while its shin leads on along the thigh by more than between these (cosines). */
  stretched: [0.2, 0.6],
  /**
   * With both legs stretched out before her on the floor a skirt is a sheet over them, smoothed to its hem: it doesn't sink in
   * between, where it looked like trousers, and is held so much less there. Its sides lie on the floor along her legs: left to
   * fall there by themselves, they stayed behind and stuck out beside her in a blade.
   */
  taut: 0.2,
  /**
   * It isn't held on a folded leg while her back leads up less steeply than between these (sines): drawn forward as if she
   * sat, it was torn open over her feet as she slept on her side.
   */
  sitsUp: [0.2, 0.7],
  /**
   * Her folded hip leaves over cloth before her and takes some behind: so much of that goes on along her thighs, unless she
   * has smoothed it over her stretched legs.
   */
  slips: 0.5,
  /** And so much falls over her knee: with less it bares the shin below a knee that leads aside. */
  drops: 0.4,
})

interface Thigh {
  /** How far cloth has settled on it, 0 to 1, and how far that has come near, before her and behind her. */
  settled: number
  near: number
  nearBehind: number
  /** How far its cloth goes on along the shin, 0 to 1: if the knee is bent before her or the leg is stretched. */
  onShin: number
  /** How far it is folded from where her pelvis would hold it, radians. */
  folded: number
  /**
   * What has slipped on along it falls over the knee where her shin leaves room for it: so much of how far before her it
   * lies at rest. Not until it has settled: on her way down the knee would come through.
   */
  overKnee: number
  readonly hip: Object3D
  readonly knee: Object3D
  readonly ankle: Object3D
  /** Where it leads at rest. */
  readonly rest: Vector3
  /** And now. */
  readonly line: Vector3
  /** Its knee now, in the model's space, and how it bends there. */
  readonly bent: Vector3
  readonly bend: Quaternion
  /** Its joint now, in the model's space, and how it has swung from where her pelvis would hold it. */
  readonly joint: Vector3
  readonly swing: Quaternion
}

const point = new Vector3()
const left = new Vector3()
const right = new Vector3()
const was = new Vector3()
const hung = new Vector3()
/** What a garment hangs from. */
const waist = new Vector3()
const across = new Vector3()
const UP = new Vector3(0, 1, 0)
const UNTURNED = new Quaternion()
const turn = new Quaternion()

/** Where hanging cloth would be by its cut: under her pelvis while she stands, over her thighs when she folds them. */
export class ClothShape {
  /** How far she stands, 0 to 1. */
  upright = 1
  /** How far she does so on her feet, with her hems off the floor, 0 to 1. */
  stands = 1
  /** How far she lies or leans over, 0 to 1. */
  leans = 0
  /** How far her hips are down on the floor, 0 to 1. */
  low = 0
  private readonly pelvis: RestCarrier
  private readonly thighs: readonly Thigh[]
  /** How far she sits, 0 to 1, and how far with her shins before her. */
  private seated = 0
  private seatedAhead = 0
  /** How far she sits on the floor with both legs stretched out before her, 0 to 1. */
  private smoothed = 0
  /** How far she squats, 0 to 1. */
  private squats = 0
  /** How far what is beside her may fall to the floor, 0 to 1. */
  private falls = 0
  /**
   * How far a skirt hangs from a leg that she has raised without sitting down, 0 to 1: held on it, its hem was drawn up and
   * bared the knee that she kneels on. A leg that swings would come through it, and a coat's front would slide off.
   */
  private hangs = 0
  /** Hangs plumb from her waist what her pelvis would carry: from the model's space as she was loaded to now. */
  private readonly plumb = new Matrix4()

  /**
   * @param fromModel From the model's space to the world, as she is loaded.
   * @param ground The floor's height in the model's space.
   */
  constructor(
    { pelvis, legs }: HangingSpec,
    bones: ReadonlyMap<string, Object3D>,
    fromModel: Matrix4,
    private readonly ground: number,
  ) {
    const toModel = fromModel.clone().invert()
    this.pelvis = new RestCarrier(bones.get(pelvis)!, fromModel)
    this.thighs = [legs.l, legs.r].map((names) => {
      const [hip, knee, ankle] = names.map((name) => bones.get(name)!)
      const rest = lineOf(hip, knee, toModel, new Vector3())
      return {
        settled: 0,
        near: 0,
        nearBehind: 0,
        onShin: 0,
        folded: 0,
        overKnee: 0,
        hip,
        knee,
        ankle,
        rest,
        line: new Vector3(),
        bent: new Vector3(),
        bend: new Quaternion(),
        joint: new Vector3(),
        swing: new Quaternion(),
      }
    })
  }

  /** Until then what is written changes, though she keeps still. */
  get isSettled(): boolean {
    return this.thighs.every(({ settled }) => settled === 1)
  }

  /** From the model's space as she was loaded to now, as her pelvis carries what lies about it. */
  get carried(): Matrix4 {
    return this.pelvis.matrix
  }

  /**
   * @param seconds Since the last time. After endless ones all has settled on her.
   * @param isResting Whether her legs have come to rest.
   */
  update(toModel: Matrix4, seconds: number, isResting: boolean): void {
    this.pelvis.update(toModel)
    const { matrix } = this.pelvis
    across.set(1, 0, 0).transformDirection(matrix)
    let steepest = matrix.elements[5]
    this.leans = 1 - ramp(steepest, SHAPE.sitsUp)
    let seated = 1
    let seatedAhead = 1
    let reaches = 1
    let squats = 1
    let settled = 1
    let lowest = Number.POSITIVE_INFINITY
    for (const thigh of this.thighs) {
      const { hip, knee, ankle, rest, line, joint, swing, bent, bend } = thigh
      joint.setFromMatrixPosition(hip.matrixWorld).applyMatrix4(toModel)
      was.copy(line)
      lineOf(hip, knee, toModel, line)
      const isCalm = line.distanceTo(was) <= SHAPE.calm * seconds
      thigh.settled = clamp(thigh.settled + ((isCalm ? 1 : -1) * seconds) / SHAPE.settles, 0, 1)
      limbSwing(was.copy(rest).transformDirection(matrix), line, across, swing)
      bent.setFromMatrixPosition(knee.matrixWorld).applyMatrix4(toModel)
      thigh.folded = swing.angleTo(UNTURNED)
      limbSwing(line, lineOf(knee, ankle, toModel, was), across, bend)
      const stretched = ramp(was.dot(line), SHAPE.stretched)
      const onShin = Math.max(stretched, ramp(line.y, SHAPE.rises) * ramp(-was.y, SHAPE.falls))
      thigh.onShin = lerp(onShin, ramp(was.y, SHAPE.lies), this.leans)
      squats = Math.min(squats, ramp(-was.y, SHAPE.squats) * ramp(was.dot(line), SHAPE.closed))
      const isBeneath = Math.max(stretched, ramp(-was.y, SHAPE.beneath))
      thigh.overKnee = SHAPE.drops * thigh.folded * smoothstep(thigh.settled) * isBeneath * (1 - thigh.onShin)
      const sits = ramp(-line.y, SHAPE.seated)
      reaches = Math.min(reaches, stretched * sits)
      seated = Math.min(seated, sits)
      seatedAhead = Math.min(seatedAhead, isBeneath * sits)
      settled = Math.min(settled, thigh.settled)
      steepest = Math.min(steepest, -line.y)
      lowest = Math.min(lowest, joint.y)
      const lies = smoothstep(thigh.settled)
      thigh.near = lies * ramp(-line.y, SHAPE.slopes)
      thigh.nearBehind = lies * ramp(-line.y, SHAPE.level)
    }
    this.seated = seated
    this.seatedAhead = seatedAhead
    this.hangs = (1 - seated) * smoothstep(settled)
    this.low = ramp(lowest - this.ground, SHAPE.low)
    this.squats = squats * (1 - this.low)
    this.smoothed = reaches * this.low
    this.falls = isResting ? this.low : 0
    const [low, high] = SHAPE.upright
    this.upright = smoothstep((steepest - low) / (high - low))
    this.stands = this.upright * ramp(lowest - this.ground, SHAPE.high)
  }

  /**
   * Writes where each joint of a sheet would be, in the model's space, and how firmly it is held there, 0 for not at
   * all. Four numbers each.
   */
  write(rest: Float32Array, { hem, held, fitted, open }: SheetSpec, out: Float32Array): void {
    const { upright, plumb, falls } = this
    const { matrix } = this.pelvis
    const [free, close] = fitted
    const heldBehind = hem > SHAPE.knee[1] ? this.seated : this.seatedAhead
    const lying = SHAPE.spans * (1 - SHAPE.near) * Math.min(this.thighs[0].near, this.thighs[1].near)
    const smoothed = open ? 0 : this.smoothed
    const lain = held * (1 - (open ? 0 : this.hangs))
    const sinks = SHAPE.sinks * (1 - smoothed)
    const loose = lerp(SHAPE.loose, SHAPE.taut, smoothed)
    this.hangFrom(close)
    for (let at = 0; at < rest.length; at += 4) {
      let x = rest[at]
      const y = rest[at + 1]
      let z = rest[at + 2]
      const fits = smoothstep((y - free) / (close - free))
      let lies = 0
      // Its fronts fall open: all of it goes round her, its edges farthest.
      if (open && upright < 1) {
        const thigh = this.thighs[x > 0 ? 0 : 1]
        const angle = Math.atan2(x, z)
        const opens =
          SHAPE.opens * (1 - upright) * Math.min(1, thigh.folded) * smoothstep((close - y) / SHAPE.waist)
        const to = angle + opens * (Math.sign(angle) - angle / Math.PI)
        const wide = Math.hypot(x, z)
        x = wide * Math.sin(to)
        z = wide * Math.cos(to)
      }
      hung.set(x, y, z).applyMatrix4(plumb)
      // Where it only hangs, as most of it does while she stands, her pelvis has no say.
      if (upright < 1 || fits > 0) hung.lerp(point.set(x, y, z).applyMatrix4(matrix), fits)
      if (upright < 1) {
        const ahead = smoothstep(0.5 + z / (2 * SHAPE.ahead))
        const apart = open ? SHAPE.between * (1 - SHAPE.parted * ahead) : SHAPE.between
        const onLeft = smoothstep(0.5 + x / (2 * apart))
        // What fits her hips has no way to go: nearer, it would be held within her, and take all below it along.
        const overKnee = this.thighs[0].overKnee * onLeft + this.thighs[1].overKnee * (1 - onLeft)
        const reached = y - (1 - fits) * overKnee * z
        const below = 1 - ramp(reached, SHAPE.knee)
        const midway = 4 * onLeft * (1 - onLeft)
        this.onThigh(0, 1 - fits, below, ahead, z, left)
        this.onThigh(1, 1 - fits, below, ahead, z, right)
        const parted = left.distanceTo(right)
        const spans = lying * (1 - below) * ramp(parted, SHAPE.sideBySide) * Math.max(0, z)
        right.lerp(left, onLeft).y += (spans - sinks * parted) * midway
        const onShin = this.thighs[0].onShin * onLeft + this.thighs[1].onShin * (1 - onLeft)
        point.lerp(right, (1 - upright) * ramp(y, SHAPE.hip))
        point.lerp(hung, this.squats * ramp(z, SHAPE.rear))
        const aside = ramp(Math.abs(x), SHAPE.flank)
        const flank = falls * aside * (1 - ramp(z, SHAPE.front)) * (1 - smoothed)
        if (smoothed) point.y = lerp(point.y, Math.min(point.y, this.ground), smoothed * aside)
        lies =
          (1 - below * (1 - onShin)) *
          (1 - this.leans * (1 - onShin)) *
          (ahead + (1 - ahead) * heldBehind) *
          (1 - loose * midway) *
          (1 - onShin * flank)
      }
      if (upright < 1) hung.lerp(point, 1 - upright)
      out[at] = hung.x
      out[at + 1] = hung.y
      out[at + 2] = hung.z
      out[at + 3] = upright + (1 - upright) * lies * lain + SHAPE.fits * fits
    }
  }

  /** @param height That of her waist at rest, metres. */
  private hangFrom(height: number): void {
    const { matrix } = this.pelvis
    waist.set(0, height, 0).applyMatrix4(matrix)
    turn.setFromUnitVectors(was.set(0, 1, 0).transformDirection(matrix), UP)
    this.plumb.makeRotationFromQuaternion(turn).multiply(matrix).setPosition(0, 0, 0)
    this.plumb.setPosition(waist.sub(was.set(0, height, 0).applyMatrix4(this.plumb)))
  }

  /**
   * Takes the point that her pelvis would carry along with a thigh, but not with its twist.
   * @param lies How much of what has settled there applies to it, 0 to 1.
   * @param below How much it goes with the shin where that carries cloth, 0 to 1.
   * @param ahead How far it counts as before her, 0 to 1, and `z` how far before her middle it lies at rest, metres.
   */
  private onThigh(side: 0 | 1, lies: number, below: number, ahead: number, z: number, out: Vector3): Vector3 {
    const { line, joint, swing, onShin, folded, bent, bend, nearBehind } = this.thighs[side]
    const comes = nearBehind + (this.thighs[side].near - nearBehind) * ahead
    const near = 1 - (1 - SHAPE.near) * comes * lies
    out.copy(point).sub(joint).applyQuaternion(swing)
    const along = out.dot(line)
    out
      .multiplyScalar(near)
      .addScaledVector(line, (1 - near) * along + lies * SHAPE.slips * (1 - this.smoothed) * folded * z)
      .add(joint)
    if (!below || !onShin) return out
    return out.lerp(was.copy(out).sub(bent).applyQuaternion(bend).add(bent), below * onShin)
  }
}

const lineOf = (hip: Object3D, knee: Object3D, toModel: Matrix4, line: Vector3): Vector3 =>
  line
    .setFromMatrixPosition(knee.matrixWorld)
    .sub(point.setFromMatrixPosition(hip.matrixWorld))
    .transformDirection(toModel)
