/*
 * Gives agent commands their view of a page. Readiness, motion and queue are read once, when
 * agentHost runs, so a later change of avatar shows there only in a new host; the methods look at
 * the page afresh on each call.
 */
import type { AgentHost } from '../stage/agent-command'
import { agentAction, automaticAction, isBegun } from './agent'
import { bodyCommand } from './body-command'
import type { Page } from './page'
import { isPosed } from './promises'

/** The page as the agent's commands see it. */
export function agentHost(page: Page): AgentHost {
  return {
    ready: page.avatar?.options != null,
    catalogue: () => page.studios.catalogue(),
    motion: page.avatar?.motion ?? null,
    queue: page.queue,
    isBegun(motion) {
      const { errands, exchange } = page.call
      if (errands.answer('motion')) return true
      const clip = page.avatar?.motion?.clips.get(motion)
      // Its first call for it is about the same words; the next one wants it again.
      const isDone = clip !== undefined && (isBegun(page, clip) || isPosed(page, clip))
      // The right side runs only for a clip already begun or posed, so other motions never reach
      // exchange.call.
      return isDone && exchange.call('motion')
    },
    action: (action) => agentAction(page, action),
    body: (request) => bodyCommand(page, request.action, request.prompt),
    move: async () => {
      throw new Error('On iPhone she stays in her view')
    },
    walk(way) {
      // Any other way returns false before anything is paused or moved.
      if (way !== 'closer' && way !== 'back') return false
      if (page.call.errands.answer('walk')) return true
      page.instinct?.pause()
      automaticAction(page, `walk:${way}`)
      return true
    },
  }
}
