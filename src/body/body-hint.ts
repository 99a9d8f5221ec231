/** The start of an English word, or any Chinese one, that may be about her clothes, her body or a feeling. */
const BODY_HINT = new RegExp(
  [
    '\\b(?:wear|wore|outfit|clothes|dress|look|style|styl|colou?r|bright|dark|formal|casual|fancy|co[sz]y',
    '|comf|summer|winter|beach|party|office|gala|night out|date|suit up|ready for|option|fashion',
    '|show me|pose|posing|strike|model|sit|stand|lie|lying|lean|knee|kneel|crawl|floor|relax|chill|rest',
    '|act|pretend|surprised|won|win|thinking|thoughtful|shy|scared|proud|excited|sleepy|picture|photo|shoot',
    '|yourself|at home|settle|feet up|load off|kick back|take it easy|loosen|stiff|serious|sex|classy|surprise me',
    '|dinner|opera|theat|concert|wedding|interview|gym|hik|swim|snow|freez|cold|hot|rain',
    '|back|before|previous|cute|cool|tone|simpler|softer|bolder|pink|red|blue|black|white|green|purple)',
    '|[穿衣裙裤色亮暗酷暖摆坐躺站跪爬靠拍照像套换赢]|打扮|造型|风格|可爱|清凉|正式|休闲|姿势|样子|装作|假装',
    '|表情|自在|放松|歇|冷|热|约会|婚礼|面试|回去|刚才|惊讶|害羞|思考|得奖|一点',
  ].join(''),
  'i',
)

/** Whether a sentence is worth a question to the decision service. Plain chat never waits for it. */
export const mayBeAboutHer = (sentence: string): boolean => BODY_HINT.test(sentence)
