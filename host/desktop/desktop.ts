import { usualLook } from '../../src/page/usual-look'
import { CHARACTERS, nameOf } from '../phone/characters'
import { HerWindow } from './her-window'
import { part, Show } from './show'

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

/** The panel has room for one open part. */
function openOneAtATime(): void {
  const show = part<HTMLDetailsElement>('show')
  const options = part('options')
  const look = () => options.querySelector('details')
  show.addEventListener('toggle', () => {
    if (show.open) look()?.removeAttribute('open')
  })
  // This event doesn't bubble.
  options.addEventListener(
    'toggle',
    ({ target }) => {
      if (target === look() && look()!.open) show.open = false
    },
    true,
  )
}

async function start(): Promise<void> {
  const show = new Show(slug, nameOf(slug))
  const whole = part('whole')
  const her = await HerWindow.open(slug, part('stage'), {
    voice: (now) => show.signal(now),
    drawn: (avatar) => show.frame(avatar),
    moved: () => {
      whole.hidden = !her.changed
    },
  })
  whole.addEventListener('click', () => {
    her.showWhole()
    part('stage').focus()
  })
  const { avatar } = her
  // Until the user chooses, she wears what she usually does.
  if (!localStorage.getItem(LOOK_KEY)) localStorage.setItem(LOOK_KEY, JSON.stringify(await usualLook(slug)))
  if (avatar.appearance) {
    avatar.appearance.onRefusal = ({ label }) => {
      part('status').textContent = `${label} could not be loaded`
      dispatchEvent(new Event('pelliton-avatar-controls-refresh'))
    }
  }
  const stand = () => {
    avatar.motion?.stop()
    her.repaint()
  }
  window.PellitonAvatar3D!.mountOptions(part('options'), avatar.options, LOOK_KEY, stand)
  part('options').addEventListener('input', () => her.repaint())
  openOneAtATime()
  show.open(her)
  part('status').textContent = 'here'
}

start()
  .catch((error: Error) => {
    part('status').textContent = error.message
  })
  .finally(() => document.querySelector('.arriving')?.classList.remove('arriving'))
