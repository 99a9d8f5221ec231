/**
 * Draws what she mirrors where nobody brings other surroundings, a lit room: `npx tsx maker/light/room.ts` writes
 * src/renderer/view/room.bin.
 */
import { writeFileSync } from 'node:fs'
import {
  type InstancedMesh,
  type Intersection,
  Matrix4,
  type Mesh,
  type MeshStandardMaterial,
  type PointLight,
  Raycaster,
  Vector3,
} from 'three'
import { RoomEnvironment } from 'three/addons/environments/RoomEnvironment.js'
import { type Light, mirrored } from './mirrored'

/** Radians. */
const SOFTENING = 0.04
/** Its lamps are small, and a hundred times as bright as its walls. */
const LOOKS = 4

/** From the middle of the room. */
function lightOfRoom(): Light {
  const room = new RoomEnvironment()
  room.updateMatrixWorld(true)
  const lamp = room.children.find((child): child is PointLight => 'isPointLight' in child)!
  const view = new Raycaster()
  return (direction) => {
    view.set(new Vector3(), direction)
    const [wall] = view.intersectObject(room) as Intersection<Mesh<never, MeshStandardMaterial>>[]
    const { emissive, emissiveIntensity } = wall.object.material
    return emissive.r * emissiveIntensity || litBy(lamp, wall)
  }
}

/** What a white wall throws back of a lamp's light, which ends at some distance. */
function litBy(lamp: PointLight, { point, normal, object, instanceId }: Intersection): number {
  const turned = new Matrix4()
  if (instanceId !== undefined) (object as InstancedMesh).getMatrixAt(instanceId, turned)
  const facing = normal!.clone().transformDirection(turned)
  const way = lamp.getWorldPosition(new Vector3()).sub(point)
  const strength = lamp.intensity * Math.max(0, 1 - (way.length() / lamp.distance) ** 4) ** 2
  return (strength * Math.max(0, facing.dot(way.clone().normalize()))) / (Math.PI * way.lengthSq())
}

const file = new URL('../../src/renderer/view/room.bin', import.meta.url)
writeFileSync(file, mirrored(lightOfRoom(), LOOKS, SOFTENING)[0])
