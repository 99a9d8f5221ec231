import { startHost } from './host'

const port = Number(process.env.PORT ?? 4000)
const host = await startHost({ port })
console.log(`The phone is at ${host.origin}/, the desktop at ${host.origin}/desktop/`)
