import { drawFigure } from './figures'
import type { Choice, Menu, Section } from './menus'

/** The place in the browser's history that an open panel has: "Back" closes it. */
const OPEN = 'menu'

/** The panel that rises over the chat with one menu's choices. */
export class Sheet {
  private open: string | undefined
  private opener: Element | null = null

  /** `chosen` runs after each choice, `moved` when the panel comes or goes. */
  constructor(
    private readonly panel: HTMLElement,
    private readonly title: HTMLElement,
    private readonly note: HTMLElement,
    private readonly body: HTMLElement,
    /** What came of a choice, and what can be done with it, stand below: above they would push away what is tapped next. */
    private readonly foot: HTMLElement,
    close: HTMLElement,
    private readonly chosen: () => void,
    private readonly moved: () => void,
  ) {
    close.addEventListener('click', () => this.close())
    panel.addEventListener('keydown', (event) => {
      if (event.key === 'Escape') this.close()
    })
    addEventListener('popstate', () => {
      if (this.open) this.hide()
    })
  }

  show(menu: Menu): void {
    if (!this.open) this.opener = document.activeElement
    if (history.state !== OPEN) history.pushState(OPEN, '')
    this.open = menu.title
    this.panel.hidden = false
    this.tell('')
    this.fill(menu)
    this.body.scrollTop = 0
    this.panel.focus({ preventScroll: true })
    this.moved()
  }

  /** Brings an open menu up to date with what she wears and does now. */
  refresh(menus: readonly Menu[]): void {
    const menu = menus.find(({ title }) => title === this.open)
    if (menu) this.fill(menu)
  }

  /** Says what came of the last choice, while the chat is covered. */
  tell(message: string): void {
    this.note.textContent = message
  }

  get told(): string {
    return this.note.textContent ?? ''
  }

  close(): void {
    if (!this.open) return
    this.hide()
    if (history.state === OPEN) history.back()
  }

  /** Closes it for something else that takes its place in the browser's history. */
  giveWay(): void {
    if (this.open) this.hide()
  }

  private hide(): void {
    const hadFocus = this.panel.contains(document.activeElement)
    this.open = undefined
    this.panel.hidden = true
    this.moved()
    if (hadFocus && this.opener instanceof HTMLButtonElement) this.opener.focus({ preventScroll: true })
  }

  private fill(menu: Menu): void {
    const held = this.buttons().indexOf(document.activeElement as HTMLButtonElement)
    this.title.textContent = menu.title
    const listed = menu.sections.filter(({ pinned }) => !pinned)
    this.body.replaceChildren(...listed.flatMap((section) => this.draw(section)))
    const pinned = menu.sections.find(({ pinned }) => pinned)
    this.foot.replaceChildren(...(pinned?.choices ?? []).map((choice) => this.button(choice)))
    if (held >= 0) this.buttons()[held]?.focus({ preventScroll: true })
  }

  private buttons(): HTMLButtonElement[] {
    return [this.body, this.foot].flatMap((part) => [...part.querySelectorAll('button')])
  }

  private draw({ title, choices, note }: Section): HTMLElement[] {
    const head = [...(note ? [text('p', note)] : []), text('h3', title)]
    const list = document.createElement('div')
    list.className = choices.some(({ figure, picture }) => figure || picture) ? 'choices cards' : 'choices'
    list.append(...choices.map((choice) => this.button(choice)))
    return [...head, list]
  }

  private button({ label, chosen, figure, picture, colours = [], choose }: Choice): HTMLElement {
    const button = document.createElement('button')
    button.type = 'button'
    if (figure) button.append(drawFigure(figure))
    if (picture) {
      const photo = document.createElement('img')
      photo.src = picture
      photo.alt = ''
      button.append(photo)
    }
    for (const colour of picture ? [] : colours) {
      const swatch = document.createElement('i')
      swatch.style.background = colour
      button.append(swatch)
    }
    button.append(label)
    if (chosen !== undefined) button.ariaPressed = String(chosen)
    button.addEventListener('click', () => {
      this.tell('')
      choose()
      this.chosen()
    })
    return button
  }
}

function text(tag: 'h3' | 'p', content: string): HTMLElement {
  const element = document.createElement(tag)
  element.textContent = content
  return element
}
