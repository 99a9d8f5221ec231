import { DirectionalLight, Group, HemisphereLight, PMREMGenerator, type Texture } from 'three'
import { RoomEnvironment } from 'three/addons/environments/RoomEnvironment.js'
import type { Avatar3D } from '../avatar3d'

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
    lamp.position.set(...from)
    studio.add(lamp)
  }
  avatar.studioLights = studio
  avatar.scene.add(studio)
}

/** The reflections of a lit room, drawn when somebody first needs them. Null where they can't be drawn. */
export function roomReflections(avatar: Avatar3D): Texture | null {
  if (!avatar.roomEnvironmentTarget) addRoomReflections(avatar)
  return avatar.roomEnvironmentTarget?.texture ?? null
}

/**
 * The reflections of a lit room. Dear: the graphics card has to draw the room first. Those before went with a lost
 * graphics context: the card complains of whoever frees them.
 */
export function addRoomReflections(avatar: Avatar3D): void {
  const prefilter = new PMREMGenerator(avatar.renderer)
  const room = new RoomEnvironment()
  try {
    avatar.roomEnvironmentTarget = prefilter.fromScene(room, 0.04)
    avatar.scene.environment = avatar.roomEnvironmentTarget.texture
    avatar.scene.environmentIntensity = 0.5
  } catch {
    // Without float targets she is drawn all the same, only without reflections.
  } finally {
    room.dispose()
    prefilter.dispose()
  }
}
