import type { ActEntry } from '../body/acts'
import { sits } from './agent'
import type { Page } from './page'
import { sleep } from './sleep'

/** A short move of the whole stage that opens an act when she has no clip for it. */
const BEATS: Readonly<Record<ActEntry['beat'], Keyframe>> = {
  startle: { transform: 'translateY(-10px) scale(1.01)' },
  pop: { transform: 'scale(1.035)' },
  settle: { transform: 'translateY(4px)' },
}
const BEAT = { duration: 360, easing: 'ease-out' }
const BEAT_LASTS = 200 // ms until the act goes on

const FLOURISH: Keyframe = { filter: 'brightness(1.5) saturate(1.3) blur(1.5px)' }
const FLOURISH_TIMING = { duration: 460, easing: 'ease-in-out' }
const PLAIN: Keyframe = { filter: 'brightness(1) saturate(1) blur(0)' }

const CLIP_LIMIT = 2.6 // seconds of a clip
const LONGEST = 10_000 // ms, for a clip that doesn't come
const CHECK_EVERY = 16 // ms

/** Opens an acted feeling with the first of its clips that she has, or with a beat of the stage. */
export async function playAccent(
  page: Page,
  { clips, beat }: Pick<ActEntry, 'clips' | 'beat'>,
): Promise<void> {
  const player = page.avatar?.motion
  if (!page.avatar || page.reduce) return
  // She wouldn't get up for a jump only to sit down again for the pose.
  const clip = sits(page) ? undefined : clips.find((id) => player?.clips.has(id))
  if (clip) return playOpening(page, clip)
  moveStage([{ transform: 'none' }, BEATS[beat], { transform: 'none' }], BEAT)
  await sleep(BEAT_LASTS)
}

/** A blink of light between the looks of a show. */
export async function flourish({ reduce }: Page): Promise<void> {
  if (!reduce) moveStage([PLAIN, FLOURISH, PLAIN], FLOURISH_TIMING)
  await sleep(BEAT_LASTS)
}

/** Done once she has shown enough of the clip. Its own clock waits while she gets up for it. */
async function playOpening(page: Page, id: string): Promise<void> {
  const { avatar, moods } = page
  page.studios.releasePoseControl()
  if (!moods.playClip(id)) return
  const player = avatar?.motion
  const end = performance.now() + LONGEST
  while (page.avatar === avatar && moods.isTrick(id) && performance.now() < end) {
    if (player?.active?.id === id && player.elapsed(performance.now()) >= CLIP_LIMIT) return
    await sleep(CHECK_EVERY)
  }
}

function moveStage(keyframes: Keyframe[], timing: KeyframeAnimationOptions): void {
  document.getElementById('stage')?.animate(keyframes, timing)
}
