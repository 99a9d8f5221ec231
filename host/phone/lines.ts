type Kind = 'hers' | 'yours' | 'note' | 'trouble' | 'photo'

const KEPT = 60 // lines
const FADE = 20 // pixels at the list's upper edge, where lines are hard to read

/** The chat's lines, newest last. */
export class Lines {
  private awaited: HTMLElement | null = null

  constructor(private readonly list: HTMLElement) {}

  add(kind: Kind, text: string): HTMLElement {
    const line = document.createElement('li')
    line.className = kind
    line.textContent = text
    this.list.append(line)
    const shown = this.list.querySelectorAll('li:not([hidden])')
    if (shown.length > KEPT) shown[0].remove()
    this.toNewest()
    return line
  }

  /** The place of a photo that is being taken. */
  awaitPhoto(): void {
    this.awaited ??= this.add('photo', 'Taking a photo…')
  }

  /** There was no photo. */
  forgetPhoto(): void {
    this.awaited?.remove()
    this.awaited = null
  }

  /** A picture of hers. */
  addPhoto(address: string): void {
    this.forgetPhoto()
    const image = new Image()
    image.alt = 'Your photo of her'
    image.addEventListener('load', () => this.toNewest())
    image.src = address
    const whole = document.createElement('a')
    whole.href = address
    whole.target = '_blank'
    whole.append(image)
    this.add('photo', '').append(whole)
  }

  /** A call has its captions for itself. */
  beginCall(): void {
    for (const line of this.list.querySelectorAll('li')) line.hidden = true
  }

  /** The captions go with their call. Photos and notices from it stay, after the chat before it. */
  endCall(): void {
    for (const caption of this.list.querySelectorAll('.hers:not([hidden]), .yours:not([hidden])'))
      caption.remove()
    for (const line of this.list.querySelectorAll('li')) line.hidden = false
    this.toNewest()
  }

  /** To the end, or to the beginning of a line that is longer than the list. */
  private toNewest(): void {
    const { list } = this
    const newest = list.lastElementChild as HTMLElement | null
    const end = list.scrollHeight - list.clientHeight
    list.scrollTop = Math.min(end, (newest?.offsetTop ?? end) - FADE)
  }
}
