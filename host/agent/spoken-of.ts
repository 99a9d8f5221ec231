const PIECES = [
  'hair|lipstick|lips|make-?up|shoes|boots|heels|sneakers|top|shirt|jeans|trousers|skirt|dress|coat|jacket|earrings',
  '头发|口红|鞋|靴|上衣|裤|裙|外套|耳环',
]
const PIECE = new RegExp(`\\b(?:${PIECES[0]})\\b|${PIECES[1]}`, 'gi')
const COLOUR =
  /\b(?:red|pink|orange|yellow|green|blue|purple|brown|black|white|gr[ae]y)\b|[红粉橙黄绿蓝紫棕黑白灰]色/i
/** Of clothes her page knows itself which it has changed last. */
const SHADE = /\b(?:dark|light|bright)(?:er)?\b|[深浅亮暗]/i
const NO_CLOTHES = /hair|lip|make|头发|口红/
const IT = /\b(?:it|them|those|these)\b/i

/**
 * A wish for a colour with the one piece that was spoken of before it: "make them white", after her shoes. Her page
 * hears only what it is asked to do.
 */
export function withPiece(wish: string, before: string): string {
  const [piece, ...others] = new Set(before.toLowerCase().match(PIECE))
  if (!piece || others.length > 0 || wish.match(PIECE)) return wish
  if (!COLOUR.test(wish) && !(SHADE.test(wish) && NO_CLOTHES.test(piece))) return wish
  if (/[\u3400-\u9fff]/.test(piece)) return `${piece}${wish}`
  return IT.test(wish) ? wish.replace(IT, `the ${piece}`) : `${wish}, the ${piece}`
}
