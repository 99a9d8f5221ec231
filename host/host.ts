import { existsSync } from 'node:fs'
import { readFile } from 'node:fs/promises'
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http'
import type { AddressInfo } from 'node:net'
import { join } from 'node:path'
import type { QuestionBody } from '../src/companion/question'
import { readAddress } from '../src/page/address'
import { isRecord } from '../src/skeleton/record'
import { type Situation, think } from './agent/agent'
import { AppearanceShelf } from './appearance'
import { AppearanceService } from './appearance-service'
import { decide, type ServicePace } from './decision-service'
import { sendFile } from './files'
import { askedOfPose, compose, type HowSheIs, type PoseWish } from './poses/compose'
import { preloads } from './preloads'
import { openStores, type Stores } from './stores'
import { speak } from './voice'
import { typedWords } from './words'

export interface HostOptions {
  /** 0 takes any free port. */
  port: number
  /** Where the stores are kept across restarts. */
  data?: string
  /** The built stage page. */
  page?: string
  /** The character folders. */
  characters?: string
  /** The phone's built screen. */
  phone?: string
  /** The desktop's built screen. */
  desktop?: string
  /** How links are fetched. */
  fetch?: typeof fetch
}

export interface Host {
  origin: string
  close(): Promise<void>
}

/** One part of an address may be a plain file name and nothing that climbs out of its folder. */
const PART = /^(?!\.)[-\w.]+$/

/** The longest body of a call, in bytes. A photo is the largest thing that the page stores. */
const LONGEST = Object.freeze({ store: 32 * 1024 * 1024, question: 1024 * 1024 })
/** What a user may write at once, as their field has it, and what she says to it, in characters. */
const LONGEST_TEXT = Object.freeze({ line: 400, reply: 4000 })

/**
 * Stands in for the phone app: one local origin that serves the stage page, the characters
 * and the phone's own screen, and keeps the app's stores.
 */
export async function startHost(options: HostOptions): Promise<Host> {
  const data = options.data ?? 'host/data'
  const stores = await openStores(data)
  const folders = {
    photos: join(data, 'photos'),
    page: options.page ?? 'dist/page',
    characters: options.characters ?? 'character',
    phone: options.phone ?? 'dist/phone',
    desktop: options.desktop ?? 'dist/desktop',
  }
  const shelf = new AppearanceShelf(join(data, 'appearance'), folders.characters)
  const appearance = await AppearanceService.open(shelf, options.fetch ?? fetch, sendFile)
  const serve = async (request: IncomingMessage, response: ServerResponse) => {
    if (!URL.canParse(request.url ?? '/', 'http://localhost')) return refuse(response, 400)
    if (!isOwn(request)) return refuse(response, 403)
    if (!(await appearance.answer(request, response))) await answer(request, response, folders, stores)
  }
  const server = createServer((request, response) => {
    serve(request, response).catch((error: unknown) => {
      const isMalformed = error instanceof URIError
      if (!response.headersSent) response.writeHead(isMalformed ? 400 : 500)
      response.end()
      if (!isMalformed) console.error(error)
    })
  })
  await new Promise<void>((resolve, reject) => {
    server.once('error', reject)
    server.listen(options.port, '127.0.0.1', resolve)
  })
  const { port } = server.address() as AddressInfo
  return {
    origin: `http://localhost:${port}`,
    close: () =>
      new Promise((resolve) => {
        server.close(() => resolve())
        server.closeAllConnections()
      }),
  }
}

const LOCAL = /^(localhost|127\.0\.0\.1|\[::1\])(:\d+)?$/

/**
 * Whether a page of this host asks. Any other site that the user has open could change things here as well, and one
 * whose name leads here for a moment could read all that is kept.
 */
function isOwn({ method, headers: { host = '', origin } }: IncomingMessage): boolean {
  return LOCAL.test(host) && (method === 'GET' || origin === undefined || origin === `http://${host}`)
}

type Folders = Record<'page' | 'characters' | 'phone' | 'desktop' | 'photos', string>

async function answer(request: IncomingMessage, response: ServerResponse, folders: Folders, stores: Stores) {
  const { pathname, search } = new URL(request.url ?? '/', 'http://localhost')
  if (pathname === '/host/words') return sendJson(response, typedWords())
  if (request.method === 'POST') {
    const call = await readCall(request, pathname === '/host/store' ? LONGEST.store : LONGEST.question)
    if (!call) return refuse(response, 400)
    if (pathname === '/host/store') {
      const reply = await stores.answer(call)
      return reply ? sendJson(response, reply) : refuse(response, 400)
    }
    if (pathname === '/host/instinct') {
      const { kind, body, pace } = call
      if (!isRecord(body) || !isRecord(body.questions)) return refuse(response, 400)
      const question = body as unknown as QuestionBody
      return sendJson(response, await decide(String(kind), question, pace as ServicePace))
    }
    if (pathname === '/host/agent') {
      const { line, situation } = call
      if (!isLine(line) || !isSituation(situation)) return refuse(response, 400)
      return sendJson(response, await think(line, situation))
    }
    if (pathname === '/host/pose') {
      const { prompt, last } = call
      if (!isLine(prompt) || !isRecord(call.current ?? {})) return refuse(response, 400)
      if (typeof last === 'string')
        return sendJson(response, await askedOfPose(prompt, call as unknown as HowSheIs, last))
      return sendJson(response, await compose(call as unknown as PoseWish))
    }
    if (pathname === '/host/voice') {
      const { text } = call
      if (typeof text !== 'string' || text.length > LONGEST_TEXT.reply) return refuse(response, 400)
      return sendSpeech(response, text)
    }
    return refuse(response, 404)
  }
  const parts = decodeURI(pathname).slice(1).split('/') // Throws for one that can't be read.
  const folderAsked = parts.at(-1) === ''
  if (folderAsked) parts.pop()
  if (!parts.every((part) => PART.test(part))) return refuse(response, 404)
  const [area, ...rest] = parts
  if (area === 'page' && folderAsked && rest.length === 0) return sendStage(response, folders, search)
  if (area === 'info' && rest.length === 1) return sendRecord(response, folders, rest[0])
  const file = fileFor(area, rest, folders)
  return file ? sendFile(response, file) : refuse(response, 404)
}

function fileFor(area: string | undefined, rest: string[], folders: Folders): string | undefined {
  switch (area) {
    case undefined:
      return join(folders.phone, 'index.html')
    case 'page':
      return join(folders.page, ...rest)
    case 'desktop':
      return join(folders.desktop, ...(rest.length > 0 ? rest : ['index.html']))
    case 'character':
      return join(folders.characters, ...rest)
    case 'photos':
      return join(folders.photos, ...rest)
    case 'default-appearance.json':
      return 'host/default-appearance.json'
    case 'vendor':
      return join(folders.page, 'vendor', ...rest)
    case 'host':
      return rest.length === 1 && rest[0] === 'bridge.js' ? 'host/bridge.js' : undefined
    default:
      return join(folders.phone, area, ...rest)
  }
}

/** What is known of a downloaded character. One that came with the app has no such record, and that is no failure. */
async function sendRecord(response: ServerResponse, { characters }: Folders, name: string) {
  const folder = join(characters, name.replace(/\.json$/, ''))
  const [record, manifest] = ['info.json', 'manifest.json'].map((file) => join(folder, file))
  if (existsSync(record) || !existsSync(manifest)) return sendFile(response, record)
  response.writeHead(204).end()
}

/** A web view puts the message handlers in place before the page's own script; here a script ahead of it does. */
async function sendStage(response: ServerResponse, { page, characters }: Folders, search: string) {
  const document = await readFile(join(page, 'index.html'), 'utf8')
  response.writeHead(200, {
    'content-type': 'text/html; charset=utf-8',
    'cache-control': 'no-cache',
    link: await preloads(document, characters, readAddress(search)),
  })
  response.end(document.replace('<script ', '<script src="/host/bridge.js"></script>\n    <script '))
}

const isLine = (text: unknown): text is string => typeof text === 'string' && text.length <= LONGEST_TEXT.line

const LISTS = ['clips', 'poses', 'outfits', 'props', 'accessories', 'expressions', 'lighting', 'textures']

function isSituation(value: unknown): value is Situation {
  if (!isRecord(value) || typeof value.name !== 'string' || !Array.isArray(value.thoughts)) return false
  const { menu, thoughts } = value
  const isMenu = isRecord(menu) && isRecord(menu.studio) && LISTS.every((name) => Array.isArray(menu[name]))
  const isThought = (one: unknown) => isRecord(one) && Array.isArray(one.deeds) && Array.isArray(one.offers)
  return (menu === null || isMenu) && thoughts.every(isThought)
}

/** The record that a call sends; nothing when it sends none, or more bytes than it may. */
async function readCall(
  request: IncomingMessage,
  most: number,
): Promise<Record<string, unknown> | undefined> {
  const chunks: Buffer[] = []
  let size = 0
  for await (const chunk of request as AsyncIterable<Buffer>) {
    size += chunk.length
    if (size > most) return undefined
    chunks.push(chunk)
  }
  try {
    const call: unknown = JSON.parse(Buffer.concat(chunks).toString('utf8'))
    return isRecord(call) ? call : undefined
  } catch {
    return undefined
  }
}

async function sendSpeech(response: ServerResponse, text: string) {
  const samples = await speak(text)
  response.writeHead(200, { 'content-type': 'application/octet-stream', 'content-length': samples.length })
  response.end(samples)
}

function sendJson(response: ServerResponse, value: unknown) {
  response.writeHead(200, { 'content-type': 'application/json', 'cache-control': 'no-store' })
  response.end(JSON.stringify(value))
}

function refuse(response: ServerResponse, status: number) {
  response.writeHead(status)
  response.end()
}
