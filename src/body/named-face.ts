/*
 * Turns free wording into at most one expression name. A pass with NOT first cuts out negated
 * words, then the FACES table is searched from the top and the first row that matches wins, so the
 * order of the rows decides between competing words. NOT spares words in "smil", because "don't
 * smile" has to reach the stern row whole.
 */
import { phrases } from '../companion/phrases'
import type { ExpressionName } from '../renderer/face/felt-expressions'

/** The faces that people name, in their words: "stop smiling" comes before a smile. */
const FACES: readonly (readonly [face: ExpressionName, words: RegExp])[] = [
  [
    'sad',
    phrases(
      'sad|devastated|heartbroken|crushed|gutted|miserable|tearful|crying|cry|upset|mournful|grieving|lonely',
      '难过|伤心|悲伤|哭',
    ),
  ],
  [
    'stern',
    phrases(
      "stern|strict|serious|severe|grim|stony|(?:no|not|don't|without|stop) smil\\w+|tough|fierce|mean|determined",
      '严肃|严厉|认真',
    ),
  ],
  [
    'angry',
    phrases(
      'angry|furious|(?:filthy|dirty|evil|withering) (?:look|stare|eye)|death stare|livid|mad at|cross with|outraged|scowl\\w*|glar(?:e|ing)',
      '生气|愤怒',
    ),
  ],
  [
    'shock',
    phrases(
      'shock(?:ed)?|horrified|terrified|scared|frightened|afraid|nervous|anxious|panick?(?:ed|ing)?',
      '害怕|惊恐|震惊|紧张',
    ),
  ],
  ['surprise', phrases('surprised?|astonished|amazed|stunned', '惊讶|吃惊')],
  ['proud', phrases('smug|proud|haughty|snooty|superior|triumphant|confident', '得意|骄傲|自信')],
  ['skeptical', phrases('s[ck]eptical|unimpressed|suspicious|doubtful', '怀疑|不屑')],
  ['concern', phrases('worried|concerned', '担心')],
  ['apologetic', phrases('sorry|guilty|ashamed|embarrassed|sheepish', '抱歉|内疚|尴尬')],
  ['disgust', phrases('disgusted', '恶心|嫌弃')],
  ['pout', phrases('pout\\w*|sulk\\w*|moody', '撅嘴|嘟嘴')],
  ['sleepy', phrases('sleepy|tired|exhausted|bored', '困|疲惫|无聊')],
  ['playful', phrases('cheeky|mischievous|wink\\w*|playful|sly', '调皮|坏笑|眨眼')],
  ['flirty', phrases('flirt\\w*|seductive|sultry', '妩媚')],
  ['affection', phrases('loving|tender|adoring|dreamy', '深情|温柔')],
  ['laugh', phrases('laugh\\w*', '大笑')],
  ['beam', phrases('beam(?:ing)?|grin\\w*|overjoyed|thrilled|delighted', '笑开')],
  ['smile', phrases('smil\\w+|happy|cheerful|friendly', '微笑|开心|高兴|笑')],
]

/** "Don't look so serious, smile". */
const NOT =
  /\b(?:not|don['’]?t|isn['’]?t|less|stop|quit) (?:(?:look(?:ing)?|be(?:ing)?|so|too|that|quite|all) )*(?!smil)\w+/gi

/** The face that words name, whatever else they ask for: "kneel and look devastated". Null without one. */
export function namedFace(words: string): ExpressionName | null {
  // "Don't look so serious, smile" shrinks to " , smile" here. Left in, "serious" would hit the
  // stern row, which stands above the smile row.
  const wanted = words.replace(NOT, ' ')
  // Place in the table counts, not place in the sentence: "happy but tired" gives sleepy, as that
  // row comes before smile. A new row therefore belongs above the broader ones it overlaps.
  return FACES.find(([, named]) => named.test(wanted))?.[0] ?? null
}
