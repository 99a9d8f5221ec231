import type { MenuCatalogue } from '../../src/page/menus'
import { EXPRESSIONS } from '../../src/renderer/felt-expressions'
import type { StageLink } from './stage-link'

export interface Choice {
  label: string
  /** Absent for a choice that is an act rather than a state. */
  chosen?: boolean
  choose(): void
}

export interface Section {
  title: string
  choices: Choice[]
}

export interface Menu {
  title: string
  sections: Section[]
}

/** What the phone remembers itself, since her page has no member that tells it. */
export interface Settings {
  mood: string
  quality: string
  naps: boolean
}

const MOODS = ['idle', 'think', 'search', 'create', 'talk', 'happy', 'sad', 'listen']

const QUALITIES = [
  ['minimal', 'Minimal'],
  ['balanced', 'Balanced'],
  ['quality', 'Best quality'],
]

/** Everything the app can ask of her today, as menus; a menu without an entry is left out. */
export function menusOf(stage: StageLink, settings: Settings, catalogue: MenuCatalogue | null): Menu[] {
  const menus: Menu[] = [
    { title: 'Moves', sections: catalogue ? moves(stage, catalogue) : [] },
    { title: 'Faces', sections: faces(stage) },
    { title: 'Moods', sections: moods(stage, settings) },
    { title: 'Style', sections: catalogue ? style(stage, catalogue) : [] },
    { title: 'Poses', sections: catalogue ? poses(stage, catalogue) : [] },
    { title: 'Settings', sections: phoneSettings(stage, settings) },
  ]
  return menus
    .map(({ title, sections }) => ({ title, sections: sections.filter(({ choices }) => choices.length > 0) }))
    .filter(({ sections }) => sections.length > 0)
}

function moves(stage: StageLink, { clips }: MenuCatalogue): Section[] {
  const categories = [...new Set(clips.map((clip) => clip.category))]
  return categories.map((title) => ({
    title,
    choices: clips
      .filter((clip) => clip.category === title)
      .map(({ id, label }) => ({ label, choose: () => stage.call('play', id) })),
  }))
}

function faces(stage: StageLink): Section[] {
  const choices = Object.keys(EXPRESSIONS).map((name) => ({
    label: capital(name.replaceAll(/[-_]|(?=[A-Z])/g, ' ').toLowerCase()),
    choose: () => stage.call('express', name, 1),
  }))
  return [{ title: 'How she feels', choices }]
}

function moods(stage: StageLink, settings: Settings): Section[] {
  const choices = MOODS.map((mood) => ({
    label: capital(mood),
    chosen: settings.mood === mood,
    choose: () => {
      settings.mood = mood
      stage.call('mood', mood)
    },
  }))
  return [{ title: 'What she is doing', choices }]
}

function style(stage: StageLink, menu: MenuCatalogue): Section[] {
  const worn = new Map<string, unknown>(Object.entries(menu.current))
  const part = (title: string, kind: string, entries: readonly { id: string; label: string }[]): Section => ({
    title,
    choices: entries.map(({ id, label }) => ({
      label,
      chosen: worn.get(kind) === id,
      choose: () => stage.call('look', kind, id),
    })),
  })
  const slots = [...new Set(menu.textures.map((texture) => texture.slot))]
  const sections = [
    part('Outfit', 'outfit', menu.outfits),
    part('Accessory', 'accessory', menu.accessories),
    part('In her hands', 'prop', menu.props),
    part('Expression', 'expression', menu.expressions),
    part('Light', 'lighting', menu.lighting),
    ...slots.map((slot) =>
      part(
        capital(slot),
        `texture:${slot}`,
        menu.textures.filter((texture) => texture.slot === slot),
      ),
    ),
  ]
  const anything = sections.some(({ choices }) => choices.length > 0)
  return anything
    ? [
        ...sections,
        {
          title: 'Start over',
          choices: [{ label: 'Her usual look', choose: () => stage.call('resetLook') }],
        },
      ]
    : []
}

function poses(stage: StageLink, menu: MenuCatalogue): Section[] {
  return [
    {
      title: 'Stand, sit, lie',
      choices: menu.poses.map(({ id, label }) => ({
        label,
        chosen: menu.current.pose === id,
        choose: () => stage.call('look', 'body', id),
      })),
    },
  ]
}

function phoneSettings(stage: StageLink, settings: Settings): Section[] {
  return [
    {
      title: 'Picture',
      choices: QUALITIES.map(([id, label]) => ({
        label,
        chosen: settings.quality === id,
        choose: () => {
          settings.quality = id
          stage.call('quality', id)
        },
      })),
    },
    {
      title: 'Left alone',
      choices: [
        {
          label: 'She may nap',
          chosen: settings.naps,
          choose: () => {
            settings.naps = !settings.naps
            stage.call('naps', settings.naps)
          },
        },
        { label: 'Stop what she does', choose: () => stage.call('stop') },
      ],
    },
  ]
}

function capital(text: string): string {
  return text.charAt(0).toUpperCase() + text.slice(1)
}
