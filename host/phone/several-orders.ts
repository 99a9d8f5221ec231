import { PHOTO } from '../../src/body/plan-phrases'
import type { Control } from '../../src/body/result-lines'
import { rulesPlan } from '../../src/body/rules-plan'
import { asksToStand } from '../../src/companion/asked-motion'
import { garmentWishes } from '../../src/looks/garment-wishes'
import { promptTags } from '../../src/looks/prompt-tags'
import type { MenuCatalogue } from '../../src/stage/menus'
import { bodyRequest } from './body-requests'
import { inEnglish } from './chinese'
import { asksBack, clipCalled, clipIn, onlyPose, simpleReply } from './replies'

/** One of the things that a line asks of her. */
export interface Order {
  readonly line: string
  /** What its result is about. */
  readonly control: Control
  /** She does it before the pose that was named first. */
  readonly isAhead?: true
}

const BETWEEN = /(,? (?:and then|and|then|while) |, |[,，]?(?:然后|再)|[,，](?=\p{Script=Han}))/iu
const DRESSED = /^(.+) (?:in|wearing) ((?:an?|the|your|some) .+)$/i
/** "Make your dress green and your hair red" makes both. */
const MAKES = /^(?:.* )?(?:make|turn|change|dye|colou?r) (?=your\b)/i
const CONTROLS = { look: 'look-control', 'body-pose': 'pose-control', photo: 'photo' } as const

/**
 * Takes "put on a red dress and dance" apart, since her page does one thing at a time.
 * Empty for a line that asks for one thing, or for none.
 */
export function severalOrders(line: string, menu: MenuCatalogue | null): readonly Order[] {
  if (!menu) return []
  const dressed = DRESSED.exec(line)
  // For a photo she dresses by herself.
  const isApart = dressed && garmentWishes(dressed[2]).length > 0 && !PHOTO.test(line)
  const [first, ...rest] = (isApart ? `${dressed[1]} and wear ${dressed[2]}` : line).split(BETWEEN)
  const [makes = ''] = MAKES.exec(first) ?? []
  const orders: Order[] = []
  let open = first
  for (let i = 0; i < rest.length; i += 2) {
    const [link, said] = rest.slice(i, i + 2)
    const next = said.replace(/^(?=your\b)/i, makes)
    const [control, then] = [controlOf(open, menu), controlOf(next, menu)]
    const move = isInNoPose(open + link + said, menu) ? clipIn(next, menu) : null
    const isSame = control === then && then === 'motion-control' && moveIn(open, menu) === moveIn(next, menu)
    if (control === 'look-control' && then === control && partIn(open) !== partIn(next)) {
      const [detail, clothes] = partIn(open) ? [open, next] : [next, open]
      orders.push({ line: detail, control })
      open = clothes
    } else if (move) orders.push({ line: move.label, control: 'motion-control' })
    else if (control && !isSame && isAnother(control, open, then)) {
      orders.push({ line: open, control })
      open = next
    } else open += link + said
  }
  const last = controlOf(open, menu)
  if (orders.length === 0 || !last) return []
  const all = [...orders, { line: open, control: last }]
  // Her page poses her for a photo by itself.
  if (all.every(({ control }) => control === 'pose-control' || control === 'photo')) return []
  const are = (control: Control) => all.filter((order) => order.control === control)
  const moves = all.filter(({ control }) => control === 'motion-control' || control === 'pose-control')
  const isPosed = are('pose-control').length > 0
  // She would take another pose for the photo.
  const photos = are('photo').map((order) =>
    isPosed ? { ...order, line: `${order.line} like that` } : order,
  )
  return [...are('look-control').toSorted(lipsLast), ...clipsFirst(moves, menu), ...photos]
}

/**
 * Her clips before her poses, since she gets up for a clip and goes back to her pose: she would sit down, get up to wave,
 * and sit down again. A kiss can wait until she kneels.
 */
function clipsFirst(moves: readonly Order[], menu: MenuCatalogue): readonly Order[] {
  const posed = moves.findIndex(({ control }) => control === 'pose-control')
  if (posed < 0) return moves
  const then = moves.slice(posed)
  const isClip = ({ line }: Order) => menu.clips.some(({ id }) => id === moveIn(line, menu))
  const isAhead = (order: Order) => order.control === 'motion-control' && isClip(order)
  return [
    ...moves.slice(0, posed),
    ...then.filter(isAhead).map((order) => ({ ...order, isAhead: true as const })),
    ...then.filter((order) => !isAhead(order)),
  ]
}

/** "Kneel and do a heart": she has a pose for each, and none for both. */
const isInNoPose = (line: string, { poses }: MenuCatalogue) =>
  !asksToStand(line) && rulesPlan(line, { poseChoices: { presets: poses } })?.made === 'combo'

/** Her hair or her lips, which in one look with her clothes would give them its colour; empty for clothes. */
function partIn(line: string): string {
  if (garmentWishes(line).length > 0) return ''
  if (promptTags(line).hair) return 'hair'
  return LIPS.test(line) ? 'lips' : ''
}

const LIPS = /\blips\b/i
/** New clothes come with a makeup that suits them. */
const lipsLast = (a: Order, b: Order) => Number(LIPS.test(a.line)) - Number(LIPS.test(b.line))

/** "A coat and boots" is one look, and "stand up and bow" one move; any two moves are two. */
function isAnother(control: Control, line: string, next: Control | null): boolean {
  if (next === 'motion-control') return !asksToStand(line)
  return next !== null && next !== control
}

/** What a line has her do: "step back" and "let me see all of you" are one move. */
function moveIn(said: string, menu: MenuCatalogue): string | undefined {
  if (asksBack(said)) return 'back'
  const line = inEnglish(said)
  const { face, commands } = simpleReply(line, menu) ?? {}
  return face ?? commands?.[0].walk ?? clipIn(line, menu)?.id
}

function controlOf(said: string, menu: MenuCatalogue): Control | null {
  const request = bodyRequest(said, menu, null)
  if (request) return CONTROLS[request.action]
  if (onlyPose(said, menu)) return 'pose-control'
  const line = inEnglish(said)
  const { face, commands } = simpleReply(line, menu) ?? {}
  const isMove = clipCalled(line, menu) || (rulesPlan(line)?.kind === 'motion' && clipIn(line, menu))
  return face || commands || asksBack(said) || isMove ? 'motion-control' : null
}
