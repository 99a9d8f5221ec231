import type { PoseVia } from '../poses/studio/pose-studio'
import { type PoseLibraryEntry, poseById } from '../poses/written/pose-library'
import type { AheadJob } from './ahead-job'
import type { BodyPlan } from './body-plan'
import { choiceLine } from './choice-line'
import { type Language, worded } from './sentence'
import { CANCELLED, failed, type StyleResult } from './style-result'
import type { Stylist } from './stylist'

/** One of her own poses or of My Poses that she took when asked. */
export type AskedPose = { readonly label: string; readonly at: number } & (
  | {
      readonly id: string
      /** Her own pose before it; empty for her natural stance. */
      readonly before: string
    }
  | { readonly mine: string }
)

/** After this long it is no longer what the user has just asked for. */
const COUNTS_FOR = 600_000 // ms

/** Puts her into the pose that was chosen for the user's words, or makes one. */
export async function strikePose(
  stylist: Stylist,
  plan: BodyPlan,
  job: AheadJob | null,
  via: PoseVia,
): Promise<StyleResult> {
  const { poses } = stylist.host
  const { preset, mine, mineMissing, lang } = plan
  const isReady = mineMissing || preset !== undefined || mine !== undefined
  if (isReady || !poses.supported()) job?.drop()
  if (mineMissing) return failed(choiceLine(plan))
  if (preset !== undefined) return takeOwnPose(stylist, plan, preset)
  if (!poses.supported()) {
    const unposable = worded(lang, 'This character can’t be posed yet.', '这个角色还不能摆姿势。')
    const nothingNew = worded(
      lang,
      ' This character can’t be posed in new ways yet.',
      '这个角色还不能摆新的姿势。',
    )
    return failed(isMade(plan) ? choiceLine(plan, { ok: false }) + nothingNew : unposable)
  }
  return mine !== undefined ? takeMyPose(stylist, plan, mine) : makePose(stylist, plan, job, via)
}

/** One of her own, exactly as it was made. */
function takeOwnPose(stylist: Stylist, plan: BodyPlan, id: string): StyleResult {
  const { host } = stylist
  stylist.begin('body')
  const before = host.getAvatar()?.options?.selection.body ?? ''
  if (!host.wearPreset(id)) {
    return failed(worded(plan.lang, 'I couldn’t put that pose on right now.', '这个姿势现在摆不了。'))
  }
  remember(stylist, plan, `preset:${id}`)
  stylist.worn = { id, label: plan.presetLabel || id, before, at: host.now() }
  return { ok: true, text: choiceLine(plan) }
}

async function takeMyPose(stylist: Stylist, plan: BodyPlan, mine: string): Promise<StyleResult> {
  const { poses, now } = stylist.host
  const isNewest = stylist.begin('body')
  const ok = await poses.apply(mine)
  if (!isNewest()) return CANCELLED
  if (!ok) {
    return failed(
      poses.state.message || worded(plan.lang, 'I couldn’t put that pose on.', '这个姿势摆不了。'),
    )
  }
  remember(stylist, plan, `mine:${mine}`)
  stylist.worn = { mine, label: plan.mineName ?? '', at: now() }
  return { ok, text: choiceLine(plan) }
}

/** A pose of the library, or one from the user's words. */
async function makePose(
  stylist: Stylist,
  plan: BodyPlan,
  job: AheadJob | null,
  via: PoseVia,
): Promise<StyleResult> {
  const { poses } = stylist.host
  const { prompt = '', library = '' } = plan
  const entry = poseById(library)
  const isNewest = stylist.begin('body')
  const ok = job ? await job.commit() : await make(stylist, entry, prompt, via)
  if (!isNewest()) return CANCELLED
  if (ok) {
    remember(stylist, plan, entry ? `library:${entry.id}` : 'made')
    stylist.worn = null
  }
  return { ok, text: ok && poses.preview ? shownLine(stylist, plan) : missedLine(stylist, plan) }
}

const make = ({ host }: Stylist, entry: PoseLibraryEntry | null, prompt: string, via: PoseVia) =>
  entry ? host.poses.pose(entry.solve, { raw: entry.spec, prompt, via }) : host.poses.request(prompt, { via })

/** She was to make a pose because she had none of the kind, or only the one that she was in. */
const isMade = ({ made }: BodyPlan) => made === 'missing' || made === 'only'

function shownLine({ host }: Stylist, plan: BodyPlan): string {
  const { preview, state } = host.poses
  const { lang } = plan
  const name = lang === 'zh' ? (preview?.name ?? '') : (preview?.name ?? '').toLowerCase()
  const fits = preview?.report?.ok === true
  const offer = worded(lang, ' Want me to save it to My Poses?', '要保存到“我的姿势”吗？')
  // The studio says how close her body allows.
  if (isMade(plan)) return choiceLine(plan, { name }) + (fits ? offer : ` ${state.message}`)
  return fits ? worded(lang, `Here I am: ${name}.`, `摆好了：${name}。`) + offer : state.message
}

function missedLine({ host }: Stylist, plan: BodyPlan): string {
  const { message } = host.poses.state
  if (isMade(plan)) return `${choiceLine(plan, { ok: false })} ${message}`.trim()
  return message || worded(plan.lang, 'I couldn’t do that pose.', '这个姿势我做不到。')
}

function remember(stylist: Stylist, { concepts = [] }: BodyPlan, ref: string): void {
  stylist.last = 'pose'
  stylist.lastPose = { concepts, ref }
}

/** Whether the pose that she was asked for is still on her. */
export function isStillPosed({ worn, host }: Stylist): boolean {
  if (!worn || host.now() - worn.at > COUNTS_FOR) return false
  const { held, preview } = host.poses
  if ('mine' in worn) return held?.id === worn.mine
  return !preview && !held && host.getAvatar()?.options?.selection.body === worn.id
}

/** What she says to "save it" in a pose that is kept already; empty without one. */
export function alreadyKept({ worn }: Stylist, lang?: Language): string {
  if (!worn) return ''
  if ('mine' in worn) return worded(lang, 'It’s in My Poses already.', '它已经在“我的姿势”里了。')
  const { label } = worn
  return worded(
    lang,
    `${label} is one of my own poses, so it’s always there in my Poses tab.`,
    `${label}是我自己的姿势，一直都在“姿势”里，不用保存。`,
  )
}

/** Back to how she stood before such a pose; false without one. */
export function undoAskedPose(stylist: Stylist): boolean {
  const { worn, host } = stylist
  stylist.worn = null
  if (!worn) return false
  if ('id' in worn) return host.wearPreset(worn.before)
  host.poses.rest()
  return true
}
