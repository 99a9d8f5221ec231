/** What it says of her while she only stands there. */
const IDLE = 'here'

/** The line beside her name: her answer, until she does something else, and then what she does. */
export class TopLine {
  private doing = ''

  constructor(private readonly line: HTMLElement) {}

  say(text: string): void {
    this.line.textContent = text
  }

  /** Says this no longer, if it still does. */
  withdraw(text: string): void {
    if (this.line.textContent === text) this.say(this.doing || IDLE)
  }

  /** Once a frame. `doing` is empty while she does nothing that has a name. */
  follow(doing: string): void {
    if (doing === this.doing) return
    if (doing || this.line.textContent === this.doing) this.say(doing || IDLE)
    this.doing = doing
  }
}
