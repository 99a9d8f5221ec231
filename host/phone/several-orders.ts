import { PHOTO } from '../../src/body/plan-phrases'
import type { Control } from '../../src/body/result-lines'
import { rulesPlan } from '../../src/body/rules-plan'
import { asksToStand } from '../../src/companion/asked-motion'
import { garmentWishes } from '../../src/looks/garment-wishes'
import type { MenuCatalogue } from '../../src/stage/menus'
import { saidOf, wordsOf } from '../words'
import { bodyRequest } from './body-requests'
import { inEnglish } from './chinese'
import { asksBack, clipIn, clipNamed, simpleReply } from './replies'

/** One of the things that a line asks of her. */
export interface Order {
  readonly line: string
  /** What its result is about. */
  readonly control: Control
}

const BETWEEN = /(,? (?:and then|and|then|while) |, |，?(?:然后|再)|，)/i
const DRESSED = /^(.+) (?:in|wearing) ((?:an?|the|your|some) .+)$/i
const CONTROLS = { look: 'look-control', 'body-pose': 'pose-control', photo: 'photo' } as const

/** After a move she goes back to her pose: she would sit down, get up to wave, and sit down again. */
const IN_TURN: readonly Control[] = ['look-control', 'motion-control', 'pose-control', 'photo']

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
  const orders: Order[] = []
  let open = first
  for (let i = 0; i < rest.length; i += 2) {
    const [link, next] = rest.slice(i, i + 2)
    const control = controlOf(open, menu)
    if (control && isAnother(control, open, controlOf(next, menu))) {
      orders.push({ line: open, control })
      open = next
    } else open += link + next
  }
  const last = controlOf(open, menu)
  if (orders.length === 0 || !last) return []
  const all = [...orders, { line: open, control: last }]
  // Her page poses her for a photo by itself.
  if (all.every(({ control }) => control === 'pose-control' || control === 'photo')) return []
  const inTurn = IN_TURN.flatMap((control) => all.filter((order) => order.control === control))
  const isPosed = all.some(({ control }) => control === 'pose-control')
  // She would take another pose for the photo.
  return inTurn.map((order) =>
    isPosed && order.control === 'photo' ? { ...order, line: `${order.line} like that` } : order,
  )
}

/** "A coat and boots" is one look, and "stand up and bow" one move; any two moves are two. */
function isAnother(control: Control, line: string, next: Control | null): boolean {
  if (next === 'motion-control') return !asksToStand(line)
  return next !== null && next !== control
}

function controlOf(said: string, menu: MenuCatalogue): Control | null {
  const request = bodyRequest(said, menu, null)
  if (request) return CONTROLS[request.action]
  const line = inEnglish(said)
  const { face, commands } = simpleReply(line, menu) ?? {}
  const clip = clipIn(line, menu)
  const isNamed = clip && saidOf(clip.label, new Set(wordsOf(line))) === 1
  const isMove = clip && (isNamed || clip === clipNamed(line, menu) || rulesPlan(line)?.kind === 'motion')
  return face || commands || asksBack(line) || isMove ? 'motion-control' : null
}
