import { callCommands } from './call-commands'
import { clipCommands } from './clip-commands'
import { faceCommands } from './face-commands'
import { lookCommands } from './look-commands'
import type { Page } from './page'
import { poseCommands } from './pose-commands'
import { viewCommands } from './view-commands'

/**
 * Everything the app can ask of the page. Any member may be called at any time: one that can't act
 * answers false, null or an empty text, and only the agent's two commands fail.
 */
export const commandObject = (page: Page) =>
  Object.freeze({
    ...clipCommands(page),
    ...faceCommands(page),
    ...callCommands(page),
    ...lookCommands(page),
    ...poseCommands(page),
    ...viewCommands(page),
  })

export type CommandObject = ReturnType<typeof commandObject>
