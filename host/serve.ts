import { startHost } from './host'
import { readMeanings } from './mind/meaning'
import { wantsOf } from './mind/wants'
import { TakenFolder, takeFolder } from './taken-folder'
import { typedWords } from './words'

const port = Number(process.env.PORT ?? 4000)
/** What the user keeps. */
const DATA = 'host/data'
try {
  await takeFolder(DATA)
  // What her mind has learned, and the model of meanings, take some seconds to load, during which nobody else is served.
  await Promise.all([wantsOf('hello'), readMeanings(['hello'])])
  typedWords()
  const host = await startHost({ port, data: DATA })
  console.log(`The phone is at ${host.origin}/, the desktop at ${host.origin}/desktop/`)
} catch (error) {
  console.error(reasonOf(error))
  process.exit(1)
}

/** What whoever starts it can do about it. Throws anything else. */
function reasonOf(error: unknown): string {
  if (error instanceof TakenFolder) return error.message
  if ((error as NodeJS.ErrnoException).code !== 'EADDRINUSE') throw error
  return `Port ${port} is taken: choose another one, as in PORT=${port + 1} npm start`
}
