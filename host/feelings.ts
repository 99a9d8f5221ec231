/*
 * Matches one line of talk against an ordered table of patterns and gives back the feeling of the
 * first row that fits: two face names, a reaction name and a reply in English and Chinese. The
 * table is constant and no pattern has the `g` flag, so a lookup leaves no state behind and the
 * same line gives the same answer. A line that no row fits gives undefined, which the caller has
 * to handle. Nothing is normalised beforehand, so each pattern has to deal with case and
 * apostrophes itself.
 */
import type { Line } from './words'

/** What a line plainly speaks of. */
export interface Feeling {
  /** Her face when the user says it, and when she does. */
  readonly heard: string
  /**
   * Often equal to `heard`, but a row may part the two: "That's unfair" is heard with 'angry' and
   * answered with 'stern'. Both are plain strings, so the compiler won't notice a misspelt name.
   */
  readonly said: string
  /**
   * Rows without a reaction spell out 'none'; the field can't be left out.
   */
  readonly reaction: string
  /** What she answers to it. */
  readonly reply: Line
}

const FEELINGS: readonly (readonly [words: RegExp, feeling: Feeling])[] = [
  [
    /\b(?:died|death|funeral|passed away|cancer|so sorry)\b/i,
    {
      heard: 'sad',
      said: 'sad',
      reaction: 'none',
      reply: ['I’m so sorry. Tell me about it, if you like.', '真的很抱歉。想说的话，我在听。'],
    },
  ],
  [
    /\b(?:sad|unhappy|crying|exhausted|tired(?! of\b)|sick|hurts?|worried|scared|lonely|failed|fired|bad news|(?:awful|bad|hard|horrible|long|rough|stressful|terrible|tough) day|sounds hard|here for you)\b/i,
    {
      heard: 'concern',
      said: 'concern',
      reaction: 'empathy',
      reply: ['Oh, that sounds hard. I’m here for you.', '辛苦你了，我陪着你。'],
    },
  ],
  [
    /\bbad (?:girl|boy|dog|puppy)\b|\bhate you\b|\bshut up\b|\byou(?:'re| are|’re| look) (?:\w+ )?(?:ugly|stupid|dumb|boring|mean|annoying|awful|terrible|useless)\b|讨厌你|你.{0,2}[丑笨]/i,
    { heard: 'sad', said: 'sad', reaction: 'none', reply: ['Oh no… I’m sorry!', '呜呜，对不起……'] },
  ],
  [
    // "Sorry, can you wave?" asks for something.
    /^(?:i(?:'m| am) )?(?:(?:so|very|really) )?sorry(?:,? (?:i(?! meant?\b)|i'm|we|my|for|about|that|to)\b.*)?[ .!]*$|^对不起/i,
    {
      heard: 'smile',
      said: 'smile',
      reaction: 'none',
      reply: ['It’s all right!', '没关系！'],
    },
  ],
  [
    /\b(?:unfair|stole|stolen|cheated)\b/i,
    {
      heard: 'angry',
      said: 'stern',
      reaction: 'none',
      reply: ['That wasn’t right of them.', '他们这样不对。'],
    },
  ],
  [
    /\b(?:tell|know|got) .*\bjokes?\b/i,
    {
      heard: 'smile',
      said: 'laugh',
      reaction: 'amusement',
      reply: [
        'Why did the teddy bear say no to dessert? It was already stuffed! Hahaha!',
        '数学书为什么总是很难过？因为它的问题太多了！哈哈哈！',
      ],
    },
  ],
  [
    /\b(?:ha(?:ha)+|lol|(?<!\bsomething )funny|hilarious|joke)\b/i,
    {
      heard: 'laugh',
      said: 'laugh',
      reaction: 'amusement',
      reply: ['Hahaha, that’s a good one!', '哈哈哈，真好笑！'],
    },
  ],
  [
    /\b(?:won|passed|good news|great news|new job|got the job|birthday|engaged|congrat\w*|proud of)\b/i,
    {
      heard: 'beam',
      said: 'proud',
      reaction: 'celebration',
      reply: ['Congratulations! I’m so happy for you!', '恭喜你！真为你高兴！'],
    },
  ],
  [
    /\b(?:you look|you['’]re looking|your \w+ (?:looks?|is|are)) (?:\w+ )?(?:amazing|great|good|beautiful|gorgeous|lovely|stunning|cute|pretty|nice)\b|\b(?:(?<!(?:n't|not) (?:really )?)(?:love|like) (?:your|that|this|the)|(?:nice|cute|pretty|lovely|beautiful|great)) (?:\w+ )?(?:dress|outfit|look|pose|hair|smile|shoes|top|skirt|moves?)[ !.]*$|\blove (?:it|this|that)[ !.]*$|^(?:(?:ok|okay|wow|oh|aw+),? )?(?:(?:that|this|it)(?:'s| is|’s) )?(?:so |very |really )*(?:cute|pretty|gorgeous|beautiful|lovely)[ !.]*$|好看|漂亮|可爱/i,
    {
      heard: 'beam',
      said: 'affection',
      reaction: 'gratitude',
      reply: ['Aw, thank you! You’re sweet.', '谢谢你！你真好。'],
    },
  ],
  [
    /\b(?:good (?:girl|boy|dog|puppy)|well done|(?:here's|have|take) (?:an?|your|this|some) (?:treats?|bone|snack|biscuit|cookie)|you(?:'re| are|’re) (?:so |very )?(?:sweet|cute|adorable|amazing|beautiful|gorgeous|pretty|lovely|wonderful|the best))\b/i,
    {
      heard: 'beam',
      said: 'affection',
      reaction: 'gratitude',
      reply: ['Aw! That makes me so happy.', '听你这么说我好开心！'],
    },
  ],
  [
    /(?<!\bno,? )\b(?:thanks|thank you|very welcome)\b|谢谢/i,
    {
      heard: 'smile',
      said: 'affection',
      reaction: 'gratitude',
      reply: ['You’re very welcome!', '不客气！'],
    },
  ],
  [
    /\blove you\b/i,
    {
      heard: 'affection',
      said: 'affection',
      reaction: 'affection',
      reply: ['Aw, love you too!', '我也爱你！'],
    },
  ],
]

/** The feeling that a line's words tell of, if any. */
export const feelingOf = (line: string): Feeling | undefined =>
  FEELINGS.find(([words]) => words.test(line))?.[1]
