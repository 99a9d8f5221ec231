import { isSpatialAction } from '../../src/companion/avatar-intent'
import { type CompanionAction, mountCompanionControls } from '../../src/companion/companion-controls'
import { promptTags } from '../../src/looks/prompt-tags'
import { ArtistWatch } from '../../src/options/artist-gate'
import type { Avatar3DOptions } from '../../src/options/avatar3d-options'
import { REFRESH } from '../../src/options/panel-elements'
import type { ProposedLook } from '../../src/page/address'
import { messageOf } from '../../src/page/bridge'
import { usualLook } from '../../src/page/usual-look'
import { keptEntry } from '../kept-entry'
import { spelledOut } from '../phone/ask-agent'
import { CHARACTERS, nameOf } from '../phone/characters'
import { HerWindow } from './her-window'
import { LooksPanel } from './looks-panel'
import { Posing } from './posing'
import { part, Show } from './show'
import { TopLine } from './top-line'
import { Wardrobe } from './wardrobe'

const slug = new URLSearchParams(location.search).get('character') ?? 'puppy'
const LOOK_KEY = `desktop-look:${slug}`

part('name').textContent = nameOf(slug)
part('characters').append(
  ...[...CHARACTERS].map(([id, label]) => {
    const link = document.createElement('a')
    link.href = `/desktop/?character=${id}`
    link.textContent = label
    if (id === slug) link.ariaCurrent = 'page'
    return link
  }),
)

/** What asks her to sit. Her clip of it has her up again at its end, where a pose lasts. */
const SITS = /^(?:clip:)?sit\b/

/** Words that make a still pose of what is a move of hers as well. */
const POSES =
  /\b(?:pos(?:e|ing)|hold|freeze|pretend|like|as if|(?:leave|keep) (?:your|the) (?:arm|hand)s?)\b/i

/** What asks her to nod. She keeps a pose that she holds. */
const NODS = /^(?:clip:)?nod\b/

/** Her moves, from the panel or in words. */
function openMoves(her: HerWindow, posing: Posing | null, wardrobe: Wardrobe | null, top: TopLine): void {
  const { walks, avatar } = her
  const { motion, options } = avatar
  const shown = async (said: Promise<string>) => {
    her.repaint()
    return said
  }
  const rig = { motion, options, companion: walks.companion }
  const take = async (words: string, how: 'strike' | 'write', about = words) => {
    const pose = await wardrobe?.[how](words)
    if (!pose) return null
    walks.companion.command('')
    posing?.took(about)
    return pose
  }
  const act: CompanionAction = async (action, options) => {
    if (NODS.test(action) && her.nod()) return 'Nod'
    const pose = action === 'sit' && (await take(action, 'strike'))
    if (pose) return pose
    // Staying is no move: she keeps her pose.
    if (action !== 'stay' && walks.moves(action)) {
      posing?.release()
      walks.facing = 0
    }
    return walks.act(action, options)
  }
  mountCompanionControls(part('companion'), rig, null, (...choice) => shown(act(...choice)))
  /** The move that a line is. A smile is none: she does it in her pose. */
  const moveIn = (line: string) => {
    const action = walks.asked(line)
    return action && walks.moves(action) ? action : null
  }
  const tell = part<HTMLFormElement>('tell')
  tell.hidden = false
  let told = 0
  tell.addEventListener('submit', async (event) => {
    event.preventDefault()
    const field = tell.querySelector('input')!
    const typed = field.value
    field.value = ''
    const line = await spelledOut(typed)
    const move = async (whole = line, isOfClothes = false, isTalk = false) => {
      const dressed = (await wardrobe?.goBack(line)) ?? (await wardrobe?.dress(line, isOfClothes))
      if (dressed) return dressed
      const action = moveIn(line)
      const pose = !action || SITS.test(action) ? await take(line, 'strike') : null
      if (pose) return pose
      const written = !action && (await take(whole, 'write'))
      if (written) return written
      // A line that she doesn't understand leaves her in her pose.
      if (!action) {
        // Whoever only tells here what is on wants her dressed for it: "we're going to the beach".
        const dressedFor = await wardrobe?.dress(line, promptTags(line).tags.size > 0)
        if (dressedFor) return dressedFor
        if (isTalk) throw new Error('She listens.')
        const tries = posing?.posable ? '“raise your left arm” or “come closer”' : '“come closer”'
        throw new Error(`She can’t do that. Try ${tries}.`)
      }
      return act(action)
    }
    const said = (async () => {
      const kept = await wardrobe?.keepOffered(line)
      if (kept) return kept
      const own = wardrobe?.asksForMine(line) && (await take(line, 'strike'))
      if (own) return own
      if (!posing?.posable || !wardrobe) return move()
      const action = moveIn(line)
      // "Freeze" and "come to me" would pass for poses.
      if (action !== null && isSpatialAction(action)) return move()
      const isMove = action !== null && !SITS.test(action) && !POSES.test(line)
      const { changes, ...asked } = await wardrobe.askedOfPose(line, posing.posture, posing.last)
      // Turned round she keeps her pose; any other move ends it.
      if (isMove && !changes?.every(({ what }) => what.endsWith('to the viewer'))) return move()
      if (asked.isPose) return (await take(asked.line, 'write', asked.about)) ?? wardrobe.message
      if (!changes) return move(asked.line, asked.isOfClothes, asked.isTalk)
      const answer = posing.change(changes, asked.about)
      // Only turned round she is in the same pose still.
      if (!changes.every(({ what }) => what.endsWith('to the viewer'))) wardrobe.leavePose()
      return answer
    })()
    const turn = ++told
    const answer = await shown(said).catch((error: unknown) => {
      // She can't do it, but she has heard it.
      posing?.hear(line)
      return messageOf(error)
    })
    // A pose may take its time, and she was told something else meanwhile.
    if (turn === told) top.say(answer)
    dispatchEvent(new Event(REFRESH))
  })
}

/** Her looks and poses as cards, and looks in words. */
async function openLooks(her: HerWindow, usual: ProposedLook): Promise<Wardrobe> {
  const wardrobe = new Wardrobe(her, slug, usual, LOOK_KEY, () => panel.show())
  const panel = new LooksPanel(part('looks'), wardrobe)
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
  const whole = part('whole')
  const top = new TopLine(part('status'))
  let posing: Posing | null = null
  const her = await HerWindow.open(slug, part('stage'), {
    voice: (now) => show.signal(now),
    drawn(avatar) {
      show.frame(avatar)
      posing?.follow()
      top.follow(her.walks.doing)
    },
    moved: () => {
      whole.hidden = !her.changed
    },
  })
  whole.addEventListener('click', () => {
    her.showWhole()
    part('stage').focus()
  })
  part('near').hidden = false
  part('near').addEventListener('click', () => her.approach('closer'))
  const { avatar } = her
  const usual = await usualLook(slug)
  let status = 'here'
  const damaged = () => {
    status = 'What she wore last was damaged: she comes in her usual look.'
  }
  // Until the user chooses, she wears what she usually does.
  if (!keptEntry(LOOK_KEY, damaged)) localStorage.setItem(LOOK_KEY, JSON.stringify(usual))
  if (avatar.appearance) {
    avatar.appearance.onRefusal = ({ label }) => {
      top.say(`${label} could not be loaded`)
      dispatchEvent(new Event(REFRESH))
    }
  }
  const stand = () => {
    avatar.motion?.stop()
    her.repaint()
  }
  window.PellitonAvatar3D!.mountOptions(part('options'), avatar.options, LOOK_KEY, stand)
  part('options').addEventListener('input', () => her.repaint())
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
    part('status').textContent = error.message
  })
  .finally(() => document.querySelector('.arriving')?.classList.remove('arriving'))
