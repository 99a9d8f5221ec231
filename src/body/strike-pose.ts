/*
 * Carries out a plan for a pose and words her answer to it. strikePose looks for a face in the
 * words first, and takePose then sends the plan one of three ways: to a preset, to a pose that the
 * user keeps, or to one that is made from the library or from the words. Each way calls
 * begin('body'), notes a deed before she moves and forgets it on failure, so that going back meets
 * no pose that came to nothing. The two ways that wait ask isNewest afterwards, and an overtaken
 * request ends as CANCELLED.
 */
import type { PoseVia } from '../poses/studio/pose-studio'
import { inHerSeat, isOfHerArms, leansOnHand, standsByLegs } from '../poses/written/in-her-seat'
import { mirrored } from '../poses/written/mirrored'
import { type PoseLibraryEntry, poseById } from '../poses/written/pose-library'
import { toldForm } from '../poses/written/told-form'
import { solverForm } from '../poses/written/written-pose'
import type { AheadJob } from './ahead-job'
import { type BodyPlan, fromWords } from './body-plan'
import { choiceLine } from './choice-line'
import { namedFace } from './named-face'
import type { LastPose } from './pose-choice'
import { noteMadePose, noteMyPose, noteOwnPose } from './pose-deeds'
import { worded } from './sentence'
import { CANCELLED, done, failed, type StyleResult } from './style-result'
import type { Stylist } from './stylist'
import { formIn, missingLine } from './told-hands'

/** Puts her into the pose that was chosen for the user's words, or makes one, with the face that they name. */
export async function strikePose(
  stylist: Stylist,
  plan: BodyPlan,
  job: AheadJob | null,
  via: PoseVia,
): Promise<StyleResult> {
  const { host } = stylist
  const face = namedFace(plan.prompt ?? '')
  // A face alone can answer the request, and then no pose is made. askedFace stands last because
  // it acts as well as answers: it must not run before the other conditions hold. When it returns
  // false, the plan goes on as a pose.
  if (face && fromWords(plan) && !host.poses.writes() && host.askedFace(face)) {
    job?.drop()
    return done(worded(plan.lang, 'Like this?', '这样吗？'))
  }
  const posed = await takePose(stylist, plan, job, via)
  // The face follows only a pose that succeeded, and whether it could be made does not change the
  // answer.
  if (face && posed.ok) host.askedFace(face)
  return posed
}

async function takePose(
  stylist: Stylist,
  plan: BodyPlan,
  job: AheadJob | null,
  via: PoseVia,
): Promise<StyleResult> {
  const { poses } = stylist.host
  const { preset, mine, mineMissing, lang } = plan
  // Only makePose can use the job that was begun ahead. On every other way out it is dropped here,
  // before the first return, or it would be left running.
  const isReady = mineMissing || preset !== undefined || mine !== undefined
  if (isReady || !poses.supported()) job?.drop()
  if (mineMissing) return failed(choiceLine(plan))
  // A preset is taken before supported() is asked, so a character who can't be posed in new ways
  // can still wear one of her own.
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
  stylist.begin('body')
  const deed = noteOwnPose(stylist, { id, label: plan.presetLabel }, chosenFor(plan, `preset:${id}`))
  if (stylist.host.wearPreset(id))
    return done(missingLine(plan.prompt ?? '', null, plan.lang) || choiceLine(plan))
  stylist.deeds.forget(deed)
  return failed(worded(plan.lang, 'I couldn’t put that pose on right now.', '这个姿势现在摆不了。'))
}

async function takeMyPose(stylist: Stylist, plan: BodyPlan, mine: string): Promise<StyleResult> {
  const { poses } = stylist.host
  const isNewest = stylist.begin('body')
  const deed = noteMyPose(stylist, mine, chosenFor(plan, `mine:${mine}`))
  const ok = await poses.apply(mine)
  // Forgetting comes before the check for something newer, so a pose that both failed and was
  // overtaken leaves no deed behind either.
  if (!ok) stylist.deeds.forget(deed)
  if (!isNewest()) return CANCELLED
  if (ok) return done(choiceLine(plan))
  return failed(poses.state.message || worded(plan.lang, 'I couldn’t put that pose on.', '这个姿势摆不了。'))
}

/** The pose of the library that a plan has chosen, as its words would have it. Null without one. */
export const poseFor = ({ library = '', prompt = '' }: BodyPlan): PoseLibraryEntry | null =>
  toldForm(library, formIn(prompt))

/** A pose of the library, or one from the user's words. */
async function makePose(
  stylist: Stylist,
  plan: BodyPlan,
  job: AheadJob | null,
  via: PoseVia,
): Promise<StyleResult> {
  const { poses } = stylist.host
  const entry = poseFor(plan)
  const isNewest = stylist.begin('body')
  const { lastPose } = stylist.deeds
  // A mirrored pose keeps the choice it was turned from, such as "library:seiza", rather than
  // becoming "made". Other plans get a ref of their own.
  const chosen = plan.mirrors ? lastPose : chosenFor(plan, entry ? `library:${entry.id}` : 'made')
  const deed = noteMadePose(stylist, chosen)
  const ok = job ? await job.commit() : await make(stylist, entry, plan, via)
  if (!ok) stylist.deeds.forget(deed)
  if (!isNewest()) return CANCELLED
  if (!ok || !poses.preview) return { ok, text: missedLine(stylist, plan) }
  const missing = missingLine(plan.prompt ?? '', entry?.spec, plan.lang)
  if (missing) return { ok, text: `${shownLine(stylist, plan, false)} ${missing}` }
  // offersToSave is asked last, so it isn't called for a pose that doesn't fit her body or that
  // lacks something the words named.
  const offers = poses.preview.report?.ok === true && stylist.offersToSave('pose')
  return { ok, text: shownLine(stylist, plan, offers), ...(offers && { asks: 'pose' }) }
}

async function make(
  stylist: Stylist,
  entry: PoseLibraryEntry | null,
  { prompt = '', concepts, mirrors }: BodyPlan,
  via: PoseVia,
): Promise<boolean> {
  const { poses } = stylist.host
  // She may have let go of it since.
  const [, last = ''] = stylist.deeds.lastPose?.ref.split('library:') ?? []
  // The pose she holds now is turned if there is one, otherwise the library pose of the last ref.
  // "library:seiza" splits into an empty part and "seiza", while "preset:x" stays in one part and
  // leaves last empty.
  const before = mirrors && (poses.written ?? poseById(last)?.spec)
  if (before) {
    const spec = mirrored(before)
    return poses.pose(solverForm(spec), { raw: spec, prompt, via })
  }
  if (!entry) return poses.request(prompt, { via })
  const { solve, spec } = await asSheSits(stylist, entry, concepts)
  return poses.pose(solve, { raw: spec, prompt, via })
}

/** A pose of the library as she takes it now: asked to put her hands up, she stays in her seat, or in her lunge. */
export async function asSheSits(
  { host }: Stylist,
  entry: PoseLibraryEntry,
  concepts: readonly string[] = [],
): Promise<Pick<PoseLibraryEntry, 'solve' | 'spec'>> {
  // A request that names standing gets the entry as it is, since keeping her seat would contradict
  // it.
  if (!isOfHerArms(entry.id) || concepts.includes('stand')) return entry
  const { poses } = host
  const seat = await poses.seat()
  const legs = seat ?? poses.written
  // Her present legs are kept only if no hand is needed to hold them. Without a seat they must
  // also pass standsByLegs; otherwise the library pose is taken whole.
  if (!legs || leansOnHand(legs) || (!seat && !standsByLegs(legs))) return entry
  const spec = inHerSeat(legs, entry.spec)
  return { spec, solve: { ...solverForm(spec), ...(seat && { ofArms: true }) } }
}

/** She was to make a pose because she had none of the kind, or only the one that she was in. */
const isMade = ({ made }: BodyPlan) => made === 'missing' || made === 'only'

function shownLine({ host }: Stylist, plan: BodyPlan, offers: boolean): string {
  const { preview, state } = host.poses
  const { lang } = plan
  // An English name stands in the middle of a sentence and is put in lower case; a Chinese one is
  // left alone.
  const name = lang === 'zh' ? (preview?.name ?? '') : (preview?.name ?? '').toLowerCase()
  const fits = preview?.report?.ok === true
  const offer = offers ? worded(lang, ' Want me to save it to My Poses?', '要保存到“我的姿势”吗？') : ''
  if (fits && plan.mirrors)
    return worded(lang, `Here I am: ${name}, the other way round.`, `摆好了：${name}，换了一边。`)
  if (fits && plan.nearest)
    return worded(lang, `The closest that I know is this: ${name}.`, `我会的最接近的是：${name}。`)
  // The studio says how close her body allows.
  if (isMade(plan)) return choiceLine(plan, { name }) + (fits ? offer : ` ${state.message}`)
  return fits ? worded(lang, `Here I am: ${name}.`, `摆好了：${name}。`) + offer : state.message
}

function missedLine({ host }: Stylist, plan: BodyPlan): string {
  const { message } = host.poses.state
  const missing = fromWords(plan) && missingLine(plan.prompt ?? '', null, plan.lang)
  if (missing) return missing
  // The trim removes the space that is left over when the studio has no message.
  if (isMade(plan)) return `${choiceLine(plan, { ok: false })} ${message}`.trim()
  return message || worded(plan.lang, 'I couldn’t do that pose.', '这个姿势我做不到。')
}

const chosenFor = ({ concepts = [] }: BodyPlan, ref: string): LastPose => ({ concepts, ref })
