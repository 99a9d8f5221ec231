/*
 * Builds the panel in which a character's look is chosen, and keeps the library, the local storage
 * and the controls in step. A choice goes through `wear`: the library selects the look, its
 * selection is stored, and the followers set the fields again. At mounting, and when another
 * window writes the look, the way runs from the storage back into the library. A change of packs
 * loads them first, then draws the controls anew, because the lists of choices may differ. Each
 * drawing makes new followers, so a refresh or restore must come after it.
 */
import type { Avatar3DOptions, LookSwitch } from './avatar3d-options'
import { type Choice, HAND_KEYS, isHeld, type OptionsCatalogue } from './look-selection'
import { PackPanel } from './pack-panel'
import { button, checkBox, element, fold, REFRESH, selector } from './panel-elements'

/** Where the desktop serves the packs that can be changed from the panel. */
const APPEARANCE_SERVICE = '/api/avatar/appearance'

/** The installed packs are others now. */
const CHANGED = 'pelliton-appearance-changed'

/**
 * Where the slider stands while the look has no strength of its own. It is just shown, and not
 * stored until the slider is moved.
 */
const USUAL_STRENGTH = '.7'
const SWITCHES = [
  ['playTransitions', 'Play transitions'],
  ['followCursor', 'Follow cursor'],
] as const

/**
 * A proposed look, open to any key, so that a control can set its own one, such as
 * `texture:color`. It is worn once `select` has taken it.
 */
type Look = Record<string, string | undefined>

interface Control {
  readonly key: string
  readonly label: string
  readonly choices: readonly Choice[]
  /** The label of choosing nothing. */
  readonly empty: string
}

/**
 * Fills a container with the desktop's panel of what a character wears and how she stands. Her look is kept
 * in the window's local storage under `key`, and followed from there when another window changes it.
 * `onBodyPose` hears that she is to stand in another pose now; `onImport` takes in a whole character.
 * Answers a function that ends it. The panel stays in the container then.
 */
export function mountAvatar3DOptions(
  container: Element,
  library: Avatar3DOptions | null,
  key: string,
  onBodyPose: () => void = () => {},
  onImport: (() => void) | null = null,
): () => void {
  // Emptying the container removes an earlier panel's elements but not its listeners; those stay
  // until the function that mounting it answered is called.
  const section = fold('Appearance, wardrobe & poses', true)
  container.replaceChildren(section)
  if (library) return new OptionsPanel(section, library, key, onBodyPose).mount()
  const help = 'This avatar package has no wardrobe or poses. Import an updated avatar package to add them.'
  section.append(element('p', {}, help))
  if (onImport) section.append(button('Import avatar package…', onImport))
  // Nothing listens in this case, so there is nothing to end.
  return () => {}
}

class OptionsPanel {
  private readonly controls = element('div', { className: 'controls' })
  /** Brings each control to the look she wears. */
  private followers: (() => void)[] = []
  /**
   * Null unless the packs come from the desktop's own service, as installing and removing are
   * requests below that address.
   */
  private readonly packs: PackPanel | null

  constructor(
    private readonly section: Element,
    private readonly library: Avatar3DOptions,
    private readonly key: string,
    private readonly onBodyPose: () => void,
  ) {
    const { appearance } = library.avatar
    const served = appearance?.indexURL === APPEARANCE_SERVICE
    this.packs = served ? new PackPanel(APPEARANCE_SERVICE, () => this.takePacks()) : null
  }

  mount(): () => void {
    const { section, controls, packs } = this
    section.append(controls)
    if (packs) section.append(packs.element)
    // Drawing goes before restoring: it makes the followers that bring the stored look into the
    // fields.
    this.draw()
    this.restore()
    const refresh = () => this.refresh()
    // The browser sends this event to the other windows of the same origin, not to the one that
    // wrote, so a choice made here doesn't come back. After a clearing of the whole storage the
    // key is null, which `follow` passes over.
    const stored = (event: StorageEvent) => void this.follow(event.key)
    addEventListener(REFRESH, refresh)
    addEventListener('storage', stored)
    return () => {
      packs?.cancel()
      removeEventListener(REFRESH, refresh)
      removeEventListener('storage', stored)
    }
  }

  /** Draws every control that has something to choose. */
  private draw(): void {
    const { library } = this
    const catalogue = library.catalogue()
    // The old followers hold fields that are about to be replaced. The new fields don't show the
    // look yet, so the caller has to refresh or restore afterwards.
    this.followers = []
    const rows = controlsOf(catalogue, library)
      .filter(({ choices }) => choices.length > 0)
      .map((control) => this.selector(control))
    if (catalogue.expressions.length > 0) rows.push(this.strength())
    const reset = button('Reset appearance & pose', () => this.reset())
    this.controls.replaceChildren(...rows, ...SWITCHES.map(([key, label]) => this.switch(key, label)), reset)
    this.packs?.list(catalogue.packs)
  }

  private selector({ key, label, empty, choices }: Control): HTMLElement {
    const { row, field } = selector(label, empty, choices, (id) => this.choose(key, id))
    // An absent key gives '', the id of the empty choice. Setting a field from code fires no
    // change event, so refreshing doesn't choose again.
    this.followers.push(() => {
      field.value = this.look[key] ?? ''
    })
    return row
  }

  private strength(): HTMLElement {
    const label = 'Expression intensity'
    const field = element('input', { type: 'range', min: '0', max: '1', step: '.05' })
    // `oninput` fires while the slider is being dragged, so the look is worn and stored at each
    // step on the way.
    field.oninput = () => this.wear({ ...this.look, expressionStrength: field.value })
    this.followers.push(() => {
      field.value = this.look.expressionStrength ?? USUAL_STRENGTH
    })
    return element('label', { className: 'choice' }, element('span', {}, label), field)
  }

  private switch(key: LookSwitch, label: string): HTMLElement {
    const { row, field } = checkBox(label, (on) => {
      // The box gives the text 'true' or 'false', since looks hold text. Of `playTransitions`,
      // `cleanSelection` keeps just 'false'; being on is the absence of the key.
      this.wear({ ...this.look, [key]: String(on) })
      if (on && key === 'playTransitions') this.onBodyPose()
    })
    this.followers.push(() => {
      // Asks the library and not the look, where the key may be absent and the default counts.
      field.checked = this.library.enabled(key)
    })
    return row
  }

  private get look(): Look {
    return this.library.selection as Look
  }

  private choose(key: string, id: string): void {
    this.wear(chosen(this.look, key, id, this.library))
    // Called after `wear`, so that the listener finds the new look in the library. A prop counts
    // too, because `chosen` may change the body pose with it.
    if (key === 'body' || key === 'prop') this.onBodyPose()
  }

  /** Her own defaults, but for what is about the user rather than about her. */
  private reset(): void {
    // Keys not named here are absent from the new look and so fall back to their defaults. The
    // cursor setting is read before `select` replaces the look that holds it.
    this.wear({ playTransitions: 'false', followCursor: String(this.library.enabled('followCursor')) })
  }

  /**
   * The order matters: `keep` stores and the followers show what the library made of the look,
   * which may differ from what was proposed.
   */
  private wear(look: Look): void {
    this.library.select(look)
    this.keep()
    this.refresh()
  }

  private keep(): void {
    localStorage.setItem(this.key, JSON.stringify(this.library.selection))
  }

  /**
   * Doesn't write back. Otherwise a window that follows another would answer each change with a
   * write of its own.
   */
  private restore(): void {
    this.library.select(readLook(localStorage.getItem(this.key)))
    this.refresh()
  }

  private refresh(): void {
    for (const follow of this.followers) follow()
  }

  /**
   * A storage event needs a changed value. New packs can leave the look's text as it was, so they
   * are announced under a key of their own, with the time as its value.
   */
  private get revisionKey(): string {
    return `${this.key}.assets-revision`
  }

  /** Packs came or went: what they add can be chosen now, and other windows hear of it. */
  private async takePacks(): Promise<void> {
    const { library } = this
    // Present for certain: the pack panel that calls this is made just when the appearance has the
    // service's address. A failure in here is shown in that panel's status line.
    const appearance = library.avatar.appearance!
    await appearance.loadPacks(APPEARANCE_SERVICE)
    await appearance.loadSculpts()
    // The same look is selected again, now against the changed packs. It is stored before the
    // revision, so a window that hears of the revision finds it there.
    library.select(this.look)
    this.keep()
    localStorage.setItem(this.revisionKey, String(Date.now()))
    this.showPacks()
  }

  private showPacks(): void {
    this.draw()
    this.refresh()
    // Sent last, when the panel already shows the new packs.
    dispatchEvent(new Event(CHANGED))
  }

  /** Another window wrote to the storage. */
  private async follow(changed: string | null): Promise<void> {
    if (changed === this.key) this.restore()
    const { avatar } = this.library
    const { appearance } = avatar
    // A change of the look alone ends here, as does an appearance without an index to load from.
    if (changed !== this.revisionKey || !appearance?.indexURL) return
    try {
      await appearance.loadPacks(appearance.indexURL)
      await appearance.loadSculpts()
      // The avatar may have been disposed of while the packs were loading.
      if (avatar.disposed) return
      // Reads the storage once more: the look may name an item from the new packs that was unknown
      // when it was first restored.
      this.restore()
      this.showPacks()
    } catch (error) {
      // `mount` doesn't wait for this promise, so an error let out of here would go unhandled.
      appearance.status = (error as Error).message
    }
  }
}

function controlsOf(catalogue: OptionsCatalogue, library: Avatar3DOptions): Control[] {
  const { poses, assets, walkingStyles } = catalogue
  // Names the default in the empty choice. If the default clip isn't among the offered styles, it
  // reads 'Walk (default)'.
  const walk = walkingStyles.find(({ id }) => id === library.defaultWalkingClip())?.label ?? 'Walk'
  const control = (key: string, label: string, choices: readonly Choice[], empty: string): Control => ({
    key,
    label,
    choices,
    empty,
  })
  const pose = (group: string) => poses.filter((entry) => entry.group === group)
  const items = (kind: string) => assets.filter((asset) => asset.kind === kind)
  // One control for each slot, in order of first appearance. A texture without a slot counts as
  // 'color', as in `itemKey`; the filter below must use the same default. Slots of none, 'hat' and
  // 'color' give two controls, 'color' and 'hat color'.
  const slots = new Set(items('texture').map(({ slot = 'color' }) => slot))
  return [
    control('walkStyle', 'Walking style', walkingStyles, `${walk} (default)`),
    control('performance', 'Resource use', PERFORMANCE, 'Balanced (default)'),
    control('lighting', 'Lighting', catalogue.lighting, 'Avatar default'),
    control('expression', 'Expression', catalogue.expressions, 'Automatic · conversation'),
    control('hair', 'Hair', items('hair'), 'Original hair'),
    control('clothes', 'Clothing combination', items('clothes'), 'From outfit'),
    control('outfit', 'Outfit', catalogue.outfits, 'Original appearance'),
    control('body', 'Body pose', pose('body'), 'Relaxed standing'),
    control('hands', 'Both hands', pose('hands'), 'From body pose'),
    control('leftHand', 'Left hand', pose('leftHand'), 'From body pose'),
    control('rightHand', 'Right hand', pose('rightHand'), 'From body pose'),
    control('prop', 'Prop', catalogue.props, 'None'),
    ...[...slots].map((slot) =>
      control(
        `texture:${slot}`,
        slot === 'color' ? slot : `${slot} color`,
        items('texture').filter((asset) => (asset.slot ?? 'color') === slot),
        'Original texture',
      ),
    ),
  ]
}

/**
 * Balanced is missing because the empty choice stands for it.
 */
const PERFORMANCE: readonly Choice[] = [
  { id: 'eco', label: 'Eco · lowest resource use' },
  { id: 'quality', label: 'Quality · original textures' },
]

/** The look with one thing changed, and without what would contradict it. */
export function chosen(
  look: Look,
  key: string,
  id: string,
  { props, poses }: Pick<Avatar3DOptions, 'props' | 'poses'>,
): Look {
  // A copy, so the look passed in stays as it is. Choosing nothing puts '' under the key.
  const next: Look = { ...look, [key]: id }
  const drop = (...keys: readonly string[]) => {
    for (const dropped of keys) delete next[dropped]
  }
  if (key === 'outfit') drop('clothes', 'garments')
  if (['body', ...HAND_KEYS].includes(key)) next.playTransitions = 'false'
  // The hands follow the new body pose again. A hand chosen afterwards stays, as its own key
  // doesn't come through here.
  if (key === 'body') drop(...HAND_KEYS)
  if (key === 'prop') {
    // The body pose in which a prop is held, or undefined for one that is unknown, retired or just
    // hangs.
    const heldIn = (wanted: string | undefined) => {
      const prop = props.find((entry) => entry.id === wanted)
      return prop && isHeld(prop, poses) ? prop.pose : undefined
    }
    // Hands that let go of a prop don't stay closed about nothing.
    if (id || (look.body && look.body === heldIn(look.prop))) {
      // Taking a cup held in 'hold-cup' sets the body to 'hold-cup'. Putting it away in that pose
      // clears body and hands; putting it away while she stands in 'sit' changes neither. A prop
      // that hangs clears them too, as `heldIn` gives undefined.
      drop(...HAND_KEYS)
      next.body = heldIn(id)
    }
  }
  return next
}

/**
 * Missing text, broken JSON and a stored null all give an empty look, hence her defaults.
 */
function readLook(text: string | null): Look {
  try {
    return Object(JSON.parse(text ?? '{}'))
  } catch {
    return {}
  }
}
