/*
 * Pins down which plan the rules make of a sentence, in English and Chinese, mostly through
 * rulesPlan. The contexts below each describe one moment: nothing going on, a look or a pose on
 * trial, an offer to change, a fashion show. Each table runs its sentences in one such moment, and
 * inShort squeezes the resulting plan into a few words that are compared as a string. The same
 * words may rightly give another plan in another moment, so a row has meaning only together with
 * its context. The tests after the tables check the pose library's names, very long input and
 * wishes to dress warmly.
 */
import { describe, expect, it } from 'vitest'
import { POSE_LIBRARY } from '../poses/written/pose-library'
import { requestedThing } from './ack-line'
import { personalFeeling } from './acted-feelings'
import { classifyBody } from './body-intent'
import type { BodyPlan } from './body-plan'
import { consentOf } from './consent'
import { choosePose } from './pose-choice'
import { type PlanContext, rulesPlan } from './rules-plan'
import { ordinalOf, pickByWords } from './show-picks'

/**
 * The quiet moment that the other contexts are spread from, so a change here reaches every table.
 * The entries are picked to compete: "sitting idle" must become the preset Sitting 1 although a
 * clip has that very label, while "do the happy idle" must still find its clip. Two sitting
 * presets are needed for "第二个坐姿" to have a second one to land on.
 */
const NOW: PlanContext = {
  clips: [
    { id: 'hip-hop', label: 'Hip Hop Dance' },
    { id: 'sit-idle', label: 'Sitting Idle' },
    { id: 'happy-idle', label: 'Happy Idle' },
  ],
  poseChoices: {
    presets: [
      { id: 'Ps007.stand', label: 'Standing · 1' },
      { id: 'Ps004.sit', label: 'Sitting · 1' },
      { id: 'Ps005.sit', label: 'Sitting · 2' },
      { id: 'Ps013.stand', label: 'Standing · 7' },
    ],
  },
}
/**
 * The spread is shallow, so a poseChoices of its own replaces the one in NOW and has to copy the
 * presets in again. The "!" marks hold because NOW sets both fields; without them the spread would
 * throw while the module loads, before a single test runs. "Hands clasped" is added for "palms
 * pressed together" to find.
 */
const PHONE: PlanContext = {
  ...NOW,
  latest: 'pose',
  poseChoices: {
    presets: [...NOW.poseChoices!.presets!, { id: 'Ps019.hands', label: 'Hands clasped' }],
    isAll: true,
  },
}
/**
 * With no type annotation, "as const" is what keeps 'look' a literal; as a plain string it might
 * not fit PlanContext.
 */
const LOOK = { ...NOW, preview: 'look' } as const
/**
 * Sets what small corrections refer to: "left arm a bit higher" is a pose edit here, and nothing
 * at all while a look is on trial.
 */
const POSE = { ...NOW, preview: 'pose', holding: true } as const
/**
 * Gives a bare "yes please" or "no thanks" something to answer.
 */
const OFFER = { ...NOW, offering: true }
/**
 * The order matters, since picks are counted from 0: "the second one" is pick 1, the blue coat.
 * The titles matter as well, because "the pink one" has to lead to 0 and "green is beautiful" to 2
 * by their words alone. Rewording or reordering them changes what the rows of both show tables
 * should expect.
 */
const SHOWN = {
  ...NOW,
  showing: 'show',
  shown: [
    { title: 'Pink sundress & white sandals' },
    { title: 'Blue coat & black jeans' },
    { title: 'Green dress & camel heels' },
  ],
} as const

/** A plan in short: its kind, what it is about, and "?" where the rules aren't sure. */
function inShort(plan: BodyPlan | null): string {
  // An empty string in a table therefore means that the rules make no plan at all, which differs
  // from an unsure plan such as "look?".
  if (!plan) return ''
  const { kind, explicit, target, clip, edit, answer, index, direction, from, act, another } = plan
  // The first that is set wins: a preset's label, then a library id, then "new" for a pose to be
  // created, then one already made. With none of them the plan stays a bare "pose", as for "do a
  // plank". Labels are expected without the middle dot that they have in NOW: "Sitting · 1" comes
  // out as "Sitting 1".
  const pose = plan.presetLabel ?? plan.library ?? (plan.create ? 'new' : plan.made)
  // This order is the word order of the expected strings, so moving an entry breaks rows that have
  // two of them, such as "restyle swap_piece before". An edit shows just as the word "edit",
  // whatever it contains, and a "from" other than "before" is left out.
  const about = [target, clip, edit && 'edit', answer, index, direction, from === 'before' && from, act, pose]
  // Compares with undefined and false instead of testing for truth, because index 0 is a real
  // answer: a truthy filter would turn "pick 0" into "pick".
  const words = [kind, ...about.filter((one) => one !== undefined && one !== false), another && 'another']
  // Filters once more, since the "another" just added may itself be undefined or false. The
  // question mark is joined on without a space: "pose another?".
  return words.filter((one) => one !== undefined && one !== false).join(' ') + (explicit ? '' : '?')
}

/**
 * Takes the context first and returns the function that it.each calls with the two cells of a row,
 * so one context object serves a whole table. The sentence is also handed to expect as its
 * message, which names it when the comparison fails.
 */
const said = (context: PlanContext) => (sentence: string, plan: string) =>
  expect(inShort(rulesPlan(sentence, context)), sentence).toBe(plan)

// In these tables a new rule is best given a row for what it should catch and one for its nearest
// lookalike that it should leave alone, as "look sad" stands beside "you look sad".
describe('what a sentence asks of her', () => {
  it.each([
    // Clothes
    ['put on something for dinner', 'look'],
    ['wear a red dress', 'look'],
    ['can you change to a blue jacket', 'look'],
    ['Could you switch to, um, a navy blazer?', 'look'],
    ['swap to beach vibes', 'look'],
    ['get ready for a concert', 'look'],
    ['I got you a new dress', 'look'],
    ['wear a dress and pose', 'look'],
    ['穿红色的裙子', 'look'],
    ['换一套夏天的衣服', 'look'],
    ['换个红色的裙子', 'look'],
    ['换一身红色的', 'look'],
    ['i have a job interview tomorrow, wear something for that', 'look'],
    ['put your red dress on', 'look'],
    ['can you go blonde?', 'look'],
    ['make your hair blonde', 'look'],
    ['go casual', 'look'],
    ['try a bikini', 'look'],
    ['how about jeans', 'look'],
    ['what about a summer dress?', 'look'],
    ['dress', 'look?'],
    ['beach theme', 'look?'],
    ['蓝色的裙子', 'look?'],
    ['something warm', 'look?'],
    ['what about something for the gym', 'look?'],
    ['okay, something red', 'look?'],
    // Not about her clothes
    ['red', ''],
    ['she was in blue', ''],
    ["i'm wearing a red dress too", ''],
    ["i'm wearing a suit, put on a dress", 'look'],
    ['my boss wants me to wear a suit', ''],
    ['show me your whole outfit', ''],
    ['can we go back to what we were talking about?', ''],
    ['how about you try harder', ''],
    ['style', ''],
    ['take a look', ''],
    ['take a nap you look tired', ''],
    ['look at me', ''],
    ['my boss is wearing me out', ''],
    ['我今天穿了新衣服', ''],
    ['switch to the dark theme', ''],
    ['put on some music', ''],
    ['you changed your clothes!', ''],
    ['why did you take it off?', ''],
    ['I bought a new dress', ''],
    ['i need new clothes for work', ''],
    ['tell me about the red dress in the movie', ''],
    ['来帮我安装软件', ''],
    ['Is that a new dress?', ''],
    ['I like your outfit', ''],
    // Praise, and the same words in an order
    ['wow, that’s a really cute dress', ''],
    ['nice pose', ''],
    ['what a pose!', ''],
    ['would red suit you?', ''],
    ['I feel like lying down all day', ''],
    ['put something warm on', 'look'],
    ['your outfit looks great', ''],
    ['do a cute pose', 'pose shy'],
    ['wear a lovely dress', 'look'],
    ['穿上你的漂亮裙子', 'look'],
    ['nice pose now sit down', 'pose Sitting 1'],
    ['I love your dress, now wear jeans', 'look'],
    // Questions about her ways, and stories
    ['do you ever sit on the floor', ''],
    ['would you be scared of a spider', ''],
    ['would you ever wear a dress', ''],
    ['how often do you wear that dress', ''],
    ['do you want to sit down', 'pose Sitting 1'],
    ['why don’t you sit down', 'pose Sitting 1'],
    ['why don’t you ever wear a dress', ''],
    ['strike a pose for my friends', 'pose hands-on-hips'],
    ['strike a pose for the camera, hand on your hip', 'pose hands-on-hips'],
    ['my friend put on a blue coat', ''],
    ['bought new heels for saturday but they pinch', ''],
    ['my new boots gave me blisters', ''],
    ['i got down on one knee and she said no', ''],
    ["what's best to wear to a job interview", ''],
    ['i got you a new dress, put it on', 'look'],
    ['in yoga we did the tree pose', ''],
    ['I’ve been sitting in meetings all day', ''],
    ['it’s a bit warmer today', ''],
    ['老师让我们站起来', ''],
    ['my sister is here, sit down', 'pose Sitting 1'],
    ['what should I wear?', ''],
    ['你穿的什么鞋', ''],
    ['don’t wear that dress', ''],
    ['never wear that again', ''],
    ['don’t sit down', ''],
    ['不要坐下', ''],
    ['don’t just stand there, sit down', 'pose Sitting 1'],
    ['keep your coat on', 'consent no'],
    ['keep the lights on', ''],
    ['x'.repeat(401), ''],
    ['save this outfit', 'save look'],
    ['boots would save that outfit', ''],
    ['hair blonde but keep the outfit', 'restyle swap_piece?'],
    // Changes
    ['make it red', 'restyle another_colour'],
    ['in blue', 'restyle another_colour'],
    ['turn your skirt all black', 'restyle another_colour'],
    ['in a different colour', 'restyle another_colour'],
    ['换个颜色', 'restyle another_colour'],
    ['换个红色的', 'restyle another_colour'],
    ['a bit brighter', 'restyle brighter'],
    ['再酷一点', 'restyle cooler'],
    ['tone it down a bit', 'restyle softer'],
    ['tone it down', ''],
    ['make your lipstick softer', 'look'],
    ['that’s too formal', 'restyle less_formal'],
    ['it’s a bit loud for church, dear', 'restyle softer'],
    ['the film was too boring', ''],
    ['same but in black', 'restyle another_colour'],
    ['change your shoes to boots', 'restyle swap_piece'],
    ['change your shoes', 'restyle swap_piece'],
    ['i need to change the shoes on my horse', ''],
    ['take off the jacket', 'restyle lighter'],
    ['把外套脱了', 'restyle lighter'],
    ['kick off those heels', 'restyle lighter'],
    ['take off your jacket and put on a red dress', 'look'],
    ['like last time but with heels', 'restyle swap_piece before'],
    ['keep the rest but with boots', 'restyle swap_piece'],
    ['别的不变，换双鞋', 'restyle swap_piece'],
    // Back
    ['I don’t like it, change back', 'back'],
    ['go back', 'back'],
    ['undo', 'back'],
    ['换回刚才那套', 'back'],
    ['put your old dress back on', 'back'],
    ['dont go back to him', ''],
    ['back to normal', 'back'],
    ['back to normal view', ''],
    // Shows, photos, advice
    ['show me a few party looks', 'show'],
    ['show me some outfits', 'show'],
    ['show me how that looks', ''],
    ['show me some options for the flight', ''],
    ['给我走个秀', 'show'],
    ['take a picture of that', 'photo'],
    ['take a picture of you sitting', 'photo Sitting 1'],
    ['sit down and take a photo', 'photo Sitting 1'],
    ['拍一张你穿外套的照片', 'photo'],
    ['拍张照', 'photo'],
    ['send me a photo of you', 'photo'],
    ['take a screenshot of my screen', ''],
    ['take a picture of my screen', ''],
    ['take a photo of the receipt', ''],
    ['what do you want to wear', 'suggest'],
    // Poses
    ['sit down and look at me', 'pose Sitting 1'],
    ['sitting idle', 'pose Sitting 1'],
    ['stand up', 'pose Standing 1'],
    // Where she is to go, and not what she leaves
    ['stand up from the chair', 'pose Standing 1'],
    ['stop kneeling and stand up', 'pose Standing 1'],
    ['could you stand instead of sitting', 'pose Standing 1'],
    ['go from standing to kneeling', 'pose kneel'],
    ['you’re still standing, have a seat', 'pose Sitting 1'],
    ['take the weight off your feet', 'pose Sitting 1'],
    ['you’re still sitting', 'pose Standing 1'],
    ['get off that chair', 'pose Standing 1'],
    ['别坐着了，站起来', 'pose Standing 1'],
    ['you’re still standing after all that', ''],
    ['get up', 'pose Standing 1'],
    ['i get up at six', ''],
    ['standing number seven', 'pose Standing 1'],
    ['第二个坐姿', 'pose Sitting 2'],
    ['sit on your heels', 'pose seiza'],
    ['hands on your hips', 'pose hands-on-hips'],
    ['create a new crawling pose', 'pose new'],
    ['strike a pose in a green dress', 'pose'],
    ['跳一个姿势', 'pose hands-on-hips'],
    ['摆个可爱的姿势', 'pose shy'],
    ['起来', 'pose Standing 1'],
    ['我想躺一会儿', ''],
    ['外面好冷，加件外套', 'look'],
    ['strike a pose!!', 'pose hands-on-hips'],
    ['do a plank', 'pose'],
    ['turn around', ''],
    ['save the pose', 'save pose'],
    ['hold that pose', ''],
    ['put your hands down', ''],
    ['propose to me', 'pose proposal'],
    ['point at me', 'pose point-at-viewer'],
    ['lay on the floor', 'pose lie-back'],
    ['look over your shoulder', 'pose over-shoulder'],
    ['put your chin on your hand', 'pose hand-to-chin'],
    ['lets sit and talk', 'pose Sitting 1'],
    ['make yourself at home', 'pose Sitting 1?'],
    ['show me your victory pose', 'pose victory'],
    ['i’m going to lie down', ''],
    ['let me sit down for a second', ''],
    ['let me see you sit down', 'pose Sitting 1'],
    ['you should have seen me sit on the cat', ''],
    ['stand up for yourself', ''],
    ['sit tight', ''],
    ['have a good stretch', 'pose arms-overhead'],
    ['that’s a stretch', ''],
    ['kneel down and stretch yourself out a bit', 'pose kneel'],
    ['are you lying', ''],
    ['my back hurts from sitting', ''],
    ['my sitting pose', 'pose Sitting 1'],
    ['my pose was terrible yesterday', ''],
    ['靠近我一点', ''],
    ['爬树', ''],
    // Feelings acted out, and felt
    ['pose like you just won', 'act triumphant'],
    ['look sad', 'act sad'],
    ['you look sad', ''],
    ['像刚拿到奖一样', 'act triumphant'],
    ['I just won the lottery', ''],
    ['play a sad song', ''],
    ['that would be sad', ''],
    // Moves are left to others
    ['dance', 'motion?'],
    ['跳', 'motion?'],
    ['do the hip-hop dance', 'motion hip-hop'],
    ['do the happy idle', 'motion happy-idle'],
  ])('%s → %s', said(NOW))

  // Body parts must lead to a pose from the lists here: both arms over the head to arms-overhead.
  // In the second half the last wish counts, so "sit down actually no lie down no sit just sit"
  // ends in Sitting 1. A "don’t" cancels just its own part: "lie down and don’t move" still lies
  // down, while "no don’t get up" leaves nothing.
  it.each([
    ['lift both arms up over your head', 'pose arms-overhead'],
    ['put your hands on your hips and your feet a bit apart', 'pose hands-on-hips'],
    ['palms pressed together', 'pose Hands clasped'],
    ['put one hand on your hip and the other behind your head', 'pose hands-on-hips'],
    ['lie on your tummy', 'pose lie-back'],
    ['touch your nose', ''],
    ['can you do the same but other hand', 'pose'],
    ['put the other hand on your hip', 'pose hands-on-hips'],
    // Second thoughts, and what she is not to do
    ['sit down actually no lie down no sit just sit', 'pose Sitting 1'],
    ['a lunge no i don’t need a lunge just sit down', 'pose Sitting 1'],
    ['okay no stop that sit down please', 'pose Sitting 1'],
    ['lie down and don’t move', 'pose lie-back'],
    ['no don’t get up', ''],
  ])('where nobody can make a pose from words: %s → %s', said(PHONE))

  // Short replies lean on the look being tried on: "another one" asks for a further look and
  // "never mind" discards this one. Everyday uses of the same words must stay without a plan, as
  // in "next week then" or "another coffee would be nice".
  it.each([
    ['another one', 'look another'],
    ['ok, next', 'look another'],
    ['next week then', ''],
    ['换一个', 'look another'],
    ['another skirt', 'look?'],
    ['I’ll take it', 'save look'],
    ['ooh I love that, save it', 'save look'],
    ['keep this look', 'save look'],
    ['never mind', 'discard look'],
    ['never mind that, another', 'look another'],
    ['never mind that, what time is it', ''],
    ['keep it short', ''],
    ['another coffee would be nice', ''],
    ['add boots to that', 'restyle swap_piece'],
    ['hmm not that one, something red maybe', 'look'],
    ['he wants to go back to school', ''],
    ['left arm a bit higher', ''],
  ])('while she tries on a look: %s → %s', said(LOOK))

  // Naming a thing outweighs what is on trial: "keep this look" saves the look although a pose is
  // being shown, and "not that one, black shoes" turns to clothes.
  it.each([
    ['another skirt', 'pose another?'],
    ['keep this look', 'save look'],
    ['保存这个姿势', 'save pose'],
    ['left arm a bit higher', 'pose edit'],
    ['ah lovely, that’s nicer isn’t it', ''],
    ['头再往右转一点', 'pose edit'],
    ['再来一个', 'pose another?'],
    ['我不喜欢，换一套', 'look'],
    ['not that one, black shoes', 'look'],
  ])('while she shows a pose: %s → %s', said(POSE))

  it.each([
    ['the second one', 'pick 1'],
    ['the last one', 'pick 2'],
    ['the pink one', 'pick 0'],
    ['first is too pink with my kids after five minutes it is ketchup I think the second one', 'pick 1'],
    ['ooh green is beautiful. Blue is not good for a christening', 'pick 2'],
    ['中间那套', 'pick 1'],
    ['number 2', 'pick 1'],
    ['2 please', 'pick 1'],
    ['look 3!', 'pick 2'],
    ['第2套', 'pick 1'],
    ['number 4', 'pick?'],
    ['none of them', 'discard look'],
    ['give me 2 minutes', ''],
    ['the one with the coat', 'pick?'],
    ['I’ll take that', 'pick?'],
    ['stand up please', 'pose Standing 1'],
    ['wait a second', ''],
    [
      'oh I couldn’t walk in heels like those any more, not with my hip, but the first one was ever so pretty',
      'pick 0',
    ],
    ['first is too white with my kids, I think the second one', 'pick 1'],
    ['I like this one', 'pick 2'],
    ['actually the one before that', 'pick 1'],
    ['love it, keep this one', 'save look'],
    ['first of all, who are you', ''],
    ['show me more outfits', 'show'],
  ])('after a fashion show: %s → %s', said(SHOWN))

  it.each([
    ['not that one, the first', 'pick 0'],
    ['I liked number 3 better', 'pick 2'],
    ['do you know, the third one suits you better, dear', 'pick 2'],
    ['my first dress was green', ''],
    ['I like that', ''],
  ])('after she has put on a look of the show: %s → %s', said({ ...SHOWN, showing: null }))

  // A refusal that brings a wish along is no plain "no": "no, a red dress" becomes an unsure
  // restyle. "不错" starts with the sign for "not" but means "not bad", so it mustn't be read as a
  // refusal.
  it.each([
    ['yes please', 'consent yes'],
    ['Yes, thanks.', 'consent yes'],
    ['好的', 'consent yes'],
    ['no thanks', 'consent no'],
    ['I’m good', 'consent no'],
    ['不用了', 'consent no'],
    ['no, a red dress', 'restyle swap_piece?'],
    ['sure, why not', ''],
    ['不错', ''],
  ])('while she offers to change: %s → %s', said(OFFER))
})

// Runs over the whole library, so a newly written pose is covered without a row of its own. It
// fails when the new name is read as another pose, which also means that names have to tell the
// poses apart.
it('knows each pose of the library by its own name, also as a wish', () => {
  for (const { id, spec } of POSE_LIBRARY) {
    // Both wordings go into one array, so a failure shows at once whether the bare name or the
    // wish was misread.
    expect([choosePose(spec.name!)?.library, choosePose(`do the ${spec.name} pose`)?.library]).toEqual([
      id,
      id,
    ])
  }
  // The same through rulesPlan, where the presets compete too: a library pose shows by its id, a
  // preset by its label.
  expect(inShort(rulesPlan('do a star jump!', NOW))).toBe('pose star-jump')
  // Of two things asked for in one breath, sitting down is the one that has to win.
  expect(inShort(rulesPlan('sit down and wave', NOW))).toBe('pose Sitting 1')
})

// Each mumble is repeated far beyond need and then cut to exactly 20,000 characters, so all eight
// are equally long whatever the length of their word. The words are ones that rules may begin to
// match on, which gives a pattern the most places to start from and fail.
it('reads a long mumble in one go', () => {
  // A rule that went over it again and again would be stopped by the time a test has.
  const mumbles = ['um ', 'a ', 'change to ', 'make the ', 'hand ', '换 ', 'something ', 'my '].map((word) =>
    word.repeat(20_000).slice(0, 20_000),
  )
  // The rules are also called directly, so that each meets the full length itself, whatever
  // rulesPlan does with a long text first. The last two are wrapped because they need a second
  // argument. A new rule that reads raw text belongs in this list.
  const rules: readonly ((text: string) => unknown)[] = [
    classifyBody,
    personalFeeling,
    consentOf,
    ordinalOf,
    choosePose,
    requestedThing,
    (text) => pickByWords(text, SHOWN.shown),
    (text) => rulesPlan(text, LOOK),
  ]
  // Makes 64 calls, eight rules by eight mumbles. What they return doesn't matter, just that they
  // come back without an error.
  for (const rule of rules) for (const mumble of mumbles) expect(() => rule(mumble)).not.toThrow()
})

// The first and third lines share "dress warmly"; what differs is that the third tells of someone
// else's advice.
it.each([
  ['it is snowing outside, dress warmly', 'look'],
  ['dress up warm', 'look'],
  ['my mum always told me to dress warmly', undefined],
])('takes "%s" for a wish for clothes where it is one', (line, kind) => {
  // Compares just the kind, so a sure and an unsure look both pass. The "?." turns a null plan
  // into undefined, which is what the third row expects.
  expect(rulesPlan(line, NOW)?.kind).toBe(kind)
})
