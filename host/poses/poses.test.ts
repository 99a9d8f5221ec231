import { expect, it } from 'vitest'
import type { ComposeRequest } from '../../src/poses/studio/pose-studio'
import { changeMeant } from './change'
import { compose, namesKnownPose } from './compose'

async function writes(prompt: string, more: Partial<ComposeRequest> = {}) {
  const composed = await compose({ prompt, ...more })
  if (!composed.ok) throw new Error(composed.error)
  return composed.raw
}

it.each([
  ['pose like a ballerina', 'Arabesque'],
  ['could you do the splits?', 'The splits'],
  ['pretend you’re shooting an arrow', 'Archer'],
  ['act like you just won the lottery', 'Victory'],
])('knows "%s" by name', async (words, name) => {
  expect((await writes(words)).name).toBe(name)
})

it('says so when it knows no such pose', async () => {
  for (const words of ['be a teapot', 'make me a sandwich', 'my arm hurts'])
    expect(await compose({ prompt: words })).toEqual({ ok: false, error: 'I don’t know that pose.' })
})

it('puts a pose together out of what is said of its parts, each on the side that is named', async () => {
  const { support, left, right, head } = await writes(
    'kneel on your left knee, right arm up and look to the left',
  )
  expect(support).toBe('kneel_one')
  expect(left?.foot).toBe('toes')
  expect(right?.shoulder?.raise).toBeGreaterThan(150)
  expect(left?.shoulder).toBeUndefined()
  expect(head?.turn).toBeGreaterThan(30)
})

it('changes the pose that she is in, unless she is to get up or down for it', async () => {
  const current = await writes('do a karate kick')
  const { left, right } = await writes('left arm straight up, look at the sky', { current })
  expect(left?.hip).toEqual(current.left?.hip)
  expect([left?.shoulder?.raise, right]).toEqual([172, current.right])
  const seated = await writes('sit on the floor, arms forward', { current })
  expect(seated.left?.hip).not.toEqual(current.left?.hip)
})

it('writes a pose anew for what her body can’t do of it', async () => {
  const previous = await writes('do a karate kick')
  const problems = [
    'the right hand could not reach the chin (off by 9 cm)',
    'left hip abduction was asked 12 degrees past what a person can do',
    'she would fall over: her weight is 4 cm outside her feet',
  ].join('; ')
  const touch = { part: 'right_hand', on: 'chin' }
  const revise = { previous: { ...previous, contacts: [touch] }, problems }
  const { left, body, contacts } = await writes('', { revise })
  expect(left?.hip?.abduction).toBe(previous.left!.hip!.abduction! - 13)
  expect(Math.abs(body!.tilt!)).toBeLessThan(Math.abs(previous.body!.tilt!))
  expect(contacts).toEqual([])
})

it('tells a whole pose from a small change to the one she is in', async () => {
  expect(
    await Promise.all(
      ['be a flamingo', 'squat with one arm forward', 'raise your left arm'].map((words) =>
        namesKnownPose(words, false),
      ),
    ),
  ).toEqual([true, true, false])
  expect(await namesKnownPose('salute me like a soldier', true)).toBe(true)
  expect(await changeMeant('chin up a touch, love')).toEqual({ nod: 'up' })
  expect(await changeMeant('your left hand is a bit too high up')).toEqual({ leftShift: 'lower' })
  expect(await changeMeant('do a handstand')).toBeNull()
})
