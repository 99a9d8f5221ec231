/*
 * Checks how the page settles whom it shows and in what look: from the address, from her record or
 * manifest, and from the look that she starts with. Files come from a fake fetch, so the cases
 * need no server. Bad input has to end in a default or in an error with a known text.
 */
import { expect, it } from 'vitest'
import type { Avatar3DOptions } from '../options/avatar3d-options'
import { readAddress } from './address'
import { characterInfo } from './character'
import { restingLook, usualLook } from './usual-look'

/**
 * Object.hasOwn leaves out inherited names, so only listed addresses answer and the rest get a
 * 404. Request options are ignored.
 */
const files = (table: Record<string, object>) =>
  (async (address: string) =>
    Object.hasOwn(table, address)
      ? Response.json(table[address])
      : new Response('', { status: 404 })) as typeof fetch

it.each([
  ['?character=Sarah', { slug: 'puppy' }],
  [`?character=${'a'.repeat(41)}`, { slug: 'puppy' }],
  [
    '?character=sarah&quality=balanced&hz=1000&frames',
    { slug: 'sarah', quality: 'balanced', hz: 240, countFrames: true },
  ],
  ['?quality=constructor&hz=fast&look=[1]', { quality: 'minimal', hz: 0, look: null, countFrames: false }],
  ['?look={"body":"sit"}', { look: { body: 'sit' } }],
  ['?look={', { look: null }],
])('reads the address %s', (search, address) => {
  // Only the listed fields are compared, so a case may leave out the others.
  expect(readAddress(search)).toMatchObject(address)
})

it('reads a downloaded character, and keeps her files inside her folder', async () => {
  const record = {
    model: '../other/model.gltf',
    residentAvailable: 1,
    yaw: '90',
    appearance: 'packs/index.json',
  }
  // The ".." in the model's path brings back the default name, 1 becomes true and "90" becomes 90.
  // Pose and motions aren't in the record and take their defaults.
  expect(await characterInfo('sarah', files({ '/info/sarah.json': record }))).toEqual({
    model: 'model.gltf',
    resources: true,
    pose: 'relaxed',
    yaw: 90,
    motions: 'runtime/motions/library.json',
    appearance: 'packs/index.json',
  })
})

it('reads her record anew when the browser has kept a torn one, and says when it tells nothing', async () => {
  // The first answer breaks off, so json() rejects and contentOf asks again with cache "reload",
  // which gets the whole text.
  const ask = (async (_: string, init?: RequestInit) =>
    new Response(init?.cache === 'reload' ? '{"yaw":5}' : '{"yaw"')) as typeof fetch
  expect(await characterInfo('sarah', ask)).toMatchObject({ yaw: 5 })
  await expect(characterInfo('sarah', files({ '/info/sarah.json': [] }))).rejects.toThrow('tells nothing')
})

it('reads the built-in character from her manifest, or says what is wrong', async () => {
  const manifest = '/character/puppy/manifest.json'
  const info = await characterInfo(
    'puppy',
    files({ [manifest]: { renderer: '3d', pose: 'rest', model: '/x' } }),
  )
  // With no record, the 404 leads on to the manifest. "/x" has an empty part before its slash, so
  // safePath refuses it.
  expect(info).toMatchObject({ model: 'model.gltf', pose: 'rest', resources: false, yaw: 0 })
  await expect(characterInfo('puppy', files({}))).rejects.toThrow("The character isn't available (404)")
  const offline = () => Promise.reject(new TypeError('Load failed'))
  // A rejected request ends at the record; the manifest isn't asked for.
  await expect(characterInfo('puppy', offline)).rejects.toThrow("The character isn't available (Load failed)")
  await expect(characterInfo('puppy', files({ [manifest]: { renderer: '2d' } }))).rejects.toThrow(
    'The character is not a 3D avatar',
  )
})

it('puts her back to rest when a grip has lost its prop', async () => {
  const options = { props: [{ id: 'cup', pose: 'grip' }] } as unknown as Avatar3DOptions
  expect(restingLook(options, { body: 'grip', hands: 'fist' }, 'lean')).toMatchObject({
    body: 'lean',
    hands: '',
  })
  // The look to fall back on is the grip itself here, so a plain stand takes its place.
  expect(restingLook(options, { body: 'grip' }, 'grip').body).toBe('Ps007.stand')
  expect(restingLook(options, { body: 'grip', prop: 'cup' }, 'lean').body).toBe('grip')
  const looks = files({ '/default-appearance.json': { sarah: { outfit: 'red', followCursor: 'true' } } })
  expect(await usualLook('sarah', looks)).toEqual({ outfit: 'red' })
  expect(await usualLook('constructor', looks)).toEqual({})
})
