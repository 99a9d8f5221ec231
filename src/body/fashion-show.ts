import { wishFor } from '../looks/garment-wishes'
import type { LookRanking } from '../looks/try-on'
import type { BodyPlan } from './body-plan'
import { notesIn } from './look-line'
import { lineFor } from './opinion'
import { type Language, worded } from './sentence'
import { chooseShowLooks, countIn, type ShowLook, showPrompt } from './show-looks'
import { CANCELLED, done, failed, type StyleResult } from './style-result'
import type { Stylist } from './stylist'
import { arrived } from './take-photo'

/** Looks that she shows one after another, for the user to pick one. */
export interface FashionShow extends Pick<LookRanking, 'rules' | 'provider'> {
  readonly looks: readonly ShowLook[]
  readonly prompt: string
  /** All were on: she waits for the pick. */
  ready: boolean
  /** One of them was picked. */
  isPicked?: true
  /** When she stops waiting, ms. */
  until: number
}

const LOOK_LASTS = 3600 // ms
const WAITS = 120_000 // ms for the user's pick

/** Up to three looks, her word on each, and the question which one the user likes best. */
export async function fashionShow(stylist: Stylist, plan: BodyPlan): Promise<StyleResult> {
  const { lang, prompt = '' } = plan
  const { host } = stylist
  const { looks, now } = host
  const avatar = host.getAvatar()
  const catalogue = host.catalogue()
  if (!avatar?.options || !catalogue) {
    return failed(worded(lang, 'I can’t change my look right now.', '现在还不能换造型。'))
  }
  // "Do you have any gloves?" shows nothing, and the user may still pick from what he has seen.
  const waiting = stylist.showing?.ready ? stylist.showing : null
  // She poses in what she shows: anything newer ends it.
  const newest = [stylist.begin('clothes'), stylist.begin('body')]
  stylist.dress()
  stylist.forgetShow()
  stylist.inShow = true
  const goesOn = () => newest.every((isNewest) => isNewest()) && host.getAvatar() === avatar
  const about = showPrompt(plan)
  const ranking = await looks.rank(avatar, { prompt: about, extra: stylist.extra() })
  if (!goesOn()) return CANCELLED
  const chosen = isUnknown(stylist, about)
    ? []
    : chooseShowLooks(catalogue, ranking.ranked, about, countIn(prompt))
  if (chosen.length < 2) {
    stylist.inShow = false
    stylist.showing = waiting
    const few = worded(lang, 'Her wardrobe doesn’t have enough for a show.', '她的衣柜里没有几套可以挑的。')
    return failed(notesIn(lang, ranking.notes) || few)
  }
  const { rules, provider } = ranking
  const lacks = notesIn(lang, ranking.notes)
  const show: FashionShow = { looks: chosen, prompt, rules, provider, ready: false, until: now() + WAITS }
  stylist.showing = show
  const opening = worded(lang, 'Ooh, a little fashion show! Here we go.', '好呀，给你走个小秀！')
  host.say([lacks, opening].filter(Boolean).join(' '))
  // Nobody sees much of clothes that somebody sits in.
  host.getUp()
  await arrived(stylist)
  for (const [index, look] of chosen.entries()) {
    await host.flourish()
    if (!goesOn()) return CANCELLED
    const isOn = await looks.present({ ranked: chosen, prompt, rules, provider, index })
    if (!goesOn()) return CANCELLED
    if (!isOn) continue
    stylist.hasWorn()
    host.say(introduction(look, index, lineFor(catalogue, look, lang, index), lang))
    if (index < chosen.length - 1) await host.sleep(LOOK_LASTS)
    if (!goesOn()) return CANCELLED
  }
  stylist.inShow = false
  show.ready = true
  show.until = now() + WAITS
  const question = worded(lang, 'Which one do you like best: ', '你最喜欢哪一套？')
  return done(question + placesOf(show, lang), { show: chosen.map(({ title }) => title) })
}

/** Three kimonos: she has none, nor anything like them. */
function isUnknown({ rules }: Stylist, about: string): boolean {
  const { wanted, missing } = wishFor(rules, about)
  return wanted.length === 0 && missing.length > 0 && missing.every(({ ids }) => ids.length === 0)
}

const placesOf = ({ looks }: FashionShow, lang?: Language): string =>
  looks.length > 2
    ? worded(lang, 'the first, the second or the third?', '第一套、第二套，还是第三套？')
    : worded(lang, 'the first or the second?', '第一套，还是第二套？')

function introduction({ title }: ShowLook, index: number, opinion: string, lang?: Language): string {
  const english = `Number ${index + 1}: ${title}. ${opinion}`.trim()
  return worded(lang, english, `第${'一二三'[index]}套：${title}。${opinion}`)
}

/** Puts on the look of the show that the user picks. */
export async function pickLook(stylist: Stylist, plan: BodyPlan): Promise<StyleResult> {
  const { lang } = plan
  const { pickable: show, host } = stylist
  if (!show) return failed(notShowing(stylist, lang))
  const isNewest = stylist.begin('clothes')
  const isWaiting = stylist.showing !== null
  // "Not that one, the first": she may wear something else since.
  if (host.looks.session?.ranked !== show.looks) stylist.dress()
  stylist.showing = show // she still speaks for herself while the pick goes on
  const index = plan.index ?? (await askWhich(stylist, show, plan))
  if (!isNewest()) return CANCELLED
  // She wears something else since, and no longer waits.
  if (index === null && !isWaiting) stylist.leaveShow()
  const picked = index === null ? undefined : show.looks[index]
  if (index === null || !picked) {
    return failed(worded(lang, 'Which one: ', '是哪一套呢？') + placesOf(show, lang))
  }
  const { looks: ranked, prompt, rules, provider } = show
  const isOn = await host.looks.present({ ranked, prompt, rules, provider, index }).finally(() => {
    if (isNewest()) stylist.leaveShow()
  })
  if (isOn) stylist.remember('liked', picked)
  for (const look of ranked) if (look !== picked) stylist.remember('passed', look)
  if (!isNewest()) return CANCELLED
  if (!isOn) return failed(worded(lang, 'That one wouldn’t load.', '这套穿不上了。'))
  Object.assign(show, { isPicked: true, until: host.now() + WAITS })
  const choice = worded(
    lang,
    `Great choice! ${picked.title}. I’ll keep it on. Want me to save it to My Looks?`,
    `好眼光！${picked.title}。我就穿这套了。要保存到“我的造型”吗？`,
  )
  return done(choice, { look: picked, asks: 'look' })
}

/** "Number 2", when she has put on a single look: the user knows of no show. */
function notShowing({ deeds, host }: Stylist, lang?: Language): string {
  const isOne = deeds.recent(host.now()).some(({ kind }) => kind === 'look')
  return isOne
    ? worded(
        lang,
        'I’ve only put on this one. Ask me to show you a few, and you can choose!',
        '我只穿了这一套。让我多穿几套，你再挑吧！',
      )
    : worded(lang, 'There’s no show on right now.', '现在没有在选衣服哦。')
}

/** The place of the look that the decision service hears in the user's words. */
async function askWhich({ host }: Stylist, { looks }: FashionShow, { prompt = '' }: BodyPlan) {
  const shown = looks.map(({ title, description }) => ({ description: `${title}. ${description}` }))
  const decision = await host.decide({ kind: 'pick', text: prompt, shown }).catch(() => null)
  return decision?.kind === 'pick' ? decision.index : null
}
