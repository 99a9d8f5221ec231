import type { BodyPlan } from './body-plan'
import { worded } from './sentence'
import { CANCELLED, done, failed, type StyleResult } from './style-result'
import type { Stylist } from './stylist'

/** Back to how she stood, or to what she wore, before the last change. */
export async function goBack(stylist: Stylist, { lang }: BodyPlan): Promise<StyleResult> {
  const { looks, poses } = stylist.host
  const isNewest = stylist.begin('clothes')
  const posed = stylist.last === 'pose'
  const asBefore = (ok: boolean): StyleResult => ({
    ok,
    text: ok
      ? worded(lang, 'Back to how I was.', '回到刚才的样子了。')
      : worded(lang, 'I couldn’t go back.', '回不去了。'),
  })
  if (posed && stylist.posed()) {
    stylist.last = null
    return asBefore(stylist.undoPose())
  }
  if (posed && poses.preview) {
    stylist.last = null
    return asBefore(poses.discard())
  }
  if (looks.session?.recipe) return lookBefore(stylist, lang, isNewest)
  if (poses.preview) return asBefore(poses.discard())
  return failed(worded(lang, 'There’s nothing to go back to.', '没有可以回去的了。'))
}

async function lookBefore(
  { host: { looks } }: Stylist,
  lang: BodyPlan['lang'],
  isNewest: () => boolean,
): Promise<StyleResult> {
  const isBack = await looks.back()
  if (!isNewest()) return CANCELLED
  if (!isBack) return failed(worded(lang, 'I couldn’t go back.', '回不去了。'))
  const title = looks.session?.recipe?.title
  if (!title) return done(worded(lang, 'Back to my look from before.', '换回原来的造型了。'))
  return done(worded(lang, `Back to the one before: ${title}.`, `换回上一套了：${title}。`))
}
