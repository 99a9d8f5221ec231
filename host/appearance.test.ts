/*
 * Starts a real host over an empty temporary folder for each test and speaks to it over HTTP, to
 * upload, list, fetch and remove packs or follow a download line by line. Archives are built in
 * memory, whole or spoilt in one respect, and the folder is read afterwards to see what is left.
 * Downloads never reach the network: the host's fetch gives whatever `link.answer` makes at that
 * moment, and that stays set from one test to the next.
 */
import { mkdir, mkdtemp, readdir, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { strToU8, zipSync } from 'fflate'
import { afterEach, beforeEach, describe, expect, it } from 'vitest'
import { type Host, startHost } from './host'

const SERVICE = '/api/avatar/appearance'
const link: { answer: () => Response } = { answer: () => new Response(null, { status: 404 }) }

let data: string
let host: Host
beforeEach(async () => {
  data = await mkdtemp(join(tmpdir(), 'packs-'))
  // Port 0 lets the system pick a free one, which `host.origin` then carries. Characters share the
  // data folder, so a test can put files for one there.
  host = await startHost({ port: 0, data, characters: data, fetch: async () => link.answer() })
})
afterEach(async () => {
  await host.close()
  await rm(data, { recursive: true })
})

const RED = strToU8('a red picture, as good as any')

/** An archive of one pack, zipped as a folder; `files` are added or, as null, left out. */
function archive(files: Record<string, Uint8Array | null> = {}, pack: object = {}): Uint8Array<ArrayBuffer> {
  const index = {
    version: 1,
    packs: [
      {
        id: 'summer',
        label: 'Summer',
        directory: 'summer',
        items: [{ id: 'red', label: 'Red', kind: 'texture', material: 'knit', file: 'red.png' }],
        files: { 'red.png': { bytes: RED.length } },
        ...pack,
      },
    ],
  }
  // The spread comes last, so a file under an existing name replaces it: with null for
  // `packs/summer/red.png` the picture is dropped, while the index still promises its 29 bytes.
  const all = { 'packs/index.json': strToU8(JSON.stringify(index)), 'packs/summer/red.png': RED, ...files }
  const entries = Object.entries(all).flatMap(([name, bytes]) => (bytes ? [[name, bytes]] : []))
  return zipSync(Object.fromEntries(entries), { level: 1 }) as Uint8Array<ArrayBuffer>
}

/**
 * The service reads the character from the query of the referer, so each request poses as a window
 * that shows one.
 */
const ask = (path: string, options: RequestInit = {}, character = 'sarah') =>
  fetch(host.origin + SERVICE + path, {
    ...options,
    headers: { referer: `${host.origin}/desktop/?character=${character}`, ...options.headers },
  })

async function upload(bytes: Uint8Array<ArrayBuffer>, headers = {}) {
  const body = new FormData()
  body.set('archive', new File([bytes], 'summer.pnlook'))
  const response = await ask('/import', { method: 'POST', body, headers })
  return { status: response.status, ...((await response.json().catch(() => ({}))) as object) }
}

async function packs(character?: string) {
  const { baseURL, packs: listed } = await (await ask('', {}, character)).json()
  return listed.map((pack: { id: string; directory: string }) => ({
    id: pack.id,
    at: `${baseURL}${pack.directory}/`,
  }))
}

async function steps(): Promise<object[]> {
  const body = JSON.stringify({ url: 'https://packs.example/summer.zip' })
  const response = await ask('/download', { method: 'POST', body })
  // Each step ends in a newline; without the trim the last piece would be empty and fail to parse.
  return (await response.text())
    .trim()
    .split('\n')
    .map((line) => JSON.parse(line))
}

it('installs a pack for the character of the window, replaces it and removes it', async () => {
  expect(await upload(archive())).toEqual({ status: 200, installed: 'Summer' })
  expect(await upload(archive())).toEqual({ status: 200, installed: 'Summer' })
  expect(await packs('puppy')).toEqual([])
  const [{ id, at }] = await packs()
  expect(await (await fetch(`${host.origin}${at}red.png`)).text()).toBe('a red picture, as good as any')
  // One is `index.json`, the other the pack's folder: that of the first upload must be gone once
  // the second has replaced it.
  expect(await readdir(join(data, 'appearance/sarah'))).toHaveLength(2)

  expect((await ask(`/${id}`, { method: 'DELETE' })).status).toBe(200)
  expect((await ask(`/${id}`, { method: 'DELETE' })).status).toBe(404)
  expect(await packs()).toEqual([])
  expect(await readdir(join(data, 'appearance/sarah'))).toEqual(['index.json'])
})

it('keeps the packs that she came with, also after one of the same name', async () => {
  const own = {
    version: 1,
    packs: [{ id: 'summer', label: 'Her own', directory: 'summer', items: [], files: {} }],
  }
  await mkdir(join(data, 'sarah'))
  await writeFile(join(data, 'sarah/info.json'), JSON.stringify({ appearance: 'packs.json' }))
  await writeFile(join(data, 'sarah/packs.json'), JSON.stringify(own))
  const [before] = await packs()
  await upload(archive())
  expect(await packs()).not.toEqual([before])
  // The first removal takes the uploaded pack; the second finds only the one she came with, which
  // can't be removed.
  expect((await ask('/summer', { method: 'DELETE' })).status).toBe(200)
  expect((await ask('/summer', { method: 'DELETE' })).status).toBe(404)
  expect(await packs()).toEqual([before])
})

/**
 * Says of its picture that it is small, and unpacks to far more than any file may have. Made before the
 * host starts: on a busy machine it takes longer than the host keeps a quiet connection.
 */
const BOMB = bomb()

function bomb(): Uint8Array<ArrayBuffer> {
  const zipped = archive({ 'packs/summer/red.png': new Uint8Array(65 * 1024 * 1024) })
  const view = new DataView(zipped.buffer, zipped.byteOffset)
  for (let at = 0; at < zipped.length - 4; at++) {
    const signature = view.getUint32(at, true)
    // In a zip the unpacked size stands 22 bytes into a file's local header and 24 bytes into its
    // entry in the central directory. Both have to tell the same lie.
    const size = signature === 0x04034b50 ? at + 22 : signature === 0x02014b50 ? at + 24 : 0
    // Comparing with the true size leaves the headers of the index alone: only the picture's
    // 68157440 becomes 29.
    if (size && view.getUint32(size, true) === 65 * 1024 * 1024) view.setUint32(size, RED.length, true)
  }
  return zipped
}

function damaged(): Uint8Array<ArrayBuffer> {
  const zipped = zipSync({ 'index.json': strToU8(' '.repeat(20)) }, { level: 0 }) as Uint8Array<ArrayBuffer>
  // The local header takes 30 bytes and the name 10, so the stored text starts at 40 and this is
  // its sixth space, turned into an exclamation mark. The length still fits, the checksum no
  // longer does.
  zipped[45] ^= 1
  return zipped
}

describe('an archive that is refused', () => {
  it.each([
    [
      'reaches out',
      () => archive({ '../evil.png': RED }),
      'The archive reaches out of its own folder: ../evil.png',
    ],
    ['unpacks without end', () => BOMB, 'packs/summer/red.png is broken.'],
    [
      'is cut in half',
      () => archive().slice(0, archive().length / 2),
      'The archive is broken or incomplete.',
    ],
    ['is damaged', damaged, 'index.json is broken.'],
    ['is no archive', () => strToU8('hello'), 'The archive is broken or incomplete.'],
    [
      'is none of packs',
      () => archive({ 'packs/index.json': null }),
      'This is no appearance pack: it has no index.json.',
    ],
    [
      'lacks a file',
      () => archive({ 'packs/summer/red.png': null }),
      'packs/summer/red.png is missing or has another size than the pack says.',
    ],
    ['names a folder outside', () => archive({}, { directory: '../..' }), 'Invalid appearance pack.'],
    [
      'names a file outside',
      () => archive({}, { files: { '../red.png': { bytes: 1 } } }),
      'Invalid appearance resource.',
    ],
  ])('%s: says so, and changes nothing', async (_, made, detail) => {
    // A good pack goes in first, so that the comparison also shows that a refused one neither
    // replaces it nor leaves files behind.
    await upload(archive())
    const before = [await packs(), await readdir(data, { recursive: true })]
    expect(await upload(made() as Uint8Array<ArrayBuffer>)).toEqual({ status: 422, detail })
    expect([await packs(), await readdir(data, { recursive: true })]).toEqual(before)
  })
})

it('installs nothing that another site sends', async () => {
  // The referer is still the host's own, so the origin header alone earns the 403.
  expect(await upload(archive(), { origin: 'https://elsewhere.example' })).toMatchObject({ status: 403 })
  expect(await packs()).toEqual([])
})

it('tells how a download goes, and what became of it', async () => {
  const bytes = archive()
  link.answer = () => new Response(bytes, { headers: { 'content-length': String(bytes.length) } })
  // The service reports progress every 256 KiB and once more at the end. This archive is far
  // smaller, so only the final count appears.
  expect(await steps()).toEqual([
    { received: bytes.length, total: bytes.length },
    { status: 'Verifying and installing…' },
    { installed: 'Summer' },
  ])
  link.answer = () => new Response(null, { status: 410 })
  expect(await steps()).toEqual([{ error: 'The link answered 410.' }])
  expect(await packs()).toHaveLength(1)
})

it('starts with a torn list of packs, and keeps all that it may have named', async () => {
  await upload(archive())
  const [pack] = await packs()
  const folder = join(data, 'appearance', 'sarah')
  await writeFile(join(folder, 'index.json'), '{"version":1,"pa')
  await host.close()
  // The second start shows that the first hasn't written or swept away anything that would lose
  // the folder later. Its host is left open for `afterEach` to close.
  for (let starts = 0; starts < 2; starts++) {
    host = await startHost({ port: 0, data, characters: data, fetch: async () => link.answer() })
    expect(await packs()).toEqual([])
    if (starts === 0) await host.close()
  }
  // `at` ends in a slash, so the last piece is empty and the one before it is the pack's folder.
  expect(await readdir(folder)).toContain(pack.at.split('/').at(-2))
})
