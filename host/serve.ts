import { startHost } from './host'
import { readMeanings } from './mind/meaning'
import { wantsOf } from './mind/wants'
import { typedWords } from './words'

const port = Number(process.env.PORT ?? 4000)
// What her mind has learned, and the model of meanings, take some seconds to load, during which nobody else is served.
await Promise.all([wantsOf('hello'), readMeanings(['hello'])])
typedWords()
try {
  const host = await startHost({ port })
  console.log(`The phone is at ${host.origin}/, the desktop at ${host.origin}/desktop/`)
} catch (error) {
  if ((error as NodeJS.ErrnoException).code !== 'EADDRINUSE') throw error
  console.error(`Port ${port} is taken: choose another one, as in PORT=${port + 1} npm start`)
  process.exit(1)
}
