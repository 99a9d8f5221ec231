import { mkdir, writeFile } from 'node:fs/promises'
import { dirname, join } from 'node:path'

/** Writes files into a folder that need not be there yet; paths are inside it. */
export async function writeFiles(
  folder: string,
  files: Iterable<{ readonly path: string; readonly bytes: Uint8Array | string }>,
): Promise<void> {
  for (const { path, bytes } of files) {
    const file = join(folder, path)
    await mkdir(dirname(file), { recursive: true })
    await writeFile(file, bytes)
  }
}
