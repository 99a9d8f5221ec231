import type { PlanKind } from '../../src/body/body-plan'
import { rulesPlan } from '../../src/body/rules-plan'
import { asksToStand } from '../../src/companion/asked-motion'
import type { MenuCatalogue } from '../../src/stage/menus'
import { wishOf } from '../wishes'
import { clipIn } from './replies'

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

/**
 * Stands in for the agent's understanding of a typed line: whether it is one for the body tool. `last` is what the
 * tool did last: after a show she waits for a pick, after a suggestion for a yes or a no.
 */
export function bodyRequest(
  line: string,
  menu: MenuCatalogue | null,
  last: PlanKind | null,
): BodyRequest | null {
  const { looks, poses } = menu?.studio ?? {}
  const posed = last === 'pose' || last === 'act'
  const plan = rulesPlan(line, {
    clips: menu?.clips,
    preview: looks?.previewing && !posed ? 'look' : posed || poses?.canSave ? 'pose' : null,
    holding: poses?.holding,
    poseChoices: { presets: menu?.poses, mine: poses?.mine, current: menu?.current.pose },
    showing: last === 'show' ? 'show' : null,
    offering: last === 'suggest',
  })
  // "Let's split the bill" speaks of no pose.
  const isGuess = plan?.kind === 'pose' && !plan.explicit && !plan.another
  // "Stand up and bow" asks for a motion, not for a pose that is both.
  if (plan?.made === 'combo' && asksToStand(line) && menu && clipIn(line, menu)) return null
  const kind = plan && !isGuess ? plan.kind : wishOf(line)?.wants
  const action = ACTIONS[kind ?? '']
  return action ? { action, prompt: line } : null
}
