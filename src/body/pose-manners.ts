import { phrases } from '../companion/phrases'

/** How a pose is to be, where nobody says which: the poses of the library that are so, the clearest first. */
const MANNERS: readonly (readonly [words: RegExp, poses: readonly string[]])[] = [
  [
    phrases('cut(?:e|er|est)|sweet(?:er)?|adorable|girl(?:y|ier)|lovel(?:y|ier)|shy(?:er)?', '可爱|甜|萌'),
    ['shy', 'hand-on-heart', 'over-shoulder', 'hug-knees'],
  ],
  [
    phrases('cool(?:er|est)?|edg(?:y|ier)|badass|tough(?:er)?|confident|serious', '酷|帅|飒'),
    ['arms-crossed', 'wall-lean', 'hands-on-hips', 'superhero-landing'],
  ],
  [
    phrases(
      'elegant|class(?:y|ier)|graceful|fanc(?:y|ier)|beautiful|prett(?:y|ier)|sex(?:y|ier)|hot(?:ter)?|romantic|formal',
      '优雅|美|性感|漂亮',
    ),
    ['over-shoulder', 'contrapposto', 'hand-on-heart', 'wall-lean'],
  ],
  [
    phrases(
      'fun(?:ny|nier)?|craz(?:y|ier)|sill(?:y|ier)|wild(?:er)?|bold(?:er)?|dramatic|dynamic|energetic|excit(?:ing)?|powerful|happ(?:y|ier)',
      '搞笑|有趣|疯|活泼|夸张|大胆',
    ),
    ['star-jump', 'disco', 'victory', 'superhero-landing'],
  ],
  [
    phrases('relax(?:ed)?|calm(?:er)?|simpl(?:e|er)|natural|casual|soft(?:er)?|chill', '放松|自然|简单|随意'),
    ['contrapposto', 'hands-behind-head', 'wall-lean'],
  ],
]

/** Whether a text says how a pose is to be. */
export const namesManner = (text: string): boolean =>
  MANNERS.some(([words]) => words.test(text)) || NICER.test(text)

/** Any other may be better. */
const NICER = phrases('nicer|better|different|interest(?:ing)?', '好看|特别')

/** The poses that are as a sentence has them; none when it doesn't say how. */
export const posesOfManner = (sentence: string): readonly string[] =>
  MANNERS.find(([words]) => words.test(sentence))?.[1] ?? []
