import { content } from '../src/body/pose-words'
import { normalizeRequest } from '../src/companion/normalize-request'
import { oneOf, phrases } from '../src/companion/phrases'

const GO = '(?:(?:stand|get|go|stay|walk|back|up|down|see you)(?:ing)? )*'
const ON = `${GO}on (?:(?:your|the|just|only) )*`
const UPRIGHT_ZH = '[用靠]?(?:(?:两[条只]?|双|后)+(?:腿|脚|爪子?)|像人一?样)(?:站|直?立)(?:起来|[立着])*'

/** What people call an animal's pose that its menu names otherwise. Her page's own rules know a person's body. */
const CALLED: readonly (readonly [words: RegExp, label: string])[] = [
  [
    phrases(
      oneOf(
        `${ON}(?:(?:hind|back|rear|two|2|both) )+(?:legs|feet|paws)`,
        `${GO}(?:upright|like an? (?:human|person|man))`,
        'rear up',
      ),
      `^(?:${UPRIGHT_ZH}|直立|立起来)$`,
    ),
    'on hind legs',
  ],
  [phrases(`${ON}(?:all fours|(?:all )?four (?:legs|feet|paws))`, '^四[脚腿肢]着地$'), 'standing at ease'],
  [
    phrases(
      oneOf('(?:lie|lay) (?:down )?on your (?:belly|tummy|stomach)', '^(?:get )?down(?:,? boy)?$'),
      '^[趴卧](?:下来?|着|好|倒)?$',
    ),
    'lying',
  ],
]

/** The pose whose name, or what people call it, is all that a line asks for. */
export function poseCalled<Pose extends { readonly label: string }>(
  line: string,
  poses: readonly Pose[],
): Pose | undefined {
  const request = CALLED.reduce((text, [words, label]) => text.replace(words, label), normalizeRequest(line))
  const asked = content(request).join()
  return asked ? poses.find(({ label }) => content(label).join() === asked) : undefined
}
