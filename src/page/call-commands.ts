import type { CaptionRow } from '../companion/caption-row'
import { isRecord } from '../skeleton/record'
import { type AvatarCommand, type CommandResult, runAvatarCommand } from '../stage/agent-command'
import { agentHost } from './agent-host'
import { type BodyAnswer, bodyCommand } from './body-command'
import { type HandOffAnswer, handOff } from './hand-off'
import type { Page } from './page'

/** The voice call and the chat's agent. */
export const callCommands = (page: Page) => ({
  call(on: unknown): void {
    if (on) page.call.start()
    else page.call.end()
    page.touch.showThrough()
    page.loop.schedule()
  },

  transcript(row: unknown): void {
    if (isRecord(row)) page.call.transcript(row as unknown as CaptionRow)
  },

  /** The voice model hands its turn off; null when the turn is not hers. */
  async handOff(turn: unknown): Promise<HandOffAnswer | null> {
    const { text, rowId } = isRecord(turn) ? turn : {}
    return handOff(page, String(text ?? ''), String(rowId ?? ''))
  },

  /** Fails with a message for the agent and the user. */
  async agentCommand(command: unknown): Promise<CommandResult> {
    if (page.avatar && !page.visible) throw new Error('The Avatar is not showing')
    if (!page.call.on) page.call.errands.drop()
    return runAvatarCommand(isRecord(command) ? (command as AvatarCommand) : {}, agentHost(page))
  },

  /** Fails with a message for the agent and the user. */
  async bodyCommand(request: unknown): Promise<BodyAnswer> {
    const { action, prompt } = isRecord(request) ? request : {}
    return bodyCommand(page, String(action ?? ''), String(prompt ?? ''))
  },
})
