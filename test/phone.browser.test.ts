/*
 * Uses the whole phone page the way its owner would: opens menus, picks choices, types lines,
 * calls and goes back. The Phone class presses the buttons of the outer page and reads the outcome
 * from the stage in its frame, so a test checks that what was pressed reached her. Opening a page
 * a second time stands for a restart, with the browser's storage left in place. Nothing here runs
 * on a clock the test moves itself, so results are awaited by polling with until().
 */
import { setTimeout as wait } from 'node:timers/promises'
import type { Frame, Page } from 'playwright-core'
import { afterAll, beforeAll, describe, expect, it } from 'vitest'
import { slotName } from '../host/phone/menus'
import type { CaptionRow } from '../src/companion/caption-row'
import type { MenuCatalogue } from '../src/stage/menus'
import { unseenCharacter } from './browser/simulation'
import { Lab } from './browser/stage'

let lab: Lab
beforeAll(async () => {
  lab = await Lab.open()
})
afterAll(() => lab?.close())

/** The phone with her stage in it, driven by its buttons alone. */
class Phone {
  /**
   * Only open() makes one, and only after the phone says it is online, so a Phone in hand has a
   * stage to talk to.
   */
  private constructor(
    readonly page: Page,
    readonly stage: Frame,
  ) {}

  /**
   * Without a page it opens a new one with fresh storage. With one it loads the address again in
   * the same page, which keeps what was stored; the script added at first stays with the page, so
   * it isn't added twice.
   */
  static async open(character: string, page?: Page): Promise<Phone> {
    const phone = page ?? (await lab.newPage({ viewport: { width: 390, height: 700 } }))
    // Leaving at once could cut off the last thing the stage told the phone, and it would not be
    // stored.
    if (page) await allHeard(page)
    else await phone.addInitScript(await unseenCharacter())
    await phone.goto(`${lab.host.origin}/?character=${character}`)
    await until(() => phone.evaluate(() => document.getElementById('status')?.textContent === 'online'))
    // The main frame comes first and the stage second. A new Phone is returned after each load, so
    // callers should go on with that one.
    return new Phone(phone, phone.frames()[1])
  }

  catalogue(): Promise<MenuCatalogue> {
    return this.stage.evaluate(() => window.puppy.catalogue()!)
  }

  async click(selector: string): Promise<void> {
    // Clicks through the document rather than with the mouse, so it doesn't matter whether the
    // button is covered or out of view. A selector that finds nothing throws.
    await this.page.evaluate((wanted) => document.querySelector<HTMLElement>(wanted)!.click(), selector)
  }

  /** Presses a choice under a heading of a menu. Fails when it isn't there. */
  async choose(menu: string, heading: string, label: string): Promise<void> {
    await this.page.evaluate(
      ([wantedMenu, wantedHeading, wantedLabel]) => {
        // The text has to match in full. The error lists what was there instead.
        const named = (selector: string, text: string) => {
          const all = [...document.querySelectorAll<HTMLElement>(selector)]
          const found = all.find((element) => element.textContent === text)
          if (!found) throw new Error(`No "${text}" among ${all.map((one) => one.textContent)}`)
          return found
        }
        // The tab comes first, as it fills the sheet in which the heading is looked up.
        named('#tabs button', wantedMenu).click()
        const choices = named('#sheet-body h3', wantedHeading).nextElementSibling!
        // The id narrows the last search to the group under this heading, so the same label under
        // another heading can't be pressed by mistake.
        choices.id = 'asked'
        named('#asked button', wantedLabel).click()
      },
      [menu, heading, label] as const,
    )
  }

  async say(text: string): Promise<void> {
    await this.page.evaluate((line) => {
      const field = document.getElementById('line') as HTMLInputElement
      // Sends an input event for each letter, as typing does; setting the whole text at once would
      // send none.
      for (const letter of line) {
        field.value += letter
        field.dispatchEvent(new Event('input'))
      }
      // Unlike submit(), this raises the submit event that the page can listen for.
      field.form!.requestSubmit()
    }, text)
  }

  /** A slow machine may be through with a short clip before it is asked. */
  plays(clip: string): Promise<boolean> {
    return this.stage.evaluate((wanted) => {
      // A clip counts as played if it is running now or was reported as finished at any time
      // before.
      const isDone = window.hostMessages.some(({ type, id }) => type === 'finished' && id === wanted)
      return isDone || window.character.motion?.active?.id === wanted
    }, clip)
  }
}

/** The phone keeps what her page tells it. What was told last may still be on its way. */
async function allHeard(phone: Page): Promise<void> {
  await phone.frames()[1].evaluate(
    () =>
      new Promise<void>((heard) => {
        // Messages from one window to another arrive in the order they were sent. Once "last" is
        // here, so is everything the stage sent before it.
        window.parent.addEventListener('message', ({ data }) => data === 'last' && heard())
        window.parent.postMessage('last', location.origin)
      }),
  )
}

async function until(done: () => Promise<boolean>): Promise<void> {
  // Asks, then waits 50 ms, for up to a minute of real time. The condition should be harmless to
  // repeat.
  for (const end = Date.now() + 60_000; Date.now() < end; await wait(50)) if (await done()) return
  throw new Error('It never happened')
}

describe.each(['puppy', 'sarah'])('the phone with %s', (character) => {
  it('offers all that she has, and each choice is what she then wears or does', async () => {
    const phone = await Phone.open(character)
    const menu = await phone.catalogue()
    // The heading in the menu is the clip's category, so this also checks that each clip is filed
    // where the catalogue says.
    for (const { id, label, category } of menu.clips) {
      await phone.choose('Moves', category, label)
      await until(() => phone.plays(id))
    }
    // Each row gives the tab, the heading, the key under "current" that should change, and the
    // entries to try.
    const parts = [
      ['Poses', 'Her own', 'pose', menu.poses],
      ['Looks', 'Outfit', 'outfit', menu.outfits],
      ['Looks', 'Accessory', 'accessory', menu.accessories],
      ['Looks', 'In her hands', 'prop', menu.props],
      ['Looks', 'Expression', 'expression', menu.expressions],
      ['Looks', 'Light', 'lighting', menu.lighting],
    ] as const
    for (const [tab, heading, key, entries] of parts) {
      for (const { id, label } of entries) {
        await phone.choose(tab, heading, label)
        expect((await phone.catalogue()).current[key], `${heading}: ${label}`).toBe(id)
      }
    }
    const { slots } = (await phone.catalogue()).studio.looks
    for (const { id, label, slot } of menu.textures) {
      // Where the looks name their slots, textures for other slots aren't tried here. Where they
      // name none, all are.
      if (slots && !slots.includes(slot)) continue
      await phone.choose('Looks', slotName(slot), label)
      expect((await phone.catalogue()).current[`texture:${slot}`], label).toBe(id)
    }
    await phone.choose('Settings', 'See-through over the chat', 'Half')
    expect((await phone.catalogue()).studio.opacity).toBe(0.5)
    await phone.page.close()
  })

  it('dresses her after a reload as she was, until she is back in her usual look', async () => {
    const phone = await Phone.open(character)
    const usual = (await phone.catalogue()).current
    await phone.choose('Looks', 'Expression', 'Happy')
    await phone.choose('Looks', 'Light', 'Soft studio')
    // Read after both choices, so it stands for her whole state and not just the two that were
    // changed.
    const { current: chosen } = await phone.catalogue()
    expect(chosen).toMatchObject({ expression: 'happy', lighting: 'soft' })
    await phone.choose('Settings', 'See-through over the chat', 'Half')

    const again = await Phone.open(character, phone.page)
    expect((await again.catalogue()).current).toEqual(chosen)
    // The opacity isn't among the current choices but in the studio's part, so it is checked on
    // its own.
    expect((await again.catalogue()).studio.opacity).toBe(0.5)
    await again.choose('Looks', 'Start over', 'Her usual look')
    expect((await again.catalogue()).current).toEqual(usual)
    // A third start shows that the return to her usual look was kept as well, and not just
    // applied.
    expect((await (await Phone.open(character, phone.page)).catalogue()).current).toEqual(usual)
    await phone.page.close()
  })
})

it('tries a new look on her, and keeps it over a restart, or puts the old one back', async () => {
  const phone = await Phone.open('sarah')
  // Reads from the first phone unless told otherwise. After the restart the new one has to be
  // passed in.
  const looks = async (from = phone) => (await from.catalogue()).studio.looks
  const worn = async (from = phone) => (await from.catalogue()).current
  const usual = await worn()
  await phone.choose('Looks', 'New', 'Cozy winter')
  await until(async () => (await looks()).previewing)
  await phone.choose('Looks', 'This look', 'Put back')
  await until(async () => !(await looks()).previewing)
  // Putting back brings all of her usual look, with an empty prop.
  expect(await worn()).toEqual({ ...usual, prop: '' })

  await phone.choose('Looks', 'New', 'Try new look')
  // A preview can be on while work on it still goes on. What she wears is only read once both are
  // settled.
  await until(async () => (await looks()).previewing && !(await looks()).busy)
  const chosen = await worn()
  await phone.choose('Looks', 'This look', 'Keep it')
  await until(async () => (await looks()).mine.length === 1)
  await until(async () => !(await looks()).previewing)

  const again = await Phone.open('sarah', phone.page)
  expect(await worn(again)).toEqual(chosen)
  const { mine, wearing } = await looks(again)
  // A look of one's own is named by "mine:" and its id.
  expect(wearing).toBe(`mine:${mine[0]!.id}`)
  await again.choose('Looks', 'This look', 'Remove from My Looks')
  await until(async () => (await looks(again)).mine.length === 0)
  await phone.page.close()
})

it('carries both sides of a call to her as captions that grow', async () => {
  const phone = await Phone.open('puppy')
  // Puts a copy of the page's members in place of the original, with a transcript that notes each
  // row and then passes it on. The noted rows are what the phone really sent.
  await phone.stage.evaluate(() => {
    const rows: unknown[] = []
    const { puppy } = window
    const transcript = (row: unknown) => {
      rows.push(row)
      puppy.transcript(row)
    }
    Object.assign(window, { rows, puppy: { ...puppy, transcript } })
  })
  const rows = () => phone.stage.evaluate(() => (window as unknown as { rows: CaptionRow[] }).rows)
  const chat = () => phone.page.evaluate(() => document.getElementById('lines')!.textContent!)
  await phone.say('say before the call')
  // A line that begins with "say" is answered with the rest of it, which gives the test a reply it
  // can foresee.
  await until(async () => (await chat()).includes('Before the call'))
  await phone.click('#call')
  await until(async () => (await rows()).at(-1)?.text === 'Hi! It’s Puppy.')
  await phone.say('please wave hello')
  // The greeting made three rows of hers, so a fourth is the start of her reply.
  await until(async () => (await rows()).filter(({ role }) => role === 'assistant').length > 3)
  await phone.click('#hang-up')
  // Captions stay out of the chat: right after the line and its answer comes the end of the call.
  expect(await chat()).toMatch(/^say before the callBefore the callCall ended/)

  const all = await rows()
  const hers = all.slice(0, 3)
  expect(hers.map(({ text }) => text)).toEqual(['Hi!', 'Hi! It’s', 'Hi! It’s Puppy.'])
  // Each row carries the whole text so far and, as its delta, just what was added: "Hi!", then "
  // It’s", then " Puppy.".
  expect(hers.map(({ delta }) => delta).join('')).toBe('Hi! It’s Puppy.')
  expect(hers[2].delta_start_ms).toBeCloseTo(hers[1].delta_end_ms!)
  const yours = all.filter(({ role }) => role === 'user')
  expect(yours.map(({ text }) => text)).toEqual(['please', 'please wave', 'please wave hello'])
  // The three rows are one caption that grows, so they share an id.
  expect(new Set(yours.map(({ id }) => id)).size).toBe(1)
  expect(yours[0].start_ms).toBeGreaterThan(hers[0].start_ms)
  await phone.page.close()
})

it('lets her think, talk and rest while she answers, and draws her less while the chat is scrolled', async () => {
  const phone = await Phone.open('puppy')
  await phone.stage.evaluate(() => {
    const told: unknown[] = []
    const { puppy } = window
    // Moods and busy states share one list, and a value equal to the last noted one is skipped.
    // The call is passed on either way.
    const noted = (member: 'mood' | 'busy') => (value: never) => {
      if (value !== told.at(-1)) told.push(value)
      puppy[member](value)
    }
    Object.assign(window, { told, puppy: { ...puppy, mood: noted('mood'), busy: noted('busy') } })
  })
  const told = () => phone.stage.evaluate(() => (window as unknown as { told: unknown[] }).told)
  await phone.say(`say ${'one two three '.repeat(20)}`)
  // Typing and sending alone end in "listen", "idle". Asking for more than two entries keeps that
  // first "idle" from being taken for the last.
  await until(async () => (await told()).at(-1) === 'idle' && (await told()).length > 2)
  expect(await told()).toEqual(['listen', 'idle', 'think', 'talk', 'idle'])
  await phone.say('hello')
  await phone.page.hover('#lines')
  // Scrolls up, away from the newest line, while her answer is still coming.
  await phone.page.mouse.wheel(0, -60)
  await until(async () => (await told()).includes(false))
  // Busy while the chat moves, and free again afterwards, with no flicker in between.
  expect((await told()).filter((value) => typeof value === 'boolean')).toEqual([true, false])
  await phone.page.close()
})

it('says when her page has lost its script, and loads her anew', async () => {
  const phone = await lab.newPage({ viewport: { width: 390, height: 700 } })
  await phone.addInitScript(await unseenCharacter())
  // Phone.open can't be used for this, as it would wait for an "online" that doesn't come without
  // the script.
  await phone.route('**/page/puppy', (route) => route.abort())
  await phone.goto(`${lab.host.origin}/?character=puppy`)
  await phone.locator('.trouble').waitFor()
  await phone.unroute('**/page/puppy')
  await phone.getByText('Try again').click()
  await until(() => phone.evaluate(() => document.getElementById('status')?.textContent === 'online'))
  // The notice is gone, and nothing is left to press.
  expect(await phone.locator('.trouble, .answers').count()).toBe(0)
  await phone.close()
})

it('comes whatever is damaged in the browser, still has the chat after a reload, and closes a menu or ends a call on "Back"', async () => {
  const phone = await Phone.open('puppy')
  await phone.page.evaluate(() => {
    // One value is JSON that breaks off, the other is sound JSON with a name of 20,000 letters.
    // The phone has to report both and still start.
    localStorage.setItem('settings', '{"opacity":')
    localStorage.setItem('look:puppy', JSON.stringify({ outfit: 'x'.repeat(20_000) }))
  })
  const again = await Phone.open('puppy', phone.page)
  const chat = () => again.page.evaluate(() => document.getElementById('lines')!.textContent!)
  expect(await chat()).toMatch(/settings were damaged.*wore last was damaged/)
  await again.say('say it is still here')
  await until(async () => (await chat()).includes('It is still here'))
  await Phone.open('puppy', phone.page)
  // The exact text also shows that the two notices about damage weren't kept with the chat.
  expect(await chat()).toBe('say it is still hereIt is still here')

  const isOpen = () => again.page.evaluate(() => !document.getElementById('sheet')!.hidden)
  await again.click('#who')
  expect(await isOpen()).toBe(true)
  await again.page.goBack()
  expect(await isOpen()).toBe(false)

  // What she is like over the chat has no part in a call.
  const inCall = () =>
    again.page.evaluate(() => {
      const { contentWindow, contentDocument } = document.querySelector('iframe')!
      // She is told 0.5 during the call too. There the stage stays at 1, and shows 0.5 once the
      // call is over.
      contentWindow!.puppy.opacity(0.5)
      const opacity = contentDocument!.getElementById('stage')!.style.getPropertyValue('--opacity')
      return [document.getElementById('phone')!.classList.contains('calling'), opacity]
    })
  // Calls once from an open menu and once without one. In both cases a single step back has to end
  // the call.
  for (const menu of ['#who', '']) {
    if (menu) await again.click(menu)
    await again.click('#call')
    expect(await inCall()).toEqual([true, '1'])
    await again.page.goBack()
    expect(await inCall()).toEqual([false, '0.5'])
  }
  await phone.page.close()
})
