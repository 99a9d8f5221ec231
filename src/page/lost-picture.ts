import type { Avatar3D } from '../renderer/avatar3d'
import { afterAwake } from '../renderer/patience'
import { tellUser } from './bridge'

/** A phone that gives the graphics back does so within a moment of being looked at. */
const PATIENCE = 10_000 // ms awake

/** Tells the user when the phone took her picture away and doesn't give it back. */
export function watchPicture(avatar: Pick<Avatar3D, 'canvas' | 'disposed'>): void {
  const { canvas } = avatar
  let cancel = () => {}
  const wait = () => {
    if (avatar.disposed) return
    cancel = afterAwake(PATIENCE, () => {
      // Nothing is given back to a page in the background.
      if (document.hidden) wait()
      else tellUser('Her picture is gone, and this phone doesn’t bring it back. Please open her again.')
    })
  }
  canvas.addEventListener('webglcontextlost', wait)
  canvas.addEventListener('webglcontextrestored', () => cancel())
}
