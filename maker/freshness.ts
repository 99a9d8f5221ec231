import { createHash } from 'node:crypto'
import { access, readFile } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import { fileURLToPath } from 'node:url'

const LOCK = join(dirname(fileURLToPath(import.meta.url)), '..', 'package-lock.json')
const LOCAL_IMPORT = /\bfrom '(\.[^']+)'/g

/**
 * A key over everything that a module's output depends on: its own text, that of every local module it imports,
 * directly or not, and the versions of the packages.
 */
export async function makingKey(module: string): Promise<string> {
  const texts = new Map<string, string>()
  const waiting = [module, LOCK]
  for (const file of waiting) {
    if (texts.has(file)) continue
    const text = await readFile(file, 'utf8')
    texts.set(file, text)
    if (!file.endsWith('.ts')) continue
    for (const [, path] of text.matchAll(LOCAL_IMPORT))
      waiting.push(
        join(
          dirname(file),
          path!.replace(/(\.(ts|json))?$/, (end) => end || '.ts'),
        ),
      )
  }
  const hash = createHash('sha256')
  for (const text of texts.values()) hash.update(text).update('\0')
  return hash.digest('hex')
}

/** Whether any of the files is gone from the folder. */
export async function missingFiles(folder: string, files: readonly string[]): Promise<boolean> {
  const found = await Promise.all(
    files.map((file) =>
      access(join(folder, file)).then(
        () => true,
        () => false,
      ),
    ),
  )
  return found.includes(false)
}
