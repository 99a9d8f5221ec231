import type { StageLink } from './stage-link'

/** Radians for a drag across the whole stage. */
const TURN = { yaw: 4, pitch: 1.6 }
/** A finger that has moved less is still tapping, CSS pixels. */
const SLOP = 8
/** Two taps closer than this are one double tap: ms and CSS pixels. */
const TAP = { ms: 320, reach: 24 }
/** Zoom for each pixel of a wheel, and of a pinch on a trackpad, which comes as a wheel too. */
const WHEEL = { scroll: 0.0015, pinch: 0.01, line: 16 }
/** What is let go in motion slows down by itself: to a third in so many ms, and rests below this speed. */
const COAST = { ms: 140, least: 0.00008 } // stages a ms
/** A finger that rests so long before it lifts lets go of nothing, ms. */
const HELD = 60

/** A point or a distance in fractions of the stage. */
interface Place {
  readonly x: number
  readonly y: number
}

type Drag = 'turn' | 'move'

/**
 * Fingers on her: one turns her, two zoom and move the view, a double tap goes where she is touched.
 * A mouse turns her too, moves the view with its other buttons or Shift, and zooms with its wheel.
 * `moved` runs after each change of the view.
 */
export function followFingers(surface: HTMLElement, stage: StageLink, moved: () => void): void {
  const fingers = new Map<number, Place>()
  const coast = new Coast((kind, by) => drag(kind, by))
  let kind: Drag | null = null
  let down = { x: 0, y: 0 }
  let tapped = { at: Number.NEGATIVE_INFINITY, x: 0, y: 0 }

  const place = ({ clientX, clientY }: MouseEvent): Place => {
    const { left, top, width, height } = surface.getBoundingClientRect()
    return { x: (clientX - left) / width, y: (clientY - top) / height }
  }

  function drag(how: Drag, { x, y }: Place): void {
    // Her near side goes with the finger, so the camera goes the other way round.
    if (how === 'turn') stage.call('turn', -x * TURN.yaw, y * TURN.pitch)
    else stage.call('pan', x, y)
    moved()
  }

  function pinch(before: Place, now: Place, other: Place): void {
    const { width, height } = surface.getBoundingClientRect()
    const apart = ({ x, y }: Place) => Math.hypot((x - other.x) * width, (y - other.y) * height)
    drag('move', { x: (now.x - before.x) / 2, y: (now.y - before.y) / 2 })
    const factor = apart(now) / Math.max(1, apart(before))
    stage.call('zoom', factor, (now.x + other.x) / 2, (now.y + other.y) / 2)
    moved()
  }

  surface.addEventListener('pointerdown', (event) => {
    surface.setPointerCapture(event.pointerId)
    coast.stop()
    fingers.set(event.pointerId, place(event))
    if (fingers.size === 1) {
      kind = null
      down = { x: event.clientX, y: event.clientY }
    } else kind = 'move' // Also for the finger that stays when the other one lifts.
  })

  surface.addEventListener('pointermove', (event) => {
    const before = fingers.get(event.pointerId)
    if (!before) return
    const now = place(event)
    const way = Math.hypot(event.clientX - down.x, event.clientY - down.y)
    if (!kind && way < SLOP) return
    fingers.set(event.pointerId, now)
    const [other] = [...fingers].filter(([id]) => id !== event.pointerId)
    if (other) {
      pinch(before, now, other[1])
      return
    }
    // The way through the slop is not made up for: that would be a jump.
    const share = kind ? 1 : 1 - SLOP / way
    kind ??= event.shiftKey || event.buttons > 1 ? 'move' : 'turn'
    const by = { x: (now.x - before.x) * share, y: (now.y - before.y) * share }
    drag(kind, by)
    coast.note(kind, by, event.timeStamp)
  })

  surface.addEventListener('pointerup', (event) => {
    fingers.delete(event.pointerId)
    if (fingers.size === 0) coast.start(event.timeStamp)
  })
  surface.addEventListener('pointercancel', (event) => fingers.delete(event.pointerId))
  surface.addEventListener('contextmenu', (event) => event.preventDefault())

  surface.addEventListener('click', (event) => {
    if (kind) return // The end of a drag.
    const { clientX: x, clientY: y, timeStamp: at } = event
    const double = at - tapped.at < TAP.ms && Math.hypot(x - tapped.x, y - tapped.y) < TAP.reach
    tapped = { at: double ? Number.NEGATIVE_INFINITY : at, x, y }
    if (!double) return
    const on = place(event)
    // What the tap means to her comes first; anywhere else it is the way to her face and back.
    if (!stage.call('tap', on.x, on.y)) stage.call('closeup')
    moved()
  })

  surface.addEventListener(
    'wheel',
    (event) => {
      event.preventDefault()
      coast.stop()
      const { x, y } = place(event)
      const pixels = event.deltaMode === WheelEvent.DOM_DELTA_LINE ? event.deltaY * WHEEL.line : event.deltaY
      stage.call('zoom', Math.exp(-pixels * (event.ctrlKey ? WHEEL.pinch : WHEEL.scroll)), x, y)
      moved()
    },
    { passive: false },
  )
}

/** Carries a drag on after the finger has lifted, ever slower. */
class Coast {
  private kind: Drag = 'turn'
  private speed = { x: 0, y: 0 }
  private at = 0
  private frame = 0

  constructor(private readonly drag: (kind: Drag, by: Place) => void) {}

  note(kind: Drag, by: Place, at: number): void {
    const ms = Math.max(1, at - this.at)
    // Single events are jittery; a rest before this one says nothing about the speed now.
    const share = ms > HELD ? 1 : 0.4
    const mix = (old: number, now: number) => old + (now - old) * share
    this.speed = { x: mix(this.speed.x, by.x / ms), y: mix(this.speed.y, by.y / ms) }
    this.kind = kind
    this.at = at
  }

  start(now: number): void {
    const calm = matchMedia('(prefers-reduced-motion: reduce)').matches
    if (calm || now - this.at > HELD) this.speed = { x: 0, y: 0 }
    this.at = performance.now()
    this.frame = requestAnimationFrame((at) => this.go(at))
  }

  stop(): void {
    cancelAnimationFrame(this.frame)
    this.speed = { x: 0, y: 0 }
  }

  private go(now: number): void {
    const { x, y } = this.speed
    if (Math.hypot(x, y) < COAST.least) return
    const ms = Math.max(0, now - this.at)
    this.at = now
    this.drag(this.kind, { x: x * ms, y: y * ms })
    const slower = Math.exp(-ms / COAST.ms)
    this.speed = { x: x * slower, y: y * slower }
    this.frame = requestAnimationFrame((at) => this.go(at))
  }
}
