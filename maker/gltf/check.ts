import { validateBytes } from 'gltf-validator'
import type { MadeFile } from '../recipe'

/**
 * Refuses a glTF document that breaks a rule of the format, and says which.
 * @param elsewhere Files that it may ask for though another part of the recipe makes them.
 */
export async function checkModel(
  path: string,
  files: readonly MadeFile[],
  elsewhere: readonly string[],
): Promise<void> {
  const bytesOf = (wanted: string) => {
    if (elsewhere.includes(wanted)) return new Uint8Array()
    const file = files.find((other) => other.path === wanted)
    if (!file) throw new Error(`${path} asks for ${wanted}, which was not made`)
    return file.bytes
  }
  const { issues } = await validateBytes(bytesOf(path), {
    externalResourceFunction: async (uri) => bytesOf(decodeURIComponent(uri)),
  })
  const errors = issues.messages.filter(({ severity }) => severity === 0)
  if (!errors.length) return
  const list = errors.slice(0, 10).map(({ pointer, message }) => `  ${pointer ?? ''} ${message}`)
  throw new Error(`${path} breaks the rules of glTF ${issues.numErrors} times:\n${list.join('\n')}`)
}
