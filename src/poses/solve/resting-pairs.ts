import type { BodyCapsule } from '../body/body-capsules'
import type { BodySegment } from '../body/body-segment'
import { splitSide } from '../body/body-spots'
import { type BodyVolumes, isTrunk } from '../body/pose-collide'
import type { BodyTouch, Touch } from './pose-contacts'

/** Skin that rests on skin gives way by this much, and by these fractions of the smaller radius (metres of a 1.7 m body). */
const RESTING = { least: 0.012, hand: 0.6, other: 0.1 }

/** The root of a limb goes into the trunk by this fraction of the smaller radius as it folds. */
const FOLD = 0.3

/** What else of a limb comes to touch along with each part. */
const ALONG: Readonly<Record<string, readonly string[]>> = {
  hand: ['hand', 'forearm'],
  finger: ['hand'],
  elbow: ['upperArm', 'forearm'],
  knee: ['thigh', 'shin'],
  foot: ['foot', 'shin'],
}
const AROUND: Readonly<Record<string, readonly string[]>> = {
  upperArm: ['upperArm', 'forearm'],
  thigh: ['thigh', 'shin'],
  shin: ['shin', 'thigh', 'foot'],
}

/** How much deeper than at rest each pair of the volumes may lie in each other in this pose (metres). */
export function slackOf(volumes: BodyVolumes, touches: readonly Touch[], scale: number): Float64Array {
  const resting = restingPairs(volumes, touches)
  return Float64Array.from(volumes.pairs, ({ i, j }) => {
    const [first, second] = [volumes.capsules[i], volumes.capsules[j]]
    const radius = Math.min(first.r, second.r)
    const fold = folds(volumes, first.seg, second.seg) ? FOLD * radius : 0
    if (!resting.has(pairKey(first.seg, second.seg))) return fold
    const hand = [first, second].find(({ seg }) => seg.startsWith('hand'))
    const give = hand ? flatness(volumes, hand) : RESTING.other * radius
    return Math.max(fold, RESTING.least * scale + give)
  })
}

/** How much thicker a hand's rod is than the hand, which has to sink in so that the palm touches. */
function flatness({ body }: BodyVolumes, { seg, r }: BodyCapsule): number {
  const palm = body.skin.get(seg)
  return palm === undefined ? RESTING.hand * r : r - palm
}

function folds({ body }: BodyVolumes, first: string, second: string): boolean {
  const [a, b] = [body.byName.get(first)!, body.byName.get(second)!]
  const isRoot = ({ kind }: BodySegment) => kind === 'upperArm' || kind === 'thigh'
  return (isRoot(a) && isTrunk(b)) || (isRoot(b) && isTrunk(a))
}

/** The pairs of segments that the contacts bring to lie on each other. */
function restingPairs(volumes: BodyVolumes, touches: readonly Touch[]): Set<string> {
  const pairs = new Set<string>()
  const add = (own: readonly string[], theirs: readonly string[]) => {
    for (const a of own) for (const b of theirs) pairs.add(pairKey(a, b))
  }
  for (const touch of touches) {
    if (touch.kind !== 'body') continue
    const { word, side } = splitSide(touch.contact.part)
    const own = (ALONG[word] ?? []).map((kind) => `${kind}.${side}`)
    add(own, aroundSpot(volumes, touch))
    // Arms folded over each other lie on one another whole.
    if (word === 'hand' && holdsOtherArm(touch)) add(['forearm.l', 'hand.l'], ['forearm.r', 'hand.r'])
    // The fingertips of both hands on one spot meet there.
    const meets = touches.some(({ contact }) => contact !== touch.contact && contact.on === touch.contact.on)
    if (word === 'finger' && meets) add(['hand.l'], ['hand.r'])
  }
  return pairs
}

function aroundSpot({ body }: BodyVolumes, { spot }: BodyTouch): string[] {
  const { name, kind, side } = spot.segment
  if (isTrunk(spot.segment)) return body.segments.filter(isTrunk).map((segment) => segment.name)
  return AROUND[kind]?.map((part) => `${part}.${side}`) ?? [name]
}

function holdsOtherArm({ contact }: BodyTouch): boolean {
  const part = splitSide(contact.part)
  const spot = splitSide(contact.on)
  return part.side !== spot.side && ['shoulder', 'upperArm', 'elbow', 'forearm'].includes(spot.word)
}

const pairKey = (a: string, b: string): string => (a < b ? `${a} ${b}` : `${b} ${a}`)
