import type { LookRecord } from '../looks/look-record'
import { chineseNote } from './chinese-notes'
import type { Language } from './sentence'

/** Remarks of the look menu, where the user sees the looks; she says them another way, or not at all. */
const FOR_THE_MENU = /ways to combine/
const OWN_LOOK_BELOW = / *\b(?:Her|His) built-in look is below\./
const NEAREST = /,? *so (?:these are|this is) the (?:closest|nearest)(?: (?:looks|colours) s?he has)?\.$/

/** What she says of the notes that came with a batch of looks. */
const spokenNotes = (notes: readonly string[]): readonly string[] =>
  [...new Set(notes)]
    .filter((note) => !FOR_THE_MENU.test(note))
    .map((note) =>
      note
        .replace(OWN_LOOK_BELOW, (below) =>
          below.includes('His')
            ? ' He can wear his own look instead.'
            : ' She can wear her own look instead.',
        )
        .replace(NEAREST, '.'),
    )

/** Whether a look comes only near what was asked for; the notes are those of the wardrobe, as it wrote them. */
export const isNearest = ({ wishMet, relative }: LookRecord, notes: readonly string[]): boolean =>
  notes.some((note) => /closest|nearest/.test(note)) ||
  wishMet.garment === false ||
  wishMet.colour === false ||
  relative?.closest === true

/** A note in the language that she was asked in; empty where she has no words for it. */
export const noteIn = (lang: Language | undefined, note = ''): string =>
  lang === 'zh' ? chineseNote(note) : note

/** All of them as she says them, in one go; empty where there is nothing to say. */
export const notesIn = (lang: Language | undefined, notes: readonly string[]): string =>
  [...new Set(spokenNotes(notes).map((note) => noteIn(lang, note)))].filter(Boolean).join(' ')

interface Shown {
  readonly title: string
  readonly notes: readonly string[]
  readonly nearest: boolean
  readonly opinion: string
}

/** Shows a new look in words, and offers to keep it. */
export function lookLine({ title, notes, nearest, opinion }: Shown, lang?: Language): string {
  const said = notesIn(lang, notes)
  const before = said && `${said} `
  if (lang === 'zh') {
    return `${before}${nearest ? '最接近的是：' : '换好了：'}${title}。${opinion}要保存到“我的造型”吗？`
  }
  const opening = nearest ? 'Here is the closest: ' : 'Here you go: '
  return `${before}${opening}${title}. ${opinion && `${opinion} `}Want me to save it to My Looks?`
}
