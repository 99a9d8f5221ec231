import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll, describe, expect, it } from 'vitest'
import { type Host, startHost } from '../host/host'
import { hasWebKit, WebKit } from './browser/webkit'

/** All of it takes half a minute where nothing else runs. */
const PATIENCE = 400_000 // ms

/** The phone takes seconds longer for whatever takes it time: the engine lets no sound begin so long after a tap. */
const SLOW = `
  window.usual = window.setTimeout
  window.setTimeout = (act, ms = 0, ...rest) => usual(act, ms < 1000 ? ms : ms + 4500, ...rest)`
const QUICK = 'window.setTimeout = window.usual'

/** Gives the first message from her page of which this is true. */
const heard = (test: string) => `return frames[0].hostMessages.find((message) => ${test})`
/** Whether so many of her replies are written, and were heard by her mouth. */
const replied = (count: number) => `
  const voices = frames[0].hostMessages.filter(({ status }) => status === 'lip sync output received')
  return document.querySelectorAll('.hers').length === ${count} && voices.length === ${count}`

describe.skipIf(!hasWebKit())('in the engine of phones that know no other', () => {
  let data: string
  let host: Host
  let webkit: WebKit
  beforeAll(async () => {
    data = await mkdtemp(join(tmpdir(), 'phone-'))
    const { STAGE_OUT: page, PHONE_OUT: phone } = process.env
    host = await startHost({ port: 0, data, page, phone })
    webkit = await WebKit.open()
  }, PATIENCE)
  afterAll(async () => {
    await webkit?.close()
    await host.close()
    await rm(data, { recursive: true, force: true, maxRetries: 5 })
  })

  it.each(['puppy', 'sarah'])(
    '%s comes, waves when asked, and speaks again after a slow answer',
    async (character) => {
      await webkit.goto(`${host.origin}/?character=${character}&frames`)
      // The address may count as reached before its page is there.
      await webkit.until('return frames[0].puppy')
      const { clips } = await webkit.until<{ clips: string[] }>(heard(`message.type === 'ready'`))
      expect(clips).toContain('wave')
      await webkit.run(SLOW)
      await webkit.type('#line', 'please wave hello')
      await webkit.until(heard(`message.type === 'finished' && message.id === 'wave'`))
      await webkit.until(replied(1))
      await webkit.run(QUICK)
      await webkit.type('#line', 'how are you?')
      await webkit.until(replied(2))
      await webkit.until(heard(`message.status === 'lip sync visemes received'`))
      await webkit.until(heard(`Object.keys(message.visemes ?? {}).length > 0`))
    },
    PATIENCE,
  )
})
