import type { ServicePace } from '../decision-service'

export type StageMessage = { type: string } & Record<string, unknown>

/** The stage page in its own frame, driven only as the phone app drives it: by its command object and its messages. */
export class StageLink {
  readonly frame = document.createElement('iframe')

  /** This browser tells a frame the scheme that it is shown in. Others would lay a frame of another scheme on white. */
  private tellsScheme = false

  constructor(address: string, heard: (message: StageMessage) => void) {
    this.frame.title = 'Stage'
    this.frame.tabIndex = -1 // Nothing in it takes keys.
    this.frame.src = address
    this.frame.addEventListener('load', () => this.tryScheme())
    addEventListener('message', (event) => {
      if (event.source !== this.frame.contentWindow || event.origin !== location.origin) return
      const { stage } = event.data as { stage?: StageMessage }
      if (stage) heard(stage)
    })
  }

  /** Sets how well the decision service answers her page. */
  serve(pace: ServicePace): void {
    Object.assign(this.frame.contentWindow ?? {}, { hostService: pace })
  }

  /** Tells her page that the room about her is dark, or light again, as a web view tells it. */
  darken(dark: boolean): void {
    this.frame.style.colorScheme = dark && this.tellsScheme ? 'dark' : 'light'
  }

  /** Calls a member of her command object; nothing happens while her page is still loading. */
  call<T = unknown>(member: string, ...args: unknown[]): T | undefined {
    const stage = this.frame.contentWindow as { puppy?: Record<string, (...args: unknown[]) => T> } | null
    return stage?.puppy?.[member]?.(...args)
  }

  private tryScheme(): void {
    const { style, contentWindow } = this.frame
    style.colorScheme = 'dark'
    // The frame hears of it with the next picture.
    requestAnimationFrame(() =>
      requestAnimationFrame(() => {
        this.tellsScheme = contentWindow!.matchMedia('(prefers-color-scheme: dark)').matches
        this.darken(false)
      }),
    )
  }
}
