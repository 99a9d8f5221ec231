import { mountAvatar3DOptions } from '../options/options-panel'
import { Avatar3D } from './avatar3d'
import { VISEMES } from './face/face-channels'
import { LAYERS } from './layers'

/** What the page's other scripts reach the renderer by. */
export interface PellitonAvatar3D {
  /** Mounts the desktop's options panel. */
  readonly mountOptions: typeof mountAvatar3DOptions
  readonly VISEMES: readonly string[]
  /** Whether this device can draw her at all. */
  supported(): boolean
  create(size?: { width?: number; height?: number }): Avatar3D
}

declare global {
  interface Window {
    PellitonAvatar3D?: PellitonAvatar3D
  }
}

window.PellitonAvatar3D = Object.freeze({
  VISEMES: [...VISEMES],
  mountOptions: mountAvatar3DOptions,
  supported,
  create: (size?: { width?: number; height?: number }) => new Avatar3D(LAYERS, size),
})
window.dispatchEvent(new Event('pelliton-avatar3d-ready'))

/** The rendering library draws through WebGL 2 only. */
function supported(): boolean {
  try {
    const probe = document.createElement('canvas').getContext('webgl2')
    probe?.getExtension('WEBGL_lose_context')?.loseContext()
    return probe !== null
  } catch {
    return false
  }
}
