/*
 * Checks how she is framed: the camera around her resting box, the rectangle that is drawn, the
 * fit to what she does, and the glide that keeps her on a surface. `framed` builds a partial
 * avatar that the tests change and measure again, so state kept on it carries over from call to
 * call within a test. Expectations mix three measures: metres in the world, pixels of the image,
 * and surface units, which are image pixels times the fit's scale plus its offset.
 */
import { Bone, Box3, Group, Matrix4, PerspectiveCamera, Vector3 } from 'three'
import { describe, expect, it } from 'vitest'
import { bodyAvatar, boneModel, posedBones } from '../../../test/fixtures/body'
import type { Avatar3D } from '../avatar3d'
import { applyView, boxCorner, frameCamera, project, resize, setOrbit, type ViewRect } from './camera'
import { contentView } from './content-fit'
import { faceCrop } from './face-card'
import { layout } from './framing'
import { keepMotionInViewport } from './viewport-follow'

/**
 * Names are checked against the avatar, values are not, so a test can pass objects with just the
 * fields that are read.
 */
type Parts = Partial<Record<keyof Avatar3D, unknown>>

/** As much of a loaded character as framing reads: a box of a standing woman, and a canvas that only has a size. */
function framed(parts: Parts = {}): Avatar3D {
  // `setSize` writes here, which lets a test compare the canvas with the view that was applied.
  const canvas = { width: 0, height: 0 }
  const avatar = {
    width: 780,
    height: 1400,
    canvas,
    renderer: { setSize: (width: number, height: number) => Object.assign(canvas, { width, height }) },
    camera: new PerspectiveCamera(22, 780 / 1400, 0.05, 100),
    root: new Group(),
    orbit: { yaw: 0, pitch: 0 },
    studioDistance: 0,
    restBounds: new Box3(new Vector3(-0.35, 0, -0.2), new Vector3(0.35, 1.72, 0.25)),
    headCenter: new Vector3(0, 1.6, 0),
    headRadius: 0.13,
    bones: { head: null, chest: null, hips: null },
    // Looks the avatar up when called, so it follows a later resize or turn and the fields that
    // `parts` replaced.
    project: (point: Vector3) => project(avatar as Avatar3D, point),
    layout: () => layout(avatar as Avatar3D),
    crownProjection: () => null,
    faceBox: () => null,
    ...parts,
  } as unknown as Avatar3D
  // Comes after `parts` are merged, since the camera has to suit the size and box that the test
  // gave.
  frameCamera(avatar)
  return avatar
}

const corners = ({ restBounds }: Avatar3D) =>
  Array.from({ length: 8 }, (_, index) => boxCorner(restBounds!, index, new Vector3()))

describe('framing her', () => {
  it('keeps every corner of her box in the picture from any side', () => {
    const avatar = framed()
    for (const [width, height] of [
      [780, 1400],
      [1400, 700],
    ] as const) {
      resize(avatar, width, height)
      for (let yaw = -180; yaw <= 180; yaw += 15) {
        // The steepest pitch allowed is 0.44π, about 79.2°, so 79 tests just inside the limit.
        for (const pitch of [-79, -45, 0, 45, 79]) {
          setOrbit(avatar, { yaw: (yaw * Math.PI) / 180, pitch: (pitch * Math.PI) / 180 })
          for (const corner of corners(avatar)) {
            const { x, y } = project(avatar, corner)
            expect(x > 0 && x < avatar.width && y > 0 && y < avatar.height, `${yaw} ${pitch}`).toBe(true)
          }
        }
      }
    }
  })

  it('reads a turn as an angle, and anything else as none', () => {
    const avatar = framed()
    // 270° is folded to -90°, the same direction by the short way, while a pitch of 2 radians is
    // cut to 0.44π, about 1.38.
    setOrbit(avatar, { yaw: 1.5 * Math.PI, pitch: 2 })
    expect(avatar.orbit.yaw).toBeCloseTo(-0.5 * Math.PI)
    expect(avatar.orbit.pitch).toBeCloseTo(0.44 * Math.PI)
    // Unusable values reset the angle to 0 and don't keep the one set just before.
    setOrbit(avatar, { yaw: 'left' as unknown as number, pitch: Number.NaN })
    expect(avatar.orbit).toEqual({ yaw: 0, pitch: 0 })
  })

  it.each<[string, ViewRect | null, object]>([
    ['no rectangle', null, { x: 0, y: 0, w: 780, h: 1400, pixelWidth: 780, pixelHeight: 1400 }],
    ['one without an area', { x: 5, y: 5, w: 0, h: 9 }, { x: 0, w: 780, pixelWidth: 780 }],
    ['one beyond the image', { x: -50, y: 0, w: 100, h: 100, pixelWidth: 3 }, { x: -50, pixelWidth: 8 }],
  ])('draws %s', (_, view, drawn) => {
    const avatar = framed()
    const { x, y } = project(avatar, avatar.headCenter!)
    expect(applyView(avatar, view)).toMatchObject(drawn)
    expect(avatar.canvas.width).toBe(avatar.currentView!.pixelWidth)
    avatar.layoutCamera = null
    // Projection refers to the whole image, so drawing a part of it must not move her head's
    // pixel.
    expect(project(avatar, avatar.headCenter!)).toEqual({ x, y })
  })

  it('moves a face crop into the image instead of shrinking it', () => {
    // The face lies only 20 pixels below the top edge, so a crop with room around it would begin
    // above the image.
    const avatar = framed({ faceBox: () => [340, 20, 100, 100] })
    const crop = faceCrop(avatar)
    expect(crop.y).toBe(0)
    expect(crop.w).toBe(crop.h)
    expect(faceCrop(framed({ headCenter: null })).w).toBe(780)
  })

  it('leaves the legs out of the card of a figure that is mostly head', () => {
    // With a radius of 0.13 around 0.33, the head takes 0.26 of her 0.44 metres, more than half.
    const puppy = framed({
      width: 600,
      height: 600,
      restBounds: new Box3(new Vector3(-0.18, 0, -0.2), new Vector3(0.18, 0.44, 0.2)),
      headCenter: new Vector3(0, 0.33, 0.07),
    })
    const [, top, , tall] = puppy.layout().bounds
    const crop = faceCrop(puppy)
    expect(crop.y + crop.h).toBeLessThan(top + 0.9 * tall)
  })
})

describe('fitting what she does', () => {
  const state = { reduce: false, gaze: { x: 0, y: 0 }, fitContent: true, stableFitContent: true }
  // `points` is handed on by reference: a test moves a limb by replacing an entry, without
  // building another avatar.
  const withPoints = (points: { x: number; y: number }[]) => {
    const model = boneModel()
    const { boneGroups } = bodyAvatar(model)
    const bones = posedBones(model)
    const idle = bones.map(({ rest }) => rest)
    const options = {
      bones,
      idle,
      drawn: idle,
      selection: {},
      visiblePoints: () => points,
      heldProp: () => undefined,
      footingFor: () => null,
    }
    return framed({ width: 1000, height: 1500, model, boneGroups, options })
  }

  it('widens the picture for a limb that reaches out, and keeps it wide until the look changes', () => {
    const points = [{ x: 500, y: 700 }]
    const avatar = withPoints(points)
    const measured = () => {
      // A new array with the same resting poses, so that between two measurements only the visible
      // point differs.
      avatar.options!.drawn = [...avatar.options!.idle]
      return contentView(avatar, state, 0)
    }
    expect(measured()).toMatchObject({ x: 0, y: 0, w: 1000, h: 1500 })
    points[0] = { x: -100, y: 700 }
    // 100 pixels out and 60 of air: 1160 wide, as high as the shape asks, about the union's middle.
    const wide = measured()!
    // The air is added only where she reaches out: from -160 to 1000 is 1160. The shape of 1000 by
    // 1500 then asks for a height of 1740, which around the middle at 750 begins at -120.
    expect([wide.x, wide.y, wide.w, wide.h].map(Math.round)).toEqual([-160, -120, 1160, 1740])
    points[0] = { x: 500, y: 700 }
    expect(measured()).toMatchObject({ w: 1160 })
    avatar.options!.selection = { outfit: 'dress' }
    expect(measured()).toMatchObject({ w: 1000 })
  })

  it('has her in the middle wherever she has come to sit, and stays there while she gestures', () => {
    const avatar = withPoints([{ x: 300, y: 700 }])
    const options = avatar.options!
    /** Bones of these names, with what hangs on them. */
    const moved = (names: RegExp, x: number) =>
      options.bones.map(({ name, node, rest }) => {
        // A bone below another bone is carried along by its parent. Shifting it too would add the
        // distance again at each joint.
        if (!names.test(name) || node.parent instanceof Bone) return rest
        return { ...rest, m: new Matrix4().makeTranslation(x, 0, 0).multiply(rest.m) }
      })
    options.drawn = moved(/./, -0.4)
    const { x, w } = contentView(avatar, state, 0)!
    const [from, to] = [0, -0.4].map((at) => avatar.project(new Vector3(at, 1, 0)).x)
    // The picture moves by as many pixels as her body did and keeps its width. A precision of -1
    // allows a difference of up to 5 pixels.
    expect([x, w]).toEqual([expect.closeTo(to - from, -1), 1000])
    // Drops the kept view, so that the next call measures afresh and the result owes nothing to
    // the seat before.
    avatar.stableContentView = null
    options.drawn = moved(/^hand/, 0.4)
    expect(contentView(avatar, state, 0)!.x).toBeCloseTo(0)
  })

  it('widens the picture for a pose that is long from another side', () => {
    const points = [{ x: 500, y: 700 }]
    const avatar = withPoints(points)
    contentView(avatar, state, 0)
    points[0] = { x: 1100, y: 700 }
    // Neither the drawn poses nor the selection are replaced here, so the turn has to be enough
    // for a new measurement.
    setOrbit(avatar, { yaw: 1.5 })
    expect(contentView(avatar, state, 0)).toMatchObject({ w: 1160 })
  })
})

describe('following her over the surface', () => {
  const surface = { x: 0, y: 0, width: 400, height: 700 }
  // At this scale her image of 780 by 1400 takes 390 by 700, which leaves 10 units free at the
  // side and none in height.
  const fit = { scale: 0.5, x: 0, y: 0 }

  /** A clip that holds her hips and one hand so far to her side, in metres. */
  function dancing(aside: number, hipsAside = 0): Avatar3D {
    const hips = new Bone()
    const hand = new Bone()
    hips.position.set(hipsAside, 1, 0)
    hand.position.set(aside, 1.2, 0)
    const root = new Group().add(hips, hand)
    // Nothing renders here, so the world matrices have to be brought up to date by hand.
    root.updateMatrixWorld()
    const options = {
      bones: [{ node: hips }, { node: hand }],
      transition: null,
      propPoints: () => [],
      visiblePoints: () => [],
    }
    return framed({
      root,
      options,
      motion: { active: {} },
      bones: { head: null, chest: null, hips },
      preparedMotionFrame: { now: 1000, reduce: false },
    })
  }

  it('glides after a hand that reaches off the surface, slowly also after a stall', () => {
    const avatar = dancing(0.6)
    // That is 455 units a second, or about 7.6 in a frame of 1/60 s.
    const fastest = 0.65 * 1400 * 0.5 // surface units a second
    let { x } = fit
    // Page time and the longest step that may count for it. The stall of 8 seconds counts as 0.05
    // s, at most 22.75 units, so she doesn't leap when frames return.
    for (const [now, step] of [
      [1000, 1 / 60],
      [9000, 0.05],
      [9016, 0.016],
    ] as const) {
      avatar.preparedMotionFrame = { now, reduce: false }
      const next = keepMotionInViewport(avatar, fit, surface)
      expect(next.scale).toBe(fit.scale)
      expect(next.x).toBeLessThan(x)
      expect(x - next.x).toBeLessThanOrEqual(fastest * step + 1e-6)
      x = next.x
    }
  })

  it('reaches her also while the picture itself still comes to its place', () => {
    const avatar = dancing(0.9)
    const hand = avatar.project(new Vector3(0.9, 1.2, 0))
    let shown = fit
    for (let frame = 0; frame < 60; frame++) {
      avatar.preparedMotionFrame = { now: 1000 + frame * 16, reduce: false }
      // The fit itself drifts: over the 60 frames its scale falls from 0.5 to 0.4941 and its x
      // from 30 to 0.5. The glide has to catch up with the hand although its starting point
      // changes each time.
      const input = { scale: 0.5 - 0.0001 * frame, x: 30 - 0.5 * frame, y: 0 }
      shown = keepMotionInViewport(avatar, input, surface, { gliding: true })
    }
    expect(shown.x + hand.x * shown.scale).toBeLessThan(surface.width)
  })

  it('makes room for what is coming before she needs it, without haste', () => {
    const avatar = dancing(0)
    // In a second she will reach 100 over the surface's side.
    const there = { left: 600, right: 1000, top: 400, bottom: 800, crown: 400 }
    let [x, fastest] = [fit.x, 0]
    for (let frame = 0; frame < 60; frame++) {
      avatar.preparedMotionFrame = { now: 1000 + (frame * 1000) / 60, reduce: false }
      // The forecast stays at one moment while time runs towards it, so `seconds` counts down from
      // 1 to 1/60.
      const next = keepMotionInViewport(avatar, fit, surface, {
        ahead: [{ seconds: 1 - frame / 60, ...there }],
      })
      fastest = Math.max(fastest, x - next.x)
      x = next.x
    }
    expect(x + there.right * fit.scale).toBeLessThan(surface.width)
    // Her right edge would come to 500 on a surface of 400. Spread over 60 frames that is about
    // 1.7 a frame, so 3 leaves room for easing but not for a late rush.
    expect(fastest).toBeLessThan(3)
  })

  it('stands still while she jumps higher than there is room', () => {
    const avatar = dancing(0)
    // One jump a second, in the air for half of it and 300 image pixels high. She is 640 units
    // tall here and rises by 150, together more than the surface's 700.
    const jump = (seconds: number) => 300 * Math.max(0, Math.sin(2 * Math.PI * seconds))
    const ys: number[] = []
    for (let frame = 0; frame < 180; frame++) {
      avatar.preparedMotionFrame = { now: 1000 + (frame * 1000) / 60, reduce: false }
      // 18 samples, 1/15 s apart, look 1.2 s ahead. That is longer than one jump and its pause, so
      // the peak is in sight from every frame.
      const ahead = Array.from({ length: 18 }, (_, k) => {
        const seconds = (k + 1) / 15
        const up = jump(frame / 60 + seconds)
        return { seconds, left: 200, right: 600, top: 100 - up, crown: 300 - up, bottom: 1380 - up }
      })
      ys.push(keepMotionInViewport(avatar, fit, surface, { ahead }).y)
    }
    // The first second is left out, as the picture may still move to its place then.
    const settled = ys.slice(60)
    expect(Math.max(...settled) - Math.min(...settled)).toBeLessThan(2)
    expect(settled[0]).toBeGreaterThan(fit.y + 10)
  })

  it('never lets her torso leave the surface', () => {
    const avatar = dancing(0, 1.5)
    // A single call has to be enough: the hips may not wait for a glide over later frames.
    const { x } = keepMotionInViewport(avatar, fit, surface)
    const hips = x + avatar.project(new Vector3(1.5, 1, 0)).x * fit.scale
    expect(hips).toBeGreaterThan(0)
    expect(hips).toBeLessThan(surface.width)
  })

  it('leaves her where the user placed her, and where nothing can be measured', () => {
    // `toBe` asks for the very object that was passed in, not for an equal copy.
    expect(keepMotionInViewport(dancing(0.5), fit, surface, { manual: true })).toBe(fit)
    expect(keepMotionInViewport(dancing(Number.NaN), fit, surface)).toBe(fit)
  })

  it('shrinks a prop that is larger than the surface, about the surface and never her alone', () => {
    const avatar = dancing(0)
    avatar.options!.propPoints = () => [
      { x: 0, y: 200 },
      { x: 1600, y: 1200 },
    ]
    // The prop would be 800 units wide on a surface of 400. It is fitted even where the user
    // placed her, and since the scale is that of the whole picture, she shrinks with it.
    const first = keepMotionInViewport(avatar, fit, surface, { manual: true })
    // The scale must fall below 0.25, and the prop must end up inside both sides, not merely be
    // narrow enough.
    expect(first.scale * 1600).toBeLessThan(400)
    expect(first.x).toBeGreaterThan(0)
    expect(first.x + 1600 * first.scale).toBeLessThan(400)
  })
})
