/*
 * Plays a feeling as an accent, then a library pose, then a face for a set time. A wish for the
 * face alone ends early if the host shows it. Each way out either drops the job made ahead, if
 * there is one, or commits it. A newer body change, looked for after both waits, ends the run as
 * cancelled.
 */
import { poseById } from '../poses/written/pose-library'
import { ACT_POSE, asksForFace, type Feeling } from './acted-feelings'
import { PERFORMED } from './acts'
import type { AheadJob } from './ahead-job'
import type { BodyPlan } from './body-plan'
import { noteFace } from './face-deeds'
import { noteMadePose } from './pose-deeds'
import { worded } from './sentence'
import { asSheSits } from './strike-pose'
import { CANCELLED, done, failed, type StyleResult } from './style-result'
import type { Stylist } from './stylist'
import { missingLine } from './told-hands'

const FACE_LASTS = 6500 // ms

/** Acts out a feeling: a short accent, its pose, and its face for a while. */
export async function actOut(
  stylist: Stylist,
  { act, lang, prompt }: BodyPlan,
  job: AheadJob | null,
): Promise<StyleResult> {
  const { poses, accent, face } = stylist.host
  if (act && asksForFace(prompt ?? '')) {
    job?.drop()
    const { face: name, en, zh } = PERFORMED[act]
    if (face(name, FACE_LASTS)) {
      noteFace(stylist, name)
      return done(worded(lang, en, zh), { act })
    }
  }
  if (!act || !poses.supported()) {
    job?.drop()
    return failed(
      act
        ? worded(lang, 'This character can’t be posed yet.', '这个角色还不能摆姿势。')
        : worded(lang, 'I’m not sure how to act that.', '这个我演不出来。'),
    )
  }
  const entry = PERFORMED[act]
  const isNewest = stylist.begin('body')
  stylist.forgetShow()
  // An accent that rejects is ignored, so the pose still follows.
  await accent(entry).catch(() => {})
  if (!isNewest()) {
    job?.drop()
    return CANCELLED
  }
  // Noted before the pose is tried, so a failed try has to take this very deed out again.
  const deed = noteMadePose(stylist)
  const ok = job ? await job.commit() : await takePose(stylist, act, prompt)
  if (!ok) stylist.deeds.forget(deed)
  // Comes before the failure message, so an overtaken run that also failed counts as cancelled.
  if (!isNewest()) return CANCELLED
  if (!ok) return failed(poses.state.message || worded(lang, 'I couldn’t act that out.', '这个我演不出来。'))
  face(entry.face, FACE_LASTS)
  stylist.acts = true
  const missing = missingLine(prompt ?? '', poseById(ACT_POSE.get(act) ?? '')?.spec, lang)
  // The trim takes off the trailing space when `missing` is empty.
  const line = `${worded(lang, entry.en, entry.zh)} ${missing}`.trim()
  if (!stylist.offersToSave('act')) return done(line, { act })
  const offer = worded(lang, ' (Want me to save this pose?)', '（要保存这个姿势吗？）')
  return done(line + offer, { act, asks: 'pose' })
}

async function takePose(stylist: Stylist, act: Feeling, prompt: string | undefined): Promise<boolean> {
  // A feeling without a library entry gives false, which the caller turns into a failure.
  const entry = poseById(ACT_POSE.get(act) ?? '')
  if (!entry) return false
  const posed = await asSheSits(stylist, entry)
  // Once she no longer makes the face, the pose still has it.
  const { face } = PERFORMED[act]
  const [solve, spec] = [
    { ...posed.solve, face },
    { ...posed.spec, face },
  ]
  return stylist.host.poses.pose(solve, { raw: spec, prompt, via: 'said', source: `Rulo · ${act}` })
}
