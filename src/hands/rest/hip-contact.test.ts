/*
 * Runs HipContact on poses of a dressed figure and measures where the left palm ends up against
 * the hull of what she wears. One instance serves both garments, since the hull is asked for at
 * each apply.
 */
import { expect, it } from 'vitest'
import { rotations, type Turns } from '../../../test/fixtures/body'
import { dressed } from '../../../test/fixtures/clothes'
import type { Frames } from '../../skeleton/frames'
import { PoseSkeleton } from '../../skeleton/pose-skeleton'
import { PosedBones } from '../posed-bones'
import { HipContact } from './hip-contact'

it('lays her palm on what she wears while it is at her hip, and leaves an arm that hangs', () => {
  const { avatar, options, trousers, skirt, wear } = dressed()
  const { bones, idle } = options
  const skeleton = new PoseSkeleton(bones, idle)
  const pose = (turns: Turns) => skeleton.frames({ root: [0, 0, 0], rotations: rotations(turns) }, idle)
  const contact = new HipContact(avatar)
  const left = avatar.handLayer!.primary.find(({ side }) => side === 'l')!
  const posed = new PosedBones(bones)
  const palm = (frames: Frames) => {
    const { matrices } = posed.read(frames)
    const hand = matrices[bones.findIndex(({ name }) => name === 'hand.l')]
    // Halfway from wrist to knuckles, the same point that HipContact lays down.
    return left.knuckles.middle.clone().multiplyScalar(0.5).applyMatrix4(hand)
  }
  const atHip = pose({ 'forearm.l': ['z', -90] })
  for (const garment of [trousers, skirt]) {
    wear(garment)
    const { hull } = avatar.handLayer!.restSurface!
    const { x, y, z } = palm(contact.apply(atHip, 1))
    expect(Math.abs(hull!.distance(x, y, z) - 0.014)).toBeLessThan(0.001)
  }
  const [from, to] = [palm(atHip), palm(contact.apply(atHip, 1))]
  // The hand is only shifted, not turned, so half the weight moves the palm half the way.
  expect(palm(contact.apply(atHip, 0.5)).distanceTo(from.lerp(to, 0.5))).toBeLessThan(1e-6)
  const hanging = pose({ 'upperArm.l': ['z', -30] })
  // Where the share of contact is 0, the pose comes back as the same object, not a copy.
  expect(contact.apply(hanging, 1)).toBe(hanging)
})
