/*
 * Pins down, on plain data, how a sentence about her body becomes a plan and a spoken line. The
 * words are read by rules into a pose or a plan, the decision service's view is merged in by
 * combine, and the result is turned into a key, a prompt for the look engine or an
 * acknowledgement. Little is carried from call to call: the pose she holds is handed back in as
 * `last`, and a BodyTurns remembers which turns have been claimed. Expected values are mostly
 * partial objects, so a row checks just the fields that it names.
 */
import { expect, it } from 'vitest'
import { ackLine } from './ack-line'
import type { BodyPlan } from './body-plan'
import { combine, lookPrompt } from './body-rulo'
import { BodyTurns } from './body-turns'
import { choiceLine } from './choice-line'
import { presetFromKey, presetOptions } from './own-poses'
import { planKey } from './plan-key'
import { choosePose, type LastPose, type PoseChoice } from './pose-choice'
import { rulesPlan } from './rules-plan'

const PRESETS = [
  { id: 'Ps001.sit', label: 'Sitting · 1' },
  { id: 'Ps002.sit', label: 'Sitting · 2' },
  { id: 'Ps013.stand', label: 'Standing · 7' },
  { id: 'Ps020.stand', label: 'Pistol' },
]
const SITS = [{ id: 'm1', name: 'Lazy Sunday', prompt: 'sit like a queen' }]

it('goes on to the next sitting pose, her own first, and round again', () => {
  let last: LastPose | null = null
  const seen: unknown[] = []
  for (let i = 0; i < 8; i++) {
    const choice: PoseChoice = choosePose('another sitting pose', { presets: PRESETS, last })!
    const { preset, library, concepts } = choice
    seen.push(preset ?? library)
    // The prefix tells where the held pose comes from. Handing it back is what moves the next
    // choice on; without it each round would start from the same state.
    last = { concepts, ref: preset ? `preset:${preset}` : `library:${library}` }
  }
  // Two sitting presets and five library poses make seven, so the eighth call is back at
  // Ps001.sit. The standing presets never turn up.
  const library = ['cross-legged', 'chair', 'hug-knees', 'legs-out-lean-back', 'seiza']
  expect(seen).toEqual(['Ps001.sit', 'Ps002.sit', ...library, 'Ps001.sit'])
})

it('leaves a mere pose to her, and takes another one each time', () => {
  const first = choosePose('strike a pose', { presets: PRESETS })!
  const last = { concepts: first.concepts, ref: `library:${first.library}` }
  // With no kind of pose named, the library answers before the presets. "another one" names
  // nothing either, so it leans on `last` to avoid hands-on-hips.
  expect([first.library, choosePose('another one', { presets: PRESETS, last })!.library]).toEqual([
    'hands-on-hips',
    'arms-crossed',
  ])
  // An empty library leaves the presets, and the first of them is taken although it is a sitting
  // one.
  expect(choosePose('strike a pose', { presets: PRESETS, library: [] })).toMatchObject({
    preset: 'Ps001.sit',
  })
})

// Each row holds the words, the fields expected of the choice, and the line that explains it. Null
// means that no ready pose is chosen: "raise your hand" comes to wave, but sitting with the left
// hand raised comes to none. The line stays empty where the choice needs no explaining.
it.each([
  ["I'm going to sit down for a bit", null, ''],
  ['sit and raise your left hand', null, ''],
  ['raise your hand', { library: 'wave' }, ''],
  ['sit with your legs crossed', { library: 'cross-legged' }, ''],
  [
    'my sitting pose',
    { preset: 'Ps001.sit', noMine: true },
    'There’s no sitting pose in My Poses, so here is one of my own: Sitting 1.',
  ],
  ['my poses', { mineMissing: true }, 'There’s no pose like that in My Poses.'],
  ['wave on a chair', { made: 'combo' }, ''],
  [
    'a rifle pose',
    { made: 'missing', missing: ['rifle'] },
    'I don’t have a rifle pose of my own, so I made one: Aim.',
  ],
])('answers "%s" with %j', (text, choice, line) => {
  const chosen = choosePose(text, { presets: PRESETS })
  // toMatchObject needs an object to compare with, so the null rows take a check of their own.
  if (choice) expect(chosen).toMatchObject(choice)
  else expect(chosen).toBeNull()
  expect(choiceLine(chosen ?? {}, { name: 'Aim' })).toBe(line)
})

it('makes a new pose when the only one of My Poses that fits is on her', () => {
  const last = { concepts: ['sit'], ref: 'mine:m1' }
  expect(choosePose('my sitting pose', { mine: SITS })).toMatchObject({ mine: 'm1', mineName: 'Lazy Sunday' })
  // The same list as above, but m1 is already on her. Repeating it would not be "another one", so
  // the choice asks for a new pose and names the one that was passed over.
  expect(choosePose('another one of my sitting poses', { mine: SITS, last })).toMatchObject({
    made: 'only',
    only: 'Lazy Sunday',
  })
})

it('takes one of My Poses by its name alone', () => {
  // The clip bears the same name as the saved pose, so this also checks that the pose wins over
  // the clip.
  const context = { clips: [{ id: 'lazy-sunday' }], poseChoices: { mine: SITS } }
  expect(rulesPlan('do my lazy Sunday', context)).toMatchObject({ kind: 'pose', mine: 'm1' })
  // The words of the name are all there, but not in its order, so they don't count as the name.
  expect(rulesPlan('my Sunday was lazy and long', context)).toBeNull()
  const mine = [
    { id: 'new', name: 'Moonlight' },
    { id: 'old', name: 'Sunset' },
  ]
  // A name outdoes the order of the list: Sunset is second and still found. A word that fits no
  // entry, such as tiger, is reported as missing, while mere praise or "latest" falls to the first
  // entry.
  expect(choosePose('my sunset pose', { mine })).toMatchObject({ mine: 'old' })
  expect(choosePose('my tiger pose', { mine })).toMatchObject({ mineMissing: true })
  for (const line of ['my latest saved pose', 'the one you came up with last time', 'my lovely pose'])
    expect(choosePose(line, { mine })).toMatchObject({ mine: 'new' })
})

it('offers the decision service her own poses, without weapons and blocked ones', () => {
  const options = presetOptions(PRESETS)
  // Two of four presets are left. The keys count within their kind from 1, and presetFromKey needs
  // the same list to find the way back: her-sitting-2 is Ps002.sit.
  expect(Object.keys(options)).toEqual(['her-sitting-1', 'her-sitting-2'])
  expect(options['her-sitting-1']).toBe('Sitting: her own built-in pose "Sitting 1" from her Poses tab')
  expect(presetFromKey('her-sitting-2', PRESETS)?.id).toBe('Ps002.sit')
  expect(presetFromKey('wave', PRESETS)).toBeNull()
})

const RED: BodyPlan = { kind: 'look', prompt: 'wear a red dress', source: 'rules', explicit: true }
const SIT: BodyPlan = { kind: 'pose', prompt: 'sit down', source: 'rules', explicit: false }
/**
 * The plan is spread last, so a row can override the source and the doubt set here.
 */
const heard = (plan: BodyPlan): BodyPlan => ({ source: 'rulo', explicit: false, ...plan })

// Each row gives the rules' plan, the service's plan and what they come to; null means that
// nothing is left to carry out. An explicit pose without a chosen one keeps its kind even if the
// service hears an act: it borrows the library pose, and with an empty one stays as the rules had
// it.
it.each<[string, BodyPlan | null, BodyPlan | null, object | null]>([
  ['explicit words outdo the service', RED, null, RED],
  ['explicit words outdo another kind', RED, heard({ kind: 'pose', library: 'wave' }), RED],
  ['a weak pose is a move', SIT, heard({ kind: 'motion' }), null],
  [
    'a weak pose gets its pose',
    SIT,
    heard({ kind: 'pose', library: 'chair' }),
    { library: 'chair', source: 'both' },
  ],
  [
    'an open pose gets one',
    { ...SIT, explicit: true },
    heard({ kind: 'act', act: 'cool', library: 'wave' }),
    { kind: 'pose', library: 'wave' },
  ],
  [
    'an open pose stays open',
    { ...SIT, explicit: true },
    heard({ kind: 'act', act: 'cool', library: '' }),
    { source: 'rules' },
  ],
  ['the service alone', null, heard({ kind: 'photo' }), { kind: 'photo' }],
  ['a move is never a plan', null, heard({ kind: 'motion' }), null],
])('combines: %s', (_, rules, rulo, plan) => {
  if (plan) expect(combine(rules, rulo)).toMatchObject(plan)
  else expect(combine(rules, rulo)).toBeNull()
})

it('asks the look engine for what was said and what was meant', () => {
  const slots = { style: 'street', colour: 'black', garment: 'pants' }
  expect(lookPrompt({ kind: 'look', prompt: 'something cool', slots })).toBe(
    'something cool · black trousers street edgy',
  )
  // The words name jeans themselves, so the garment slot is left out; above, "something cool"
  // names none and gets the trousers.
  expect(lookPrompt({ kind: 'look', prompt: '白色牛仔裤', slots })).toBe('白色牛仔裤 · black street edgy')
})

it('knows the same request by any fillers', () => {
  const key = (prompt: string, kind: BodyPlan['kind'] = 'look') => planKey({ kind, prompt })
  expect(key('Okay, um, wear a RED dress please!')).toBe(key('wear a red dress'))
  // Case, commas and fillers are gone, and the kind is part of the key, so a pose and a look in
  // the same words stay apart.
  expect(key('Sit, please, like a queen!', 'pose')).toBe('pose-words|sit a queen')
  expect(key('wear a red dress')).not.toBe(key('wear a blue dress'))
})

// A garment or colour is repeated only where the words give a short, clear one: "jeans" comes back
// by name, while a wedding or a mere "next" gets the general line.
it.each([
  ['could you put on a black coat please', 'Sure, black coat coming up.'],
  ['put your coat on for me please', 'Sure, coat coming up.'],
  ['wear a new outfit', 'Sure, let me find a new look.'],
  ['okay, something red', 'Sure, something red coming up.'],
  ['how about jeans?', 'Sure, jeans coming up.'],
  ['could you dye your hair red please', 'Sure, red hair coming up.'],
  ['get ready for a concert', 'Sure, let me find a new look.'],
  ['dress up for a wedding', 'Sure, let me find a new look.'],
  ['Surprise me!', 'Sure, let me find a new look.'],
  ['ok, next', 'Sure, let me find a new look.'],
  ['a ponytail?', 'Okay.'],
  ['can you try on a dress for me? something a bit sparkly', 'Sure, let me find a new look.'],
  ['ooh go blonde then!', 'Sure, let me find a new look.'],
  ['wear a coat with that dress', 'Sure, coat with that dress coming up.'],
  ['换一套夏天的衣服', '好的，马上换上夏天的衣服。'],
  ['牛仔裤换成黑色', '好的，我来换个造型。'],
])('acknowledges "%s"', (prompt, line) => {
  expect(ackLine({ kind: 'look', prompt, lang: /[一-龥]/.test(prompt) ? 'zh' : 'en' })).toBe(line)
})

it('lets one road act on a turn, and knows the turn that was about her', () => {
  const turns = new BodyTurns()
  // The first claim holds even against another kind with a higher count.
  expect([turns.claim('a', 'look', 3), turns.claim('a', 'pose', 4)]).toEqual([true, false])
  turns.claim('b', 'motion')
  turns.claim('c', 'look', 2)
  // Turn c came later with the lower count 2, yet 3 stays the count that was about her. No count
  // is never about her.
  expect([turns.kind('b'), turns.about(3), turns.about(2), turns.about(undefined)]).toEqual([
    'motion',
    true,
    false,
    false,
  ])
  // That makes 33 turns claimed. The oldest, a, is forgotten, while b, the second, is still known.
  for (let i = 0; i < 30; i++) turns.claim(`x${i}`, 'look')
  expect([turns.kind('a'), turns.kind('b')]).toEqual([null, 'motion'])
})
