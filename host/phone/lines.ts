type Kind = 'hers' | 'yours' | 'note' | 'trouble' | 'photo'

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

  /** A picture of hers. */
  addPhoto(address: string): void {
    const image = new Image()
    image.alt = 'Your photo of her'
    image.addEventListener('load', () => this.list.scrollTo({ top: this.list.scrollHeight }))
    image.src = address
    this.add('photo', '').append(image)
  }

  clear(): void {
    this.list.replaceChildren()
  }
}
