/*
 * Draws test pictures of a character in the browser and puts them together on one labelled sheet.
 * Two functions on `window` are the way in: the first loads a character into the single avatar
 * kept here, the second poses, frames and draws that avatar once per shot and answers the sheet as
 * a PNG data URL. Loading must be finished before a sheet is asked for.
 */
import { Vector3 } from 'three'
import { Avatar3D } from '../src/renderer/avatar3d'
import { draw } from '../src/renderer/draw'
import { LAYERS } from '../src/renderer/layers'
import { DEFAULT_QUALITY, qualityOf, renderProfileOf } from '../src/stage/quality'

/** One picture of a sheet. */
export interface Shot {
  readonly title: string
  /** Face shapes, by name. */
  readonly weights?: Readonly<Record<string, number>>
  /** Where she is seen from, in degrees to her left from straight ahead. */
  readonly turn: number
  /** Her face instead of all of her. */
  readonly close?: boolean
  /** The picture's edge in pixels. */
  readonly size: number
}

/**
 * Declared globally so that the callbacks which look.ts hands to the page are type-checked too.
 */
declare global {
  interface Window {
    /** Loads a character with her appearance packs, if she has any; answers the names of her face shapes. */
    openCharacter(url: string, packs: string | undefined): Promise<string[]>
    drawSheet(shots: readonly Shot[]): string
  }
}

const avatar = new Avatar3D(LAYERS, { width: 600, height: 600 })

window.openCharacter = async (url, appearanceLibrary) => {
  avatar.renderProfile = renderProfileOf(qualityOf(DEFAULT_QUALITY))
  await avatar.load(url, { pose: 'rest', appearanceLibrary })
  // Several meshes may carry the same shape, so names are made unique below.
  const names = avatar.morphMeshes.flatMap((mesh) => Object.keys(mesh.morphTargetDictionary ?? {}))
  return [...new Set(names)]
}

window.drawSheet = (shots) => {
  const size = Math.max(...shots.map((shot) => shot.size))
  // Somewhat wider than tall: 8 shots give ceil(sqrt(11.2)) = 4 columns and 2 rows. One shot would
  // give 2 columns, hence the `min` for the width.
  const columns = Math.ceil(Math.sqrt(shots.length * 1.4))
  const sheet = document.createElement('canvas')
  sheet.width = size * Math.min(columns, shots.length)
  sheet.height = size * Math.ceil(shots.length / columns)
  const ink = sheet.getContext('2d')!
  ink.fillStyle = '#e6ebee'
  ink.fillRect(0, 0, sheet.width, sheet.height)
  ink.font = '14px sans-serif'
  shots.forEach((shot, i) => {
    const [x, y] = [(i % columns) * size, Math.floor(i / columns) * size]
    // All shots share one canvas, so each is copied before the next is drawn.
    take(shot)
    ink.drawImage(avatar.canvas, x, y)
    ink.fillStyle = '#3b5560'
    ink.fillText(shot.title, x + 8, y + 20)
  })
  return sheet.toDataURL('image/png')
}

function take({ weights = {}, turn, close, size }: Shot): void {
  // Shapes that a shot doesn't name go back to 0, or the previous shot's face would linger.
  for (const { morphTargetDictionary = {}, morphTargetInfluences = [] } of avatar.morphMeshes)
    for (const [name, index] of Object.entries(morphTargetDictionary))
      morphTargetInfluences[index] = weights[name] ?? 0
  const { renderer, scene, camera, bounds, restFaceCenter, headRadius, appearance } = avatar
  const middle = close && restFaceCenter ? restFaceCenter : bounds.getCenter(new Vector3())
  const height = close ? headRadius * 3 : (bounds.max.y - bounds.min.y) * 1.15
  // `fov / 360` turns half the vertical angle into radians. At 90° the tangent is 1, so the camera
  // stands half the height away, plus a little.
  const away = height / 2 / Math.tan((camera.fov * Math.PI) / 360) + (close ? 0.1 : 0.15)
  const angle = (turn * Math.PI) / 180
  renderer.setSize(size, size, false)
  camera.clearViewOffset()
  camera.aspect = 1
  // Turn 0 looks from +z, turn 90 from +x.
  camera.position.set(Math.sin(angle), 0.06, Math.cos(angle)).multiplyScalar(away).add(middle)
  camera.lookAt(middle)
  camera.updateProjectionMatrix()
  scene.updateMatrixWorld()
  camera.updateMatrixWorld()
  appearance?.portrait?.beforeRender()
  draw(avatar)
}
