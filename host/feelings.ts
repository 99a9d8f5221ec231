/** What a line plainly speaks of. */
export interface Feeling {
  /** Her face when the user says it, and when she does. */
  readonly heard: string
  readonly said: string
  readonly reaction: string
  /** What she answers to it. */
  readonly reply: string
}

const FEELINGS: readonly (readonly [words: RegExp, feeling: Feeling])[] = [
  [
    /\b(?:died|death|funeral|passed away|cancer|so sorry)\b/i,
    { heard: 'sad', said: 'sad', reaction: 'none', reply: 'I’m so sorry. Tell me about it, if you like.' },
  ],
  [
    /\b(?:sad|unhappy|crying|exhausted|sick|hurts?|worried|scared|lonely|failed|fired|bad news|(?:bad|hard) day|sounds hard|here for you)\b/i,
    {
      heard: 'concern',
      said: 'concern',
      reaction: 'empathy',
      reply: 'Oh, that sounds hard. I’m here for you.',
    },
  ],
  [
    /\b(?:unfair|stole|stolen|cheated)\b/i,
    { heard: 'angry', said: 'stern', reaction: 'none', reply: 'That wasn’t right of them.' },
  ],
  [
    /\b(?:tell|know|got) .*\bjokes?\b/i,
    {
      heard: 'smile',
      said: 'laugh',
      reaction: 'amusement',
      reply: 'Why did the teddy bear say no to dessert? It was already stuffed! Hahaha!',
    },
  ],
  [
    /\b(?:ha(?:ha)+|funny|hilarious|joke)\b/i,
    { heard: 'laugh', said: 'laugh', reaction: 'amusement', reply: 'Hahaha, that’s a good one!' },
  ],
  [
    /\b(?:won|passed|good news|great news|new job|got the job|birthday|engaged|congrat\w*|proud of)\b/i,
    {
      heard: 'beam',
      said: 'proud',
      reaction: 'celebration',
      reply: 'Congratulations! I’m so happy for you!',
    },
  ],
  [
    /\b(?:you look|you['’]re looking|your \w+ (?:looks?|is|are)) (?:\w+ )?(?:amazing|great|good|beautiful|gorgeous|lovely|stunning|cute|pretty|nice)\b|\b(?:(?:love|like) (?:your|that|this)|(?:nice|cute|pretty|lovely|beautiful|great)) (?:\w+ )?(?:dress|outfit|look|pose|hair|smile|shoes|top|skirt|moves?)[ !.]*$|\blove (?:it|this|that)[ !.]*$|^(?:(?:ok|okay|wow|oh|aw+),? )?(?:(?:that|this|it)(?:'s| is|’s) )?(?:so |very |really )*(?:cute|pretty|gorgeous|beautiful|lovely)[ !.]*$|好看|漂亮|可爱/i,
    { heard: 'beam', said: 'affection', reaction: 'gratitude', reply: 'Aw, thank you! You’re sweet.' },
  ],
  [
    /\b(?:good (?:girl|boy|dog|puppy)|well done|you(?:'re| are|’re) (?:so )?(?:sweet|cute|adorable|amazing|the best))\b/i,
    { heard: 'beam', said: 'affection', reaction: 'gratitude', reply: 'Aw! That makes me so happy.' },
  ],
  [
    /(?<!\bno,? )\b(?:thanks|thank you)\b|谢谢/i,
    {
      heard: 'smile',
      said: 'affection',
      reaction: 'gratitude',
      reply: 'You’re welcome! Thank you so much for saying that.',
    },
  ],
  [
    /\blove you\b/i,
    { heard: 'affection', said: 'affection', reaction: 'affection', reply: 'Aw, love you too!' },
  ],
]

/** The feeling that a line's words tell of, if any. */
export const feelingOf = (line: string): Feeling | undefined =>
  FEELINGS.find(([words]) => words.test(line))?.[1]
