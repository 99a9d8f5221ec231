/** What she says as she sets about something. Said at most once, and not at all once there is better to tell. */
export class Opening {
  private timer: ReturnType<typeof setTimeout> | undefined

  constructor(
    private text: string,
    private readonly speak: (text: string) => void,
  ) {}

  /** Nothing of it is left to say. */
  get isOver(): boolean {
    return this.text === ''
  }

  readonly say = (): void => {
    const { text } = this
    this.drop()
    if (text) this.speak(text)
  }

  /** Says it so many ms from now, unless something comes of the wish by then. */
  sayIn(patience: number): void {
    this.timer = setTimeout(this.say, patience)
  }

  drop(): void {
    clearTimeout(this.timer)
    this.text = ''
  }
}
