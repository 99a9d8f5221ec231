import { LOOK_SCENES } from '../../src/looks/look-command'
import { EXPRESSIONS } from '../../src/renderer/face/felt-expressions'
import type { LookEntry, MenuCatalogue, MenuEntry } from '../../src/stage/menus'
import type { ServicePace } from '../decision-service'
import type { PoseFigure } from './figures'
import type { LookPictures } from './look-pictures'
import type { StageLink } from './stage-link'

export interface Choice {
  readonly label: string
  /** Absent for a choice that is an act rather than a state. */
  readonly chosen?: boolean
  /** The choice is a card with a stick figure. */
  readonly figure?: PoseFigure
  /** The address of a photo: the choice is a card. */
  readonly picture?: string
  /** "#" and six digits each, shown before the label. */
  readonly colours?: readonly string[]
  choose(): void
}

export interface Section {
  readonly title: string
  readonly choices: readonly Choice[]
  /** Stays in sight while the rest of the menu scrolls. */
  readonly pinned?: true
  /** What there is to say before the choices. */
  readonly note?: string
}

export interface Menu {
  readonly title: string
  readonly sections: readonly Section[]
}

/** What the phone remembers itself, since her page has no member that tells it. */
export interface Settings {
  mood: string
  quality: string
  naps: boolean
  /** 1, 0.75 or 0.5. */
  opacity: number
  service: ServicePace
  /** In a call her words come before their sound, not with it. */
  wordsFirst: boolean
  /** The pose of the library that she was last told to take here; empty when the chat may have changed it. */
  pose: string
  /** My Poses that were given other names, by id, and the poses of the library that they were. */
  renamed: Readonly<Record<string, string>>
}

type Named = readonly (readonly [id: string, label: string])[]

const MOODS: Named = [
  ['idle', 'At ease'],
  ['happy', 'Happy'],
  ['sad', 'Sad'],
  ['listen', 'Listening'],
  ['think', 'Thinking'],
  ['search', 'Searching'],
  ['create', 'Making something'],
  ['talk', 'Talking'],
]
const QUALITIES: Named = [
  ['minimal', 'Simple, saves battery'],
  ['balanced', 'Good'],
  ['quality', 'Best'],
]
const SERVICES: readonly (readonly [ServicePace, string])[] = [
  ['quick', 'Answers in time'],
  ['slow', 'Answers too late'],
  ['none', 'Switched off'],
]
const OPACITIES: readonly (readonly [number, string])[] = [
  [1, 'Not at all'],
  [0.75, 'A little'],
  [0.5, 'Half'],
]

/** Everything the app can ask of her now, as menus; one without an entry is left out. */
export function menusOf(
  stage: StageLink,
  settings: Settings,
  catalogue: MenuCatalogue | null,
  pictures: Pick<LookPictures, 'of' | 'slug' | 'photos'>,
): Menu[] {
  if (!catalogue) return []
  const menus: Menu[] = [
    { title: 'Moves', sections: moves(stage, catalogue) },
    { title: 'Poses', sections: poses(stage, settings, catalogue, pictures.slug) },
    { title: 'Looks', sections: looks(stage, catalogue, pictures) },
    { title: 'Feelings', sections: feelings(stage, settings) },
    { title: 'Pictures', sections: photos(pictures) },
    { title: 'Settings', sections: phoneSettings(stage, settings, catalogue) },
  ]
  return menus
    .map(({ title, sections }) => ({
      title,
      sections: sections.filter(({ choices, note }) => choices.length > 0 || note),
    }))
    .filter(({ sections }) => sections.length > 0)
}

/** Moves that go on until she is told to stop: a single round of them is over before it is seen. */
const GOES_ON: ReadonlySet<string> = new Set([
  'walk',
  'walking-woman',
  'hello-run',
  'joyful-sway',
  'happy-sway-standing',
  'hip-hop-dance',
  'rock-dance',
  'funny-dancing-1',
])

function moves(stage: StageLink, { clips }: MenuCatalogue): Section[] {
  // She keeps still then, whatever she is asked for.
  if (matchMedia('(prefers-reduced-motion: reduce)').matches) return []
  const categories = [...new Set(clips.map(({ category }) => category))]
  const sections = categories.map((title) => ({
    title,
    choices: clips
      .filter(({ category }) => category === title)
      .map(({ id, label }) => ({ label, choose: () => stage.call('play', id, GOES_ON.has(id)) })),
  }))
  const stop = { label: 'Stop', choose: () => stage.call('stop') }
  return clips.length > 0 ? [{ title: 'Right now', choices: [stop] }, ...sections] : []
}

function poses(
  stage: StageLink,
  settings: Settings,
  { poses: own, props, current, studio }: MenuCatalogue,
  slug: string,
): Section[] {
  const made = studio.poses
  const prop = props.find(({ id }) => id === current.prop)
  const emptyHands = () => stage.call('look', 'prop', '')
  const putDown = prop && { label: `Put the ${prop.label.toLowerCase()} down`, choose: emptyHands }
  /** Her hands take part in a pose: whatever they hold would keep them from it. From close by it couldn't be seen. */
  const take =
    (member: string, ...pose: readonly string[]) =>
    () => {
      if (prop) emptyHands()
      stage.call('resetView', false)
      stage.call(member, ...pose)
    }
  /** She puts on no kept pose while another one is being made: the last tap ends that. */
  const takeKept = (id: string) => () => {
    if (made?.busy) stage.call('letGo')
    take('applyPose', id)()
  }
  const usual = { id: '', label: 'Her usual', glyph: 'stand' }
  const sections: Section[] = [
    {
      title: 'Her own',
      note: made ? undefined : 'This character can’t be posed in new ways.',
      choices: (own.length > 0 ? [usual, ...own] : []).map(({ id, label, glyph }) => ({
        label,
        figure: { pose: id || `${slug}-usual`, glyph },
        chosen: !made?.holding && current.pose === id,
        choose: take('look', 'body', id),
      })),
    },
  ]
  if (!made) return sections
  if (!made.holding && !made.busy) settings.pose = ''
  const taken = made.holding && !made.current ? settings.pose : ''
  const takeNew = (id: string) => () => {
    settings.pose = id
    take('pose', id)()
  }
  const library = made.sections.map((title) => ({
    title,
    choices: made.library
      .filter(({ section }) => section === title)
      .map(({ id, name, glyph }) => ({
        label: name,
        figure: { pose: id, glyph },
        chosen: taken === id,
        choose: takeNew(id),
      })),
  }))
  // One that kept the name it came with has the figure of that pose.
  const drawnAs = new Map(made.library.map(({ id, name }) => [name, id]))
  const poseOf = (id: string, name: string) => drawnAs.get(name) ?? settings.renamed[id] ?? id
  const mine = made.mine.map(({ id, name, glyph }) => ({
    label: name,
    figure: { pose: poseOf(id, name), glyph },
    chosen: made.current === id,
    choose: takeKept(id),
  }))
  const held: Choice[] = []
  if (made.canSave) {
    held.push({ label: 'Keep this pose', choose: () => stage.call('savePose', '') })
    held.push({ label: 'Not this one', choose: () => stage.call('discardPose') })
  }
  const worn = made.mine.find(({ id }) => id === made.current)
  if (worn) {
    const rename = () => {
      const name = prompt('What should this pose be called?', worn.name)?.trim()
      if (!name) return
      settings.renamed = { ...settings.renamed, [worn.id]: poseOf(worn.id, worn.name) }
      stage.call('renamePose', worn.id, name)
    }
    held.push({ label: 'Rename it', choose: rename })
    held.push({ label: 'Delete from My Poses', choose: () => stage.call('removePose', worn.id) })
  }
  if (putDown) held.push(putDown)
  if (made.holding) held.push({ label: 'Let her go', choose: () => stage.call('letGo') })
  return [
    { title: 'This pose', choices: held, pinned: true },
    { title: 'My Poses', choices: mine },
    ...sections,
    ...library,
  ]
}

function looks(stage: StageLink, menu: MenuCatalogue, pictures: Pick<LookPictures, 'of'>): Section[] {
  const { builtins, mine, wearing, previewing } = menu.studio.looks
  const listed = ({ id, name, swatches }: LookEntry, ref: string): Choice => ({
    label: name,
    colours: swatches,
    picture: pictures.of(id),
    chosen: wearing === ref,
    choose: () => stage.call('wearLook', ref),
  })
  const worn = mine.find(({ id }) => wearing === `mine:${id}`)
  const trying: Choice[] = [
    { label: 'Keep it', choose: () => stage.call('keepLook') },
    { label: 'Put back', choose: () => stage.call('putBack') },
  ]
  const keeping: Choice = worn
    ? { label: 'Remove from My Looks', choose: () => stage.call('removeLook', worn.id) }
    : { label: 'Save to My Looks', choose: () => stage.call('saveLook') }
  const anew: Choice[] = [
    { label: 'Try new look', choose: () => stage.call('newLook', '') },
    ...LOOK_SCENES.map(({ label, prompt }) => ({ label, choose: () => stage.call('newLook', prompt) })),
    { label: 'A little show', choose: () => stage.call('show') },
  ]
  const parts = wardrobe(stage, menu)
  const usual = { label: 'Her usual look', choose: () => stage.call('resetLook') }
  const own = previewing ? trying : [keeping]
  // Without clothes there is nothing to compose.
  const dressed = menu.outfits.length > 0
  return [
    { title: 'New', choices: dressed ? anew : [] },
    { title: 'This look', choices: dressed ? own : [] },
    { title: 'My Looks', choices: mine.map((look) => listed(look, `mine:${look.id}`)) },
    { title: 'Looks', choices: builtins.map((look) => listed(look, look.id)) },
    ...parts,
    { title: 'Start over', choices: parts.some(({ choices }) => choices.length > 0) ? [usual] : [] },
  ]
}

/** Slots that go by another name than the piece they colour. */
const SLOT_NAMES: ReadonlyMap<string, string> = new Map([
  ['sandals', 'Sneakers'],
  ['strap-heels', 'Strap heels'],
  ['bottoms', 'Bikini'],
])

/** What the menu calls the colours of a slot. */
export const slotName = (slot: string): string => SLOT_NAMES.get(slot) ?? capital(slot)

function wardrobe(stage: StageLink, menu: MenuCatalogue): Section[] {
  const worn = new Map<string, unknown>(Object.entries(menu.current))
  const part = (title: string, kind: string, entries: readonly MenuEntry[], none = ''): Section => ({
    title,
    choices: (entries.length > 0 && none ? [{ id: '', label: none }, ...entries] : entries).map(
      ({ id, label }) => ({
        label,
        chosen: (worn.get(kind) ?? '') === id,
        choose: () => stage.call('look', kind, id),
      }),
    ),
  })
  const { slots: coloured } = menu.studio.looks
  const slots = [...new Set(menu.textures.map(({ slot }) => slot))].filter(
    (slot) => coloured?.includes(slot) ?? true,
  )
  return [
    part('Outfit', 'outfit', menu.outfits),
    part('Accessory', 'accessory', menu.accessories),
    part('In her hands', 'prop', menu.props, 'Nothing'),
    part('Expression', 'expression', menu.expressions),
    part('Light', 'lighting', menu.lighting),
    ...slots.map((slot) => {
      const colours = menu.textures.filter((texture) => texture.slot === slot)
      return part(slotName(slot), `texture:${slot}`, colours, 'Original')
    }),
  ]
}

function photos({ photos }: Pick<LookPictures, 'photos'>): Section[] {
  const choices = photos.map((picture, i) => ({
    label: `Photo ${photos.length - i}`,
    picture,
    choose: () => open(picture),
  }))
  return [{ title: 'Your photos', choices }]
}

function feelings(stage: StageLink, settings: Settings): Section[] {
  const faces = Object.keys(EXPRESSIONS).map((name) => ({
    label: capital(name.replaceAll(/[-_]|(?=[A-Z])/g, ' ').toLowerCase()),
    choose: () => stage.call('express', name, 1),
  }))
  const mood = (id: string) => {
    settings.mood = id
    stage.call('mood', id)
  }
  return [
    { title: 'For a moment', choices: faces },
    { title: 'For a while', choices: oneOf(MOODS, settings.mood, mood) },
  ]
}

function phoneSettings(stage: StageLink, settings: Settings, { studio }: MenuCatalogue): Section[] {
  const quality = (id: string) => {
    settings.quality = id
    stage.call('quality', id)
  }
  const naps = (id: string) => {
    settings.naps = id === 'true'
  }
  const napping: Named = [
    ['true', 'May nap'],
    ['false', 'Stays awake'],
  ]
  const captions: readonly (readonly [boolean, string])[] = [
    [true, 'Just before she says them'],
    [false, 'While she says them'],
  ]
  return [
    { title: 'Quality of the picture', choices: oneOf(QUALITIES, settings.quality, quality) },
    {
      title: 'See-through over the chat',
      choices: oneOf(OPACITIES, studio.opacity, (value) => stage.call('opacity', value)),
    },
    {
      title: 'Help from outside',
      note: 'In a call a service outside the phone helps her to follow you. Without its help she does what she can by herself.',
      choices: oneOf(SERVICES, settings.service, (pace) => {
        settings.service = pace
        stage.serve(pace)
      }),
    },
    {
      title: 'In a call her words are written',
      choices: oneOf(captions, settings.wordsFirst, (value) => {
        settings.wordsFirst = value
      }),
    },
    { title: 'When you are away she', choices: oneOf(napping, String(settings.naps), naps) },
  ]
}

function oneOf<Value>(
  values: readonly (readonly [Value, string])[],
  now: Value,
  choose: (value: Value) => void,
): Choice[] {
  return values.map(([value, label]) => ({ label, chosen: value === now, choose: () => choose(value) }))
}

function capital(text: string): string {
  return text.charAt(0).toUpperCase() + text.slice(1)
}
