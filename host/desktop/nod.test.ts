/*
 * Drives the nod with made-up clock times in milliseconds against a bare object in place of the
 * director.
 */
import { expect, it } from 'vitest'
import type { AvatarPoseDirector } from '../../src/poses/avatar-pose-director'
import { HeadNod } from './nod'

const tilted = { yaw: 0.1, pitch: 0.3, roll: 0 }
const holding = (head = tilted) => ({ held: {}, transition: null, head }) as unknown as AvatarPoseDirector

it('nods from the way that a pose has her head, and gives it back', () => {
  const director = holding()
  const nod = new HeadNod({ poseDirector: director })
  expect(nod.begin(1000)).toBe(true)
  nod.apply(1250)
  // Asked again in the middle of it, she still knows where her head was.
  nod.begin(1250)
  // The second begin restarted the clock at 1250, so 250 of 1200 ms are done: the pitch is down by
  // about 0.16, from 0.3 to 0.14.
  nod.apply(1500)
  expect(director.head.pitch).toBeLessThan(0.2)
  nod.apply(2500)
  expect(director.head).toEqual(tilted)
  expect(nod.busy).toBe(false)
})

it('leaves her head to the next pose', () => {
  const director = holding()
  const nod = new HeadNod({ poseDirector: director })
  nod.begin(1000)
  Object.assign(director, { transition: {}, head: { yaw: 0, pitch: 0, roll: 0 } })
  nod.apply(1250)
  // The new pose's pitch stays 0 because apply drops the nod before writing, and begin refuses
  // during a transition.
  expect([director.head.pitch, nod.busy, nod.begin(1300)]).toEqual([0, false, false])
})
