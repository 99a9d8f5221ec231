import { expect, it, vi } from 'vitest'
import { herBody } from '../../test/fixtures/her-body'
import { bodyCommand } from './body-command'
import type { Page } from './page'

it('takes requests in the order in which they came, however long the first one is read', async () => {
  vi.useFakeTimers()
  const her = herBody()
  her.decide = async () => {
    await her.stylist.host.sleep(1000)
    return null
  }
  const { route } = her
  const page = {
    avatar: her.avatar,
    studios: { route, reading: Promise.resolve(), tellMenus() {} },
  } as unknown as Page
  const first = bodyCommand(page, 'look', 'maybe something that you like')
  const second = bodyCommand(page, 'look', 'put on a red dress')
  await vi.runAllTimersAsync()
  vi.useRealTimers()
  expect(await first).toMatchObject({ ok: false, text: 'Not done: cancelled' })
  expect((await second).text).toMatch(/^Done: .*red .*dress/i)
  expect(her.worn).toHaveLength(1)
})
