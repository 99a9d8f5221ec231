import type { PlanKind } from '../../src/body/body-plan'
import { asksToRelax } from '../../src/body/let-go'
import { rulesPlan } from '../../src/body/rules-plan'
import { langOf, worded } from '../../src/body/sentence'
import { ordinalOf } from '../../src/body/show-picks'
import { asksToStand } from '../../src/companion/asked-motion'
import { DIRECTIONS, directionNamed } from '../../src/looks/directions'
import { poseById } from '../../src/poses/written/pose-library'
import type { MenuCatalogue } from '../../src/stage/menus'
import { type Wish, wishOf, withoutFlattery } from '../wishes'
import { wayBack } from './in-context'
import { asksForFace, asksToHold, clipCalled, clipIn, clipNamed, HER_MOOD, onlyPose } from './replies'

/** A call of the agent's body tool. */
export interface BodyRequest {
  readonly action: 'look' | 'body-pose' | 'photo'
  readonly prompt: string
}

const ACTIONS: Readonly<Partial<Record<string, BodyRequest['action']>>> = {
  look: 'look',
  restyle: 'look',
  show: 'look',
  pick: 'look',
  suggest: 'look',
  consent: 'look',
  back: 'look',
  save: 'look',
  discard: 'look',
  pose: 'body-pose',
  act: 'body-pose',
  photo: 'photo',
}

const ABOUT_CLOTHES: ReadonlySet<string> = new Set(['look', 'restyle', 'show', 'suggest'])

/**
 * Stands in for the agent's understanding of a typed line: whether it is one for the body tool. `last` is what the
 * tool did last: after a show she waits for a pick, after a suggestion for a yes or a no.
 */
export function bodyRequest(
  said: string,
  menu: MenuCatalogue | null,
  last: PlanKind | null,
): BodyRequest | null {
  // To her page "freeze" is a pose of that name.
  if (asksToHold(said) || asksToRelax(said) || (menu && onlyPose(said, menu))) return null
  const line = withoutFlattery(said)
  const { looks, poses } = menu?.studio ?? {}
  const posed = last === 'pose' || last === 'act'
  const plan = rulesPlan(line, {
    clips: menu?.clips,
    preview: looks?.previewing && !posed ? 'look' : posed || poses?.canSave ? 'pose' : null,
    holding: poses?.holding,
    poseChoices: {
      presets: menu?.poses,
      mine: poses?.mine,
      current: menu?.current.pose,
      ...(!poses && { library: [] }),
    },
    showing: last === 'show' ? 'show' : null,
    offering: last === 'suggest',
  })
  // "Let's split the bill" speaks of no pose.
  const isGuess = plan?.kind === 'pose' && !plan.explicit && !plan.another
  // "Stand up and bow" asks for a motion, not for a pose that is both.
  if (plan?.kind === 'pose' && asksToStand(line) && menu && clipCalled(line, menu)) return null
  // There is no such pose, but maybe a move of that name.
  if (plan?.made === 'missing' && menu && clipIn(line, menu)) return null
  // Nor can he act a feeling out, but his face can.
  if (plan?.kind === 'act' && (!poses || HER_MOOD.test(line) || asksForFace(line))) return null
  if (plan && ABOUT_CLOTHES.has(plan.kind) && menu?.outfits.length === 0) return null
  if (plan?.kind === 'save' && plan.target === 'pose' && !poses?.canSave) return null
  if (plan && !isGuess && plan.kind !== 'motion') return request(plan.kind, line)
  const wish = wishOf(line)
  // A star jump is a pose, a jump isn't.
  if (wish?.wants === 'look' && menu?.outfits.length === 0) return null
  if (!wish || (plan?.kind === 'motion' && wish.wants !== 'pose') || (wish.pose && !poses)) return null
  if (wish.wants === 'pose' && menu && clipNamed(line, menu)) return null
  return request(wish.wants, inToolWords(wish, line))
}

const ONE = /\bone\b|[那这][套件个]/i

/** Whether a line that is said during a show may pick one of its looks. */
export const maybePicks = (line: string): boolean => ordinalOf(line) !== null || ONE.test(line)

function request(kind: string, prompt: string): BodyRequest | null {
  const action = ACTIONS[kind]
  return action ? { action, prompt } : null
}

/** What was only hinted at, as the tool knows it. */
function inToolWords({ wants, pose, direction }: Wish, line: string): string {
  const change = direction && DIRECTIONS[directionNamed(direction)]
  if (change) return worded(langOf(line), change.say, change.zh)
  if (wants === 'back') return wayBack(line)
  const name = poseById(pose ?? '')?.spec.name
  return name ? `${name} pose` : line
}
