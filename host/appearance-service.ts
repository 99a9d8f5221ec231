import type { IncomingMessage, ServerResponse } from 'node:http'
import { Readable } from 'node:stream'
import type { AppearanceShelf } from './appearance'
import { Refusal } from './archive'

const ADDRESS = '/api/avatar/appearance'
const SLUG = /^[a-z0-9_-]{1,40}$/
const LARGEST_UPLOAD = 257 * 1024 * 1024 // bytes; an archive of the largest size, with the form around it
const LAST_WORD = 300 // ms
const TOLD_EVERY = 256 * 1024 // bytes
const FAILED = 'The pack could not be installed.'

type SendFile = (response: ServerResponse, file: string) => Promise<void>

/** The desktop's service for appearance packs. Each window has the packs of the character it shows. */
export class AppearanceService {
  private constructor(
    private readonly shelf: AppearanceShelf,
    private readonly request: typeof fetch,
    private readonly sendFile: SendFile,
  ) {}

  /** `request` fetches links, `sendFile` answers with a file. */
  static async open(
    shelf: AppearanceShelf,
    request: typeof fetch,
    sendFile: SendFile,
  ): Promise<AppearanceService> {
    await shelf.sweep()
    return new AppearanceService(shelf, request, sendFile)
  }

  /** Answers a request for packs, and false for any other. */
  async answer(request: IncomingMessage, response: ServerResponse): Promise<boolean> {
    const { pathname } = new URL(request.url ?? '/', 'http://localhost')
    if (pathname !== ADDRESS && !pathname.startsWith(`${ADDRESS}/`)) return false
    const [first = '', ...rest] = pathname.slice(ADDRESS.length + 1).split('/')
    const slug = characterOf(request)
    if (request.method === 'GET') {
      if (!first) return send(response, 200, await this.shelf.index(slug, `${ADDRESS}/${slug}/`))
      const [directory = '', name = ''] = rest
      const file = SLUG.test(first) && (await this.shelf.file(first, directory, name))
      if (!file) return send(response, 404)
      await this.sendFile(response, file)
      return true
    }
    if (request.method === 'DELETE') {
      const removed = await this.shelf.remove(slug, decodeURIComponent(first))
      return send(response, removed ? 200 : 404, {})
    }
    if (request.method === 'POST' && first === 'import') return this.import(slug, request, response)
    if (request.method === 'POST' && first === 'download') return this.download(slug, request, response)
    return send(response, 404)
  }

  private async import(slug: string, request: IncomingMessage, response: ServerResponse): Promise<true> {
    if (Number(request.headers['content-length']) > LARGEST_UPLOAD) {
      // A browser that is still sending reads its answer only once it can send no more.
      response.on('finish', () => setTimeout(() => request.destroy(), LAST_WORD))
      response.setHeader('connection', 'close')
      return send(response, 413, { detail: 'The archive is too large.' })
    }
    try {
      const form = await new Response(Readable.toWeb(Readable.from(upload(request))) as ReadableStream, {
        headers: { 'content-type': request.headers['content-type'] ?? '' },
      }).formData()
      const archive = form.get('archive')
      if (!(archive instanceof Blob)) throw new Refusal('There is no archive.')
      const installed = await this.shelf.install(slug, chunksOf(archive.stream()))
      return send(response, 200, { installed })
    } catch (error) {
      return send(response, 422, { detail: reasonOf(error) })
    }
  }

  /** Answers with a line for each step, until the pack is installed or the window goes away. */
  private async download(slug: string, request: IncomingMessage, response: ServerResponse): Promise<true> {
    const address = linkOf(await bodyOf(request))
    if (!address) return send(response, 400)
    response.writeHead(200, { 'content-type': 'application/x-ndjson', 'cache-control': 'no-store' })
    const tell = (step: object) => response.write(`${JSON.stringify(step)}\n`)
    const gone = new AbortController()
    response.on('close', () => gone.abort())
    try {
      const found = await this.request(address, { signal: gone.signal })
      if (!found.ok || !found.body) throw new Refusal(`The link answered ${found.status}.`)
      if (found.url && new URL(found.url).protocol !== 'https:') throw new Refusal('The link is not secure.')
      const total = Number(found.headers.get('content-length')) || undefined
      const installed = await this.shelf.install(slug, counted(found.body, total, tell))
      tell({ installed })
    } catch (error) {
      tell({ error: reasonOf(error) })
    }
    response.end()
    return true
  }
}

/** The address of the window that asks names its character, as it does for the page's own start. */
function characterOf({ headers }: IncomingMessage): string {
  const window = URL.canParse(headers.referer ?? '') ? new URL(headers.referer!) : null
  const slug = window?.searchParams.get('character') ?? 'puppy'
  return SLUG.test(slug) ? slug : 'puppy'
}

async function* upload(request: IncomingMessage): AsyncGenerator<Buffer> {
  let bytes = 0
  for await (const chunk of request as AsyncIterable<Buffer>) {
    bytes += chunk.length
    if (bytes > LARGEST_UPLOAD) throw new Refusal('The archive is too large.')
    yield chunk
  }
}

async function* counted(
  body: ReadableStream<Uint8Array>,
  total: number | undefined,
  tell: (step: object) => void,
): AsyncGenerator<Uint8Array> {
  let received = 0
  let told = 0
  for await (const chunk of chunksOf(body)) {
    received += chunk.length
    if (received - told >= TOLD_EVERY) {
      told = received
      tell({ received, total })
    }
    yield chunk
  }
  tell({ received, total })
  tell({ status: 'Verifying and installing…' })
}

const chunksOf = (stream: ReadableStream<Uint8Array>) => stream as unknown as AsyncIterable<Uint8Array>

/** A request's body as text, or nothing for one that is longer than any link. */
async function bodyOf(request: IncomingMessage): Promise<string> {
  let text = ''
  for await (const chunk of request) if (text.length < 10_000) text += chunk
  return text
}

/** The link of a download's request. It must be secure, and carry no name or password. */
function linkOf(body: string): string | null {
  try {
    const { url } = JSON.parse(body) as { url?: unknown }
    const { protocol, username, password, href } = new URL(String(url))
    return protocol === 'https:' && !username && !password ? href : null
  } catch {
    return null
  }
}

function reasonOf(error: unknown): string {
  if (error instanceof Refusal) return error.message
  if (!(error instanceof Error && error.name === 'AbortError')) console.error(error)
  return FAILED
}

function send(response: ServerResponse, status: number, value?: object): true {
  response.writeHead(status, { 'content-type': 'application/json', 'cache-control': 'no-store' })
  response.end(value && JSON.stringify(value))
  return true
}
