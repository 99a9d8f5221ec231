/** What the wardrobe has to say of a request, as she says it in Chinese. */
const NOTES: readonly (readonly [note: RegExp, chinese: string])[] = [
  [/\bhair colour\b/, '这个发色我换不了。'],
  [/\bhair always\b/, '我的发型一直是这样，不过颜色可以换。'],
  [/\bnails always\b/, '我的指甲一直是这样。'],
  [/\bno clothes\b|\bno look rules\b/, '我没有可以换的衣服。'],
  [/\bhas no\b.* in (?:her|his) wardrobe\b/, '我的衣柜里没有这个。'],
  [/\bcome in no other colours\b/, '这几件没有别的合适的颜色。'],
  [/\bcome in\b/, '这件没有这个颜色。'],
  [/\bhas nothing\b.* to wear\b/, '我没有这个颜色的衣服。'],
  [/\breally made for that\b/, '我没有专门为这个准备的衣服。'],
  [/\bwardrobe has nothing\b/, '我没有更合适的了。'],
  [/\bnothing like that on me\b/, '我身上没有这个。'],
  [/\bmakeup in that colour\b/, '我没有这个颜色的妆。'],
  [/\bwearing no makeup\b/, '我没有化妆。'],
  [/\bmakeup is soft\b/, '我的妆已经很淡了。'],
  [/\bmakeup is as bold\b/, '我的妆已经最浓了。'],
  [/\bwearing that already\b/, '我已经穿着了。'],
  [/\balready\b/, '已经是这个颜色了。'],
  [/\bdoesn’t go with my\b/, '这跟我身上的不搭，我也换了。'],
  [/\bnot sure what\b/, '我不太明白要换什么。'],
  [/\bas my .* gets?\b/, '这件最接近的就是这个颜色了。'],
  [/\bno other colour\b/, '这件没有别的颜色。'],
  [/\bas they are cut\b/, '我的衣服只有这一种剪裁。'],
  [/\ball of that together\b/, '这些没法一起穿。'],
  [/\bno shoes like that\b/, '我没有这样的鞋能配这一身。'],
  [/\bbetter keep\b.* on\b/, '这个我还是穿着吧。'],
]

/** A note of the wardrobe in Chinese; empty for one that only the menus need. */
export const chineseNote = (note: string): string => NOTES.find(([pattern]) => pattern.test(note))?.[1] ?? ''
