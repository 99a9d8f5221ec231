import type { Feeling } from './acted-feelings'

/** How she acts out a feeling; its pose is the library's. */
export interface ActEntry {
  /** Her felt expression. */
  readonly face: string
  /** Clips that open it, the first that she has. */
  readonly clips: readonly string[]
  /** The stage's own beat where she has none of them. */
  readonly beat: 'startle' | 'pop' | 'settle'
  readonly en: string
  readonly zh: string
}

const act = (
  beat: ActEntry['beat'],
  face: string,
  en: string,
  zh: string,
  clips: readonly string[] = [],
): ActEntry => ({
  face,
  clips,
  beat,
  en,
  zh,
})

const CHEERS = ['cheer-with-both-hands-up', 'cheer-with-one-hand-up']

export const PERFORMED: Readonly<Record<Feeling, ActEntry>> = Object.freeze({
  surprised: act('startle', 'surprise', 'Oh my gosh!', '天哪！'),
  triumphant: act('pop', 'beam', 'Yes! I won!', '耶！我赢了！', [
    'victory-fist-pump',
    'victory-cheer',
    'victory',
    CHEERS[0],
  ]),
  thoughtful: act('settle', 'thinking', 'Hmm, let me think…', '嗯，让我想想……'),
  shy: act('settle', 'apologetic', 'Oh, stop it…', '哎呀，别这样说嘛……'),
  proud: act('pop', 'proud', 'Not bad, huh?', '怎么样，不错吧？'),
  scared: act('startle', 'shock', 'Eek!', '啊！好可怕！'),
  sad: act('settle', 'sad', 'Aww…', '唉……'),
  excited: act('pop', 'beam', 'Woohoo!', '太棒啦！', ['happy-jump-female', ...CHEERS]),
  cool: act('settle', 'skeptical', 'Whatever.', '随便啦。'),
  sleepy: act('settle', 'sleepy', 'So sleepy…', '好困啊……'),
  loving: act('settle', 'affection', 'From the heart.', '真心的。'),
  cheeky: act('pop', 'playful', 'Catch me if you can.', '来追我呀。'),
})
