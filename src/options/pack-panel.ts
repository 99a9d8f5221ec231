/*
 * Installs appearance packs from a file or a link, and removes them, through requests to the
 * service whose address it is given. Import and download run inside `busy`, which holds the
 * controls and turns a thrown error into the status text; removal catches its own errors. A
 * download is carried out by the service, which answers with lines of JSON that `stepsOf` splits
 * and `show` displays. After each success `changed` is awaited, and its owner is expected to call
 * `list` with the packs there are then.
 */
import { addressOf } from '../renderer/web-address'
import type { PackChoice } from './look-selection'
import { button, element, fold } from './panel-elements'

const MB = 1_000_000 // bytes
const HELP =
  'Add clothes, hair, colors and original expressions with an appearance pack. Only selected assets are loaded.'

/** One line of a download's answer. */
interface Step {
  /**
   * Both counts are in bytes. Without a total the bar stays indeterminate.
   */
  readonly received?: number
  readonly total?: number
  readonly status?: string
  readonly installed?: string
  readonly error?: string
}

/** The part of the panel that installs and removes appearance packs. Whatever goes wrong is said in its status line. */
export class PackPanel {
  readonly element: HTMLElement
  private readonly file = element('input', { type: 'file', accept: '.pnlook,.zip', hidden: true })
  private readonly link = element('input', {
    type: 'url',
    placeholder: 'Direct HTTPS download link',
    ariaLabel: 'Appearance pack download link',
  })
  /**
   * The file field itself is hidden; this button opens its dialogue.
   */
  private readonly importing = button('Import from Files…', () => this.file.click())
  private readonly downloading = button('Download appearance pack', () => void this.download())
  private readonly cancelling = button('Cancel download', () => this.cancel())
  private readonly progress = element('progress', { max: 1, hidden: true, ariaLabel: 'Appearance pack' })
  private readonly status = element('p', { className: 'status', role: 'status' })
  private readonly rows = element('ul')
  /**
   * Set while a download runs and null otherwise, so `cancel` has no effect on an import.
   */
  private transfer: AbortController | null = null

  constructor(
    private readonly service: string,
    /** Runs after the installed packs changed. */
    private readonly changed: () => Promise<void>,
  ) {
    this.cancelling.hidden = true
    this.file.onchange = () => void this.import()
    this.element = fold(
      'Import or download appearance assets',
      false,
      element('p', {}, HELP),
      this.file,
      this.importing,
      this.link,
      this.downloading,
      this.cancelling,
      this.progress,
      this.status,
      this.rows,
    )
  }

  list(packs: readonly PackChoice[]): void {
    this.rows.replaceChildren(
      ...packs.map((pack) =>
        element(
          'li',
          {},
          element('span', {}, `${pack.label} · ${megabytes(pack.bytes)}`),
          ...(pack.isHers ? [] : [button('Remove pack', () => void this.remove(pack))]),
        ),
      ),
    )
  }

  /** Ends the download under way, if there is one. */
  cancel(): void {
    this.transfer?.abort()
  }

  private async import(): Promise<void> {
    const archive = this.file.files?.[0]
    // Nothing was picked.
    if (!archive) return
    await this.busy(async () => {
      this.say('Importing and verifying…')
      // No content type is set by hand: the browser adds the one for form data, with the boundary
      // that it needs.
      const body = new FormData()
      body.set('archive', archive)
      const response = await fetch(`${this.service}/import`, { method: 'POST', body })
      // Read before the status is checked, since a refusal carries its reason in `detail`.
      const { installed, detail } = await response.json()
      if (!response.ok) throw new Error(detail || 'Import failed.')
      this.say(`Installed ${installed}`)
      // Awaited inside `busy`, so the controls stay held until the new packs are loaded, and a
      // failure to load them is shown.
      await this.changed()
    })
    // Without this, picking the same file again would fire no change event. It runs after a
    // failure too, because `busy` catches the error.
    this.file.value = ''
  }

  private async download(): Promise<void> {
    const url = readLink(this.link.value)
    if (!url) return this.say('Enter a direct HTTPS link.')
    const transfer = new AbortController()
    this.transfer = transfer
    this.cancelling.hidden = false
    await this.busy(async () => {
      this.say('Downloading…')
      // Throws unless a pack was installed, so `changed` isn't reached after a failed or cancelled
      // download.
      await this.follow(url, transfer.signal)
      await this.changed()
    })
    // Needs no `finally`, as `busy` doesn't pass on what its work throws.
    this.transfer = null
    this.cancelling.hidden = true
  }

  private async follow(url: string, signal: AbortSignal): Promise<void> {
    try {
      const response = await fetch(`${this.service}/download`, {
        method: 'POST',
        headers: { 'content-type': 'application/json' },
        body: JSON.stringify({ url }),
        signal,
      })
      if (!response.ok || !response.body) throw new Error('The download could not start.')
      let installed = false
      for await (const step of stepsOf(response.body)) {
        this.show(step)
        // Stays true once a line has named an installed pack, whatever lines follow.
        installed ||= Boolean(step.installed)
      }
      // The answer can simply stop without an error line, and that must not pass for success.
      if (!installed) throw new Error('The download ended before installation. Try again.')
    } catch (error) {
      // Aborting makes the fetch or the reading fail with the browser's own error; the user gets a
      // plain sentence instead.
      throw signal.aborted ? new Error('Download cancelled.') : error
    }
  }

  private show({ error, received, total, status, installed }: Step): void {
    // Thrown, not just said, so that it ends the loop in `follow` and reaches `busy`.
    if (error) throw new Error(error)
    if (received !== undefined) this.say(`Downloaded ${megabytes(received)}`)
    // The last bit of the way is the installation.
    if (received !== undefined && total) this.progress.value = Math.min(0.99, received / total)
    if (status) {
      this.say(status)
      this.cancelling.hidden = true
    }
    if (installed) this.say(`Installed ${installed}`)
  }

  private async remove({ id, label }: PackChoice): Promise<void> {
    try {
      // Encoding keeps an id with a slash or a question mark in it as one part of the path.
      const response = await fetch(`${this.service}/${encodeURIComponent(id)}`, { method: 'DELETE' })
      if (!response.ok) throw new Error('Could not remove pack.')
      this.say(`Removed ${label}`)
      await this.changed()
      // Drawing the list anew takes away the button that was pressed, and the keyboard focus with
      // it.
      this.importing.focus()
    } catch (error) {
      this.say((error as Error).message)
    }
  }

  /** Keeps the user from starting another one meanwhile. */
  private async busy(work: () => Promise<void>): Promise<void> {
    const hold = (on: boolean) => {
      for (const control of [this.importing, this.downloading, this.link]) control.disabled = on
      this.progress.hidden = !on
      // A bar without a value is indeterminate. Clearing it at both ends keeps one transfer's
      // progress from showing in the next.
      this.progress.removeAttribute('value')
    }
    // Noted before the controls are disabled, which can take the focus away.
    const focused = document.activeElement
    hold(true)
    try {
      await work()
    } catch (error) {
      this.say((error as Error).message)
    }
    hold(false)
    // A control that was disabled has lost the keyboard.
    if (focused instanceof HTMLElement && document.activeElement === document.body) focused.focus()
  }

  private say(text: string): void {
    this.status.textContent = text
  }
}

/**
 * Decimal megabytes with one digit: 12,340,000 bytes read '12.3 MB'.
 */
const megabytes = (bytes: number): string => `${(bytes / MB).toFixed(1)} MB`

/** A plain secure address, or nothing. */
function readLink(text: string): string | null {
  const address = addressOf(text.trim())
  if (!address) return null
  // Takes `https:` alone, and refuses an address with a user name, a password or a fragment.
  const { protocol, username, password, hash, href } = address
  return protocol === 'https:' && !username && !password && !hash ? href : null
}

/** The complete lines of an answer as they arrive; a piece without its line's end was cut off. */
async function* stepsOf(body: ReadableStream<Uint8Array>): AsyncGenerator<Step> {
  const reader = body.getReader()
  const decoder = new TextDecoder()
  let text = ''
  for (let part = await reader.read(); !part.done; part = await reader.read()) {
    // A piece can end anywhere. After '{"received":1}\n{"rec' one step is given and '{"rec' waits
    // for the next piece. `stream` does the same for a character whose bytes are split.
    const lines = (text + decoder.decode(part.value, { stream: true })).split('\n')
    text = lines.pop()!
    // Blank lines are passed over. A line that isn't JSON throws, which ends the download through
    // `follow`.
    for (const line of lines) if (line.trim()) yield JSON.parse(line)
  }
}
