/*
 * Checks how a clause of speech is turned into a hand gesture, from its own words alone and then
 * with a decision service's choice added. The list object is the shared state: planning a clause
 * changes it, so the order of calls inside a test matters. Without a list passed in, each call
 * starts a fresh one.
 */
import { describe, expect, it } from 'vitest'
import { listState, newList, planClause, planClauses } from './gesture-plan'

const gestures = (text: string) => planClauses(text).map(({ gesture }) => gesture)

describe('her own words', () => {
  it.each([
    ['Maybe we could try that.', 'shrug'],
    ['Thank you so much for that.', 'chest'],
    ['Thanks, see you tomorrow.', 'none'],
    ['That is exactly what I meant.', 'pinch'],
    ['You must never do that again.', 'firm'],
    ['Look at the blue one there.', 'point'],
    ['It is raining outside today.', 'open'],
    ['你必须早点睡觉', 'firm'],
  ])('"%s" calls for %s', (text, gesture) => expect(gestures(text)[0]).toBe(gesture))

  it('let only the first plain clause open her palms', () => {
    expect(gestures('It is raining outside. The streets are wet. Do you like that?')).toEqual([
      'open',
      'none',
      'open',
    ])
  })
})

describe('a list', () => {
  it('stays open for what it announced, and fades otherwise', () => {
    const list = newList()
    planClause('I have three tips for you.', { list })
    expect(list).toMatchObject({ n: 0, total: 3 })
    // Twenty misses put `since` at 20: past `near` (3) and `open` (12), but below `announced`
    // (24), so the promised three items keep the list sure.
    for (let i = 0; i < 20; i++) planClause('It is raining outside.', { list })
    expect(listState(list)).toEqual({ near: false, open: true, sure: true })
    expect(planClause('Then there is water.', { list }).count).toBe(1)

    const short = newList()
    planClause('First, drink water.', { list: short })
    for (let i = 0; i < 3; i++) planClause('It is raining outside.', { list: short })
    // A miss would raise `since` on the shared list, so this try gets a copy. The list is open but
    // not sure here: one item counted, three clauses ago.
    expect(planClause('Then we add salt.', { list: { ...short } }).gesture).not.toBe('count')
    expect(planClause('Then, we add salt.', { list: short }).count).toBe(2)
  })

  it('goes on over sentences in the language it began in', () => {
    const list = newList('l')
    planClauses('Primero, tienes que dormir más.', null, list)
    const [second] = planClauses('La segunda es comer.', null, list)
    expect(second).toMatchObject({ gesture: 'count', count: 2, side: 'l', marker: { at: 3, len: 7 } })
  })
})

describe("the decision service's choice", () => {
  it('gives way to an explicit list word, and overrules a doubtful one', () => {
    // "First" is a strong marker and beats 'open'; "second" is weak and the list not yet sure, so
    // 'none' wins.
    const [first, second] = planClauses('First, drink water. My second car is red.', {
      gestures: ['open', 'none'],
    })
    expect(first).toMatchObject({ gesture: 'count', count: 1 })
    expect(second.gesture).toBe('none')
    expect(planClause('My second car is red.')).toMatchObject({ count: 2, unsure: true })
  })

  it('counts only where the clause has a word for it, and then makes the list sure', () => {
    // Index 1 keeps the clause from opening her palms as the first plain one.
    expect(planClause('It helps you sleep.', { chosen: 'count', index: 1 }).gesture).toBe('none')
    const list = newList()
    planClause('First, drink water.', { list })
    for (let i = 0; i < 4; i++) planClause('It is raining outside.', { list })
    expect(listState(list).sure).toBe(false)
    // Item 2 matches the next place, 1 + 1, so the weak "Then" confirms the list.
    expect(planClause('Then we add salt.', { list, chosen: 'count', item: 2 })).toMatchObject({ count: 2 })
    expect(list.confirmed).toBe(true)
  })

  it('is ignored when it is no gesture', () => {
    // Ordinary objects inherit a `constructor` property, so a careless name lookup would accept
    // this word.
    expect(planClause('It is raining.', { chosen: 'constructor' }).gesture).toBe('open')
  })
})
