/*
 * Cuts a line about clothes into words and short phrases, each labelled with the part that it
 * plays, in English and Chinese alike. The table of pattern sources is compiled once, when the
 * module loads, into one expression per part. The splitter then walks the line from left to right,
 * tries every expression at each place and jumps past the text that it took. What fits no part is
 * kept as an aside, so only spaces between words are dropped.
 */
import { PIECE, ZH_PIECE } from '../looks/garment-wishes'
import { CLOTH, MADE_UP, ZH_CLOTH, ZH_MADE_UP } from '../looks/prompt-tags'
import { HUE, SHADE, ZH_COLOUR } from './clothes-words'

/** How clothes may be cut. */
const SHAPE = [
  '(?:(?:long|short|cap)[- ]sleeved?|sleeveless|strapless|backless|off[- ]the[- ]shoulder|low[- ]cut|high[- ]waisted',
  '|(?:knee|floor|full)[- ]length|long|short|mini|midi|maxi|tight|fitted|skinny|slim|baggy|loose|oversized|wide|flared',
  '|cropped|pleated|ripped|puffy|cargo)',
].join('')

/** After a "no": "no, actually the green one" turns no green down, nor does "no make it green". */
const CORRECTED =
  '(?:(?:actually|wait|sorry|i mean|ok(?:ay)?) )?(?:the|back|make(?![- ]?up)|turn|go|put|wear|give|try|show)\\b'

/**
 * A bare list of alternatives without a group of its own: whatever embeds it must wrap it, as the
 * building of TESTS does.
 */
const DETAIL = `earrings?|nails?|jewel(?:le)?ry|${MADE_UP}|hair|blonde?|brunette|redhead|ginger`

/**
 * The parts that words play in what is said of clothes: whole English ones, and Chinese ones anywhere. Of several that
 * fit, the longest counts, and of equals the first.
 */
const PARTS = {
  piece: [PIECE, ZH_PIECE],
  detail: [DETAIL, `耳环|首饰|${ZH_MADE_UP}|头发|[红金黑棕]发|发色`],
  cut: [
    [
      `${SHAPE}(?= (?:[\\w-]+ ){0,2}(?:${PIECE})\\b|$)|more ${SHAPE}`,
      '|not so (?:high|low|short|long|tight)|(?:short|long|tight|loos|bagg?i|wid|narrow|small|bigg|high|low|flatt)er',
      '|(?:roll (?:up )?(?:your |the )?)?sleeves?(?: up)?|hood(?: up| down)?|(?:zip|button|do) (?:it|them) up|(?:open|(?:un)?(?:button|zip)|tuck)(?: up)?(?= \\w)',
    ].join(''),
    '[更再]?[长短紧松](?:一?[点些])|长款|短款|紧身|宽松',
  ],
  colour: [`${HUE}|${CLOTH}`, `[淡浅深]?${ZH_COLOUR}色?|${ZH_CLOTH}`],
  shade: [SHADE, '[深浅]色'],
  hue: ['colou?rs?|shades?|tones?', '颜色'],
  it: [
    'it|this|that|these|those|them|ones?|pair|look|outfit|clothes|rest|my (?:thing|style|taste)',
    '[那这][个件条双套]?|衣服',
  ],
  no: [
    // "It's minus 12" takes nothing off, nor does "we're off out".
    `no(?! ${CORRECTED})|without|minus(?! ?\\d| (?:one|two|three|four|five|ten|\\w+teen|\\w+ty)\\b)|hide|off with|(?:get|step|slip) out of|(?:get )?rid of|lose|remove|ditch|bin|drop|dump|scrap|chuck(?! (?:an?|some|on)\\b)|take off|skip`,
    '去掉',
  ],
  off: [
    "(?:(?:kick|slip|pull|get) )?(?<!\\b(?:(?:i|we|you|they|s?he)(?:'m|'re|'s| am| are| is)|set|head(?:ing)?) )off(?! (?:out|we go|to work)\\b)",
    '[脱摘](?:掉|下来?|了)?',
  ],
  not: ["not|don'?t|do not|doesn'?t|isn'?t|aren'?t|never|(?:anything|everything) but|except", '不要?|别'],
  bad: [
    'hate|dislike|shame|ugly|awful|terrible|horrible|hideous|boring|weird',
    '难看|丑|讨厌|不(?:太|怎么|够)?(?:好看|适合|喜欢|漂亮)',
  ],
  good: [
    'liked?|loved?|adore|great|nice|cute|pretty|lovely|beautiful|gorgeous|suit(?:s|ed)?|good',
    '喜欢|好看|漂亮|适合',
  ],
  better: ['better|nicer|prettier|more (?:pretty|beautiful|nice|cute)|prefer(?:red)?', '更好看?|更喜欢'],
  wish: [
    "(?:i|we)(?:'d| would| should) (?:(?:so|really|much) )?(?:like|love|prefer|rather)|i'll (?:take|have)|(?:i|we) want|(?:i|we) (?:mean|meant)|wear(?:ing)?|wore|put(?:ting)?(?: on)?|(?:pop|stick|chuck|whack|sling|throw|bung)(?: on)?",
    '要|还是|穿上?|戴上?',
  ],
  all: ['all|both|everything|(?<!(?:keep|leave) )the rest|completely|totally|entirely', '全身|全部|都'],
  keep: ['keep|leave|stay(?: (?:like|in))?', '保持|留着|别换'],
  change: ['change|swap|switch|trade|replace', '[换变]'],
  into: ['to|for|into', '成|回|上'],
  other: ['another|others?|different|new|else', '别的|另外?一?|其他|再换'],
  // "The other shoes" are another pair.
  before: [
    'the other(?= (?:one|look|outfit|was)\\b|[ .!]*$)|(?:the )?(?:old|first|last|previous)|before|earlier|back',
    '再|刚才|之前',
  ],
  instead: ['instead of|rather than', '而不是'],
  // "With boots too" finds no fault.
  too: ['too(?= \\w)', '太'],
  is: [
    "makes? you look|(?:it|that|this|the)(?:'s)|is|are|was|were|looks?|looked|(?:you'd |would )(?:be|look)",
    '是',
  ],
  i: ['i|we|my|our', '我的?'],
  asks: ['do you (?:still )?have|have you (?:still )?got|(?:is|are) there', '有没有'],
  and: ['and|or|nor', '和|跟|或者?'],
  with: ['with|plus|over', '加上?|配上?'],
  stop: [
    'but|because|(?:be)?cause|cos|since|when|while|if|until|till|[,.;:!?]+',
    '但是?|不过|因为|[，。、；！？]+',
  ],
  article: ['an?|some', '一?[件条双个套]'],
  degree: ['less|more|natural|bold(?:er)?|soft(?:er)?|subtle', ''],
  filler: [
    [
      'the|your|her|you|me|in|on|of|a (?:bit|little)|much|just|now|then|maybe|actually|instead|really|very|so|well|ok(?:ay)?|yes|yeah',
      `|no(?= ${CORRECTED})|slip|kick|pull|lol|(?:ha)+h?|hm+|um+|uh+|oh|ah|hey|nah|nope|wait|sorry|please|pls|thanks|though|rather|as well|too|also|still|(?:can|could|will)(?: (?:you|i|we))?|would (?:you|i|we)|be|any|(?:s?he|they) says?`,
      "|(?:what|how) about|does it come|same|go|try|make|turn|paint|dye|have|got|get|give|show|see|do|dress|add|throw|take|let's|again|something|be so kind as to|kindly|(?:my )?(?:dear|darling|honey|babe)|nail polish",
    ].join(''),
    '你|想|请|给|帮|把|来|试试?|一下|吧|呢|吗|呀|啊|了|的|就|还|能不能|可以|可不可以|看看?',
  ],
} as const satisfies Record<string, readonly [english: string, chinese: string]>

/**
 * Follows the keys of PARTS, so a new entry there widens this type too. 'aside' is added by hand
 * because it has no pattern in the table.
 */
export type WordKind = keyof typeof PARTS | 'aside'

/**
 * The lookahead makes English words end where they should: "red" is not taken from "reduce", nor
 * "it" from "it's". Chinese has no spaces to go by, so its alternatives stand outside that check,
 * and an empty source, as for degree, adds none. Within one part the first alternative that fits
 * wins, not the longest, which is why "long sleeved" has to stand before plain "long" in SHAPE.
 * The order of the entries is kept, since it settles ties between parts.
 */
const TESTS = Object.entries(PARTS).map(
  ([part, [english, chinese]]) =>
    [part as WordKind, new RegExp(`(?:${english})(?![\\w'])${chinese && `|${chinese}`}`, 'iy')] as const,
)
/** What has nothing to do with clothes. */
const ASIDE = /[\w'-]+|./y

export interface Word {
  readonly part: WordKind
  /**
   * A piece of the line as it was typed, capitals included, though matching ignores case. It may
   * span several words, such as "take off".
   */
  readonly text: string
}

/** The words of a line by the parts that they play. */
export function partsOf(sentence: string): readonly Word[] {
  // Stays empty for a line that is empty or holds nothing but spaces.
  const words: Word[] = []
  // In "take off the red dress", place 0 fits filler with "take" (4) and no with "take off" (8),
  // so no wins. The walk goes on at 8, skips the space and finds "the" at 9.
  for (let at = 0; at < sentence.length; at++) {
    if (sentence[at] === ' ') continue
    let best: Word = { part: 'aside', text: '' }
    for (const [part, test] of TESTS) {
      // The expressions are sticky and shared by all calls: each matches only at its lastIndex,
      // and exec moves that. Without setting it here, a test would start where its last match
      // ended.
      test.lastIndex = at
      const [text = ''] = test.exec(sentence) ?? []
      // Strictly longer, so the earlier entry of PARTS keeps a tie: "throw" fits wish and filler
      // with 5 letters each, and stays a wish.
      if (text.length > best.text.length) best = { part, text }
    }
    // Takes a whole run of letters, digits, apostrophes and hyphens at once, so that no listed
    // word is found inside an unknown one: "scarred" is one aside and gives no "red". A Chinese
    // character is taken singly, and the next one gets its own try.
    if (!best.text) {
      ASIDE.lastIndex = at
      best = { part: 'aside', text: ASIDE.exec(sentence)![0] }
    }
    words.push(best)
    // One less than the length, because the loop adds the last step itself.
    at += best.text.length - 1
  }
  return words
}
