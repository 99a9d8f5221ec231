import { phrases } from '../companion/phrases'
import { garmentWishes } from '../looks/garment-wishes'
import { describeSelection } from '../looks/look-measure'
import type { TryOn } from '../looks/try-on'
import { isOfHerArms } from '../poses/written/in-her-seat'
import { poseById } from '../poses/written/pose-library'
import type { Avatar3D } from '../renderer/avatar3d'
import { type BodyPlan, isPoseChosen } from './body-plan'
import { newLook } from './change-look'
import { namedFace } from './named-face'
import { PHOTO_POSES } from './photo-poses'
import { noteMadePose } from './pose-deeds'
import { worded } from './sentence'
import { asSheSits, strikePose } from './strike-pose'
import { failed, type StyleResult } from './style-result'
import type { Stylist } from './stylist'

/** "One more like that", in a pose that she has only taken for a photo. */
const AS_SHE_IS = /\b(?:that|this|it|as you are)\b|这/i
const OF_FACE = phrases('face|expression|look on your|close[- ]?up', '脸|表情|特写')
const CLOSE = phrases(
  '(?:your|that|the) face|face one|expression|close[- ]?up|up close|headshot|portrait',
  '脸|表情|特写|近照',
)
const SETTLES = 1300 // ms
const SMILES = 600 // ms until it is on her face
/** "Of you in a red dress", but not in the one that she wears. */
const DRESSED = /\b(?:in|wearing) (?!(?:that|this|these|those|it)\b)(.+)|穿(?!的|这|那)着?(.+?)(?=拍|照|$)/i
/** More than she needs from a seat to her feet. */
const LONGEST_WAY = 12_000 // ms
const LOOKS_EVERY = 100 // ms

/**
 * Takes a photo of her in what she wears, or is to wear for it. She is in the pose asked for, with it or before it, or in
 * one that flatters her clothes.
 */
export async function takePhoto(stylist: Stylist, plan: BodyPlan): Promise<StyleResult> {
  const { lang, prompt = '' } = plan
  const { host } = stylist
  const { looks } = host
  if (!host.getAvatar()?.options)
    return failed(worded(lang, 'I can’t take a photo right now.', '现在拍不了。'))
  const [, clothes = '', chinese = clothes] = DRESSED.exec(prompt) ?? []
  let tryOn: TryOn | null = null
  if (garmentWishes(chinese).length > 0) {
    const dressed = await newLook(stylist, { kind: 'look', prompt: chinese, lang })
    if (!dressed.ok) return dressed
    tryOn = looks.session
  }
  const isAsked = isPoseChosen(plan)
  if (isAsked) {
    const posed = await strikePose(stylist, plan, null, 'said')
    if (!posed.ok) return posed
  }
  const face = faceFor(stylist, prompt)
  const held = stylist.deeds.latest('pose')
  const isAsSheIs = AS_SHE_IS.test(prompt)
  // "Of that", while she makes a face, is of her face.
  const isMeant =
    isAsked ||
    face !== null ||
    (host.makesFace() && isAsSheIs) ||
    (held !== null && (!held.isForPhoto || isAsSheIs))
  const isNewest = stylist.begin('body')
  const pose = !isMeant && host.poses.supported() ? await strikePhotoPose(stylist, isNewest) : ''
  if (tryOn && !looks.session && isNewest()) {
    // Dressing and posing were one wish: the way back from it is to what she wore before.
    looks.resume(tryOn)
    const posed = stylist.deeds.latest('pose')
    if (posed) stylist.deeds.forget(posed)
  }
  await arrived(stylist)
  if (face && host.askedFace(face)) await host.sleep(SMILES)
  else await smileForIt(stylist)
  // "Another one" is a photo too when this one doesn't come out.
  stylist.deeds.pass({ kind: 'photo', at: host.now() })
  const isOfFace = CLOSE.test(prompt) || (face !== null && !isAsked && !held)
  const png = await host.snapshot(isOfFace).catch(() => null)
  if (!png) return failed(worded(lang, 'The photo didn’t come out.', '照片没拍成。'))
  const photo = await host.savePhoto(png).catch(() => null)
  const text = photo
    ? worded(lang, 'Say cheese! Got it. The photo is in her pictures.', '咔嚓！拍好了，存到她的相册里了。')
    : worded(lang, 'I took it, but couldn’t save it.', '照片拍了，但没存上。')
  return { ok: photo !== null, text, pose, ...(photo !== null && { photo }) }
}

/**
 * The face that a photo is to show: the one that it names, or the one that she was asked for last. Null when it is about
 * something else.
 */
function faceFor({ deeds }: Stylist, prompt: string): string | null {
  const made = deeds.latest('face')
  const isLast = made !== null && deeds.latest('face', 'look', 'pose') === made
  return (
    namedFace(prompt) ??
    (made && (OF_FACE.test(prompt) || (isLast && AS_SHE_IS.test(prompt))) ? made.name : null)
  )
}

/** The face that she makes already is wanted in it, and a pose that has one of its own keeps it. */
async function smileForIt({ host }: Stylist): Promise<void> {
  const { held } = host.getAvatar()?.poseDirector ?? {}
  if (host.makesFace() || (held?.body === 'anatomical' && held.spec?.face)) return
  if (host.face('beam', SMILES)) await host.sleep(SMILES)
}

/** Poses her and lets her settle. Gives the pose's id, empty when she stands as she was. */
async function strikePhotoPose(stylist: Stylist, isNewest: () => boolean): Promise<string> {
  const { poses, sleep } = stylist.host
  const id = await choosePhotoPose(stylist)
  const entry = poseById(id)
  // Nobody gets up for a picture: she sits for it as she is, or with her arms as in the pose.
  if (!entry || !isNewest() || (poses.sits && !isOfHerArms(id))) return ''
  const { solve, spec } = await asSheSits(stylist, entry)
  const how = { raw: spec, prompt: 'A photo', via: 'said', source: 'Rulo · photo pose' } as const
  const deed = noteMadePose(stylist, null, { isForPhoto: true })
  if (!(await poses.pose(solve, how))) {
    stylist.deeds.forget(deed)
    return ''
  }
  await sleep(SETTLES)
  return id
}

/**
 * Waits until she is where she is going, in what she was asked to wear: a photo on the way would show her half up from
 * her seat. Whatever else is asked of her meanwhile shows in the photo.
 */
export async function arrived({ host }: Stylist): Promise<void> {
  const { looks, poses } = host
  const end = host.now() + LONGEST_WAY
  const isChanging = () => looks.state.busy || poses.state.busy || isOnHerWay(host.getAvatar())
  while (isChanging() && host.now() < end) await host.sleep(LOOKS_EVERY)
}

function isOnHerWay(avatar: Avatar3D | null): boolean {
  const { poseDirector, options, motion } = avatar ?? {}
  if (poseDirector?.transition || options?.transition) return true
  // Her feet take their last step after that. In a dance they would never come to rest.
  return !motion?.active && options?.footing?.busy() === true
}

async function choosePhotoPose({ host, rules }: Stylist): Promise<string> {
  const catalogue = host.catalogue()
  const selection = host.getAvatar()?.options?.selection ?? {}
  const options = PHOTO_POSES.flatMap((id) => {
    const entry = poseById(id)
    return entry ? [[id, entry.description] as const] : []
  })
  const question = {
    kind: 'photo-pose',
    look: catalogue ? describeSelection(catalogue, selection) : '',
    character: rules?.name ?? 'She',
    taste: rules?.persona?.taste ?? '',
    poses: Object.fromEntries(options),
  } as const
  const decision = await host.decide(question).catch(() => null)
  if (decision?.kind === 'photo-pose') return decision.pose
  return rules?.persona?.pastel ? 'hand-on-heart' : 'hands-on-hips'
}
