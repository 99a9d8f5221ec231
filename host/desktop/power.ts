import { capDue, type PowerSettings } from '../../src/stage/render-surface'

interface Battery extends EventTarget {
  readonly charging: boolean
}

/** Draws her at half the rate while the computer runs on its battery. */
export class Power {
  private readonly settings: { -readonly [Key in keyof PowerSettings]: PowerSettings[Key] } = {}
  private clock = Number.NEGATIVE_INFINITY

  constructor() {
    // Not every browser tells.
    const { getBattery } = navigator as { getBattery?: () => Promise<Battery> }
    void getBattery?.call(navigator).then((battery) => {
      const read = () => {
        this.settings.onBattery = !battery.charging
      }
      read()
      battery.addEventListener('chargingchange', read)
    })
  }

  /** Whether a frame may be drawn now. Asked once for each. */
  due(now: number): boolean {
    const clock = capDue(now, this.clock, this.settings)
    if (clock === null) return false
    this.clock = clock
    return true
  }
}
