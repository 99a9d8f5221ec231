import { asksHer } from '../body/asks-her'
import { consentOf } from '../body/consent'
import { localExpressionForText } from '../renderer/face/face-from-text'
import { channelTest } from '../renderer/face/felt-expressions'
import type { Page } from './page'

/** How strongly a line's feeling shows, by whose line it is. */
const FEELING = new Map([
  ['user', 0.8],
  ['final', 0.85],
])

/** Her face and voice. */
export const faceCommands = (page: Page) => ({
  /** The app's voice level, 0..1, about twenty times a second. */
  level(value: unknown): void {
    if (!page.voice.setLevel(fraction(value))) return
    page.moods.stir()
    page.loop.schedule()
  },

  /** False when nothing has that name, or her face has no shapes for it. */
  express(name: unknown, intensity: unknown = 1): boolean {
    return express(page, String(name), fraction(intensity))
  },

  /** Shows the feeling that a line plainly speaks of; gives its name, or null. */
  feel(text: unknown, role: unknown = 'user'): string | null {
    if (role === 'user') hearUser(page, String(text ?? ''))
    const name = localExpressionForText(String(text ?? ''))
    return name && express(page, name, FEELING.get(String(role)) ?? 0.7) ? name : null
  },

  relax(): void {
    relax(page)
  },

  /** One slice of reply audio: base64 samples, when they play and were sent (the app's seconds), and the reply. */
  audio(pcm: unknown, playAt: unknown, sentAt: unknown, epoch: unknown): void {
    if (!page.avatar || !page.visible) return
    const feed = page.call.on ? page.talkFeed : null
    if (!page.voice.audio({ pcm, playAt, sentAt, epoch }, feed)) return
    page.moods.stir()
    page.loop.schedule()
  },

  /** The reply was cut off. */
  hush(): void {
    page.voice.hush()
    page.avatar?.talkLayer?.cutOff(performance.now())
    page.loop.schedule()
  },
})

/** Whoever answers a line of the user's, she doesn't listen to it with a surprise that she has played. */
function hearUser({ studios, call, loop }: Page, line: string): void {
  const { route, stylist } = studios
  route?.overhear(line)
  if (!stylist?.acts || call.on || asksHer(line) || consentOf(line) !== null) return
  stylist.acts = false
  studios.releasePoseControl()
  loop.repaint()
}

/** Lets go of the face that she makes. */
export function relax({ face, loop }: Page): void {
  face.relax(performance.now())
  loop.schedule()
}

/** Shows a felt expression. False when nothing has that name, or her face has no shapes for it. */
export function express(page: Page, name: string, intensity = 1): boolean {
  const { avatar } = page
  const now = performance.now()
  if (!avatar || !page.face.show(name, now, channelTest(avatar.channels), { intensity })) return false
  avatar.attention.blinkSoon(now)
  page.moods.stir()
  page.loop.repaint()
  return true
}

/** A number from outside, held to 0..1. */
function fraction(value: unknown): number {
  const read = Number(value)
  return Number.isNaN(read) ? 0 : Math.min(1, Math.max(0, read))
}
