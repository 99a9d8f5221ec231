import '../renderer/publish'
import { readAddress } from './address'
import { COLLABORATORS } from './collaborators'
import { type CommandObject, commandObject } from './command-object'
import { Page } from './page'
import { startUp } from './start-up'

declare global {
  interface Window {
    puppy: CommandObject
  }
}

const page = new Page(readAddress(location.search), COLLABORATORS)

// The app may call at once, long before she is here.
window.puppy = commandObject(page)

addEventListener('resize', () => page.resize())
document.addEventListener('visibilitychange', () => {
  if (document.hidden) {
    page.loop.pause()
    return
  }
  page.moods.touch() // She hasn't been left alone: nobody was there to leave her.
  page.loop.repaint()
})

startUp(page)
