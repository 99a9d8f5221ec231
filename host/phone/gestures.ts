import type { StageLink } from './stage-link'

const TURN = { yaw: 4, pitch: 1.6 } // radians for a drag across the whole stage
const WHEEL = 0.0015 // zoom a wheel pixel
const TAP = { ms: 300, reach: 24 } // two taps closer than this are one double tap; CSS pixels

interface Finger {
  x: number
  y: number
}

/**
 * Fingers on her: one turns her, two zoom and move the view, a double tap goes where she is touched.
 * `moved` runs after each change of the view.
 */
export function followFingers(surface: HTMLElement, stage: StageLink, moved: () => void): void {
  const fingers = new Map<number, Finger>()
  let tapped = { at: Number.NEGATIVE_INFINITY, x: 0, y: 0 }

  const place = ({ x, y }: Finger): Finger => {
    const { left, top, width, height } = surface.getBoundingClientRect()
    return { x: (x - left) / width, y: (y - top) / height }
  }

  surface.addEventListener('pointerdown', (event) => {
    surface.setPointerCapture(event.pointerId)
    fingers.set(event.pointerId, place(event))
  })
  surface.addEventListener('pointermove', (event) => {
    const before = fingers.get(event.pointerId)
    if (!before) return
    const now = place(event)
    const other = [...fingers].find(([id]) => id !== event.pointerId)?.[1]
    fingers.set(event.pointerId, now)
    if (other) {
      const { width, height } = surface.getBoundingClientRect()
      const apart = ({ x, y }: Finger) => Math.hypot((x - other.x) * width, (y - other.y) * height)
      stage.call(
        'zoom',
        apart(now) / Math.max(1, apart(before)),
        (now.x + other.x) / 2,
        (now.y + other.y) / 2,
      )
      stage.call('pan', (now.x - before.x) / 2, (now.y - before.y) / 2)
    } else {
      stage.call('turn', (now.x - before.x) * TURN.yaw, (now.y - before.y) * TURN.pitch)
    }
    moved()
  })
  for (const end of ['pointerup', 'pointercancel'] as const) {
    surface.addEventListener(end, (event) => fingers.delete(event.pointerId))
  }
  surface.addEventListener('click', ({ x, y, timeStamp: at }) => {
    const double = at - tapped.at < TAP.ms && Math.hypot(x - tapped.x, y - tapped.y) < TAP.reach
    tapped = double ? { at: Number.NEGATIVE_INFINITY, x, y } : { at, x, y }
    if (!double) return
    const { x: fx, y: fy } = place({ x, y })
    // What the tap means to her comes first; anywhere else it is the way to her face and back.
    if (!stage.call('tap', fx, fy)) stage.call('closeup')
    moved()
  })
  surface.addEventListener(
    'wheel',
    (event) => {
      event.preventDefault()
      const { x, y } = place(event)
      stage.call('zoom', Math.exp(-event.deltaY * WHEEL), x, y)
      moved()
    },
    { passive: false },
  )
}
