import '../../src/renderer/publish'
import { characterFolder, characterInfo } from '../../src/page/character'
import { DISPLAY } from '../../src/page/display'
import type { Avatar3D } from '../../src/renderer/avatar3d'
import type { FrameState, VoiceSignal, WorldPoint } from '../../src/renderer/frame-state'
import type { ImagePoint, ViewRect } from '../../src/renderer/view/camera'
import type { SurfaceFit, SurfaceRect } from '../../src/renderer/view/viewport-follow'
import { presentationState } from '../../src/stage/desktop-frame'
import { applyAvatarQuality, renderDimensions, textureBudget } from '../../src/stage/desktop-quality'
import { FrameLoop } from '../../src/stage/frame-loop'
import type { Rect } from '../../src/stage/glide'
import { HeadFollow } from '../../src/stage/head-follow'
import { isMoving } from '../../src/stage/her-moves'
import { lookThumbnail } from '../../src/stage/look-thumbnail'
import type { Quality } from '../../src/stage/quality'
import { AvatarRenderBuffer } from '../../src/stage/render-surface'
import { headBox } from '../../src/stage/view'
import { wheelInput } from '../../src/stage/wheel-input'
import {
  AvatarViewport,
  keepZoomVisible,
  normalizeView,
  pixelView,
  zoomFit,
} from '../../src/stage/window-zoom'
import { keptEntry } from '../kept-entry'
import { FaceCamera } from './face-camera'
import { HeadNod } from './nod'
import { Power } from './power'
import { StageWalks } from './stage-walks'

const STAND = Object.freeze({ mode: 'stand' as const })
/** Room about her head that the user has left at the stage's edge, pixels: the view doesn't take it back in. */
const AIR = 20
const INTERACTS = 400 // ms after the last touch of her view
/** How much closer a step comes to a face that is not where she stands. */
const FACE_ZOOM = 1.8
const KEYS: ReadonlyMap<string, { yaw?: number; pitch?: number; factor?: number; step?: 'closer' | 'back' }> =
  new Map([
    ['PageUp', { step: 'closer' }],
    ['PageDown', { step: 'back' }],
    ['ArrowLeft', { yaw: -0.15 }],
    ['ArrowRight', { yaw: 0.15 }],
    ['ArrowUp', { pitch: 0.1 }],
    ['ArrowDown', { pitch: -0.1 }],
    ['+', { factor: 1.15 }],
    ['=', { factor: 1.15 }],
    ['-', { factor: 1 / 1.15 }],
  ])

const ZOOM_KEY = 'desktop-zoom'
const keptZoom = (): { scale?: unknown } =>
  keptEntry(ZOOM_KEY, () => console.warn('How close she was could not be read: she shows whole.')) ?? {}

export interface WindowEvents {
  /** What the voice does now. */
  voice(now: number): VoiceSignal | null
  /** Her picture is drawn, and can be read until this returns. */
  drawn(avatar: Avatar3D): void
  /** She is shown closer or turned, or is back. */
  moved(): void
}

/** Her part of the desktop: draws her, and lets the pointer and the keys turn and approach her. */
export class HerWindow {
  /** Somebody records her: she is drawn at a film's rate. */
  recording = false
  readonly walks: StageWalks
  private readonly camera: FaceCamera
  private readonly power = new Power()
  private readonly buffer = new AvatarRenderBuffer()
  private readonly loop: FrameLoop
  private readonly reduce = matchMedia('(prefers-reduced-motion: reduce)')
  /** How the logical image lies on the stage, in its pixels; null while she shows whole. */
  private fit: SurfaceFit | null = null
  /** The scale she showed whole at when the zoom began. */
  private wholeScale = 1
  /** Somebody came closer to her face, and has moved the view nowhere else since: it goes after her. */
  private onFace = false
  private readonly headFollow = new HeadFollow()
  /** Where her head stays after the user has placed her before him, in pixels of the stage; null while he looks at something else of her. */
  private room: Rect | null = null
  private pointer: ImagePoint | null = null
  private touchedAt = Number.NEGATIVE_INFINITY
  private readonly nods: HeadNod
  private voice: VoiceSignal | null = null
  private lastState: FrameState | null = null

  private readonly viewport = new AvatarViewport(keptZoom())
  /** She shows whole for one frame, and is then zoomed as before: after a start or another size of the window. */
  private returning = this.viewport.scale > 1

  private constructor(
    readonly avatar: Avatar3D,
    private readonly stage: HTMLElement,
    private readonly events: WindowEvents,
  ) {
    this.walks = new StageWalks(avatar, {
      fit: () => this.fit ?? this.drawnFit(),
      whole: () => this.standing(),
      leaveFace: () => this.leaveFace(),
      surface: () => this.surface(),
      reduce: () => this.reduce.matches,
    })
    this.camera = new FaceCamera(avatar)
    this.nods = new HeadNod(avatar)
    this.loop = new FrameLoop(DISPLAY, this.frames(), 0)
    stage.replaceChildren(avatar.canvas)
    stage.tabIndex = 0
    new ResizeObserver(() => this.resize()).observe(stage)
    this.listen()
    document.addEventListener('visibilitychange', () =>
      document.hidden ? this.loop.pause() : this.repaint(),
    )
    this.repaint()
  }

  /** Brings a character into the window. Fails with a message for the user. */
  static async open(slug: string, stage: HTMLElement, events: WindowEvents): Promise<HerWindow> {
    const renderer = window.PellitonAvatar3D
    if (!renderer?.supported()) throw new Error('WebGL is not available')
    const { model, resources, pose, yaw, motions } = await characterInfo(slug)
    const avatar = renderer.create({ width: stage.clientWidth, height: stage.clientHeight })
    avatar.textureLimit = textureBudget()
    await avatar.load(characterFolder(slug) + model, {
      resources,
      pose,
      yaw,
      textureLimit: avatar.textureLimit,
      motionLibrary: characterFolder(slug) + motions,
      appearanceLibrary: '/api/avatar/appearance',
    })
    return new HerWindow(avatar, stage, events)
  }

  /** Whether she is shown otherwise than whole and from the front. */
  get changed(): boolean {
    const { yaw, pitch } = this.avatar.orbit
    return this.fit !== null || this.camera.on || Math.abs(yaw) + Math.abs(pitch) > 1e-3
  }

  repaint(): void {
    this.loop.repaint()
  }

  showWhole(): void {
    this.onFace = false
    this.walks.leave()
    this.camera.leave()
    this.fit = null
    this.avatar.setOrbit({})
    this.keepZoom(1)
    this.touched()
  }

  /** Nods with her head alone. False when she holds no pose. */
  nod(): boolean {
    this.repaint()
    return this.nods.begin(performance.now())
  }

  /** Brings the user closer to her face, or back. */
  approach(way: 'closer' | 'back'): void {
    this.walks.leave()
    this.onFace = true
    this.headFollow.reset()
    if (this.camera.step(way, performance.now())) {
      this.fit = null
      this.touched()
    } else if (!this.camera.on) this.zoom(way === 'closer' ? FACE_ZOOM : 1 / FACE_ZOOM, this.face())
  }

  /** A small picture of all of her, as a data URL; null while she can't be drawn whole. */
  picture(width: number, height: number): string | null {
    const { avatar, lastState: state } = this
    const picture = state && lookThumbnail(avatar, { state, now: performance.now(), width, height })
    this.repaint()
    return picture
  }

  private frames() {
    const { avatar, events } = this
    const { attention } = avatar
    return {
      awake: () => !document.hidden && !avatar.disposed,
      tick: (now: number) => {
        this.voice = events.voice(now)
      },
      load: (now: number) => ({
        interacting: now - this.touchedAt < INTERACTS,
        talking: false,
        speaking: this.recording || this.voice?.speaking === true,
        moving: this.walks.busy || this.followsFace || this.nods.busy || isMoving(avatar, now),
        face: attention.blinking(now),
        gesture: 0,
        slow: false,
        call: false,
        quality: this.quality,
        characterId: avatar.characterId,
      }),
      draw: (now: number) => this.draw(now),
      untilBlink: (now: number) => attention.untilBlink(now),
      failed: (error: unknown) => console.error(error),
      paused: () => {},
    }
  }

  private draw(now: number): void {
    // A film keeps its rate.
    if (!this.power.due(now) && !this.recording) return
    const { avatar, stage, pointer } = this
    const reduce = this.reduce.matches
    this.followQuality()
    if (avatar.options) avatar.options.feet = STAND
    const rect = stage.getBoundingClientRect()
    const cursor = pointer && { x: pointer.x - rect.left, y: pointer.y - rect.top }
    const { changed, walks } = this
    const walked = walks.frame(now, cursor, reduce)
    if (walked) this.fit = walked
    if (changed !== this.changed) this.events.moved()
    avatar.prepareMotionFrame(now, reduce)
    const near = this.camera.view(now, stage.clientWidth / stage.clientHeight, reduce)
    const signal = {
      ...this.voice,
      lookTarget: this.lookedAt(cursor),
      fitContent: true,
      stableFitContent: true,
    }
    const state = presentationState(avatar, now, { pointer, rect, reduce, signal })
    this.lastState = state
    this.nods.apply(now)
    const part = this.withFace(near ?? this.view(), now)
    avatar.render(now, state, part && { ...part, ...this.pixels(now) })
    this.events.drawn(avatar)
    if (!this.returning || this.camera.on) return
    this.returning = false
    this.zoom(this.viewport.scale, this.face())
  }

  /** The camera comes to her face, or the view goes after it. */
  private get followsFace(): boolean {
    return this.camera.moving || this.headFollow.easing
  }

  /** The part to show with her face in it, and on her stage with all of her: standing up or posing takes her elsewhere. */
  private withFace(part: ViewRect | null, now: number): ViewRect | null {
    const { avatar, headFollow, stage, walks } = this
    const { clientWidth: w, clientHeight: h } = stage
    const room = walks.lookedInto ? this.room : { x: 0, y: 0, w, h }
    if (!part || !room || !(this.onFace || walks.staged)) return part
    const joints = walks.staged ? avatar.jointBounds() : null
    const body = joints && {
      left: joints.x,
      top: joints.y,
      right: joints.x + joints.width,
      bottom: joints.y + joints.height,
    }
    const kept = body && joints.height < part.h && joints.width < part.w ? body : headBox(avatar)
    return { ...part, ...headFollow.keepHeadIn(part, kept, w, room, now) }
  }

  /** Where the pointer is before her face, when she looks after it. */
  private lookedAt(cursor: ImagePoint | null): WorldPoint | undefined {
    const { avatar, stage } = this
    const { currentView: view, options } = avatar
    if (!cursor || !view || !options?.enabled('followCursor')) return undefined
    const x = view.x + (cursor.x / stage.clientWidth) * view.w
    const y = view.y + (cursor.y / stage.clientHeight) * view.h
    return avatar.gazePoint({ x, y }) ?? undefined
  }

  /** The level that her look asks for. */
  get quality(): Quality {
    const { performance } = this.avatar.options?.selection ?? {}
    return performance === 'eco' || performance === 'minimal' ? 'minimal' : (performance ?? 'balanced')
  }

  private followQuality(): void {
    const { avatar, quality } = this
    if (avatar.renderProfile.performance === quality) return
    const chosen = avatar.options?.selection
    const textures = applyAvatarQuality(avatar, quality, avatar.height)
    // It wrote "minimal" where the panel says "eco".
    if (chosen) avatar.options!.select({ ...chosen })
    textures.then(
      () => this.repaint(),
      (error) => console.error(error),
    )
    this.resize()
  }

  /** What a part of her is drawn at: as fine as all of her, and steady while the camera moves. */
  private pixels(now: number): Pick<ViewRect, 'pixelWidth' | 'pixelHeight'> {
    const { avatar, buffer, camera, walks } = this
    const area = avatar.width * avatar.height
    const { width, height } = buffer.select(
      avatar.width,
      avatar.height,
      now,
      area,
      camera.moving || walks.busy,
    )
    return { pixelWidth: width, pixelHeight: height }
  }

  /** The part of the logical image that the stage shows while she is zoomed. */
  private view(): ViewRect | null {
    const { fit, stage, avatar } = this
    if (!fit) return null
    const { scale, x, y } = fit
    const shown = {
      x: -x / scale,
      y: -y / scale,
      w: stage.clientWidth / scale,
      h: stage.clientHeight / scale,
    }
    return pixelView(normalizeView(shown, avatar.width, avatar.height), avatar.width, avatar.height)
  }

  private resize(): void {
    const { clientWidth, clientHeight } = this.stage
    if (!clientWidth || !clientHeight) return
    const screen = { quality: this.quality, pixelRatio: devicePixelRatio }
    const { width, height } = renderDimensions(clientWidth, clientHeight, screen)
    this.walks.leave()
    this.avatar.resize(width, height)
    this.fit = null
    this.returning = this.viewport.scale > 1
    this.repaint()
  }

  private listen(): void {
    const { stage } = this
    const local = (event: MouseEvent): ImagePoint => {
      const { left, top } = stage.getBoundingClientRect()
      return { x: event.clientX - left, y: event.clientY - top }
    }
    addEventListener('pointermove', (event) => {
      this.pointer = { x: event.clientX, y: event.clientY }
      if (this.walks.busy || this.avatar.options?.enabled('followCursor')) this.loop.schedule()
    })
    // Browsers don't agree on what an event's own movement counts in, and from where.
    let dragged = { x: 0, y: 0 }
    stage.addEventListener('pointerdown', (event) => {
      stage.setPointerCapture(event.pointerId)
      dragged = local(event)
    })
    stage.addEventListener('pointermove', (event) => {
      if (!stage.hasPointerCapture(event.pointerId)) return
      const { x, y } = dragged
      dragged = local(event)
      if (this.fit) this.pan(dragged.x - x, dragged.y - y)
      else this.turn(0.008 * (x - dragged.x), 0.008 * (dragged.y - y))
    })
    stage.addEventListener(
      'wheel',
      (event) => {
        event.preventDefault()
        const input = wheelInput(event, stage.clientHeight)
        if ('factor' in input) {
          this.onFace = false
          this.zoom(input.factor, local(event))
        } else this.turn(input.yaw, input.pitch)
      },
      { passive: false },
    )
    stage.addEventListener('keydown', (event) => {
      const key = KEYS.get(event.key)
      if (!key || event.ctrlKey || event.metaKey) return
      event.preventDefault()
      const { yaw = 0, pitch = 0, factor, step } = key
      if (step) this.approach(step)
      else if (factor) this.zoom(factor, this.face())
      else this.turn(yaw, pitch)
    })
  }

  /** Where her face is on the stage: keys have no pointer to zoom at. */
  private face(): ImagePoint {
    const { stage, avatar } = this
    const { clientWidth: width, clientHeight: height } = stage
    const { currentView: view } = avatar
    const head = avatar.headProjection()
    if (!view || !head) return { x: width / 2, y: height / 3 }
    return { x: ((head.x - view.x) / view.w) * width, y: ((head.y - view.y) / view.h) * height }
  }

  private zoom(factor: number, point: ImagePoint): void {
    if (this.camera.on) {
      this.camera.zoom(factor)
      this.touched()
      return
    }
    const fit = this.fitInHand()
    const whole = fit ? null : this.drawnFit()
    if (whole) this.wholeScale = whole.scale
    const from = fit ?? whole
    if (from) this.place(zoomFit(from, factor, point, this.walks.smallest))
  }

  private leaveFace(): void {
    if (this.camera.on) this.fit = this.standing()
    this.camera.leave()
    this.onFace = false
    if (this.viewport.scale > 1) this.keepZoom(1)
  }

  /** How her image lies on the stage with all of her in it, as she stands at rest. */
  private standing(): SurfaceFit {
    return { scale: this.stage.clientWidth / this.avatar.width, x: 0, y: 0 }
  }

  /** How her image lies on the stage as it was drawn last; null before her first frame. */
  private drawnFit(): SurfaceFit | null {
    const { currentView: view } = this.avatar
    if (!view) return null
    const scale = this.stage.clientWidth / view.w
    return { scale, x: -view.x * scale, y: -view.y * scale }
  }

  private surface(): SurfaceRect {
    return { x: 0, y: 0, width: this.stage.clientWidth, height: this.stage.clientHeight }
  }

  /** The user takes her from where he sees her, also where the view has gone after her. */
  private fitInHand(): SurfaceFit | null {
    const { headFollow } = this
    if (!this.fit || !headFollow.isAway) return this.fit
    headFollow.handOver()
    this.fit = this.drawnFit()
    return this.fit
  }

  private pan(dx: number, dy: number): void {
    const fit = this.fitInHand()
    this.onFace = false
    if (fit) this.place({ ...fit, x: fit.x + dx, y: fit.y + dy })
  }

  private place(fit: SurfaceFit): void {
    const staged = this.walks.moved(fit)
    if (staged) {
      this.fit = staged
      this.room = this.roomFor(staged)
      this.touched()
      return
    }
    // Where she is now: a zoom finds her also when she lies down.
    const joints = this.avatar.jointBounds()
    const { bounds } = this.avatar.approachLayout()
    const kept = keepZoomVisible(
      fit,
      this.surface(),
      joints ? [joints.x, joints.y, joints.width, joints.height] : bounds,
    )
    const closer = fit.scale > this.wholeScale * 1.001
    this.fit = closer ? kept : null
    this.keepZoom(closer ? fit.scale / this.wholeScale : 1)
    this.touched()
  }

  /** Where her head may go: no farther off the stage than this fit has it. Null when it isn't there at all. */
  private roomFor({ scale, x, y }: SurfaceFit): Rect | null {
    const head = headBox(this.avatar)
    if (!head) return null
    const { width, height } = this.surface()
    const [left, right] = [head.left, head.right].map((side) => side * scale + x)
    const [top, bottom] = [head.top, head.bottom].map((side) => side * scale + y)
    const middle = { x: (left + right) / 2, y: (top + bottom) / 2 }
    if (middle.x < 0 || middle.x > width || middle.y < 0 || middle.y > height) return null
    const start = { x: Math.min(0, left - AIR), y: Math.min(0, top - AIR) }
    return {
      ...start,
      w: Math.max(width, right + AIR) - start.x,
      h: Math.max(height, bottom + AIR) - start.y,
    }
  }

  private keepZoom(scale: number): void {
    this.viewport.reset()
    this.viewport.zoom(scale)
    localStorage.setItem(ZOOM_KEY, JSON.stringify(this.viewport.saved()))
  }

  private turn(yaw: number, pitch: number): void {
    const { avatar } = this
    avatar.setOrbit({ yaw: avatar.orbit.yaw + yaw, pitch: avatar.orbit.pitch + pitch })
    this.walks.turned()
    this.touched()
  }

  private touched(): void {
    this.touchedAt = performance.now()
    this.events.moved()
    this.repaint()
  }
}
