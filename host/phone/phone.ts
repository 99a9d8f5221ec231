import type { MenuCatalogue } from '../../src/page/menus'
import { Lines } from './lines'
import { type Menu, menusOf, type Settings } from './menus'
import { ReplyVoice } from './reply-voice'
import { Sheet } from './sheet'
import { StageLink, type StageMessage } from './stage-link'

const LOOK_KEY = (slug: string) => `look:${slug}`

const query = new URLSearchParams(location.search)
const slug = query.get('character') ?? 'puppy'
const settings: Settings = { mood: 'idle', quality: query.get('quality') ?? 'minimal', naps: true }
let catalogue: MenuCatalogue | null = null
let menus: Menu[] = []
let calling = false

const lines = new Lines(find('lines'))
const stage = new StageLink(stageAddress(), hear)
const voice = new ReplyVoice(stage)
const sheet = new Sheet(find('sheet'), find('sheet-title'), find('sheet-body'), find('sheet-close'), refresh)

find('name').textContent = slug.charAt(0).toUpperCase() + slug.slice(1)
find('stage-area').append(stage.frame)
stage.frame.addEventListener('load', () => stage.call('visible', true))
find('composer').addEventListener('submit', (event) => {
  event.preventDefault()
  const field = find('line') as HTMLInputElement
  const text = field.value.trim()
  field.value = ''
  if (text) void say(text)
})
find('call').addEventListener('click', () => {
  calling = !calling
  find('call').ariaPressed = String(calling)
  if (!calling) voice.hush()
  stage.call('call', calling)
  lines.add('note', calling ? 'Call started' : 'Call ended')
})

/** The kept look goes with the address, as the app hands it back at every start. */
function stageAddress(): string {
  const parts = new URLSearchParams({ character: slug, quality: settings.quality })
  const look = localStorage.getItem(LOOK_KEY(slug))
  if (look) parts.set('look', look)
  for (const name of ['hz', 'frames']) if (query.has(name)) parts.set(name, query.get(name) ?? '')
  return `/page/?${parts}`
}

async function say(text: string): Promise<void> {
  const line = lines.add('hers', text)
  const said = await voice.say(text).catch(() => false)
  if (!said) line.title = 'Not said aloud'
}

function hear(message: StageMessage): void {
  switch (message.type) {
    case 'ready':
      status('here')
      break
    case 'error':
      status('not here')
      lines.add('trouble', String(message.message))
      break
    case 'notice':
      if (message.user) lines.add('note', String(message.message))
      break
    case 'napping':
      status('napping')
      break
    case 'awake':
      status('here')
      break
    case 'commentary':
      void say(String(message.text))
      break
    case 'look':
      if (message.selection) localStorage.setItem(LOOK_KEY(slug), JSON.stringify(message.selection))
      if (message.reset) localStorage.removeItem(LOOK_KEY(slug))
      break
    case 'warning':
      console.warn(message.message)
      break
  }
  if ('catalogue' in message) {
    catalogue = message.catalogue as MenuCatalogue | null
    refresh()
  }
}

function refresh(): void {
  menus = menusOf(stage, settings, catalogue)
  find('tabs').replaceChildren(
    ...menus.map((menu) => {
      const tab = document.createElement('button')
      tab.type = 'button'
      tab.textContent = menu.title
      tab.addEventListener('click', () => sheet.show(menu))
      return tab
    }),
  )
  sheet.refresh(menus)
}

function status(text: string): void {
  find('status').textContent = text
}

function find(id: string): HTMLElement {
  const element = document.getElementById(id)
  if (!element) throw new Error(`The phone's page has no ${id}`)
  return element
}
