import { noteMadePose, noteMyPose } from '../body/pose-deeds'
import { isRecord } from '../skeleton/record'
import { DEFAULT_MODE, MODES } from '../talk/talk-modes'
import {
  cleanMotions,
  DEFAULT_MOTIONS,
  DEFAULT_STYLE,
  PREVIEW,
  previewWaits,
  STYLES,
  TALK_MOTIONS,
} from '../talk/talk-motions'
import { sits } from './agent'
import { relax } from './face-commands'
import type { Page } from './page'

/** How she holds herself, and how she moves while she talks. A promise tells whether it was done. */
export const poseCommands = (page: Page) => ({
  /** Tries a pose of the pose library on her. */
  async pose(id: unknown): Promise<boolean> {
    const { poses, poseLibrary, stylist } = page.studios
    const entry = poseLibrary?.poseById(String(id))
    if (!entry || !poses) return false
    page.instinct?.pause()
    page.studios.route?.giveWay('body')
    if (stylist) noteMadePose(stylist)
    const { spec, solve, description } = entry
    return poses.pose(solve, { raw: spec, prompt: description, via: 'menu', source: 'Pose library' })
  },

  savePose: async (name: unknown): Promise<boolean> =>
    page.studios.poses?.save(typeof name === 'string' ? name : '') ?? false,

  async applyPose(id: unknown): Promise<boolean> {
    page.instinct?.pause()
    const { route, poses, stylist } = page.studios
    route?.giveWay('body')
    if (stylist) noteMyPose(stylist, String(id))
    return poses?.apply(String(id)) ?? false
  },

  renamePose: async (id: unknown, name: unknown): Promise<boolean> =>
    page.studios.poses?.rename(String(id), String(name ?? '')) ?? false,

  removePose: async (id: unknown): Promise<boolean> => page.studios.poses?.remove(String(id)) ?? false,

  discardPose: (): boolean => page.studios.poses?.discard() ?? false,

  /** She is nobody's but her own again, and stands as she usually does. In her seat she stays. */
  letGo(): void {
    const { studios } = page
    const isMaking = studios.poses?.state.busy === true
    studios.releasePoseControl()
    // What was on its way is not to come: she stays as she is.
    if (!isMaking && !page.atEase && !sits(page)) studios.choose('body', page.usualLook.body || '')
    relax(page)
    page.loop.repaint()
    page.studios.tellMenus()
  },

  /** Sets her talking gestures; what can't be read goes back to its default. */
  talk(settings: unknown): void {
    const { mode, style, motions } = isRecord(settings) ? settings : {}
    const chosen = cleanMotions(motions)
    page.talk.mode = MODES.find((known) => known === mode) ?? DEFAULT_MODE
    page.talk.style = STYLES.find((known) => known === style) ?? DEFAULT_STYLE
    page.talk.motions = chosen.length > 0 ? chosen : DEFAULT_MOTIONS
    page.loop.repaint()
  },

  /** Shows one talking motion; the empty text when it plays now, else a message for the user. */
  previewTalk(id: unknown): string {
    const [motion] = cleanMotions([id])
    if (!motion || !page.avatar?.motion?.clips.has(motion)) return PREVIEW.missing
    const now = performance.now()
    const waits = previewWaits({ call: page.call.on, quietFor: now - page.spokeAt })
    if (page.previews.ask(motion, now, waits) === 'queued') return PREVIEW.queued(TALK_MOTIONS[motion].label)
    page.moods.playClip(motion)
    return ''
  },
})
