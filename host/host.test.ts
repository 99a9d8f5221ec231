/*
 * Runs a real host on a free port against a fresh temporary folder and checks it from outside,
 * over HTTP. Each test starts with one character, `her`, and a file beside the character folder
 * that must stay out of reach. Tests about stored data close the host, change its files and start
 * it again, since the stores are opened at the start. The lock on a folder is tested directly,
 * without the host.
 */
import { mkdir, mkdtemp, readdir, readFile, rm, writeFile } from 'node:fs/promises'
import { request } from 'node:http'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { type Host, startHost } from './host'
import { TakenFolder, takeFolder } from './taken-folder'

let folder: string
/**
 * Tests that restart the host must assign the new one here, or `afterEach` would close the old one
 * and leave the new one listening.
 */
let host: Host
beforeEach(async () => {
  folder = await mkdtemp(join(tmpdir(), 'host-'))
  await mkdir(join(folder, 'characters/her'), { recursive: true })
  await writeFile(join(folder, 'characters/her/model.gltf'), '{}')
  // Lies one level above what `/character/` serves, so a path that climbed out would find a real
  // file and answer 200 instead of 404.
  await writeFile(join(folder, 'secret.json'), '{}')
  host = await start()
})
afterEach(async () => {
  await host.close()
  await rm(folder, { recursive: true })
})

/**
 * Every folder given here lies in the temporary one, so the defaults in the working directory,
 * such as `host/data`, stay untouched.
 */
const start = () =>
  startHost({
    port: 0,
    data: join(folder, 'data'),
    characters: join(folder, 'characters'),
    phone: join(folder, 'phone'),
    page: join(folder, 'page'),
  })

/** Asks for an address just as it is written; `fetch` would tidy it up first. */
const status = (path: string, headers = {}) =>
  new Promise((done, fail) => {
    const { hostname, port } = new URL(host.origin)
    request({ hostname, port, path, headers }, (response) => {
      // Without a reader the body would stay in the stream and hold the connection open.
      response.resume()
      done(response.statusCode)
    })
      .on('error', fail)
      .end()
  })

// The 404s for climbing come about in different ways. `..` and `..\` are resolved by the URL
// parser, which leaves `/secret.json`, looked up in the phone's folder. `%2e%2e%2f` decodes to
// `..%2f`, because `decodeURI` keeps an encoded slash, and is refused for its leading dot. The
// 400s are addresses that can't be decoded, or, with `//`, can't be parsed at all.
it.each([
  ['/character/her/model.gltf', 200],
  ['/character/her/none.gltf', 404],
  ['/character/her', 404],
  ['/character/../secret.json', 404],
  ['/character/%2e%2e%2fsecret.json', 404],
  ['/character/..\\secret.json', 404],
  ['/info/nobody.json', 404],
  ['/character/%', 400],
  ['/%E0%A4%A', 400],
  ['//', 400],
])('answers %s with %i', async (path, expected) => {
  expect(await status(path)).toBe(expected)
})

it('answers to its own name alone: another site may have its name lead here for a moment', async () => {
  const path = '/character/her/model.gltf'
  expect(await status(path, { host: 'elsewhere.example' })).toBe(403)
  // Port 80 isn't the one in use: the check looks at the name and takes any port.
  expect(await status(path, { host: '127.0.0.1:80' })).toBe(200)
})

it('sends a file once, packed, and again only when it has changed', async () => {
  const file = join(folder, 'characters/her/model.gltf')
  const model = JSON.stringify({ meshes: Array(999).fill('mesh') })
  await writeFile(file, model)
  const ask = (headers = {}) => fetch(`${host.origin}/character/her/model.gltf`, { headers })
  const first = await ask({ 'accept-encoding': 'br' })
  // The model is about 7,000 bytes of JSON. `fetch` unpacks the body but leaves this header as
  // sent, so it shows the packed size.
  expect(Number(first.headers.get('content-length'))).toBeLessThan(100)
  expect(await first.text()).toBe(model)
  const kept = { 'accept-encoding': 'br', 'if-none-match': first.headers.get('etag') }
  expect((await ask(kept)).status).toBe(304)
  expect(await (await ask({ 'accept-encoding': 'identity' })).text()).toBe(model)
  // The size falls from 7,005 bytes to 13, and the tag is made from size and time, so it changes
  // even if both writes share a timestamp.
  await writeFile(file, '{"meshes":[]}')
  expect(await (await ask(kept)).json()).toEqual({ meshes: [] })
})

it('names the page the files of her body ahead, but nothing that can wait for them', async () => {
  const [her, model] = ['characters/her/info.json', 'characters/her/model.gltf'].map((file) =>
    join(folder, file),
  )
  // The stage is read from this file before its headers go out; without it the answer would be a
  // 500.
  await mkdir(join(folder, 'page'))
  await writeFile(join(folder, 'page/index.html'), '')
  await writeFile(her, '{}')
  const buffers = [{ uri: 'her body.bin' }, { uri: 'coat.bin' }, {}]
  const sizes = { extras: { pellitonVariants: [{ size: 512, uri: 'denim-512.ktx2' }] } }
  const images = [
    { uri: 'skin.jpg' },
    { uri: 'coat.ktx2', extras: { avatarPlain: 'coat.webp' } },
    { uri: 'data:image/png;base64,' },
    sizes,
  ]
  await writeFile(model, JSON.stringify({ buffers, images }))
  const ahead = async (slug: string) =>
    (await fetch(`${host.origin}/page/?character=${slug}`)).headers.get('link')?.match(/(?<=<)[^>]+/g)
  expect(await ahead('her')).toEqual([
    '/host/bridge.js',
    '/page/puppy',
    '/info/her.json',
    '/default-appearance.json',
    '/character/her/model.gltf',
    '/character/her/her%20body.bin',
    '/character/her/skin.jpg',
    '/character/her/coat.webp',
  ])
  expect(await ahead('nobody')).toBeFalsy()
})

it('refuses a call that makes no sense, and more text than its field takes, before anybody thinks about it', async () => {
  // Sound in itself, so that the call with 401 characters fails for its length alone, one over the
  // limit.
  const situation = { name: 'Sarah', menu: null, thoughts: [], asked: false }
  const calls: [string, object][] = [
    ['agent', { line: 'wave', situation: { thoughts: [] } }],
    ['agent', { line: 'wave', situation: { ...situation, thoughts: [null] } }],
    ['agent', { line: 'w'.repeat(401), situation }],
    ['pose', { prompt: 's'.repeat(401) }],
    ['pose', { prompt: 'sit', current: 5 }],
    ['voice', { text: 5 }],
    ['voice', { text: 'a'.repeat(2 ** 21) }],
  ]
  // The last text, 2,097,152 characters, is already over the 1,048,576 bytes a body may have, so
  // it is turned away before it is parsed.
  for (const [what, call] of calls) {
    const response = await fetch(`${host.origin}/host/${what}`, {
      method: 'POST',
      body: JSON.stringify(call),
    })
    expect(response.status, what).toBe(400)
  }
})

it('leaves a folder alone that another phone keeps its things in, until that one has ended', async () => {
  // Resolves to the function that gives the folder back, which is why the lines below can take it
  // and leave it at once.
  const leave = await takeFolder(folder)
  await expect(takeFolder(folder)).rejects.toThrow(TakenFolder)
  await leave()
  await (await takeFolder(folder))()
  // One that was killed leaves its door behind.
  await writeFile(join(folder, 'in-use'), '')
  await (await takeFolder(folder))()
})

it('keeps what the page stores across a restart, and takes nothing broken or from another site', async () => {
  const ask = async (body: string, headers = {}) => {
    const response = await fetch(`${host.origin}/host/store`, { method: 'POST', body, headers })
    return response.ok ? response.json() : response.status
  }
  // Stores that an older phone wrote have no poses.
  await host.close()
  await mkdir(join(folder, 'data'), { recursive: true })
  await writeFile(join(folder, 'data/stores.json'), '{"looks":{}}')
  host = await start()
  expect(await ask('{"method":"poses-list"}')).toEqual({ ok: true, poses: [] })
  const save = JSON.stringify({ method: 'poses-save', pose: { name: 'Mine' } })
  const { saved } = await ask(save)
  // The same body was accepted a line earlier, so only the origin can be the reason. The list at
  // the end, with a single pose, shows that nothing was stored either.
  expect(await ask(save, { origin: 'https://elsewhere.example' })).toBe(403)
  for (const broken of ['{"method"', '[]', '{"method":"poses-save"}', '{"method":"looks-save","look":5}'])
    expect(await ask(broken)).toBe(400)
  // Every ordinary object inherits `constructor`, so a careless lookup by name would find a method
  // here.
  expect(await ask('{"method":"constructor"}')).toMatchObject({ ok: false })
  expect(await ask('{"method":"looks-list","slug":"../her"}')).toMatchObject({ ok: false })

  await host.close()
  host = await start()
  expect(await ask('{"method":"poses-list"}')).toEqual({ ok: true, poses: [saved] })
})

// The number is how many looks of `her` survive: none from text cut short, one where only the
// poses have the wrong shape, and one of three where the others have no id or are null.
it.each([
  ['{"looks":{"her":[', 0],
  ['{"looks":{"her":[{"id":"kept"}]},"poses":{}}', 1],
  ['{"looks":{"her":[{"id":"kept"},{"name":"no id"},null],"him":5},"poses":[null]}', 1],
])('goes on without what is damaged, and keeps it aside: %s', async (stores, looks) => {
  await host.close()
  await mkdir(join(folder, 'data'), { recursive: true })
  await writeFile(join(folder, 'data/stores.json'), stores)
  // Has to be in place before the start, as that is when the damage is reported, once however many
  // entries are broken.
  const told = vi.spyOn(console, 'error').mockImplementation(() => {})
  host = await start()
  expect(told).toHaveBeenCalledOnce()
  told.mockRestore()
  const ask = async (body: object) =>
    (await fetch(`${host.origin}/host/store`, { method: 'POST', body: JSON.stringify(body) })).json()
  expect((await ask({ method: 'looks-list', slug: 'her' })).value).toHaveLength(looks)
  expect(await ask({ method: 'poses-save', pose: { name: 'Mine' } })).toMatchObject({ ok: true })
  const aside = (await readdir(join(folder, 'data'))).find((file) => file.includes('damaged'))
  // The copy must equal the original text exactly, including the parts that were dropped.
  expect(await readFile(join(folder, 'data', aside!), 'utf8')).toBe(stores)
})
