import type { ActEntry } from '../body/acts'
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

const CLIP_LASTS = 1200 // ms, for a clip that doesn't tell its length
const CLIP_LIMIT = 2600 // ms
const CHECKS = 60
const CHECK_EVERY = 16 // ms

/** Opens an acted feeling with the first of its clips that she has, or with a beat of the stage. */
export async function playAccent(
  page: Page,
  { clips, beat }: Pick<ActEntry, 'clips' | 'beat'>,
): Promise<void> {
  const player = page.avatar?.motion
  if (!page.avatar || page.reduce) return
  const clip = clips.find((id) => player?.clips.has(id))
  if (clip) return playOpening(page, clip)
  moveStage([{ transform: 'none' }, BEATS[beat], { transform: 'none' }], BEAT)
  await sleep(BEAT_LASTS)
}

/** A blink of light between the looks of a show. */
export async function flourish({ reduce }: Page): Promise<void> {
  if (!reduce) moveStage([PLAIN, FLOURISH, PLAIN], FLOURISH_TIMING)
  await sleep(BEAT_LASTS)
}

async function playOpening(page: Page, id: string): Promise<void> {
  const { avatar } = page
  page.studios.releasePoseControl()
  if (!page.moods.playClip(id)) return
  const isActive = () => avatar?.motion?.active?.id === id
  for (let check = 0; check < CHECKS && page.avatar === avatar && !isActive(); check++) {
    await sleep(CHECK_EVERY)
  }
  const { frames, fps } = (isActive() && avatar?.motion?.active?.clip) || { frames: [], fps: 0 }
  const length = frames.length > 1 && fps > 0 ? (1000 * (frames.length - 1)) / fps : CLIP_LASTS
  await sleep(Math.min(CLIP_LIMIT, length))
}

function moveStage(keyframes: Keyframe[], timing: KeyframeAnimationOptions): void {
  document.getElementById('stage')?.animate(keyframes, timing)
}
