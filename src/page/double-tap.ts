import { regionFor } from '../stage/body-regions'
import { landmarks } from '../stage/landmarks'
import { actionFor, funMotion, nextOpacity, OPACITY_STEPS, type TouchAction } from '../stage/touch'
import { notePerformed } from './agent'
import { messageOf, post, tellUser } from './bridge'
import { lookCommands } from './look-commands'
import type { Page } from './page'

/** What a double tap on her does: it depends on where it lands. */
export class DoubleTap {
  /** 1, 0.75 or 0.5. */
  opacity = 1
  private lastMotion: string | null = null

  constructor(private readonly page: Page) {}

  /** Where on the stage, in fractions. The empty text leaves the tap to the app. */
  tap(x: number, y: number): TouchAction | '' {
    switch (this.actionAt(x, y)) {
      case 'motion':
        return this.haveFun() ? 'motion' : ''
      case 'look':
        return this.tryLook() ? 'look' : ''
      case 'opacity':
        if (this.page.call.on) return ''
        this.setOpacity(nextOpacity(this.opacity))
        tellUser(`Opacity ${Math.round(this.opacity * 100)}%`)
        return 'opacity'
      default:
        return ''
    }
  }

  /** Anything but one of the steps makes her opaque. */
  setOpacity(value: number): void {
    this.opacity = OPACITY_STEPS.includes(value) ? value : 1
    this.showThrough()
    post('opacity', { value: this.opacity })
  }

  /** The chat is to be read through her. In a call there is none behind her. */
  showThrough(): void {
    const shown = this.page.call.on ? 1 : this.opacity
    document.getElementById('stage')!.style.setProperty('--opacity', String(shown))
  }

  private actionAt(x: number, y: number): TouchAction | '' {
    const { avatar } = this.page
    if (!avatar) return ''
    const { width, height, canvas } = avatar
    const view = avatar.currentView ?? { x: 0, y: 0, w: width, h: height }
    if (!(view.w > 0) || !(view.h > 0)) return ''
    const at = { x: view.x + onStage(x) * view.w, y: view.y + onStage(y) * view.h }
    try {
      const hit = avatar.bodyHitAt(at, canvas.clientWidth / view.w)
      const part = hit && regionFor(hit, landmarks(avatar.bonePositions()))
      return actionFor(part?.region ?? null)
    } catch (error) {
      post('warning', { message: `body hit: ${messageOf(error)}` })
      return ''
    }
  }

  private haveFun(): boolean {
    const { avatar, studios, moods, instinct } = this.page
    if (studios.bodyHeld()) return false
    const id = funMotion(avatar?.motion?.clips.values() ?? [], this.lastMotion, Math.random)
    if (!id || !moods.playClip(id)) return false
    this.lastMotion = id
    instinct?.pause()
    notePerformed(this.page, id)
    return true
  }

  /** The look is composed after the answer. */
  private tryLook(): boolean {
    const { avatar, studios } = this.page
    if (!studios.looks || !avatar?.options) return false
    lookCommands(this.page).newLook()
    return true
  }
}

const onStage = (fraction: number): number =>
  Number.isFinite(fraction) ? Math.min(1, Math.max(0, fraction)) : 0.5
