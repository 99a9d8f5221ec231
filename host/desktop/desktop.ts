import { mountCompanionControls } from '../../src/companion/companion-controls'
import { ArtistWatch } from '../../src/options/artist-gate'
import type { Avatar3DOptions } from '../../src/options/avatar3d-options'
import type { LookSelection } from '../../src/options/look-selection'
import { REFRESH } from '../../src/options/panel-elements'
import type { ProposedLook } from '../../src/page/address'
import { messageOf } from '../../src/page/bridge'
import { usualLook } from '../../src/page/usual-look'
import type { Avatar3D } from '../../src/renderer/avatar3d'
import { keptEntry } from '../kept-entry'
import { typedAs } from '../keyboard'
import { CHARACTERS, nameOf } from '../phone/characters'
import { HerWindow } from './her-window'
import { LooksPanel } from './looks-panel'
import { Orders } from './orders'
import { Posing } from './posing'
import { elementOf, Show } from './show'
import { TopLine } from './top-line'
import { Wardrobe } from './wardrobe'

const slug = new URLSearchParams(location.search).get('character') ?? 'puppy'
const LOOK_KEY = `desktop-look:${slug}`

elementOf('name').textContent = nameOf(slug)
elementOf('characters').append(
  ...[...CHARACTERS].map(([id, label]) => {
    const link = document.createElement('a')
    link.href = `/desktop/?character=${id}`
    link.textContent = label
    if (id === slug) link.ariaCurrent = 'page'
    return link
  }),
)

/** An answer that takes longer is announced, ms: a hard pose is worked out for seconds. */
const PATIENCE = 500

/** Her moves, from the panel or in words. */
function openMoves(her: HerWindow, posing: Posing | null, wardrobe: Wardrobe | null, top: TopLine): void {
  const { motion, options } = her.avatar
  const rig = { motion, options, companion: her.walks.companion }
  const orders = new Orders(her, posing, wardrobe)
  const shown = async (said: Promise<string>) => {
    her.repaint()
    return said
  }
  mountCompanionControls(elementOf('companion'), rig, null, (...choice) => shown(orders.act(...choice)))
  const tell = elementOf<HTMLFormElement>('tell')
  tell.hidden = false
  let told = 0
  tell.addEventListener('submit', async (event) => {
    event.preventDefault()
    const field = tell.querySelector('input')!
    const line = typedAs(field.value)
    field.value = ''
    const turn = ++told
    const waiting = setTimeout(() => turn === told && top.say('One moment…'), PATIENCE)
    const answer = await shown(orders.tell(line)).catch((error: unknown) => {
      // She can't do it, but she has heard it.
      posing?.hear(line)
      return messageOf(error)
    })
    clearTimeout(waiting)
    // A pose may take its time, and she was told something else meanwhile.
    if (turn === told) top.say(answer)
    dispatchEvent(new Event(REFRESH))
  })
}

/** Says which colour could not be had. The answer is to be called once a frame, and ends that when the next one has come. */
function tellRefusals({ appearance, options }: Avatar3D, top: TopLine): () => void {
  if (!appearance || !options) return () => {}
  let refused: { readonly text: string; readonly look: LookSelection } | null = null
  appearance.onRefusal = ({ label }) => {
    refused = { text: `${label} could not be loaded`, look: options.selection }
    top.say(refused.text)
    dispatchEvent(new Event(REFRESH))
  }
  return () => {
    const { selection } = options
    if (!refused || selection === refused.look) return
    const colours = Object.entries(selection).filter(([key]) => key.startsWith('texture:'))
    if (colours.some(([key, item]) => appearance.textures.wornUnder(key) !== item)) return
    top.withdraw(refused.text)
    refused = null
  }
}

/** Her looks and poses as cards, and looks in words. */
async function openLooks(her: HerWindow, usual: ProposedLook): Promise<Wardrobe> {
  const wardrobe = new Wardrobe(her, slug, usual, LOOK_KEY, () => panel.show())
  const panel = new LooksPanel(elementOf('looks'), wardrobe)
  await wardrobe.open().catch((error: unknown) => {
    wardrobe.message = messageOf(error)
  })
  panel.show()
  return wardrobe
}

/** Says in the console when something writes over her artist's work: see docs/ARTIST-DEFAULTS.md. */
function watchArtist(options: Avatar3DOptions): void {
  const watch = new ArtistWatch(options)
  options.artistWatch = watch
  setInterval(() => watch.check(), 5000)
}

/** Where the whole panel scrolls, a part that opens comes to its top: it would open below its edge. */
function bringUpOpened(): void {
  const panel = document.querySelector('.panel')!
  const bring = ({ target }: Event) => {
    const part = target as HTMLDetailsElement
    if (part.open && part.matches('.panel > details, .panel > * > details'))
      panel.scrollTop += part.getBoundingClientRect().top - panel.getBoundingClientRect().top
  }
  panel.addEventListener('toggle', bring, { capture: true })
}

async function start(): Promise<void> {
  const show = new Show(slug, nameOf(slug))
  const whole = elementOf('whole')
  const top = new TopLine(elementOf('status'))
  let posing: Posing | null = null
  let followRefusals = () => {}
  const her = await HerWindow.open(slug, elementOf('stage'), {
    voice: (now) => show.signal(now),
    drawn(avatar) {
      show.frame(avatar)
      posing?.follow()
      top.follow(her.walks.doing)
      followRefusals()
    },
    moved: () => {
      whole.hidden = !her.changed
    },
  })
  whole.addEventListener('click', () => {
    her.showWhole()
    elementOf('stage').focus()
  })
  elementOf('near').hidden = false
  elementOf('near').addEventListener('click', () => her.approach('closer'))
  const { avatar } = her
  const usual = await usualLook(slug)
  let status = 'here'
  const damaged = () => {
    status = 'What she wore last was damaged: she comes in her usual look.'
  }
  // Until the user chooses, she wears what she usually does.
  if (!keptEntry(LOOK_KEY, damaged)) localStorage.setItem(LOOK_KEY, JSON.stringify(usual))
  followRefusals = tellRefusals(avatar, top)
  const stand = () => {
    avatar.motion?.stop()
    her.repaint()
  }
  window.PellitonAvatar3D!.mountOptions(elementOf('options'), avatar.options, LOOK_KEY, stand)
  elementOf('options').addEventListener('input', () => her.repaint())
  const wardrobe = avatar.options && (await openLooks(her, usual))
  posing =
    wardrobe && avatar.poseDirector && new Posing(avatar, avatar.poseDirector, her.walks, wardrobe.deeds)
  openMoves(her, posing, wardrobe, top)
  if (avatar.options) watchArtist(avatar.options)
  // The panel has room for one open part.
  for (const part of document.querySelectorAll<HTMLDetailsElement>('.panel > * > details'))
    part.name = 'panel'
  bringUpOpened()
  show.open(her)
  top.say(status)
}

start()
  .catch((error: Error) => {
    elementOf('status').textContent = error.message
  })
  .finally(() => document.querySelector('.arriving')?.classList.remove('arriving'))
