import { asksToStand } from '../../src/companion/asked-motion'
import type { AvatarCommand } from '../../src/stage/agent-command'
import type { MenuCatalogue, MenuEntry } from '../../src/stage/menus'
import { feelingOf } from '../feelings'
import { saidOf, wordsOf } from '../words'

/** What she answers to a line, and what she does with it. */
export interface Reply {
  readonly say: string
  /** One after the other. */
  readonly commands?: readonly AvatarCommand[]
}

const WALKS: readonly (readonly [RegExp, AvatarCommand, string])[] = [
  [/\b(come|closer)\b/i, { action: 'walk', walk: 'closer' }, 'Here I am.'],
  [/\b(stop|enough)\b/i, { action: 'stop' }, 'All right.'],
]

const UP = /\b(?:stand|get) up\b/i

/** She says the rest of such a line. */
const SAY = /^\s*say[:,]?\s+(.+)/is
const BACK = /\b(?:step|go|move) back\b|往后|后退|退后/i

/** Whether a line asks her to step back. */
export const asksBack = (line: string): boolean => BACK.test(line) && !SAY.test(line)

/** Longer answers, so that a call shows how she talks. The first that fits is said. */
const ANSWERS: readonly (readonly [RegExp, string])[] = [
  [/\b(good ?night|sleep well|bye|see you)\b/i, 'Sleep well! I’ll be here when you wake up.'],
  [
    /\bhow (are|do) you\b/i,
    'I’m very well, thank you! The light is lovely here today. And you, how was your day?',
  ],
  [
    /\b(why|think|opinion|should)\b/i,
    'Honestly, I think it is simpler than it looks. It takes a little time, yes, but you never have to do it alone.',
  ],
  [
    /\b(plans?|steps|today|tomorrow)\b/i,
    'Here is my plan. First, drink a glass of water. Second, take a walk in the sun. Third, call somebody you like.',
  ],
  [
    /\b(tell|story|about|talk)\b/i,
    'There is a little place by the sea that I love. In the morning everything is quiet, and then the boats come home, one after another. Have you ever seen that?',
  ],
]

/** What people call a motion that her menus name otherwise. */
const MEANT: readonly (readonly [RegExp, string])[] = [
  [/\bshake (?:my )?hands?\b/i, 'give'],
  [/\bhigh five\b/i, 'paw up'],
  [/\b(?:sleep|bed)\b(?! well)/i, 'nap'],
  [/\bspin\b/i, 'chase tail'],
]

const DOING = ['Watch this!', 'Here I go!', 'This one is for you.', 'Ready? Now!']

/**
 * Stands in for the app's voice model and its agent: finds what a line asks of her in her own menus,
 * and answers in a sentence. It understands single words, no more. In a call there is no agent: she moves by
 * what she says.
 */
export function replyTo(line: string, name: string, menu: MenuCatalogue | null, inCall: boolean): Reply {
  const said = SAY.exec(line)
  if (said) return { say: said[1].charAt(0).toUpperCase() + said[1].slice(1) }
  const feeling = feelingOf(line)
  if (feeling) return { say: feeling.reply }
  for (const [words, command, say] of WALKS) if (words.test(line)) return { say, commands: [command] }
  const asked = askedIn(line)
  const greets = ['hi', 'hello', 'hey'].some((word) => asked.has(word))
  const clip = menu && clipAsked(asked, menu)
  if (clip && inCall) return { say: `Sure! I’ll show you “${clip.label}”.` }
  if (clip) {
    const motion = { action: 'motion', id: clip.id, commandKey: crypto.randomUUID() }
    const commands = [...(asksToStand(line) ? gettingUp(menu) : []), motion]
    return { say: greets ? `Hi! I’m ${name}.` : pick(DOING), commands }
  }
  const answer = ANSWERS.find(([words]) => words.test(line))
  if (answer) return { say: answer[1] }
  const pose = menu && best(asked, menu.poses)
  if (pose) return { say: 'Like this?', commands: [{ action: 'pose', id: pose.id }] }
  if (greets) return { say: `Hi! I’m ${name}.` }
  const ideas: readonly MenuEntry[] = (menu?.clips.length ? menu.clips : menu?.poses) ?? []
  if (ideas.length === 0) return { say: 'I’m listening.' }
  return { say: `I’m all ears. Ask me for “${pick(ideas).label}”, if you like.` }
}

/** The one of her motions that a line asks for. */
export const clipIn = (line: string, menu: MenuCatalogue): MenuEntry | null => clipAsked(askedIn(line), menu)

const clipAsked = (asked: ReadonlySet<string>, { clips }: MenuCatalogue): MenuEntry | null =>
  best(asked, clips, ({ category }) => category)

/** What a line speaks of, as her menus call it. To rise first is no part of it. */
function askedIn(line: string): Set<string> {
  const asks = asksToStand(line) ? line.replace(UP, '') : line
  return new Set(wordsOf(MEANT.reduce((text, [words, name]) => text.replace(words, name), asks)))
}

const DOWN = /sit|lie|lying|kneel|crawl/i

/** After a motion she goes back to her own pose: one who sits is given another first. */
function gettingUp({ poses, current }: MenuCatalogue): AvatarCommand[] {
  const now = poses.find(({ id }) => id === current.pose)
  const standing = poses.find(({ glyph }) => glyph === 'stand')
  return now && standing && DOWN.test(now.label) ? [{ action: 'pose', id: standing.id }] : []
}

/** What a line keeps her busy with before she answers. */
export function taskOf(line: string): 'think' | 'search' | 'create' {
  if (/\b(find|search|look up|where|when|who|weather|news)\b/i.test(line)) return 'search'
  return /\b(write|draw|make|invent|compose)\b/i.test(line) ? 'create' : 'think'
}

/** The entry whose label shares most with the words; else one of a category that they name. */
function best<Entry extends MenuEntry>(
  asked: ReadonlySet<string>,
  entries: readonly Entry[],
  categoryOf: (entry: Entry) => string = () => '',
): Entry | null {
  const share = ({ label }: Entry) => saidOf(label, asked)
  const most = Math.max(0, ...entries.map(share))
  const found = most > 0 ? entries.filter((entry) => share(entry) === most) : []
  const related = entries.filter((entry) => wordsOf(categoryOf(entry)).some((word) => asked.has(word)))
  return pick(most < 1 && related.length > 0 ? related : found) ?? null
}

function pick<Value>(values: readonly Value[]): Value {
  return values[Math.floor(Math.random() * values.length)]
}
