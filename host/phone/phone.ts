import type { MenuCatalogue } from '../../src/stage/menus'
import { keptEntry } from '../kept-entry'
import { typedAs } from '../keyboard'
import { askAgent } from './ask-agent'
import { CHARACTERS, nameOf } from './characters'
import { Conversation, placesIn } from './conversation'
import { followFingers } from './gestures'
import { Lines } from './lines'
import { LookPictures } from './look-pictures'
import { type Menu, menusOf, type Settings } from './menus'
import { isLow, poseToldIn } from './posture'
import { followScrolling } from './scrolling'
import { Sheet } from './sheet'
import { StageLink, type StageMessage } from './stage-link'

const LOOK_KEY = (slug: string) => `look:${slug}`
const LONGEST_LOOK = 5000 // characters: it travels in an address
const SETTINGS_KEY = 'settings'
const FACE_KEY = (slug: string) => `face:${slug}`
const FACE_SIZE = 96 // pixels
const FACE_AFTER = 1500 // ms after her first frame, when she has found her place
const FLASH = 260 // ms
/** The line of the room she has in a call that her chin comes to: her face is large, and her hands stay in the picture. */
const CHIN = 0.38
/** The place in the browser's history that a call has: "Back" hangs up, and stays with her. */
const CALL = 'call'
const LEFT_ALONE = 20_000 // ms after she was asked for something: a picture of her face stops what she does

const query = new URLSearchParams(location.search)
const slug = query.get('character') ?? 'puppy'
const name = nameOf(slug)
const lines = new Lines(find('lines'), `chat:${slug}`)
const settings = keptSettings()
const pictures = new LookPictures(slug, () => refresh())
let catalogue: MenuCatalogue | null = null
let menus: readonly Menu[] = []
let askedAt = Number.NEGATIVE_INFINITY
/** Whether she is there, and how long a call has lasted. */
let presence = 'arriving…'
/** The pose of the library that she was last told to take, by a menu or in the chat. */
let taken = ''
/** Why she isn't here, and the offer to load her anew. */
let absence: readonly HTMLElement[] = []

const phone = find('phone')
const field = find('line') as HTMLInputElement
const stage = new StageLink(stageAddress(), hear, () => {
  offerAnew(`${name} hasn’t come. The connection may be slow.`)
})
const conversation = new Conversation(stage, lines, name, () => catalogue, follow, askAgent, typedAs)
const sheet = new Sheet(
  find('sheet'),
  find('sheet-title'),
  find('sheet-note'),
  find('sheet-body'),
  find('sheet-foot'),
  find('sheet-close'),
  () => {
    keepSettings()
    conversation.voice.wordsFirst = settings.wordsFirst
    allowNaps()
    refresh()
    showWhole()
  },
  () => {
    makeRoom()
    allowNaps()
    showStatus()
  },
)

find('name').textContent = name
find('face').textContent = name.charAt(0)
field.placeholder = `Message ${name}`
showFace(localStorage.getItem(FACE_KEY(slug)))
const touch = document.createElement('div')
touch.className = 'touch'
find('stage').append(stage.frame, touch)
followFingers(touch, stage, showWhole)
followScrolling(find('lines'), (scrolling) => stage.call('busy', scrolling))
new ResizeObserver(makeRoom).observe(find('talk'))
stage.frame.addEventListener('load', () => {
  makeRoom()
  allowNaps()
  stage.call('opacity', settings.opacity)
  stage.serve(settings.service)
  conversation.voice.wordsFirst = settings.wordsFirst
  stage.call('visible', true)
})

find('who').addEventListener('click', () => sheet.show(characters()))
find('call').addEventListener('click', startCall)
find('hang-up').addEventListener('click', endCall)
find('photo').addEventListener('click', takePhoto)
find('whole').addEventListener('click', () => {
  stage.call('resetView')
  showWhole()
})
addEventListener('popstate', () => {
  if (conversation.calling && history.state !== CALL) endCall()
})
addEventListener('offline', () => status('no connection'))
addEventListener('online', () => {
  if (catalogue && !conversation.calling) status('online')
})
field.addEventListener('input', () => {
  showMood()
  conversation.writing(field.value)
})
for (const asking of ['click', 'submit']) {
  const asked = () => {
    askedAt = performance.now()
    conversation.tapped()
  }
  document.addEventListener(asking, asked, { capture: true })
}
find('composer').addEventListener('submit', (event) => {
  event.preventDefault()
  const text = field.value.trim()
  field.value = ''
  showMood()
  if (!text) return
  answer(text)
})

function answer(text: string): void {
  settings.pose = '' // It may be about to change.
  const before = conversation.answered
  conversation
    .answer(text)
    .catch((error: Error) => lines.add('note', error.message))
    .then(() => {
      const { answered } = conversation
      if (catalogue && answered !== before) taken = poseToldIn(answered, catalogue) ?? taken
      makeRoom()
    })
}

function keptSettings(): Settings {
  const usual: Settings = {
    mood: 'idle',
    quality: 'minimal',
    naps: true,
    opacity: 1,
    service: 'quick',
    wordsFirst: true,
    pose: '',
    renamed: {},
  }
  const isSound = (entry: Record<string, unknown>) =>
    Object.entries(usual).every(([name, value]) => typeof (entry[name] ?? value) === typeof value)
  const kept = keptEntry(
    SETTINGS_KEY,
    () => lines.add('note', 'Your settings were damaged: they are the usual ones again.'),
    isSound,
  )
  const settings = { ...usual, ...kept }
  return { ...settings, quality: query.get('quality') ?? settings.quality }
}

/** Her mood and her pose pass; the rest holds for every start. */
function keepSettings(): void {
  const { mood, pose, ...kept } = settings
  localStorage.setItem(SETTINGS_KEY, JSON.stringify(kept))
}

/** The kept look goes with the address, as the app hands it back at every start. */
function stageAddress(): string {
  const parts = new URLSearchParams({ character: slug, quality: settings.quality })
  const told = () => lines.add('note', 'What she wore last was damaged: she comes in her usual look.')
  const look = keptEntry(
    LOOK_KEY(slug),
    told,
    (_, text) => String(new URLSearchParams({ text })).length < LONGEST_LOOK,
  )
  if (look) parts.set('look', JSON.stringify(look))
  for (const key of ['hz', 'frames']) if (query.has(key)) parts.set(key, query.get(key) ?? '')
  return `/page/?${parts}`
}

/** What she does for a reply may bring her closer, or back. */
function follow(): void {
  showMood()
  showWhole()
}

/** Her reply moves her first, then what is being written to her, then the mood that was chosen. */
function showMood(): void {
  stage.call('mood', conversation.doing ?? (field.value ? 'listen' : settings.mood))
}

function startCall(): void {
  sheet.giveWay()
  if (history.state === null) history.pushState(CALL, '')
  else history.replaceState(CALL, '')
  conversation.startCall(status)
  showCall(true)
}

function endCall(): void {
  if (history.state === CALL) history.back()
  conversation.endCall()
  showCall(false)
  // She may have come closer in it.
  stage.call('resetView', false)
  showWhole()
  lines.add('note', `Call ended · ${presence}`)
  status('online')
}

/** In a call she comes closer, the room is hers, and she stays awake. */
function showCall(on: boolean): void {
  const [pressed, next] = on ? ['call', 'hang-up'] : ['hang-up', 'call']
  const hadFocus = document.activeElement === find(pressed)
  phone.classList.toggle('calling', on)
  stage.darken(on)
  // The button that was pressed is gone.
  if (hadFocus) find(next).focus({ preventScroll: true })
  field.placeholder = on ? 'Say something' : `Message ${name}`
  stage.call('bust', on, CHIN)
  allowNaps()
  makeRoom()
}

/** She stays awake in a call, and while somebody reads what she can do. */
function allowNaps(): void {
  stage.call('naps', settings.naps && !conversation.calling && find('sheet').hidden)
}

async function takePhoto(): Promise<void> {
  lines.awaitPhoto()
  if (!(await stage.call<Promise<string>>('photo'))) return lines.forgetPhoto()
  // Taking it holds up a slow phone, which would stay white all the while.
  const still = matchMedia('(prefers-reduced-motion: reduce)').matches
  if (!still) touch.animate([{ background: 'white' }, { background: 'transparent' }], FLASH)
}

function hear(message: StageMessage): void {
  switch (message.type) {
    case 'ready':
      forgetAbsence()
      find('photo').hidden = false
      void pictures.readPhotos()
      if (!conversation.calling) status('online')
      break
    case 'shown':
      phone.classList.remove('arriving')
      setTimeout(keepFace, FACE_AFTER)
      break
    case 'error':
      status('not available')
      find('photo').hidden = true
      phone.classList.remove('arriving')
      offerAnew(String(message.message))
      break
    case 'notice':
      if (message.user) tell(String(message.message))
      break
    case 'photo':
      lines.addPhoto(`/photos/${message.id}.png`)
      void pictures.readPhotos()
      break
    case 'finished':
      conversation.hasMoved()
      break
    case 'napping':
      status('napping')
      break
    case 'awake':
      if (!conversation.calling) status('online')
      break
    case 'commentary':
      conversation.comment(String(message.text))
      break
    case 'look':
      if (message.selection) localStorage.setItem(LOOK_KEY(slug), JSON.stringify(message.selection))
      if (message.reset) localStorage.removeItem(LOOK_KEY(slug))
      break
    case 'opacity':
      settings.opacity = Number(message.value)
      keepSettings()
      break
    case 'view':
      // Asked in a call, she steps back until all of her can be seen.
      if (conversation.calling) stage.call('bust', message.changed, CHIN)
      showWhole()
      break
    case 'warning':
      console.warn(message.message)
      break
  }
  if ('catalogue' in message || message.type === 'opacity') refresh()
}

/** She isn't here: tells why, and lets the user try again. */
function offerAnew(why: string): void {
  forgetAbsence()
  const retry = () => {
    forgetAbsence()
    status('arriving…')
    phone.classList.add('arriving')
    stage.open()
  }
  absence = [lines.add('trouble', why), lines.offer(['Try again'], retry)]
}

function forgetAbsence(): void {
  for (const line of absence) line.remove()
}

/** What is still under way is shown while it is; anything else stays in the chat. */
function tell(message: string): void {
  if (!message) return
  if (!isUnderWay(message) && !conversation.besidesHers(message)) return
  if (!isUnderWay(message)) lines.add('note', message)
  const places = placesIn(message)
  if (places) {
    sheet.close()
    lines.offer(places, answer)
  }
  sheet.tell(message)
  showStatus()
}

const isUnderWay = (message: string) => message.endsWith('…')

/** Shows what she has and wears now. */
function refresh(): void {
  catalogue = stage.call<MenuCatalogue | null>('catalogue') ?? null
  menus = menusOf(stage, settings, catalogue, pictures)
  taken = settings.pose || taken
  makeRoom()
  void pictures.follow(catalogue?.studio.looks.mine.map(({ id }) => id) ?? [])
  // Tabs that stay keep the focus they may have.
  const tabs = find('tabs')
  const titles = menus.map(({ title }) => title)
  if (titles.join() !== [...tabs.children].map(({ textContent }) => textContent).join()) {
    tabs.replaceChildren(...titles.map(tabOf))
  }
  sheet.refresh(menus)
  const { looks, poses } = catalogue?.studio ?? {}
  if (!looks?.busy && !poses?.busy && isUnderWay(sheet.told)) sheet.tell('')
  showStatus()
}

function tabOf(title: string, index: number): HTMLElement {
  const tab = document.createElement('button')
  tab.type = 'button'
  tab.textContent = title
  tab.addEventListener('click', () => sheet.show(menus[index]))
  return tab
}

/**
 * Tells her page which part of the screen is free for her. What fits in there is all of her as she stands: down on the
 * floor or on a seat her head is far below the bar, which then counts as hers, and she is shown so much larger. Any
 * nearer, her head would be cut off whenever she gets up by herself.
 */
function makeRoom(): void {
  const covered = !find('sheet').hidden
  for (const id of ['tabs', 'composer']) find(id).inert = covered
  const other = find(covered ? 'sheet' : 'talk')
  const { offsetLeft: left, offsetWidth: width } = find('stage')
  const isDown = presence === 'napping' || (catalogue !== null && isLow(catalogue, taken))
  const from = isDown && !conversation.calling ? 0 : find('bar').offsetHeight / phone.clientHeight
  // Held across, the phone has the chat beside her.
  const beside = other.offsetLeft
  const to = beside ? 1 : other.offsetTop / phone.clientHeight
  stage.call('area', -left / width, from, (beside || phone.clientWidth) / width, Math.max(0.1, to - from))
}

function showWhole(): void {
  find('whole').hidden = !stage.call<boolean>('viewChanged')
}

/** Her face for the top of the screen and the list, until there is a newer one. */
function keepFace(): void {
  const wait = askedAt + LEFT_ALONE - performance.now()
  if (wait > 0) {
    setTimeout(keepFace, wait)
    return
  }
  const face = stage.call<string | null>('snapshot', FACE_SIZE)
  if (!face) return
  localStorage.setItem(FACE_KEY(slug), face)
  showFace(face)
}

function showFace(face: string | null): void {
  if (!face) return
  find('face').textContent = ''
  find('face').style.backgroundImage = `url(${face})`
}

function characters() {
  const choices = [...CHARACTERS].map(([id, label]) => ({
    label,
    chosen: id === slug,
    choose: () => (id === slug ? sheet.close() : location.replace(`/?character=${id}`)),
  }))
  return { title: 'Who is it today?', sections: [{ title: 'Characters', choices }] }
}

function status(text: string): void {
  presence = text
  showStatus()
  makeRoom()
}

/** What is under way shows in its menu, and beside her name once that is closed. */
function showStatus(): void {
  const closed = find('sheet').hidden
  find('status').textContent = closed && isUnderWay(sheet.told) ? sheet.told : presence
}

function find(id: string): HTMLElement {
  const element = document.getElementById(id)
  if (!element) throw new Error(`The phone's page has no ${id}`)
  return element
}
