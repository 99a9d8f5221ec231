import type { ServicePace } from '../decision-service'

export type StageMessage = { type: string } & Record<string, unknown>

/** The stage page in its own frame, driven only as the phone app drives it: by its command object and its messages. */
export class StageLink {
  readonly frame = document.createElement('iframe')

  constructor(address: string, heard: (message: StageMessage) => void) {
    this.frame.title = 'Stage'
    this.frame.tabIndex = -1 // Nothing in it takes keys.
    this.frame.src = address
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

  /** Calls a member of her command object; nothing happens while her page is still loading. */
  call<T = unknown>(member: string, ...args: unknown[]): T | undefined {
    const stage = this.frame.contentWindow as { puppy?: Record<string, (...args: unknown[]) => T> } | null
    return stage?.puppy?.[member]?.(...args)
  }
}
