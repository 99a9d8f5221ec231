import { leavePose, notePerformed, stopHer } from './agent'
import type { Page } from './page'

/** Clips, moods and when the page lives. */
export const clipCommands = (page: Page) => ({
  /** False when she has no clip of exactly this id. */
  play(id: string, loop: unknown = false): boolean {
    if (!page.avatar?.motion?.clips.has(id)) return false
    page.studios.route?.giveWay('body')
    leavePose(page)
    page.moods.playClip(id, Boolean(loop))
    page.instinct?.pause()
    notePerformed(page, id)
    return true
  },

  stop(): void {
    page.instinct?.pause()
    stopHer(page)
  },

  mood(name: unknown): void {
    page.moods.setMood(String(name))
  },

  /** `after` is how long she is left alone before a nap, ms. */
  naps(allowed: unknown, after?: unknown): void {
    page.moods.naps(Boolean(allowed), after)
  },

  /** The app's message list scrolls. Renewed during a long drag; lapses by itself. */
  busy(on: unknown): void {
    page.loop.busy(Boolean(on))
    if (!on) page.loop.schedule()
  },

  visible(on: unknown): void {
    page.visible = Boolean(on)
    page.loop.busy(false)
    if (page.visible) {
      page.moods.touch()
      page.loop.repaint()
      wakeInstinct(page)
    } else {
      page.loop.pause()
      page.voice.hide()
    }
  },

  /** A task that the call handed off is under way. */
  task(on: unknown): void {
    page.call.working = Boolean(on) && page.call.on
  },

  /** Her clips' ids in library order. */
  clips: (): string[] => [...(page.avatar?.motion?.clips.keys() ?? [])],
})

/** It may have been turned away, or have started while nobody saw her. */
function wakeInstinct({ call, instinct }: Page): void {
  if (!call.on || !instinct) return
  if (!instinct.active || !(instinct.available || instinct.warming)) instinct.start().catch(() => {})
}
