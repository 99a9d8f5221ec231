import type { ServicePace } from '../decision-service'

export type StageMessage = { type: string } & Record<string, unknown>

/** How long her page may say nothing before the user hears of it. On a slow line she comes later than that. */
const SILENCE = 20_000 // ms

/** The stage page in its own frame, driven only as the phone app drives it: by its command object and its messages. */
export class StageLink {
  readonly frame = document.createElement('iframe')

  /** This browser tells a frame the scheme that it is shown in. Others would lay a frame of another scheme on white. */
  private tellsScheme = false
  private waiting = 0

  /** @param lost Hears when the page's first script doesn't come. Without it nobody else would tell. */
  constructor(
    private readonly address: string,
    heard: (message: StageMessage) => void,
    private readonly lost: () => void,
  ) {
    this.frame.title = 'Stage'
    this.frame.tabIndex = -1 // Nothing in it takes keys.
    this.frame.addEventListener('load', () => {
      this.tryScheme()
      this.lookForHer()
    })
    this.open()
    addEventListener('message', (event) => {
      if (event.source !== this.frame.contentWindow || event.origin !== location.origin) return
      const { stage } = event.data as { stage?: StageMessage }
      if (stage) heard(stage)
    })
  }

  /** Loads her page, also in place of one that is there. */
  open(): void {
    this.frame.src = this.address
    clearTimeout(this.waiting)
    this.waiting = window.setTimeout(() => this.lookForHer(), SILENCE)
  }

  /** Sets how well the decision service answers her page. */
  serve(pace: ServicePace): void {
    Object.assign(this.page ?? {}, { hostService: pace })
  }

  /** Tells her page that the room about her is dark, or light again, as a web view tells it. */
  darken(dark: boolean): void {
    this.frame.style.colorScheme = dark && this.tellsScheme ? 'dark' : 'light'
  }

  /** Calls a member of her command object; nothing happens while her page is still loading. */
  call<T = unknown>(member: string, ...args: unknown[]): T | undefined {
    const stage = this.page as { puppy?: Record<string, (...args: unknown[]) => T> } | null
    return stage?.puppy?.[member]?.(...args)
  }

  /** Null where the browser shows a page of its own, about an error: nobody may look into that. */
  private get page(): (Window & typeof globalThis) | null {
    return this.frame.contentDocument?.defaultView ?? null
  }

  private lookForHer(): void {
    clearTimeout(this.waiting)
    if (!this.page?.puppy) this.lost()
  }

  private tryScheme(): void {
    const { style } = this.frame
    style.colorScheme = 'dark'
    // The frame hears of it with the next picture.
    requestAnimationFrame(() =>
      requestAnimationFrame(() => {
        this.tellsScheme = this.page?.matchMedia('(prefers-color-scheme: dark)').matches ?? false
        this.darken(false)
      }),
    )
  }
}
