/*
 * Lights the scene in two independent ways: lamps under one group, and a surrounding texture that
 * surfaces mirror. Both functions leave what they made on the avatar. Only roomReflections looks
 * there first, so later calls return the same texture; addStudioLights builds and adds a new group
 * at each call.
 */
import { DirectionalLight, Group, HemisphereLight, type Texture } from 'three'
import type { Avatar3D } from '../avatar3d'
import { litRoom } from './lit-room'

/** Directional, so that exposure does not change with where she stands. */
const LAMPS: readonly { name: string; colour: string; intensity: number; from: [number, number, number] }[] =
  [
    { name: 'key', colour: '#fff1e2', intensity: 1.5, from: [-1.6, 2.6, 3] },
    { name: 'fill', colour: '#e4ecff', intensity: 0.3, from: [2.4, 1.4, 2.2] },
    { name: 'rim', colour: '#ffffff', intensity: 1.1, from: [0.6, 2.4, -2.8] },
  ]

/** Lights the scene: a sky and three lamps. */
export function addStudioLights(avatar: Avatar3D): void {
  const studio = new Group()
  studio.name = 'studioLights'
  const sky = new HemisphereLight('#fff7ee', '#8a8f9a', 0.45)
  sky.position.set(0, 1, 0)
  studio.add(sky)
  for (const { name, colour, intensity, from } of LAMPS) {
    const lamp = new DirectionalLight(colour, intensity)
    lamp.name = name
    // Only the direction from here to the lamp's target, by default the origin, counts; distance
    // doesn't dim it.
    lamp.position.set(...from)
    studio.add(lamp)
  }
  avatar.studioLights = studio
  avatar.scene.add(studio)
}

/** Surrounds her with a lit room, once. */
export function roomReflections(avatar: Avatar3D): Texture {
  if (!avatar.roomEnvironmentTarget) {
    avatar.roomEnvironmentTarget = litRoom()
    // Reaches physically based materials that have no environment map of their own.
    avatar.scene.environment = avatar.roomEnvironmentTarget
    avatar.scene.environmentIntensity = 0.5
  }
  return avatar.roomEnvironmentTarget
}
