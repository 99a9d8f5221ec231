const FOOT = '(?:foot|feet|toes?|heels?|legs?)'
const FACE = '(?:head|neck|mouth|nose|ears?|face|forehead|eyes?|chin|cheeks?)'
const YOUR = '(?:(?:your|the|own|left|right|other) )*'

const BEYOND = new RegExp(
  [
    `\\b${FOOT} (?:up )?(?:behind|on|onto|in|into|over|round|around|to|against) ${YOUR}(?:${FACE}|shoulders?)\\b`,
    `\\belbows? (?:on|in|into|to|against) ${YOUR}(?:mouth|nose|ears?|eyes?|cheeks?)\\b`,
    `\\b${FACE} (?:with|to|on|against) ${YOUR}(?:elbows?|${FOOT})\\b`,
  ].join('|'),
)

/**
 * Whether words take a limb to where hers don't go: "put your left foot behind your head". By their other words they
 * come near to what a hand does there.
 */
export const isBeyondHer = (words: string): boolean => BEYOND.test(words.toLowerCase())
