import type { WrittenSide } from '../../src/poses/written/written-pose'
import { likeliest, Mind } from '../mind/mind'
import { examplesOf } from '../mind/read-examples'
import { joined, type KnownPose, type PosePart, readPoses } from './read-poses'

/** A piece of a sentence that is likelier than this to tell nothing of a pose ends the search. */
const DOUBT = 0.4

/** Between what is said of one part of her and of the next. */
const NEXT = /[,;.]|\b(?:and|with|while|but|then|as you|plus)\b/i

const PARTS: ReadonlyMap<string, KnownPose> = new Map(readPoses('parts.txt').map((part) => [part.name, part]))
const CHOICE = {
  options: { ...Object.fromEntries([...PARTS.keys()].map((name) => [name, name])), none: '' },
  examples: {
    ...Object.fromEntries([...PARTS.values()].map(({ name, said }) => [name, said])),
    none: examplesOf('no-poses').none,
  },
}

/** The parts of a pose that a sentence tells, joined; null when a piece of it tells something else. */
export async function partsIn(sentence: string): Promise<PosePart | null> {
  const mind = await Mind.open()
  let all: PosePart | null = null
  for (const words of sentence.split(NEXT).filter((piece) => /\p{L}/u.test(piece))) {
    const chances = await mind.chances(words, CHOICE)
    const known = PARTS.get(likeliest(chances)[0])
    if (!known || chances.get('none')! > DOUBT) return null
    const part = onSide(known.part, words)
    all = all ? joined(all, part) : part
  }
  return all
}

/** A part as it is told of the left or the right one. */
function onSide(part: PosePart, words: string): PosePart {
  const [, side] = /\b(left|right)\b/i.exec(words.toLowerCase()) ?? []
  const { named = 'right', sides, contacts = [] } = part
  const isEven = JSON.stringify(sides.left) === JSON.stringify(sides.right)
  const one =
    side ?? (/\b(?:one|a|an|your) (?:arm|hand|leg|foot|knee|fist|finger)\b/i.test(words) ? 'right' : null)
  // What is written for both goes to the side that is named.
  if (isEven && one && Object.keys(sides.left).length > 0) {
    return {
      ...part,
      sides: { left: {}, right: {}, [one]: sides.left },
      contacts: contacts.filter((touch) => touch.part.startsWith(one)),
    }
  }
  return side && side !== named ? mirrored(part) : part
}

const otherSide = (place: string): string =>
  place.replace(/^(left|right)/, (side) => (side === 'left' ? 'right' : 'left'))

function mirrored({ body, spine, head, sides, contacts = [], ...part }: PosePart): PosePart {
  const turned = <Angles extends object>(angles: Angles | undefined, names: readonly string[]) =>
    angles &&
    (Object.fromEntries(
      Object.entries(angles).map(([name, angle]) => [name, names.includes(name) ? -angle : angle]),
    ) as Angles)
  return {
    ...part,
    body: turned(body, ['turn', 'tilt']),
    spine: turned(spine, ['side', 'twist']),
    head: turned(head, ['tilt', 'turn']),
    sides: { left: sides.right as WrittenSide, right: sides.left as WrittenSide },
    contacts: contacts.map((touch) => ({ ...touch, part: otherSide(touch.part), on: otherSide(touch.on) })),
  }
}
