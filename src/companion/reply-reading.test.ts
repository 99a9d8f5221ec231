import { describe, expect, it } from 'vitest'
import { anotherPerformance } from './another-performance'
import { conversationReaction } from './conversation-reaction'
import type { NamedClip } from './motion-names'
import { replyAvatarAction } from './reply-action'

const CLIPS = new Map<string, NamedClip>(
  [
    { id: 'wave', label: 'Wave hello' },
    { id: 'backflip', label: 'Backflip' },
    { id: 'hello-run', label: 'Run' },
    { id: 'walk', label: 'Walk' },
    { id: 'shake-head', label: 'Shake your head' },
    { id: 'formal-bow', label: 'Take a bow' },
    { id: 'count-off', label: 'List' },
  ].map((clip) => [clip.id, clip]),
)

describe('what her reply makes her do', () => {
  it.each([
    // Promised.
    ['', 'I will wave to you now.', 'clip:wave'],
    ['', "Sure! I'm dancing right now.", 'action:dance'],
    ['', "I'll keep running around!", 'action:run-around'],
    ['', "Okay, I'll step back a little.", 'action:back'],
    ['', "I'll show you my best backflip!", 'clip:backflip'],
    ['', 'Let me take you there. I’ll go to the upper left corner.', 'action:go-upper-left'],
    ['', 'Here’s a heart for you!', 'action:heart'],
    ['', 'Aww, here’s a heart for her!', 'action:heart'],
    ['', 'Here’s my backflip! Ta-da!', 'clip:backflip'],
    ['', '好的，我往后退一步。', 'action:back'],
    ['停', '好的，我停下来。', 'action:stay'],
    ['', 'Okay, I’ll take a seat.', 'action:sit'],
    ['', 'All right, all right, I’m standing up!', 'action:stand'],
    ['', '好呀，来个后空翻！', 'clip:backflip'],
    ['', '那我来跳一段欢快的舞吧。', 'action:dance'],
    ['', "Like this? I'm shaking my head!", 'clip:shake-head'],
    ['wake up', "I'm awake! I'm getting up.", 'action:stand'],
    ['', "I'll take a bow for them.", 'clip:formal-bow'],
    // Agreed to.
    ['Can you dance?', 'Yes, of course I can!', 'action:dance'],
    ['Wave to me', 'Okay, I’ll do it!', 'action:wave'],
    ['Wave and then sit down', 'Sure!', 'action:wave'],
    ['Sit down and wave', 'Sure!', 'action:wave'],
    ['please surprise me', 'Sure! Watch me wiggle and spin!', 'action:dance'],
    ['挥挥手', '好的！', 'action:wave'],
    ['Stop dancing', "Okay, I'll stop dancing.", 'action:stay'],
    // Asked back, declined, imagined.
    ['can you wave', 'Sure! Do you want anything else?', null],
    ['Can you dance?', 'I cannot dance, I do not have a body.', null],
    ['你能跳舞吗', '我不会跳舞。', null],
    ['', 'If I could, I would dance.', null],
    ['', '如果你想看，我会跳舞。', null],
    ['', '要不要来个后空翻？', null],
    ['', 'I will wave later.', null],
    ['', "That sounds fun! Let's dance sometime.", null],
    ['', 'I’ll take a look.', null],
    ['', 'I will wave when you leave.', null],
    ['', 'Unless you mind, I will dance.', null],
    ['', '明天我给你跳舞。', null],
    // Quoted, reported, taught.
    ['', 'The card read: "Hi there. I will wave." Sweet, right?', null],
    ['', '他写道：“我来跳舞。”', null],
    ['', 'Then she said I will wave at him.', null],
    ['', '她说我来跳舞。', null],
    ['', 'Waving is polite there.', null],
    ['', 'Taking a bow is polite there.', null],
    ['', 'Let me show you how to do a backflip.', null],
    ['', '我来解释后空翻的历史。', null],
    // Told when asked about it.
    ['what are your plans for next year', "I'm going to wave at whales, and run.", null],
    ['how do I greet my neighbours', 'Just wave. Waving hello from afar is nice, too.', null],
    ['tell me about your sister', 'She will wave to the crowd, and I will wave back.', null],
    ['will you wave at my wedding in June', "Of course I'll wave, all day long.", null],
    ['how do you greet people', "Like this: I'll wave to you!", 'clip:wave'],
    ['could you wave', "I'd love to! Watch me.", 'action:wave'],
    // Everyday verbs.
    ['', 'Let me run a quick search for you.', null],
    ['', 'Let me walk you through it.', null],
    ['', "I'm making a list of films.", null],
    ['Can you dance?', 'Sure, let me walk you through the steps.', null],
    ['', "I'll do a little run for you!", 'clip:hello-run'],
  ])('"%s", "%s": %s', (user, reply, action) => {
    expect(replyAvatarAction(user, reply, null, CLIPS)).toBe(action)
  })

  it.each([
    ['veto', 'I will wave.', null],
    ['clip:backflip', 'Here goes.', 'clip:backflip'],
    ['clip:backflip', 'I can’t do that.', null],
    ['clip:moonwalk', 'I will wave.', 'action:wave'],
    ['action:another', 'I will wave.', 'action:wave'],
    ['clip:wave', 'I’d sit on a roof, and wave at the people.', null, 'if you were a bird what would you do'],
    ['action:closer', 'Oops, coming!', 'action:closer', 'why are you so far away'],
    ['clip:backflip', 'Ta-da!', 'clip:backflip', 'what is your best trick'],
  ])('heeds the suggestion %s for "%s"', (suggestion, reply, action, user = '') => {
    expect(replyAvatarAction(user, reply, suggestion, CLIPS)).toBe(action)
  })
})

it.each([
  ['再换一段', '好的，换一段新的！', true],
  ['再跳一次别的', '好的，换一个！', true],
  ['another one', 'Sure, here is a different one.', true],
  ['another one', 'Which one would you like?', false],
  ['another joke', 'Here is another one.', false],
  ['换首歌', '好的，换一首！', false],
  ['再跳一次', '好的，再跳！', false],
])('knows whether "%s", "%s" is another performance', (user, reply, another) => {
  expect(anotherPerformance(user, reply)).toBe(another)
})

it.each([
  ['', '😊 Hello there!', null, 'greeting'],
  ['', 'Congratulations, you did it!', null, 'celebration'],
  ['', '恭喜你！', null, 'celebration'],
  ['I passed', 'Congratulations!', 'none', null],
  ['', 'That makes sense.', 'curiosity', 'curiosity'],
  ['The funeral is tomorrow', 'I am here for you.', 'empathy', null],
  ['cheer up', 'I am happy now.', null, 'celebration'],
  ['', 'The file has been saved.', null, null],
])('reads the mood of "%s", "%s" with %s as %s', (user, reply, service, kind) => {
  expect(conversationReaction(user, reply, service)).toBe(kind)
})
