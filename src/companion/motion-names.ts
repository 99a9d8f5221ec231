import { isChinese, normalizeRequest } from './normalize-request'

/** An installed clip, as far as words can name it. */
export interface NamedClip {
  readonly id: string
  readonly label?: string
  /** Menu group. */
  readonly category?: string
  readonly aliases?: readonly string[]
}

/** The installed clips by id, in catalogue order. */
export type ClipTable<Clip extends NamedClip = NamedClip> = ReadonlyMap<string, Clip>

/** Everyday names of clips that many motion libraries share. */
const motionVocabulary: ReadonlyMap<string, readonly string[]> = new Map([
  [
    'kung-fu-punch',
    ['kung fu', 'kungfu', 'martial arts', 'karate', 'kung fu punching', '功夫', '打功夫', '打拳'],
  ],
  ['boxing-practice', ['boxing', 'box', 'shadow boxing', 'shadowboxing', 'practice boxing', '练拳']],
  ['boxing-warm-up', ['boxing warmup', 'warm up', 'warmup', '热身']],
  ['simple-kick', ['kick', 'kicking', '踢腿']],
  ['roundhouse-kick', ['roundhouse', '回旋踢']],
  ['jump-rope', ['skip rope', 'skipping rope', 'skipping', '跳绳']],
  ['jumping-jacks', ['jumping jack', 'work out', 'workout', 'exercise', '开合跳']],
  ['happy-jump-female', ['jump', 'jump for joy', 'happy jump', '跳一下']],
  ['sit-cross-legged', ['sit cross legged', 'cross legged', 'sit on the floor', '盘腿坐']],
  ['kneel-on-one-knee-and-stand', ['kneel', 'take a knee', '单膝跪地']],
  ['half-squat-with-thumb-up', ['squat', 'thumbs up', 'thumb up', '点赞', '深蹲']],
  ['gangnam-groove', ['gangnam', 'gangnam style', '江南style']],
  ['hip-hop-dance', ['hip hop', 'hiphop', '街舞']],
  ['jazz-dance', ['jazz', '爵士舞']],
  ['ymca-dance', ['ymca']],
  ['joyful-sway', ['happy dance', 'joyful dance', 'dance for me', '跳舞']],
  ['penguin-walk', ['walk like a penguin', 'waddle like a penguin', 'penguin', '企鹅走路']],
  ['confident-strut', ['strut', 'catwalk', 'walk confidently', '走秀']],
  ['casual-walk', ['go for a walk', 'take a walk', '散步']],
  [
    'listening-gesture',
    ['tilt your head', 'tilt your head to one side', 'tilt your head to the side', '歪头'],
  ],
  ['formal-bow', ['bow', 'take a bow', '鞠躬']],
  ['shrug', ['shrug your shoulders', '耸肩']],
  ['finger-wag-no', ['wag your finger', 'shake your finger', '摇手指']],
  ['victory-fist-pump', ['fist pump', 'pump your fist']],
  ['heart-gesture', ['overhead heart', 'make a big heart', '比个大心']],
  ['backflip', ['back flip', '后空翻', '空翻', '翻跟头', '翻个跟头', '翻跟斗', '翻个跟斗']],
])

const NOT_WORDS = /[^\p{L}\d' ]/gu

/** A text as the bare words that clips are matched by. */
export const motionWords = (text: string): string =>
  normalizeRequest(text)
    .replace(NOT_WORDS, ' ')
    // A hyphen within it has just become a blank.
    .replace(/\bk[uo]ng ?fu\b/g, 'kung fu')
    .replace(/ +/g, ' ')
    .trim()

const known = new WeakMap<NamedClip, readonly string[]>()

/** Everything that a clip is called, as motion words. */
export function motionNames(clip: NamedClip): readonly string[] {
  let names = known.get(clip)
  if (!names) {
    const { id, label, aliases } = clip
    const given = [label, id, ...(Array.isArray(aliases) ? aliases : []), ...(motionVocabulary.get(id) ?? [])]
    names = [...new Set(given.filter((name) => typeof name === 'string').map(motionWords))].filter(Boolean)
    known.set(clip, names)
  }
  return names
}

/** Whether motion words hold a name: as whole words, or anywhere for a Chinese one. */
export const hasMotionWords = (words: string, name: string): boolean =>
  name !== '' && (isChinese(name) ? words.includes(name) : ` ${words} `.includes(` ${name} `))

/** The words beside a name, which is taken out once. */
export const wordsBeside = (words: string, name: string): string =>
  isChinese(name) ? words.replace(name, ' ') : ` ${words} `.replace(` ${name} `, ' ').trim()

/** The longest of a clip's names that the words hold, or the empty text. */
export const longestName = (words: string, clip: NamedClip): string =>
  motionNames(clip).reduce(
    (longest, name) => (name.length > longest.length && hasMotionWords(words, name) ? name : longest),
    '',
  )

/** The clip that a text mentions by its longest name: "clip:" and its id. */
export function namedClip(text: string, clips: ClipTable): string | null {
  const words = motionWords(text)
  let best = { id: '', length: 0 }
  for (const clip of clips.values()) {
    const { length } = longestName(words, clip)
    if (length > best.length) best = { id: clip.id, length }
  }
  return best.id ? `clip:${best.id}` : null
}
