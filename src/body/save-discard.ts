import { lastChanged } from '../looks/change-clothes'
import type { BodyPlan } from './body-plan'
import { goBack } from './go-back'
import { wornBy } from './named-change'
import { worded } from './sentence'
import { CANCELLED, done, failed, type StyleResult } from './style-result'
import type { Stylist } from './stylist'

/** "Save this look as Friday", "and call it Friday then". */
const NAMED = /\b(?:as|under|(?:call|name) (?:it|this|that)(?: one)?)\b(.+)$|叫(.+)$/i
const BEFORE_IT = /^(?:[\s,.:"“'‘]|(?:u+m+|u+h+|er+m?|hmm+|like|maybe|just|the name|an?|my|the)\b(?= ))+/i
const AFTER_IT =
  /(?:[\s,.!"”'’。]|\p{Extended_Pictographic}|[ ,](?:please|maybe|then|ok(?:ay)?|thanks|thank you|lol|haha)(?=\W*$)|吧(?=[。！]*$))+$/iu
/** "Save it as well", "save it as a look". */
const NO_NAME = /^(?:look|outfit|pose|is|well|one)\b/i

/** "Save that one, my Sunday look." */
const MINE = /\bmy (?!(?:usual|normal|new|saved|whole)\b)((?:[\w'’-]+ ){1,3}(?:look|outfit|fit))\b/i

/** What is said of a save, with its name where whoever hands it on has left that out. */
export const withItsName = (said: string, line: string): string =>
  !NAMED.test(said) && MINE.test(line) ? line : said

/** The name that a line gives to what it saves; empty without one. */
function nameIn(prompt: string): string {
  const [, english, chinese = english ?? ''] = NAMED.exec(prompt) ?? MINE.exec(prompt) ?? []
  const name = chinese.replace(BEFORE_IT, '').replace(AFTER_IT, '')
  return NO_NAME.test(name) ? '' : name
}

/** "No, call it Friday", "save as Friday", of what she shows or has just saved. Nobody calls it a day with her. */
export const givesName = (sentence: string): boolean =>
  /\bsave (?:(?:it|this|that|them) )?(?:as|under) (?!well\b)|\bsave (?:the whole thing|everything|all of it)\b/i.test(
    sentence,
  ) ||
  /\b(?:call|name) (?:it|this one|that one)(?! (?:an?|off|quits|even|what|whatever)\b),? +\S/i.test(sentence)

/** Keeps the pose or the look on show. */
export async function saveShown(
  stylist: Stylist,
  { target, lang, prompt = '' }: BodyPlan,
): Promise<StyleResult> {
  const name = nameIn(prompt)
  const { looks, poses } = stylist.host
  const look = looks.session?.recipe
  const cannot = worded(lang, 'I couldn’t save it.', '没能保存。')
  const saved = worded(lang, 'Saved to My Looks.', '已保存到“我的造型”。')
  // A pose ends the try-on, and the look stays on her.
  if (target === 'look' && !look) {
    const saved = stylist.host.savedLooks()
    const kept = saved.find(({ id }) => id === looks.wearing(saved))
    // By another name it can only be saved again.
    if (kept && (!name || name.toLowerCase() === kept.name.toLowerCase()))
      return done(worded(lang, 'It’s in My Looks already.', '它已经在“我的造型”里了。'))
    const called = await stylist.host.saveWorn(name)
    return called === null
      ? failed(cannot)
      : done(worded(lang, `Saved as “${called}”.`, `已保存为“${called}”。`))
  }
  if (poses.preview && (target === 'pose' || !look)) {
    const ok = await poses.save(name)
    return { ok, text: poses.state.message }
  }
  if (look) {
    await looks.keep({ name })
    return looks.session ? failed(looks.state.message || cannot) : done(looks.state.message || saved)
  }
  const kept = stylist.deeds.latest('pose')?.kept(lang)
  if (kept) return done(kept)
  return failed(worded(lang, 'There’s nothing new to save right now.', '现在没有可以保存的。'))
}

/** Lets go of the pose or the look on show, and puts back what was before it. */
export async function discardShown(stylist: Stylist, { target, lang }: BodyPlan): Promise<StyleResult> {
  const { looks, poses } = stylist.host
  const { deeds } = stylist
  const pose = deeds.latest('pose')
  const worn = stylist.showing ? null : wornBy(stylist)
  // "Not that one", of the coat that has just come: the dress stays.
  const isPiece = worn !== null && lastChanged(worn) !== '' && deeds.recent(stylist.host.now()).length > 1
  const isNewest = stylist.begin('clothes')
  stylist.forgetShow()
  if (target === 'look' && (!looks.session || isPiece))
    return goBack(stylist, { kind: 'back', lang, prompt: 'change back' })
  if ((target === 'pose' && pose) || !looks.session) {
    const ok = await (pose ? deeds.undo(pose) : poses.discard())
    return ok ? done(worded(lang, 'Back to how I was.', '换回来了。')) : failed(poses.state.message)
  }
  const { recipe } = looks.session
  await stylist.putBack()
  if (!isNewest()) return CANCELLED
  if (looks.session) {
    return failed(looks.state.message || worded(lang, 'I couldn’t put my look back.', '没能换回来。'))
  }
  if (recipe) stylist.remember('passed', recipe)
  return done(worded(lang, 'Back to my look from before.', '换回原来的造型了。'))
}
