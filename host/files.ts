import { createReadStream, type Stats } from 'node:fs'
import { readFile, stat } from 'node:fs/promises'
import type { ServerResponse } from 'node:http'
import { extname, join, relative } from 'node:path'
import { promisify } from 'node:util'
import { brotliCompress, constants } from 'node:zlib'

const SCRIPT = 'text/javascript; charset=utf-8'

const TYPES = new Map([
  // The page's script has no ending; a browser runs it only under a JavaScript type.
  ['', SCRIPT],
  ['.html', 'text/html; charset=utf-8'],
  ['.js', SCRIPT],
  ['.mjs', SCRIPT],
  ['.css', 'text/css; charset=utf-8'],
  ['.json', 'application/json'],
  ['.gltf', 'model/gltf+json'],
  ['.glb', 'model/gltf-binary'],
  ['.wasm', 'application/wasm'],
  ['.png', 'image/png'],
  ['.webp', 'image/webp'],
  ['.svg', 'image/svg+xml'],
  ['.ktx2', 'image/ktx2'],
])

/** Whatever is packed already gains nothing. */
const PACKED = new Set(['.png', '.webp', '.ktx2'])
/** Takes a megabyte in a fifth of a second; the levels above save a fiftieth more and take twice as long. */
const EFFORT = { params: { [constants.BROTLI_PARAM_QUALITY]: 5 } }
const compress = promisify(brotliCompress)

/** Whether a file gains nothing from being compressed. */
export const isPacked = (file: string): boolean => PACKED.has(extname(file))

/** Where the build leaves a file compressed as small as it gets. */
export const packedCopy = (file: string): string => join('dist/packed', `${relative('.', file)}.br`)

/** A file whose name changes with its content never has to be asked for again. */
const NAMED_BY_CONTENT = /\/(parts|assets)\/[^/]+-[-\w]{8}\.\w+$/

/** Compressed files by path, as long as the file on the disk is the same one. */
const compressed = new Map<string, { tag: string; body: Promise<Buffer> }>()

/** Answers with a file: compressed where that pays, and with nothing when the browser still has it. */
export async function sendFile(response: ServerResponse, file: string): Promise<void> {
  const found = await stat(file).catch(() => undefined)
  if (!found?.isFile()) {
    response.writeHead(404).end()
    return
  }
  const { headers } = response.req
  const ending = extname(file)
  const packs = !isPacked(file) && /\bbr\b/.test(String(headers['accept-encoding']))
  const tag = `"${found.size.toString(36)}-${found.mtimeMs.toString(36)}${packs ? '-br' : ''}"`
  response.setHeader('etag', tag)
  response.setHeader('vary', 'accept-encoding')
  response.setHeader(
    'cache-control',
    NAMED_BY_CONTENT.test(file) ? 'max-age=31536000, immutable' : 'no-cache',
  )
  if (headers['if-none-match'] === tag) {
    response.writeHead(304).end()
    return
  }
  response.setHeader('content-type', TYPES.get(ending) ?? 'application/octet-stream')
  if (packs) await sendCompressed(response, file, found, tag)
  else sendPlain(response, file, found)
}

async function sendCompressed(
  response: ServerResponse,
  file: string,
  { mtimeMs }: Stats,
  tag: string,
): Promise<void> {
  let kept = compressed.get(file)
  if (kept?.tag !== tag) {
    const copy = packedCopy(file)
    const isMade = await stat(copy).then(
      (made) => made.mtimeMs >= mtimeMs,
      () => false,
    )
    kept = {
      tag,
      body: isMade ? readFile(copy) : readFile(file).then((content) => compress(content, EFFORT)),
    }
    compressed.set(file, kept)
    kept.body.catch(() => compressed.delete(file))
  }
  const body = await kept.body
  response.writeHead(200, { 'content-encoding': 'br', 'content-length': body.length }).end(body)
}

function sendPlain(response: ServerResponse, file: string, { size }: Stats): void {
  response.writeHead(200, { 'content-length': size })
  createReadStream(file)
    .on('error', () => response.destroy())
    .pipe(response)
}
