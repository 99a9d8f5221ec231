import { isRecord } from '../../src/skeleton/record'
import { isId, isText } from '../../src/skeleton/sound-fields'
import { keptEntry } from '../kept-entry'

type Kind = 'hers' | 'yours' | 'note' | 'trouble' | 'photo' | 'answers'

const KEPT = 60 // lines
const FADE = 20 // pixels at the list's upper edge, where lines are hard to read

interface KeptLine {
  readonly kind: Kind
  readonly text: string
  /** The address of a picture of hers. */
  readonly photo?: string
}

/** One that is damaged would show as an empty line, or as no words of theirs. */
const isLine = (line: unknown): line is KeptLine =>
  isRecord(line) && isId(line.kind) && (line.photo === undefined ? isId(line.text) : isText(line.photo))

/** The chat's lines, newest last. They are still there after a reload. */
export class Lines {
  private awaited: HTMLElement | null = null
  private inCall = false

  /** @param entry Where the browser keeps them. */
  constructor(
    private readonly list: HTMLElement,
    private readonly entry: string,
  ) {
    const isChat = ({ lines }: Record<string, unknown>) => Array.isArray(lines)
    const damaged = () => this.add('note', 'What you wrote to each other was damaged: the chat begins anew.')
    const { lines = [] } = (keptEntry(entry, damaged, isChat) ?? {}) as { lines?: readonly unknown[] }
    for (const { kind, text, photo } of lines.filter(isLine)) {
      if (photo) this.addPhoto(photo)
      else this.add(kind, text)
    }
  }

  add(kind: Kind, text: string): HTMLElement {
    if (kind === 'yours') for (const answers of this.list.querySelectorAll('.answers')) answers.remove()
    const line = document.createElement('li')
    line.className = kind
    line.textContent = text
    this.list.append(line)
    const shown = this.list.querySelectorAll('li:not([hidden])')
    if (shown.length > KEPT) shown[0].remove()
    this.toNewest()
    this.keep()
    return line
  }

  /** Answers to tap below a question of hers. They go with the next line of the user's. */
  offer(answers: readonly string[], choose: (answer: string) => void): HTMLElement {
    const line = this.add('answers', '')
    for (const answer of answers) {
      const button = document.createElement('button')
      button.type = 'button'
      button.textContent = answer
      button.addEventListener('click', () => choose(answer))
      line.append(button)
    }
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
    this.keep()
  }

  /** A call has its captions for itself. */
  beginCall(): void {
    this.inCall = true
    for (const line of this.list.querySelectorAll('li')) line.hidden = true
  }

  /** The captions go with their call. Photos and notices from it stay, after the chat before it. */
  endCall(): void {
    this.inCall = false
    for (const caption of this.list.querySelectorAll('.hers:not([hidden]), .yours:not([hidden])'))
      caption.remove()
    for (const line of this.list.querySelectorAll('li')) line.hidden = false
    this.toNewest()
    this.keep()
  }

  /** Notices are about their own day, and captions go with their call. */
  private keep(): void {
    const lines = [...this.list.children].flatMap((line): KeptLine[] => {
      const { className: kind, textContent: text, hidden } = line as HTMLElement
      const photo = line.querySelector('a')?.getAttribute('href')
      const said = /hers|yours/.test(kind) && (hidden || !this.inCall)
      return said || photo ? [{ kind: kind as Kind, text: text ?? '', ...(photo && { photo }) }] : []
    })
    localStorage.setItem(this.entry, JSON.stringify({ lines }))
  }

  /** To the end, or to the beginning of a line that is longer than the list. */
  private toNewest(): void {
    const { list } = this
    const newest = list.lastElementChild as HTMLElement | null
    const end = list.scrollHeight - list.clientHeight
    list.scrollTop = Math.min(end, (newest?.offsetTop ?? end) - FADE)
  }
}
