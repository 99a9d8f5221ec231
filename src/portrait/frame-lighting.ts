import { type MeshPhysicalMaterial, Vector3 } from 'three'
import type { AvatarPortrait } from './avatar3d-portrait'

/** Of her height: what the shadow's box and the way to its light are measured by. */
const KEY = Object.freeze({ aboveHips: 0.08, distance: 2.8, span: 0.77, near: 0.1, far: 5 })
/** Where the key light stands for those without lamps of their own. */
const KEY_DIRECTION = new Vector3(-2.15, 2.42, 3.43).normalize()
const LEAST_HEIGHT = 0.1 // metres
/** Lamps wait until she has gone farther than this, metres: nobody sees it, and each of her surfaces is told where they are. */
const STAYS = 0.01

const direction = new Vector3()
const place = new Vector3()

function follow(lamp: Vector3, to: Vector3): void {
  if (lamp.distanceTo(to) > STAYS) lamp.copy(to)
}

/** Keeps the lamps about her head and their places in the picture, whichever way the camera looks at her. */
export function followHead({ avatar, rig, calibration, materials }: AvatarPortrait): void {
  const { bones, model, camera, scene } = avatar
  if (!rig || !bones.head || !model) return
  const scale = model.matrixWorld.getMaxScaleOnAxis()
  for (const group of [rig.area, rig.fast]) {
    place.setFromMatrixPosition(bones.head.matrixWorld)
    place.y += calibration!.headOffset * scale
    follow(group.position, place)
    group.scale.setScalar(scale)
    group.quaternion.copy(camera.quaternion)
    group.updateMatrixWorld(true)
  }
  scene.environmentRotation.setFromQuaternion(camera.quaternion)
  for (const material of materials.keys()) {
    const { envMap, envMapRotation } = material as MeshPhysicalMaterial
    if (envMap) envMapRotation.copy(scene.environmentRotation)
  }
}

/** The middle of her head, which hair is shaded about. */
export function trackHair(portrait: AvatarPortrait): void {
  const { headCenter, bones } = portrait.avatar
  if (!headCenter || !bones.head) return
  portrait.hairCenterLocal ??= bones.head.worldToLocal(headCenter.clone())
  portrait.hairCenter.value.copy(portrait.hairCenterLocal).applyMatrix4(bones.head.matrixWorld)
}

/** Puts the light that throws shadows where the lamps' key is, with all of her in its box. */
export function aimKey({ avatar, key, rig }: AvatarPortrait): void {
  const box = avatar.restBounds ?? avatar.bounds
  if (!key || box.isEmpty()) return
  const height = Math.max(LEAST_HEIGHT, box.max.y - box.min.y)
  const { target, shadow } = key
  const { hips } = avatar.bones
  if (hips) place.setFromMatrixPosition(hips.matrixWorld)
  else box.getCenter(place)
  place.y += KEY.aboveHips * height
  follow(target.position, place)
  if (rig) rig.keyDirection(direction).applyQuaternion(rig.area.quaternion)
  else direction.copy(KEY_DIRECTION)
  key.position.copy(target.position).addScaledVector(direction, KEY.distance * height)
  target.updateMatrixWorld()
  key.updateMatrixWorld()

  const { camera } = shadow
  const span = KEY.span * height
  if (camera.right === span) return
  Object.assign(camera, { left: -span, right: span, top: span, bottom: -span })
  camera.near = KEY.near * height
  camera.far = KEY.far * height
  camera.updateProjectionMatrix()
}
