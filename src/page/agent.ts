import type { NamedClip } from '../companion/motion-names'
import { isDance, type RigAction } from '../companion/rig-action'
import { keeperOf } from '../options/avatar3d-pose-transition'
import { post } from './bridge'
import { noteWalk } from './last-change'
import type { Page } from './page'
import { sleep } from './sleep'
import { showsClothes } from './try-on-load'
import { STANDING } from './usual-look'

const START_WITHIN = 8000 // ms
const UP_WITHIN = 8000 // ms
const CHECK_EVERY = 50 // ms

/** Carries out what an agent asks. Done once it shows; fails with a message for the user. */
export async function agentAction(page: Page, action: string): Promise<void> {
  page.instinct?.pause()
  if (action === 'stay') return stopHer(page)
  const [, kind, id = ''] = /^(pose|appearance:expression|motion|loop):(.*)$/s.exec(action) ?? []
  if (kind === 'pose') {
    page.studios.releasePoseControl()
    page.studios.noteOwnPose(id)
    if (!page.studios.wearBuiltInPose(id)) throw new Error('That pose is not available for her')
    return
  }
  if (kind === 'appearance:expression') {
    if (!page.studios.choose('expression', id)) throw new Error('Expression is not installed')
    return
  }
  if (!kind || !page.avatar?.motion?.clips.has(id)) throw new Error('Motion is not installed')
  if (page.reduce) throw new Error('Reduce Motion is on, so she keeps still')
  leavePose(page)
  notePerformed(page, id)
  if (!page.moods.playClip(id, kind === 'loop')) throw new Error('Motion is not installed')
  if (isDance(page.avatar.motion.clips.get(id)!)) showLegs(page)
  await playing(page, id)
}

/** A dance is seen whole, in a call and from close by, too. The app takes the card off that cuts her at her waist. */
function showLegs({ view }: Page): void {
  if (view.showsLegs()) return
  view.reset(false)
  post('view', { changed: view.changed() })
}

/** Notes a clip that somebody asked for: "another one" is one of these. */
export function notePerformed({ instinct, studios }: Page, clip: string): void {
  instinct?.notePerformed(clip)
  studios.stylist?.deeds.pass({ kind: 'motion', clip, at: performance.now() })
}

/** She moves for the user's words: the other roads find them answered. */
export function noteMotion({ call, studios }: Page, clip: string): void {
  call.exchange.moves.add(clip)
  for (const { id } of call.exchange.pieces) studios.route?.turns.claim(id, 'motion')
}

/** Whether she has begun a clip for the user's latest words, or another dance for "dance". */
export function isBegun({ avatar, call }: Page, clip: NamedClip): boolean {
  const begun = [...call.exchange.moves].map((id) => avatar?.motion?.clips.get(id))
  return begun.some((one) => one && (one.id === clip.id || (isDance(one) && isDance(clip))))
}

/** Waits until the clip is the one she plays. */
export async function playing(page: Page, id: string): Promise<void> {
  const end = performance.now() + START_WITHIN
  while (page.avatar?.motion?.active?.id !== id) {
    if (!page.moods.isTrick(id) || !page.visible || performance.now() > end) {
      throw new Error('Motion was cancelled')
    }
    await sleep(CHECK_EVERY)
  }
}

/** Where she is, or is on her way to: she sits, kneels or lies there. */
export function sits({ avatar }: Page): boolean {
  const { options } = avatar ?? {}
  if (!options) return false
  const frames = wayOf(avatar)?.target ?? options.drawn
  return (options.footing ?? keeperOf(options.bones).allFours)?.sits(frames) === true
}

/** She is on her way down. What she is to do there waits. */
export const sitsDown = (page: Page): boolean => wayOf(page.avatar) !== null && sits(page)

const wayOf = (avatar: Page['avatar']) =>
  avatar?.poseDirector?.transition ?? avatar?.options?.transition ?? null

/** Ends what she performs: a clip, a face, or a show of looks. */
export function stopHer({ face, moods, studios }: Page): void {
  face.relax(performance.now())
  studios.stylist?.endShow()
  moods.stopClip()
}

/**
 * Ends her sitting, kneeling or lying for good: without it she goes back to it after a motion. False where she stands.
 */
export function getUp({ avatar, studios, usualLook }: Page): boolean {
  const { options } = avatar ?? {}
  if (!options?.footing?.sits(options.stance())) return false
  return studios.choose('body', usualLook.body || STANDING, { automatic: true })
}

/** Before a clip. What she does where she sits leaves her there; under a pose that she stands in her old seat is over. */
export function leavePose(page: Page): void {
  if (sits(page)) return
  getUp(page)
  page.studios.releasePoseControl()
}

/** Has her stand up for good, whatever pose she is in. */
export function rise(page: Page): void {
  const { studios, avatar } = page
  if (getUp(page)) studios.releasePoseControl()
  else {
    // Led back by the pose she moves in one go, and no clip of her own begins on the floor.
    studios.poses?.release()
    avatar?.poseDirector?.clear()
  }
}

/**
 * Gets her up to put something on; done once she is on her feet, or nobody waits for it any more. In what she has worn
 * before she stays on a chair or on her knees, and in what is new where she was asked to show it so.
 */
export async function standUp(page: Page, isNew: boolean, wanted: () => boolean): Promise<void> {
  const { avatar } = page
  const options = avatar?.options
  const footing = options?.footing
  if (!avatar || !footing) return
  if (!showsClothes(avatar, isNew && !page.studios.stylist?.isPosedForIt())) rise(page)
  const isUp = () => wayOf(avatar) === null || !footing.sits(options.current)
  const end = performance.now() + UP_WITHIN
  while (wanted() && !isUp() && performance.now() < end) await sleep(CHECK_EVERY)
}

/** Moves her by itself, as a conversation suggests; whatever it doesn't know, it leaves. */
export function automaticAction(page: Page, action: RigAction): void {
  if (!page.avatar || typeof action !== 'string') return
  const [, kind, id = ''] = /^(motion|pose):(.*)$/s.exec(action) ?? []
  if (kind) {
    if (page.studios.bodyHeld()) return
    if (kind === 'motion') page.moods.playClip(id, false, true)
    else page.studios.choose('body', id || page.usualLook.body || STANDING, { automatic: true })
    return
  }
  if (action === 'stay') stopHer(page)
  if (action !== 'walk:closer' && action !== 'walk:back') return
  noteWalk(page, action === 'walk:closer')
  if (action === 'walk:back') page.view.reset(false)
  else if (!page.view.zoomed()) page.view.closeup()
  post('view', { changed: page.view.changed() })
}
