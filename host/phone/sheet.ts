import type { Menu } from './menus'

/** The panel that rises over the chat with one menu's choices. */
export class Sheet {
  private open: string | undefined

  constructor(
    private readonly panel: HTMLElement,
    private readonly title: HTMLElement,
    private readonly body: HTMLElement,
    close: HTMLElement,
    private readonly chosen: () => void,
  ) {
    close.addEventListener('click', () => this.close())
    panel.addEventListener('keydown', (event) => {
      if (event.key === 'Escape') this.close()
    })
  }

  show(menu: Menu): void {
    this.open = menu.title
    this.panel.hidden = false
    this.fill(menu)
    this.body.scrollTop = 0
    this.panel.querySelector('button')?.focus({ preventScroll: true })
  }

  /** Brings an open menu up to date with what she wears and does now. */
  refresh(menus: readonly Menu[]): void {
    const menu = menus.find(({ title }) => title === this.open)
    if (menu) this.fill(menu)
  }

  close(): void {
    this.open = undefined
    this.panel.hidden = true
  }

  private fill(menu: Menu): void {
    const buttons: Element[] = [...this.body.querySelectorAll('button')]
    const held = document.activeElement ? buttons.indexOf(document.activeElement) : -1
    this.title.textContent = menu.title
    this.body.replaceChildren(
      ...menu.sections.flatMap((section) => {
        const heading = document.createElement('h3')
        heading.textContent = section.title
        const choices = document.createElement('div')
        choices.className = 'choices'
        choices.append(
          ...section.choices.map((choice) => {
            const button = document.createElement('button')
            button.type = 'button'
            button.textContent = choice.label
            if (choice.chosen !== undefined) button.ariaPressed = String(choice.chosen)
            button.addEventListener('click', () => {
              choice.choose()
              this.chosen()
            })
            return button
          }),
        )
        return [heading, choices]
      }),
    )
    if (held >= 0) this.body.querySelectorAll('button')[held]?.focus({ preventScroll: true })
  }
}
