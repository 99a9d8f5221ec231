type Kind = 'hers' | 'yours' | 'note' | 'trouble'

const KEPT = 60 // lines

/** The chat's lines, newest last. */
export class Lines {
  constructor(private readonly list: HTMLElement) {}

  add(kind: Kind, text: string): HTMLElement {
    const line = document.createElement('li')
    line.className = kind
    line.textContent = text
    this.list.append(line)
    while (this.list.childElementCount > KEPT) this.list.firstElementChild?.remove()
    this.list.scrollTop = this.list.scrollHeight
    return line
  }

  clear(): void {
    this.list.replaceChildren()
  }
}
