/*
 * Draws a folding panel with a form for describing a look, a status line and buttons for looks and
 * poses. A press sends a small command object through run to runAvatarPanel, which gets the same
 * wardrobe that the panel reads. The answer, or the text of an error, becomes wardrobe.message,
 * and show then builds the buttons anew from panelState. Nothing of what is worn or held is copied
 * here, so the buttons appear, and follow changes made elsewhere, only once show is called or
 * REFRESH fires. Renaming a pose goes straight to the wardrobe.
 */
import { button, element, fold, REFRESH } from '../../src/options/panel-elements'
import {
  type LookCard,
  type PanelState,
  type PoseCard,
  panelState,
  runAvatarPanel,
} from '../../src/stage/avatar-panel'
import type { Wardrobe } from './wardrobe'

/** The desktop's panel of her looks and poses: every choice goes through the panel's own door. */
export class LooksPanel {
  private readonly status = element('p', { className: 'status', role: 'status' })
  private readonly body = element('div')

  constructor(
    container: Element,
    private readonly wardrobe: Wardrobe,
  ) {
    container.replaceChildren(fold('Looks & poses', false, this.describing(), this.status, this.body))
    addEventListener(REFRESH, () => this.show())
  }

  /** Brings the panel up to what she wears now. */
  show(): void {
    if (!this.wardrobe.ready()) return
    const { looks, poses } = panelState(this.wardrobe)
    this.status.textContent = this.wardrobe.message
    // The form stands outside the body, so words half typed into it outlast a redraw.
    this.body.replaceChildren(...(looks ? this.looks(looks) : []), ...(poses ? this.poses(poses) : []))
  }

  private looks({ builtins, mine, wearing, previewing, busy }: NonNullable<PanelState['looks']>): Element[] {
    const act = (label: string, op: string) => this.choice(label, { action: 'look', op }, { off: busy })
    // The prefix keeps equal ids apart: a saved look "7" is pressed for "mine:7", a built-in one
    // for plain "7".
    const wear = (card: LookCard, op: string, own = '') =>
      this.choice(
        card.name,
        { action: 'look', op, id: card.id },
        { on: wearing === own + card.id, colours: card.swatches, off: busy },
      )
    const surprise = this.choice('Surprise me', describe('Surprise me'), { off: busy })
    const trying = previewing
      ? [act('Another', 'another'), act('Keep it', 'keep'), act('Put back', 'undo')]
      : [act('Save this look', 'save')]
    return [
      ...section('This look', [surprise, ...trying, act('Her usual look', 'restore')]),
      ...section(
        'My Looks',
        mine.flatMap((card) => [
          wear(card, 'wear-mine', 'mine:'),
          this.choice(
            '×',
            { action: 'look', op: 'remove-mine', id: card.id },
            { name: `Remove ${card.name}` },
          ),
        ]),
      ),
      ...section(
        'Looks',
        builtins.map((card) => wear(card, 'wear')),
      ),
    ]
  }

  private poses(menu: NonNullable<PanelState['poses']>): Element[] {
    const { own, current, library, mine, held, holding, canSave, busy } = menu
    const act = (label: string, op: string) => this.choice(label, { action: 'pose', op }, { off: busy })
    const take = ({ id, name }: PoseCard, op: string, own: string) =>
      this.choice(name, { action: 'pose', op, id }, { on: held === own + id, off: busy })
    const natural = this.choice(
      'Her usual',
      { action: 'pose', op: 'natural' },
      { on: !holding && current === '' },
    )
    // Only a saved pose can be renamed: "mine:7" finds card 7, while "library:7" finds none and
    // leaves the button out.
    const worn = mine.find(({ id }) => held === `mine:${id}`)
    const cards = own.map(({ id, name }) =>
      this.choice(name, { action: 'pose', op: 'own', id }, { on: id === current }),
    )
    return [
      ...section('This pose', [
        ...(canSave ? [act('Keep this pose', 'save')] : []),
        ...(worn ? [button('Rename it', () => void this.rename(worn))] : []),
        ...(holding ? [act('Let her go', 'release')] : []),
      ]),
      ...section(
        'My Poses',
        mine.flatMap((card) => [
          take(card, 'apply-mine', 'mine:'),
          this.choice(
            '×',
            { action: 'pose', op: 'remove-mine', id: card.id },
            { name: `Remove ${card.name}` },
          ),
        ]),
      ),
      ...section('Her own poses', cards.length > 0 ? [natural, ...cards] : []),
      ...library.flatMap(({ title, poses }) =>
        section(
          title,
          poses.map((card) => take(card, 'library', 'library:')),
        ),
      ),
    ]
  }

  private async rename({ id, name }: PoseCard): Promise<void> {
    // Cancelling gives undefined and blanks give an empty string; either way the old name stays.
    const asked = prompt('What should this pose be called?', name)?.trim()
    if (asked) await this.wardrobe.renamePose(id, asked)
  }

  private describing(): HTMLElement {
    const field = element('input', {
      type: 'text',
      maxLength: 300,
      ariaLabel: 'Describe a look',
      placeholder: 'Something warm and blue',
    })
    const form = element(
      'form',
      { className: 'composer' },
      field,
      element('button', { type: 'submit', className: 'send', ariaLabel: 'Try it on' }, '↑'),
    )
    form.onsubmit = (event) => {
      // Without this the browser would submit the form itself and load a page in place of the
      // panel.
      event.preventDefault()
      void this.run(describe(field.value))
    }
    return form
  }

  private choice(
    label: string,
    command: object,
    {
      on,
      off = false,
      colours = [],
      name = label,
    }: { on?: boolean; off?: boolean; colours?: readonly string[]; name?: string } = {},
  ): HTMLElement {
    const made = button(label, () => void this.run(command))
    made.ariaLabel = name
    made.disabled = off
    // Left undefined, the button is a plain one; false still marks it as a toggle, one that is not
    // pressed.
    if (on !== undefined) made.ariaPressed = String(on)
    made.prepend(
      ...colours.map((colour) => {
        const swatch = element('i')
        swatch.style.background = colour
        return swatch
      }),
    )
    return made
  }

  /**
   * Callers drop the promise, so a command that fails has to end as status text here. The message
   * is emptied first, or an old answer would stand beside a command that has none.
   */
  private async run(command: object): Promise<void> {
    this.wardrobe.message = ''
    try {
      const { answer } = await runAvatarPanel(command, this.wardrobe)
      if (answer) this.wardrobe.message = answer.text
    } catch (error) {
      this.wardrobe.message = (error as Error).message
    }
    // Runs after a failure too, since show is what puts the message on the status line.
    this.show()
  }
}

const describe = (prompt: string) => ({ action: 'describe', kind: 'look', prompt })

/**
 * An empty list gives no heading either, so callers can spread the result without asking first.
 */
const section = (title: string, choices: readonly Element[]): Element[] =>
  choices.length > 0 ? [element('h3', {}, title), element('div', { className: 'choices' }, ...choices)] : []
