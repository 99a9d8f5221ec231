import { beforeEach, expect, it, vi } from 'vitest'
import { herBody } from '../../test/fixtures/her-body'
import { bodyCommand } from './body-command'
import type { Page } from './page'

let her: ReturnType<typeof herBody>
let page: Page
beforeEach(() => {
  vi.useFakeTimers()
  her = herBody()
  const studios = { route: her.route, reading: Promise.resolve(), tellMenus() {} }
  page = { avatar: her.avatar, studios } as unknown as Page
  return () => vi.useRealTimers()
})

it('takes requests in the order in which they came, however long the first one is read', async () => {
  her.loading = 100
  her.decide = async () => {
    await her.stylist.host.sleep(1000)
    return null
  }
  const first = bodyCommand(page, 'look', 'maybe something that you like')
  const second = bodyCommand(page, 'look', 'put on a red dress')
  await vi.runAllTimersAsync()
  expect(await first).toMatchObject({ ok: false, text: 'Not done: cancelled' })
  expect((await second).text).toMatch(/^Done: .*red .*dress/i)
  expect(her.worn).toHaveLength(1)
})
