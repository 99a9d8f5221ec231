/*
 * Builds the panel from which a user moves the character and plays her clips, and shows what came
 * of each choice. Buttons, places, checkboxes and the clip browser all end in one handler, which
 * awaits `act`, writes the status line and then reads the controller's state back into the
 * controls. Which buttons and categories there are is settled once, at mounting, from the clips
 * known then.
 */
import { button, checkBox, element, fold, REFRESH, selector } from '../options/panel-elements'
import type { Avatar3D } from '../renderer/avatar3d'
import type { CompanionController } from './avatar3d-companion'
import type { NamedClip } from './motion-names'

/** Carries out an action and gives the line to show for it. Fails with a message for the user. */
export type CompanionAction = (
  action: string,
  options?: { readonly toggleFollow: boolean },
) => Promise<string>

/** The character with the controller that the desktop keeps for her. */
export type CompanionRig = Pick<Avatar3D, 'motion' | 'options'> & { readonly companion: CompanionController }

/** Whatever she walks with is called "walk" here. */
const BUTTONS: readonly (readonly [action: string, label: string, clip?: string])[] = [
  ['follow', 'Walk with cursor', 'walk'],
  ['come', 'Come here', 'walk'],
  ['closer', 'Come closer', 'walk'],
  ['back', 'Step back', 'walk'],
  ['walk-around', 'Walk around', 'walk'],
  ['run-around', 'Run around', 'hello-run'],
  ['wave', 'Wave', 'wave'],
  ['heart', 'Heart'],
  ['sit', 'Sit'],
  ['stand', 'Stand'],
  ['dance', 'Dance', 'dance'],
  ['stay', 'Stop / stay'],
]

const PLACES = [
  ['go-upper-left', 'Upper left'],
  ['go-top', 'Top'],
  ['go-upper-right', 'Upper right'],
  ['go-left', 'Left'],
  ['go-center', 'Center'],
  ['go-right', 'Right'],
  ['go-lower-left', 'Lower left'],
  ['go-bottom', 'Bottom'],
  ['go-lower-right', 'Lower right'],
].map(([id, label]) => ({ id, label }))

const HINT =
  'Try “go to the upper-right corner”, “go to the center”, “come closer”, “closer again”, “step back”, “walk around”, “run around”, “follow my cursor” or “stay”. Drag, pinch, and rotation take control of movement.'

/**
 * Puts the desktop's panel of her moves into a container. Every choice goes to `act`. The third argument is not
 * read; older hosts hand over their settings there. Answers a function that takes the panel away.
 */
export function mountCompanionControls(
  container: Element,
  { companion, motion, options }: CompanionRig,
  _settings: unknown,
  act: CompanionAction,
): () => void {
  const clips: ReadonlyMap<string, NamedClip> = motion?.clips ?? new Map()
  const status = element('p', { className: 'status', role: 'status' })
  /** Says what came of a choice; a quiet one only says what went wrong. */
  const choose = async (quiet: boolean, ...choice: Parameters<CompanionAction>): Promise<void> => {
    // Cleared before the wait, so that an old message doesn't stand while the new action runs;
    // after a quiet success the line stays empty.
    status.textContent = ''
    try {
      const said = await act(...choice)
      if (!quiet) status.textContent = said
    } catch (error) {
      status.textContent = error instanceof Error ? error.message : String(error)
    }
    // Runs after a failure too: a click has already flipped the checkbox, and this sets it back to
    // what the controller holds.
    refresh()
  }

  // "walk" also counts when the clip she is set to walk with is there, and "dance" when
  // "joyful-sway" is. Other names need a clip of just that id.
  const installed = (clip: string): boolean =>
    clips.has(clip) ||
    (clip === 'walk' && clips.has(options?.walkingClip() ?? '')) ||
    (clip === 'dance' && clips.has('joyful-sway'))
  const buttons = BUTTONS.filter(([, , clip]) => !clip || installed(clip)).map(([action, label]) => {
    const pressed = () => void choose(false, action, { toggleFollow: action === 'follow' })
    return { action, element: button(label, pressed) }
  })
  // Undefined when no walking clip is installed, since the button was then filtered out.
  const following = buttons.find(({ action }) => action === 'follow')?.element

  const places = selector('Walk to', 'Walk to…', PLACES, (place) => {
    // Emptied at once, so that choosing the same place again is a change and sends her there
    // again.
    places.field.value = ''
    if (place) void choose(true, place)
  })
  const gestures = checkBox('Conversational gestures', () => void choose(true, 'gestures'))
  const reactions = checkBox('React to conversation', () => void choose(true, 'reactions'))
  gestures.field.ariaLabel = 'Conversational gestures'
  reactions.field.ariaLabel = 'React to conversation'

  const refresh = () => {
    if (following) following.ariaPressed = String(companion.follow)
    gestures.field.checked = companion.gestures
    reactions.field.checked = companion.reactions
  }
  const row = element('div', { className: 'avatar-motion-actions' }, ...buttons.map((one) => one.element))
  row.append(places.field)
  const panel = fold(
    'Dynamic motions',
    false,
    row,
    clipBrowser(clips, (clip) => void choose(false, `clip:${clip}`)),
    gestures.row,
    reactions.row,
    status,
    element('p', { className: 'hint' }, HINT),
  )
  container.append(panel)
  refresh()
  // Picks up changes made outside the panel. Removal needs this same function, or the listener
  // would outlive the panel and hold on to its elements.
  addEventListener(REFRESH, refresh)
  return () => {
    removeEventListener(REFRESH, refresh)
    panel.remove()
  }
}

const EVERYTHING = 'All motions'

/** Finds a clip by its words or its category, and plays it. */
function clipBrowser(clips: ReadonlyMap<string, NamedClip>, play: (clip: string) => void): HTMLElement {
  // Serves both the choices and the filter, so a clip without a category can be found under
  // "Other".
  const categoryOf = ({ category }: NamedClip): string => category || 'Other'
  const categories = new Set([...clips.values()].map(categoryOf))
  const search = element('input', {
    type: 'search',
    placeholder: 'Search dances, gestures, kung fu…',
    ariaLabel: 'Search motions',
  })
  const choices = [...categories].map((label) => ({ id: label, label }))
  // Wrapped in a function because `list` is declared further down; naming it directly here would
  // throw. The same goes for `enable` below.
  const category = selector('Motion category', EVERYTHING, choices, () => list()).field
  const found = element('select', { size: 6, ariaLabel: 'Motion', onchange: () => enable() })
  const playing = button('Play motion', () => play(found.value))
  const enable = () => {
    playing.disabled = !found.value
  }
  const list = () => {
    // Replacing the options loses the selection, so it is noted first and set again if that clip
    // still fits. Otherwise nothing is selected and the play button is disabled.
    const chosen = found.value
    const words = search.value.toLowerCase()
    // What is typed must occur as one run in the label, id and aliases joined by blanks: "wave
    // big" finds "Big wave" with the id "big-wave" across the join, but "big dance" doesn't.
    const fits = (clip: NamedClip) =>
      (!category.value || categoryOf(clip) === category.value) &&
      [clip.label, clip.id, ...(clip.aliases ?? [])].join(' ').toLowerCase().includes(words)
    const options = [...clips.values()]
      .filter(fits)
      .map(({ id, label }) => element('option', { value: id, selected: id === chosen }, label || id))
    found.replaceChildren(...options)
    enable()
  }
  search.oninput = list
  list()
  return fold('Browse motions', false, search, category, found, playing)
}
