import { asksHer } from '../body/asks-her'
import { consentOf } from '../body/consent'
import { noteFace } from '../body/face-deeds'
import type { FaceDirector } from '../renderer/face/face-director'
import { localExpressionForText } from '../renderer/face/face-from-text'
import { channelTest } from '../renderer/face/felt-expressions'
import type { Page } from './page'

/** How strongly a line's feeling shows, by whose line it is. */
const FEELING = new Map([
  ['user', 0.8],
  ['final', 0.85],
])

/** How long she makes a face that somebody asks for, ms: who reads her answer first still sees it. */
const MADE_FOR = 8000
/** How much larger it is than one that she only feels, of which little is seen in a small picture. */
const MADE_LARGER = 1.5
/** These open her mouth or bite her lip as far as it goes: larger, her teeth came apart. */
const AS_LARGE_AS_GOES: ReadonlySet<string> = new Set(['silly', 'flirty'])

/** Her face and voice. */
export const faceCommands = (page: Page) => ({
  /** The app's voice level, 0..1, about twenty times a second. */
  level(value: unknown): void {
    if (!page.voice.setLevel(fraction(value))) return
    page.moods.stir()
    page.loop.schedule()
  },

  /**
   * Has her make a face, for a while or, `kept`, until something else comes over her. False when nothing has that name, or
   * her face has no shapes for it.
   */
  express(name: unknown, intensity: unknown = 1, kept: unknown = false): boolean {
    const madeFor = kept === true ? Number.POSITIVE_INFINITY : MADE_FOR
    return askedFace(page, String(name), madeFor, fraction(intensity))
  },

  /** Shows the feeling that a line plainly speaks of; gives its name, or null. */
  feel(text: unknown, role: unknown = 'user'): string | null {
    if (role === 'user') hearUser(page, String(text ?? ''))
    const name = localExpressionForText(String(text ?? ''))
    const intensity = FEELING.get(String(role)) ?? 0.7
    return name && show(page, name, { intensity }) ? name : null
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
export function relax({ avatar, face, loop }: Page): void {
  avatar?.poseDirector?.wearFace(null)
  face.relax(performance.now())
  loop.schedule()
}

/** Has her make a face for somebody to see. False when nothing has that name, or her face has no shapes for it. */
export const makeFace = (page: Page, name: string, madeFor = MADE_FOR, intensity = 1): boolean =>
  show(page, name, { madeFor, intensity: intensity * (AS_LARGE_AS_GOES.has(name) ? 1 : MADE_LARGER) })

/** The same for a face that the user asks for: in a pose it stays for as long as that does, and "that face" means it. */
export function askedFace(page: Page, name: string, madeFor = MADE_FOR, intensity = 1): boolean {
  if (!makeFace(page, name, madeFor, intensity)) return false
  const { stylist } = page.studios
  if (!stylist) return true
  const { deeds } = stylist
  const pose = deeds.latest('pose')
  if (pose) page.avatar?.poseDirector?.wearFace(name, () => deeds.latest('pose') === pose)
  noteFace(stylist, name)
  return true
}

function show(page: Page, name: string, settings: Parameters<FaceDirector['show']>[3]): boolean {
  const { avatar } = page
  const now = performance.now()
  if (!avatar || !page.face.show(name, now, channelTest(avatar.channels), settings)) return false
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
