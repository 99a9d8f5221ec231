import type { BodyRoute } from '../body/body-route'
import type { Decide, Stylist } from '../body/stylist'
import type { AskInstinct } from '../companion/decisions'
import { textWeight } from '../companion/instinct-protocol'
import type { LookPreview } from '../looks/look-preview'
import { bodyPoses } from '../options/hand-behind-back'
import { myPosesStore, ofLibrary } from '../poses/studio/my-poses-store'
import type { PoseStudio } from '../poses/studio/pose-studio'
import { withinAwake } from '../renderer/patience'
import { isRecord } from '../skeleton/record'
import { rise, standUp } from './agent'
import { post, store, tellUser } from './bridge'
import { keepChosen, leaveStanceProp } from './choose'
import { askedFace, makeFace, relax } from './face-commands'
import { saveMyLook, saveWorn } from './my-looks'
import type { Page } from './page'
import { sleep } from './sleep'
import { flourish, playAccent } from './stage-beats'
import { applyPreparedLook, prepareTryOn } from './try-on-load'
import { uuid } from './uuid'

/** So long a request waits for the decision service. After that she goes by her own rules. */
const PATIENCE = 5000 // ms awake
const UNWRITTEN = 'Describing a pose is available on the Mac.'

/** The try-on of looks. */
export function makeLookPreview(page: Page): LookPreview | null {
  const { studios, collaborators } = page
  return (
    collaborators.lookPreview?.({
      getAvatar: () => page.avatar,
      getSlug: () => page.address.slug,
      defaults: () => page.usualLook,
      decide: patiently(page),
      prepare: (avatar, selection, valid) => prepareTryOn(page, avatar, selection, valid),
      standUp: (isNew, valid) => standUp(page, isNew, valid),
      apply: (avatar, selection, prepared) => applyPreparedLook(page, avatar, selection, prepared),
      release: () => studios.endPosing(),
      async persist(avatar, selection) {
        if (avatar !== page.avatar) throw new Error('Character changed')
        keepChosen(page, selection)
      },
      saveMine: (avatar, look) => saveMyLook(page, avatar, look),
      changed({ message }) {
        // In a show she speaks for herself.
        if (!studios.stylist?.showing) studios.notice('look', message)
        page.loop.repaint()
      },
      extra: () => studios.stylist?.extra() ?? {},
      remember: (kind, recipe) => studios.stylist?.remember(kind, recipe),
    }) ?? null
  )
}

/** Makes, previews and keeps poses. */
export function makePoseStudio(page: Page): PoseStudio | null {
  const { studios, collaborators } = page
  const { poseLibrary } = studios
  if (!poseLibrary) return null
  return (
    collaborators.poseStudio?.({
      getAvatar: () => page.avatar,
      slug: () => page.address.slug,
      store: myPosesStore(store, ofLibrary(poseLibrary)),
      compose: UNWRITTEN,
      prepare() {
        leaveStanceProp(page)
        // A look on its way comes all the same.
        if (!studios.looks?.state.busy) studios.looks?.abandon()
        page.moods.stir() // nobody dozes off in the middle of posing
        // She goes back to her stance while the pose is made: in mid-air she would hang there.
        page.moods.stopClip()
      },
      changed({ message }) {
        // Whoever asked for the pose is told, and nobody else needs to know.
        if (!message.startsWith(UNWRITTEN)) studios.notice('pose', message)
        studios.tellMenus()
        page.loop.repaint()
      },
    }) ?? null
  )
}

/** Carries out what was asked of her clothes and her body. */
export function makeStylist(page: Page): Stylist | null {
  const { studios, collaborators, address } = page
  const { looks, poses, taste } = studios
  if (!looks || !poses) return null
  return (
    collaborators.stylist?.({
      looks,
      poses,
      decide: decideFor(page),
      getAvatar: () => page.avatar,
      catalogue: () => studios.lookCatalogue(),
      wearPreset(id) {
        studios.releasePoseControl()
        return studios.wearBuiltInPose(id)
      },
      getUp: () => rise(page),
      savedLooks: () => studios.mine,
      saveWorn: (name) => saveWorn(page, name),
      say: (text) => sayLine(page, text),
      face: (name, ms) => makeFace(page, name, ms),
      askedFace: (name) => askedFace(page, name),
      makesFace: () => page.face.makes(performance.now()),
      relax: () => relax(page),
      accent: (act) => playAccent(page, act),
      flourish: () => flourish(page),
      snapshot: (ofFace) => page.pictures.photoPicture({ flash: true, ofFace }),
      async savePhoto(png) {
        const { ok, value } = await store({ method: 'photos-save', slug: address.slug, png })
        return ok && isRecord(value) && value.id ? String(value.id) : null
      },
      taste,
      context: () => ({ conversation: page.call.lines(), music: '' }),
      level: () => 'companion',
      now: () => performance.now(),
      clock: () => new Date(),
      sleep,
    }) ?? null
  )
}

/** A line of a show. The voice model says it when the show was asked for aloud; otherwise the user reads it. */
function sayLine({ call, studios }: Page, text: string): void {
  const line = `Verified look-control result: ${text} Say this now, briefly, in your own words, in the user’s language.`
  if (!studios.voice?.spoken || !call.tellHer(line)) tellUser(text)
}

/** The one place where everything that is asked of her body meets. */
export function makeRoute(page: Page): BodyRoute | null {
  const { studios, collaborators } = page
  const { looks, poses, stylist, poseLibrary } = studios
  if (!looks || !poses || !stylist) return null
  return (
    collaborators.bodyRoute?.({
      stylist,
      looks,
      poses,
      decide: decideFor(page),
      rulo: () => true,
      before: () => false,
      clips: () => [...(page.avatar?.motion?.clips.values() ?? [])].map(named),
      holding: () => page.avatar?.poseDirector?.held?.body === 'anatomical',
      poseLibrary: Object.fromEntries(
        (poseLibrary?.POSE_LIBRARY ?? []).map(({ id, description }) => [id, description]),
      ),
      poseChoices() {
        const options = page.avatar?.options
        return {
          presets: options ? bodyPoses(options).map(named) : [],
          mine: poses.state.mine,
          current: options?.selection.body ?? '',
        }
      },
      tellHer: (text) => page.call.tellHer(text),
      calling: () => page.call.on,
      answer: (text) => studios.answer(text),
      count: () => page.call.turn,
      speaking(how) {
        studios.voice = how
      },
      done({ kind, ok }) {
        if (kind === 'pose' && ok) showAll(page)
        studios.tellMenus()
        page.loop.repaint()
      },
      now: () => performance.now(),
      weight: textWeight,
      uuid,
      later: (run, ms) => window.setTimeout(run, ms),
      cancel: (timer) => clearTimeout(timer as number),
    }) ?? null
  )
}

/** From close by only her face could be seen. "Come closer and sit down" has her stay close. */
function showAll({ call, view }: Page): void {
  const { latest } = call.exchange
  if (!view.zoomed() || (latest && call.walks.done(latest.id))) return
  view.reset(false)
  post('view', { changed: view.changed() })
}

function decideFor(page: Page): Decide {
  const ask = patiently(page)
  return async (request) => (await ask(request))?.decision ?? null
}

const patiently =
  ({ askInstinct }: Page): AskInstinct =>
  (request) =>
    withinAwake(PATIENCE, askInstinct(request), 'The decision service doesn’t answer')

const named = ({ id, label }: { readonly id: string; readonly label?: string }) => ({
  id,
  label: label || id,
})
