/*
 * Checks how plain spoken lines become changes to her pose, one table of examples for each stage.
 * A line is split into wishes, and a wish is read either as small edits or as a decision about her
 * whole pose. A follow-up such as "a bit more" makes sense only beside the line before it, so
 * those tables first run the earlier line through poseEdits and pass its edits along. One upright
 * posture serves nearly all cases, and a case that needs another copies it with a few fields
 * replaced.
 */
import { expect, it } from 'vitest'
import { BODY_STANCES } from '../../src/poses/written/body-stances'
import { furtherEdits, inFull, wantsInstead } from './follow-ups'
import { type Posture, poseDecision } from './pose-words'
import { poseEdits } from './step-words'
import { wishesIn } from './wishes-in'

/**
 * Heights run from 0 at her hips to 1 at her shoulders, so -0.3 means that both hands hang. That
 * leaves room for every kind of raise: even "a little" has level 0.1, and -0.3 is below 0.1 - 0.15
 * = -0.05. Raising these values can turn expected decisions into null.
 */
const standing = {
  stands: true,
  low: false,
  leans: false,
  apart: 0.24,
  lifted: null,
  hands: { left: -0.3, right: -0.3 },
}

// Each row pairs a line with its edits in order; an empty list means that no small step is read
// from it. Sideways moves of a limb are told relative to her body, so her right hand going left
// goes "in". One line may need two edits: to hold her right wrist, the right hand is placed first
// and the left one then goes to it.
it.each([
  ['move your left arm up a little', [{ part: 'leftHand', action: 'move', direction: 'up', amount: 'some' }]],
  [
    'move your right hand to the left a bit',
    [{ part: 'rightHand', action: 'move', direction: 'in', amount: 'some' }],
  ],
  ['lift your heels', [{ part: 'bothFeet', action: 'tiptoe' }]],
  ['lower your heels', [{ part: 'bothFeet', action: 'flat' }]],
  ['look over there', []],
  ['turn your back to me', []],
  ['look over your shoulder', []],
  ['straighten your right arm', [{ part: 'rightHand', action: 'straighten' }]],
  ['put both hands on your hips', [{ part: 'bothHands', action: 'place', spot: 'hips' }]],
  ['cross your arms', [{ part: 'bothHands', action: 'place', spot: 'foldedArms' }]],
  ['tilt your head to the right', [{ part: 'head', action: 'turn', direction: 'tiltRight' }]],
  ['relax your fingers', [{ part: 'bothHands', action: 'fingers', spot: 'relaxed' }]],
  [
    'move your left foot back a bit',
    [{ part: 'leftFoot', action: 'move', direction: 'back', amount: 'little' }],
  ],
  ['knees further apart', [{ part: 'bothFeet', action: 'move', direction: 'out' }]],
  ['feet together', [{ part: 'bothFeet', action: 'move', direction: 'in', amount: 'little' }]],
  ['lift your leg', [{ part: 'rightFoot', action: 'move', direction: 'up', amount: 'lot' }]],
  ['put your left foot down', [{ part: 'leftFoot', action: 'flat' }]],
  ['turn your feet out', [{ part: 'bothFeet', action: 'turn', direction: 'out' }]],
  ['get down on one knee', []],
  ['stand on your left leg', [{ part: 'rightFoot', action: 'move', direction: 'up' }]],
  [
    'hands in front of your face',
    [
      { part: 'bothHands', action: 'place', spot: 'face' },
      { part: 'bothHands', action: 'move', direction: 'forward', amount: 'some' },
    ],
  ],
  [
    'put your left hand on your right wrist',
    [
      { part: 'rightHand', action: 'place', spot: 'belly' },
      { part: 'leftHand', action: 'place', spot: 'otherForearm' },
    ],
  ],
  ['hold your right elbow', [{ part: 'leftHand', action: 'place', spot: 'otherElbow' }]],
  ['hold your head up', [{ part: 'head', action: 'turn', direction: 'up', amount: 'lot' }]],
  ['touch your left ear', [{ part: 'leftHand', action: 'touch', spot: 'ear' }]],
  ['cover your eyes', [{ part: 'bothHands', action: 'place', spot: 'eyes' }]],
  ['touch your left shoulder', [{ part: 'rightHand', action: 'place', spot: 'otherShoulder' }]],
  ['put your left hand on your right thigh', [{ part: 'leftHand', action: 'place', spot: 'otherThigh' }]],
  ['put your hands on your knees', []],
  ['turn left', [{ part: 'torso', action: 'turn', direction: 'left', amount: 'lot' }]],
  ['come closer', []],
  ['wave at me', []],
  ['arch your back', [{ part: 'torso', action: 'turn', direction: 'up', amount: 'lot' }]],
])('reads "%s"', (line, edits) => {
  // The trip through JSON drops keys that hold undefined, so a row names only what an edit really
  // sets.
  expect(JSON.parse(JSON.stringify(poseEdits(line, standing)))).toEqual(edits)
})

// Wishes come out in spoken order, in lower case and without courtesies. A second half without a
// verb borrows the one before it, as in "raise right leg", while "your left and right foot" stays
// a single wish.
it.each([
  ['Could you raise both arms and look up, please?', ['raise both arms', 'look up']],
  [
    'Put your hands on your hips, then lift your left and right foot.',
    ['put your hands on your hips', 'lift your left and right foot'],
  ],
  ['No, a bit lower', ['a bit lower']],
  ['Ok put them down now', ['put them down']],
  ['Left hand on your hip and right hand up', ['left hand on your hip', 'right hand up']],
  ['raise your left arm and right leg', ['raise your left arm', 'raise right leg']],
  ['hands on your hips and feet apart', ['hands on your hips', 'feet apart']],
  [
    'put your left hand on your hip and your right hand on your head',
    ['put your left hand on your hip', 'put your right hand on your head'],
  ],
])('finds the wishes in "%s"', (line, wishes) => {
  expect(wishesIn(line)).toEqual(wishes)
})

/**
 * A stance found in a line counts only if an entry carries the same id, so every known stance gets
 * one here. For this kind poseDecision compares ids and returns before it looks at the
 * description.
 */
const catalogue = [...BODY_STANCES.keys()].map((id) => ({
  id,
  body: { kind: 'stance', id, amount: 0 } as const,
  description: '',
}))

// Null leaves the line to other readers. "Spread your legs a bit" gets it because the pattern for
// a wide stance refuses "bit", and "lift your left hand to your face" because a raise must not
// name a place on her.
it.each([
  ['take a seat', { body: 'seated' }],
  ['cross your right ankle over', { body: 'cross_right' }],
  ['a bit deeper', { intensity: 'more' }],
  ['make a fist with your right hand', { rightHand: 'fist' }],
  ['give me a thumbs up', { rightArm: 'offer', rightHand: 'thumbsup' }],
  ['put your left hand on your hip', { leftArm: 'hip' }],
  ['raise your right hand', { rightArm: 'wave' }],
  ['put your hands down', { leftArm: 'relaxed', rightArm: 'relaxed' }],
  ['arms at your sides', { leftArm: 'relaxed', rightArm: 'relaxed' }],
  ['raise your left arm to shoulder height', { leftArm: 'side' }],
  ['arms to the sides', { leftArm: 'side', rightArm: 'side' }],
  ['raise your arm a lot', { rightArm: 'reach' }],
  ['hands up', { leftArm: 'wave', rightArm: 'wave' }],
  ['bend your left elbow', { leftArm: 'open' }],
  ['uncross your legs', { body: 'natural' }],
  ['spread your legs', { body: 'wide' }],
  ['spread your legs a bit', null],
  ['make a peace sign', null],
  ['raise your left arm a little', { leftArm: 'low' }],
  ['take your right hand away', { rightArm: 'relaxed' }],
  ['hold out your hand', { rightArm: 'offer' }],
  ['arms out to the front', { leftArm: 'forward', rightArm: 'forward' }],
  ['show me your palms', { leftArm: 'wave', rightArm: 'wave' }],
  ['have a good stretch', { leftArm: 'reach', rightArm: 'reach' }],
  ['lift your left hand to your face', null],
  ['come closer', null],
])('decides on "%s"', (line, decision) => {
  // Only these two hand shapes are on offer, which is why the peace sign gives null. A thumbs up
  // also brings its arm along, whereas a fist leaves the arm where it is.
  expect(poseDecision(line, catalogue, ['fist', 'thumbsup'], standing)).toEqual(decision)
})

it('lifts a raised arm further in small steps, and heeds how she sits or leans', () => {
  const decide = (line: string, posture: Posture) => poseDecision(line, catalogue, [], posture)
  // An arm counts as raised from 1.7 - 0.15 = 1.55 upwards. At 1.7 the left one is past that, so
  // no decision is made and small steps can take over.
  expect(decide('raise your left arm', { ...standing, hands: { left: 1.7, right: 0 } })).toBeNull()
  expect(decide('cross your legs', standing)).toEqual({ body: 'cross_left' })
  // The leaning variant is chosen only when a stance with the "wall_" prefix exists for the same
  // legs.
  expect(decide('cross your legs', { ...standing, leans: true })).toEqual({ body: 'wall_cross_left' })
  // Words about legs are looked up only while she stands.
  expect(decide('spread your legs', { ...standing, stands: false })).toBeNull()
  // "Down" means hanging arms at first, which become "lap" when she sits low.
  expect(decide('put your right hand down', { ...standing, low: true })).toEqual({ rightArm: 'lap' })
})

// The third column holds just what differs from the first edit of the earlier line. "Less" turns
// the direction round: after a turn to the left it gives "right".
it.each([
  ['raise your left arm', 'a bit more', { direction: 'up', amount: 'some' }],
  ['raise your left arm a little', 'a bit more', { direction: 'up', amount: 'some' }],
  ['raise your left arm', 'up a bit', { direction: 'up', amount: 'some' }],
  ['raise your left arm', 'and a lot more', { direction: 'up', amount: 'lot' }],
  ['raise your left arm', 'a little lower', { direction: 'down', amount: 'some' }],
  ['raise your left arm', 'to the right', { direction: 'in' }],
  ['stand on tiptoe', 'come down', { action: 'flat' }],
  ['turn your head left', 'less', { direction: 'right' }],
  ['bend your knees', 'a bit less', { action: 'raise', amount: 'little' }],
  ['bend your knees', 'lower', { action: 'lower' }],
  [
    'put both hands on your hips',
    'a bit more',
    { part: 'torso', action: 'turn', direction: 'up', amount: 'some', spot: undefined },
  ],
  [
    'put both hands on your hips',
    'higher',
    { action: 'move', direction: 'up', amount: 'lot', spot: undefined },
  ],
  ['relax your fingers', 'more', null],
  ['raise your left arm', 'tell me more', null],
])('after "%s" reads "%s"', (before, line, change) => {
  const edits = poseEdits(before, standing)
  // Null expects no edits at all. A row with spot: undefined wipes the spot copied from the
  // earlier edit, since a move has no place to go to; toEqual treats such a key as absent.
  const expected = change ? [{ ...edits[0], ...change }] : []
  expect(furtherEdits({ line: before, edits }, line)).toEqual(expected)
})

// A reply is rewritten as a line that can be read by itself, with sides swapped where "other" asks
// for it. When nothing can be filled in, it comes back unchanged, like "hold it" after "squat".
it.each([
  ['raise your left arm', 'the other one too', 'raise your right arm'],
  [
    'touch your left shoulder with your right hand',
    'now the other',
    'touch your right shoulder with your left hand',
  ],
  ['make a fist', 'with your other hand', 'make a left fist'],
  ['touch your nose', 'let go of your nose', 'put your right hand down'],
  ['lift your left foot', 'put it down', 'put your left foot down'],
  ['uncross your legs', 'cross them', 'cross your legs'],
  ['make a fist', 'open it', 'open your right hand'],
  ['squat', 'hold it', 'hold it'],
  ['raise your left arm', 'not that high', 'lower'],
  ['put both hands on your hips', 'now behind your head', 'put your hands behind your head'],
  ['put your right hand on your hip', 'the other on your head', 'put your left hand on your head'],
  ['put your left hand on your hip', 'wave with the other', 'raise your right hand'],
  ['make a fist', 'both hands', 'make a fist with both hands'],
  ['tilt your head', 'the other way', 'tilt your head to the left'],
  ['lower your arms', "that's a bit too low", "that's a bit higher"],
  ['touch your left knee', 'now the other hand', 'touch your left knee with your right hand'],
])('after "%s" takes "%s" as "%s"', (before, line, full) => {
  expect(inFull(line, { line: before, edits: poseEdits(before, standing) })).toBe(full)
})

// With her left foot up, an unnamed foot is the left one for lifting and lowering, but tiptoe
// concerns the right one that bears her. Changing legs lifts the right.
it.each([
  ['put your foot down', { part: 'leftFoot', action: 'flat' }],
  ['lift your foot higher', { part: 'leftFoot', direction: 'up' }],
  ['stand on tiptoe', { part: 'rightFoot', action: 'tiptoe' }],
  ['stand on the other leg', { part: 'rightFoot', direction: 'up' }],
])('on her right leg reads "%s" of the right foot', (line, edit) => {
  // toMatchObject lets the edit carry further keys, such as an amount, but the list must still
  // hold exactly one edit.
  expect(poseEdits(line, { ...standing, lifted: 'leftFoot' })).toMatchObject([edit])
})

it('knows the other hand in place of the first from the other one as well', () => {
  const lines = [
    'now with the other hand',
    'the other one instead',
    'the other one too',
    'with your left hand too',
  ]
  // The answers follow the order of the lines: the first two swap hands, and "too" adds the second
  // hand while the first stays.
  expect(lines.map(wantsInstead)).toEqual([true, true, false, false])
})
