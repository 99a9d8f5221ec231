/** The places of the stage that she can walk to: fractions from the left edge, and from its far end to its near one. */
export const stageDestinations: Readonly<Record<string, { readonly x: number; readonly y: number }>> =
  Object.freeze({
    'go-upper-left': { x: 0.04, y: 0.04 },
    'go-upper-right': { x: 0.96, y: 0.04 },
    'go-lower-left': { x: 0.04, y: 0.96 },
    'go-lower-right': { x: 0.96, y: 0.96 },
    'go-top': { x: 0.5, y: 0.04 },
    'go-bottom': { x: 0.5, y: 0.96 },
    'go-left': { x: 0.04, y: 0.5 },
    'go-right': { x: 0.96, y: 0.5 },
    'go-center': { x: 0.5, y: 0.5 },
  })

export const isDestination = (action: string): boolean => Object.hasOwn(stageDestinations, action)

/** "Two small steps". */
export const STEPS =
  '(?:(?:take|make) )?(?:a|an|one|two|three|another|some|a few|a couple of)(?: (?:small|little|tiny|big))? steps?'

const WALK = new RegExp(
  [
    `^(?:go|walk|move|head|come|run|jog|step|stand|stay|${STEPS})`,
    '(?: a (?:little )?(?:bit|little))?(?: (?:over|back))?',
    // "Go left", but "go to the top".
    ' (?:(?:to|into|towards?|on|in) (?:the )?|(?=(?:left|right)\\b))',
    '((?:upper|top|lower|bottom) (?:left|right)|upper|top|lower|bottom|left|right|center|centre|middle)',
    '(?: (?:corner|side|edge))?',
    '(?: (?:of|in|on) (?:(?:the|my|this) )?(?:screen|chat(?: window)?|window|desktop))?$',
  ].join(''),
)

const CHINESE =
  /^(?:往|向|朝|去|到|走到|站到|站在|移到)(左|右|中)(?:[边侧面间]|手边)(?:[走去站靠挪]|过去)?(?:一?[点些])?$/
const CHINESE_PLACES: Readonly<Record<string, string>> = { 左: 'left', 右: 'right', 中: 'center' }

/** The place that a whole request sends her to: "go-" and a place. */
export function destinationIntent(request: string): string | null {
  const [, place] =
    request
      .replaceAll('-', ' ')
      .replace(/\b(left|right) (upper|top|lower|bottom)\b/, '$2 $1')
      .replace(/ and (?:stay|stop|wait)(?: (?:there|here))?$/, '')
      .match(WALK) ?? []
  const [, side] = CHINESE.exec(request) ?? []
  if (side) return `go-${CHINESE_PLACES[side]}`
  if (!place) return null
  if (/ /.test(place))
    return `go-${place.replace('top', 'upper').replace('bottom', 'lower').replace(' ', '-')}`
  return `go-${SINGLE.get(place) ?? place}`
}

const SINGLE: ReadonlyMap<string, string> = new Map([
  ['upper', 'top'],
  ['lower', 'bottom'],
  ['centre', 'center'],
  ['middle', 'center'],
])
