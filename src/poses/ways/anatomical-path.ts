import type { Avatar3DOptions } from '../../options/avatar3d-options'
import { onOneClock } from '../../options/avatar3d-pose-transition'
import { footingFor } from '../../options/stance'
import { easedAt, lerp, unit } from '../../skeleton/easing'
import { type FrameSource, type Frames, LASTING, mixFrame, PoseScratch } from '../../skeleton/frames'
import { PACES } from '../../skeleton/paces'
import { perSide, SIDES, type Side } from '../../skeleton/sides'
import { generatedFingers } from '../body/generated-fingers'
import type { JointAngles } from '../body/joint-angles'
import type { BodyVolumes } from '../body/pose-collide'
import { FINGER_SHAPES, type FingerCurls, type HandCurls, PROPPED } from '../body/pose-edit'
import { withStraightToes } from '../body/straight-toes'
import type { PosePath } from '../held-pose'
import { PosedBody } from '../solve/posed-body'
import { type Bends, BentWay } from './bent-way'
import { STRAIGHT, steadyPace, unhurried } from './pace'
import type { Route } from './route'
import { routeBetween } from './route-between'
import { whereSheIs } from './where-she-is'

/** How often on her way it is told what she passes (ms). */
const PASSES = 250

/** Where a pose on her body leads: to angles, or to exactly the frames that she was in before. */
export type Goal = ({ readonly angles: JointAngles } | { readonly frames: Frames }) & {
  readonly fingers?: HandCurls
}

export interface AnatomicalPath extends PosePath {
  /** The pose at an eased part of the way, 0 to 1. Good until the next one. */
  readonly blend: (e: number) => Frames
}

/**
 * From what she shows now to a pose, each joint within its range. She sets out at once; how the way has to bend so
 * that no part of her goes through another is known a little later.
 * @param clear Finds the bends of a way.
 */
export function anatomicalPath(
  options: Avatar3DOptions,
  volumes: BodyVolumes,
  goal: Goal,
  curled: HandCurls,
  clear: (route: Route) => Promise<readonly Bends[]>,
): AnatomicalPath {
  const { body } = volumes
  const from = options.current
  const template = withStraightToes(options.bones, from)
  const angles = body.read(from)
  // Broken off half-way one may be pressed past straight. What she has beyond a human pose is handed over as she goes.
  for (const side of SIDES) angles[side].elbow.flex = Math.max(0, angles[side].elbow.flex)
  const posed = new PosedBody(volumes)
  const to = 'angles' in goal ? whereSheIs(posed, goal.angles, angles) : body.read(goal.frames)
  const curl = fingerBlend(options, curled, goal.fingers ?? {})
  const target = curl('angles' in goal ? body.frames(to, template) : goal.frames, 1, LASTING)
  const footing = footingFor(options)
  const stepsTime = (a: JointAngles, b: JointAngles) =>
    PACES.stepRoom * (footing?.stepsTime(body.frames(a, template), body.frames(b, template)) ?? 0)
  const route = routeBetween(posed, angles, to, stepsTime)
  const way = new BentWay(route)
  let passes: readonly Frames[] | null = null
  void clear(route).then((bends) => {
    way.take(bends)
    passes = null
  })
  const scratch = new PoseScratch()
  const onFloor = flatHands(options, template)
  const at = (e: number) => {
    const frames = curl(body.frames(way.at(e), template, scratch), e, scratch)
    return onFloor(frames, (side) => route.leans(e, side), scratch)
  }
  const blend = onOneClock(options.bones, at, from, target, scratch)
  const usual = Math.max(PACES.way.least, route.duration)
  const { pace, duration } = unhurried(
    route.stations.length > 2 ? steadyPace(usual) : STRAIGHT,
    usual,
    route.least,
  )
  const sample = (t: number) => blend(pace.at(unit(t)))
  const count = Math.round(duration / PASSES)
  const passed = (_: unknown, i: number) => {
    const e = pace.at((i + 1) / count)
    const angles = way.around(e, way.shareAt(e))()
    route.settle(angles, e)
    return body.frames(angles, template)
  }
  return {
    from,
    target,
    blend: (e) => sample(easedAt(e)),
    duration,
    passes: () => {
      passes ??= Array.from({ length: count - 1 }, passed)
      return passes
    },
    parts: route.parts.map(({ from: begin, to: end, start, stop, stands }) => ({
      from: pace.when(begin),
      to: pace.when(end),
      start: begin === 0 ? template : body.frames(start, template),
      stop: end === 1 ? target : body.frames(stop, template),
      stands,
    })),
    sample,
  }
}

/** Lays the fingers flat of each hand that she leans on, as far as `leans` has it on the floor (0 to 1). */
function flatHands(
  options: Avatar3DOptions,
  template: Frames,
): (frames: Frames, leans: (side: Side) => number, source: FrameSource) => Frames {
  const flat = perSide((side) => withCurls(options, template, side, PROPPED, LASTING))
  return (frames, leans, source) => {
    let hands = frames
    for (const side of SIDES) {
      const share = leans(side)
      if (share === 0) continue
      hands = hands.map((frame, i) => {
        const lies = flat[side][i]
        return lies === template[i] ? frame : mixFrame(frame, lies, share, source.next())
      })
    }
    return hands
  }
}

/** Five curls, and how far the fingers are parted. */
const PARTS = [0, 1, 2, 3, 4, 5]

/** Curls the fingers of frames a part of the way from how they were to how a pose has them. */
function fingerBlend(
  options: Avatar3DOptions,
  from: HandCurls,
  to: HandCurls,
): (frames: Frames, e: number, source: FrameSource) => Frames {
  return (frames, e, source) => {
    let curled = frames
    for (const side of SIDES) {
      const wanted = to[side]
      if (!wanted) continue
      const start = from[side] ?? FINGER_SHAPES.relaxed
      const curls = PARTS.map((i) => lerp(start[i] ?? 0, wanted[i] ?? 0, e))
      curled = withCurls(options, curled, side, curls as unknown as FingerCurls, source)
    }
    return curled
  }
}

/** The frames with the fingers of one hand curled. On a rig that has no hands to go by they stay as they are. */
function withCurls(...how: Required<Parameters<typeof generatedFingers>>): Frames {
  try {
    return generatedFingers(...how)
  } catch {
    return how[1]
  }
}
