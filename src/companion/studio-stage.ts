import type { Avatar3D } from '../renderer/avatar3d'
import type { ImagePoint } from '../renderer/view/camera'
import type { LayoutBoxes, PixelBox } from '../renderer/view/framing'
import type { GroundProjection } from '../renderer/view/studio-lens'
import type { SurfaceFit, SurfaceRect } from '../renderer/view/viewport-follow'
import { clamp, lerp, smoothstep, unit } from '../skeleton/easing'
import type { CompanionController } from './avatar3d-companion'
import { depthForScale, depthScale, distanceAt } from './depth-law'
import { stageDestinations } from './stage-destinations'
import type { Destination, StagePlace, WalkStep } from './stage-walk'
import { type StageStep, type StageStepOptions, stepStage } from './walk-on-stage'

/** Larger than this, against her resting size, she is in a close-up. */
const CLOSE_UP = 1.05
const NEAREST = Object.freeze({ least: 2, most: 32, beyondFace: 1.12 })

const BACK = 0.22 // of the stage's depth for one step back
const CLOSER = Object.freeze({ least: 1.18, face: 0.82 }) // times her size now, and of a face that fills the stage

const MARGIN = 12 // pixels beside her
const HEADROOM = Object.freeze({ most: 24, share: 0.025 }) // pixels, and of the surface's height
/** Drawn taller than this share of the surface, she is framed towards her face; wholly so at `face`. */
const WHOLE = Object.freeze({ from: 0.9, face: 2 })

/** A place as a share of what is left between two margins. */
const fraction = (value: number, start: number, length: number, margin: number): number =>
  unit((value - start - margin) / Math.max(1, length - 2 * margin))

/** What the stage reads of a character to know her size and the floor she is drawn on. */
export type StagedAvatar = Pick<
  Avatar3D,
  'restBounds' | 'bounds' | 'studioDistance' | 'studioProjection' | 'orbit' | 'crownProjection'
>

/**
 * Her stage on a desktop. One place, across and in depth, says where she stands and how large she is: a fixed
 * lens draws her there, at rest, dancing or walking. Surfaces and fits are in screen pixels, her boxes in
 * logical pixels of her image, the floor in metres. The surface may change from one call to the next.
 */
export class AvatarStudioStage {
  x = 0.5
  y = 0.5
  /** Turned to her left of the screen, radians. */
  facingYaw = 0
  /** Where she turns to while she goes nowhere; 0 is the viewer. */
  facing = 0
  /** How much of her stride she travels with, 0..1: she sets off and stops gently. */
  travelGain = 0
  /** Radians a second that her turning steps carry her round on the spot; null goes by the usual rate. */
  spotTurn: number | null = null
  standing = true
  /** The last step, ms; 0 before the first. */
  at = 0
  /** What is left of where she was placed before the stage had her; it eases out as she walks. */
  entryWeight = 1
  modelHeight = 2 // metres
  cameraDistance = 5 // metres
  projection: GroundProjection
  /** Where she stood before she walked into a close-up. */
  private home: StagePlace | null = null

  /** Where she is on her image, at rest. */
  readonly bounds: PixelBox
  private readonly face: PixelBox
  /** Her resting scale for each pixel of the surface's height. */
  private normalRatio: number
  /** Her size at the near end, against her resting size. */
  private readonly nearScale: number
  private entryOffset: ImagePoint
  private manualPlacement = false
  private crownAt: () => number = () => Number.NaN
  private crownHeld: number | null = null

  constructor(fit: SurfaceFit, { bounds, faceBounds }: LayoutBoxes, surface: SurfaceRect) {
    this.bounds = bounds
    this.face = faceBounds ?? bounds
    this.normalRatio = fit.scale / surface.height
    const [, , faceWidth, faceHeight] = this.face
    const fills = Math.min(surface.width / faceWidth, surface.height / faceHeight) / fit.scale
    this.nearScale = clamp(fills * NEAREST.beyondFace, NEAREST.least, NEAREST.most)
    const [x, y, w, h] = bounds
    const ground = { x: x + w / 2, y: y + h }
    this.projection = {
      ground,
      pixelsPerUnit: h / this.modelHeight,
      groundDepth: (0.5 * this.modelHeight) / this.cameraDistance,
    }
    this.x = this.across(fit, surface)
    this.entryOffset = { x: 0, y: 0 }
    this.keepPlacement(fit, surface)
  }

  /** Takes her measures. Her crown is measured once more, and then held, so that a nod doesn't move her. */
  calibrate(avatar: StagedAvatar): void {
    const { min, max } = avatar.restBounds ?? avatar.bounds
    this.modelHeight = max.y - min.y
    this.cameraDistance = avatar.studioDistance
    this.projection = avatar.studioProjection()
    this.facingYaw = avatar.orbit.yaw
    this.crownAt = () => avatar.crownProjection()?.y ?? Number.NaN
    this.crownHeld = null
  }

  /** Where an action takes her, or null when it takes her nowhere. */
  destination(action: string, surface: SurfaceRect): Destination | null {
    const closeUp = this.size() > CLOSE_UP
    if (!closeUp) this.home = { x: this.x, y: this.y }
    if (Object.hasOwn(stageDestinations, action)) return { ...stageDestinations[action] }
    if (action === 'closer') return this.closer(surface)
    if (action !== 'back') return null
    if (!closeUp) return { x: this.x, y: Math.max(0, this.y - BACK), size: -1 }
    const { home } = this
    const place = home && home.y < this.y ? home : { x: this.x, y: 0.5 }
    return { ...place, size: -1, home: true }
  }

  /** The box she is framed by at a scale: all of her, or her face when she is too tall for the surface. */
  framing(scale: number, { width, height }: SurfaceRect): { point: ImagePoint; mx: number; my: number } {
    const tall = (this.bounds[3] * scale) / height
    const u = smoothstep((tall - WHOLE.from) / (WHOLE.face - WHOLE.from))
    const [x, y, w, h] = this.bounds.map((side, index) => lerp(side, this.face[index], u))
    return {
      point: { x: x + w / 2, y: y + h / 2 },
      mx: Math.min(0.49 * width, (w * scale) / 2 + MARGIN),
      my: Math.min(0.49 * height, (h * scale) / 2 + MARGIN),
    }
  }

  /** The fit that draws her at a place. Her distance sets her size; a head too high is held below the edge. */
  project(surface: SurfaceRect, place: StagePlace = this): SurfaceFit {
    const scale = this.restingScale(surface) * depthScale(place.y, this.nearScale)
    const [, top, , height] = this.bounds
    const headroom = Math.min(HEADROOM.most, HEADROOM.share * surface.height)
    const margin = Math.min(surface.height / 2, (height * scale) / 2 + headroom)
    const middle = surface.y + margin + place.y * (surface.height - 2 * margin)
    const entryX = this.entryOffset.x * this.entryWeight
    const entryY = this.entryOffset.y * this.entryWeight
    const body = middle - (top + height / 2) * scale + (this.manualPlacement ? 0 : entryY)
    const crown = surface.y + headroom - this.crown() * scale
    const { point, mx } = this.framing(scale, surface)
    return {
      scale,
      x: surface.x + mx + place.x * (surface.width - 2 * mx) - point.x * scale + entryX,
      y: Math.max(crown, body) + (this.manualPlacement ? entryY : 0),
    }
  }

  /** Walks her for one frame. `now` is page time, ms. */
  step(
    her: CompanionController,
    now: number,
    surface: SurfaceRect,
    options: StageStepOptions = {},
  ): StageStep {
    return stepStage(this, her, now, surface, options)
  }

  /** The floor under a place, metres: x to the right of the middle, z towards the camera. */
  floorAt({ x, y }: StagePlace, surface: SurfaceRect): { x: number; z: number } {
    const distance = distanceAt(y, this.nearScale)
    return {
      x: (x - 0.5) * this.floorWidth(surface) * distance,
      z: this.cameraDistance * (1 - distance),
    }
  }

  placeAt(floor: { readonly x: number; readonly z: number }, surface: SurfaceRect): StagePlace {
    const distance = clamp(1 - floor.z / this.cameraDistance, 1 / this.nearScale, 3)
    return {
      x: unit(floor.x / (this.floorWidth(surface) * distance) + 0.5),
      y: depthForScale(1 / distance, this.nearScale),
    }
  }

  /**
   * Keeps her planted foot where it was drawn. `footAt` tells where a fit draws it; `solve` finds the place that
   * holds it, or null, and then the planned step stands.
   */
  holdFoot(
    surface: SurfaceRect,
    footAt: (fit: SurfaceFit) => ImagePoint,
    held: ImagePoint,
    solve: (probe: (place: StagePlace) => ImagePoint, held: ImagePoint, now: StagePlace) => StagePlace | null,
  ): boolean {
    const probe = (place: StagePlace) => footAt(this.project(surface, place))
    const place = solve(probe, held, { x: this.x, y: this.y })
    if (!place) return false
    this.x = unit(place.x)
    this.y = unit(place.y)
    return true
  }

  /**
   * The user has dragged her, or pinched her to another resting size: from now on she is shown with this fit. What she
   * walked since he last did so is in the fit that she has now, which is his to start from.
   */
  manual(fit: SurfaceFit, surface: SurfaceRect): void {
    const shown = this.project(surface)
    const change = Math.abs(fit.x - shown.x) + Math.abs(fit.y - shown.y) + Math.abs(fit.scale - shown.scale)
    if (change <= 1e-9) return
    this.normalRatio *= fit.scale / shown.scale
    this.x = this.across(fit, surface)
    this.manualPlacement = true
    this.keepPlacement(fit, surface)
  }

  /** Has her rest at a scale, and so far from the viewer that she is shown as she is now. */
  restAt(scale: number, surface: SurfaceRect): void {
    const fit = this.project(surface)
    this.y = depthForScale(fit.scale / scale, this.nearScale)
    this.manual(fit, surface)
  }

  /** The top of her head in her image, as first measured. */
  crown(): number {
    if (this.crownHeld === null) {
      const measured = this.crownAt()
      if (!Number.isFinite(measured)) return Math.min(this.bounds[1], this.face[1])
      this.crownHeld = measured
    }
    return this.crownHeld
  }

  crownStep(step: WalkStep): WalkStep {
    this.standing = !step.walking
    return step
  }

  /** Her size at a depth, against her resting size; hers now without one. */
  size(depth = this.y): number {
    return depthScale(depth, this.nearScale)
  }

  /** How tall she is drawn, pixels. */
  drawnHeight(surface: SurfaceRect): number {
    return this.bounds[3] * this.restingScale(surface) * this.size()
  }

  private closer(surface: SurfaceRect): Destination {
    const [, , width, height] = this.face
    const resting = this.restingScale(surface)
    const face = Math.min(surface.width / (width * resting), surface.height / (height * resting))
    const size = Math.max(CLOSER.least * this.size(), CLOSER.face * face)
    return { x: 0.5, y: Math.max(this.y, depthForScale(size, this.nearScale)), size: 1 }
  }

  /** Screen pixels for each logical one while she stands in the middle of the stage's depth. */
  restingScale({ height }: SurfaceRect): number {
    return this.normalRatio * height
  }

  private floorWidth(surface: SurfaceRect): number {
    return (surface.width * this.modelHeight) / (this.bounds[3] * this.restingScale(surface))
  }

  /** Where a fit has her across the stage. */
  private across(fit: SurfaceFit, surface: SurfaceRect): number {
    const { point, mx } = this.framing(fit.scale, surface)
    return fraction(fit.x + point.x * fit.scale, surface.x, surface.width, mx)
  }

  /** Shows her where a fit has her, and lets her walk out of that into the stage's own placement. */
  private keepPlacement(fit: SurfaceFit, surface: SurfaceRect): void {
    this.entryWeight = 0
    const own = this.project(surface)
    this.entryOffset = { x: fit.x - own.x, y: fit.y - own.y }
    this.entryWeight = 1
  }
}
