/*
 * Supplies the Japanese words for the pattern builder, with `five` writing out each numbered
 * phrase from one template. Kanji alone don't mark a text as Japanese: the hint asks for kana.
 */
import type { FiveWords, ListLanguage } from './list-language'

const KANJI = ['一', '二', '三', '四', '五']
const KANA = ['ひとつ', 'ふたつ', 'みっつ', 'よっつ', 'いつつ']

/** The same pattern for one to five. K is the kanji, R its kana reading, N the kanji or a digit of either width. */
function five(pattern: string): FiveWords {
  const words = KANJI.map((kanji, i) => {
    const digits = `${i + 1}${'１２３４５'[i]}`
    // The letters K, R and N are placeholders, so a template can't use them literally. For two,
    // "第N" becomes "第[二2２]".
    return pattern.replaceAll('K', kanji).replaceAll('R', KANA[i]).replaceAll('N', `[${kanji}${digits}]`)
  })
  return words as unknown as FiveWords
}

/**
 * Starts at two because an announcement of fewer is rejected. "３つのポイント" captures "３", which
 * `digits` reads as 3.
 */
const HOW_MANY = '(?<said>[二三四五2-5２-５])つ'

export const ja: ListLanguage = {
  name: 'Japanese',
  script: '[\\u3040-\\u30ff\\u3400-\\u9fff]',
  hint: '[\\u3040-\\u30ff]',
  spaced: false,
  card: five('Nつ|R'),
  run: ['いち', 'に', 'さん', 'よん|し', 'ご'],
  ord: five('Nつ目|R[目め]|N番目|第N'),
  adv: five('第Kに|Nつ目は').map((words, i) =>
    i === 0 ? `${words}|一つは|ひとつは` : words,
  ) as unknown as FiveWords,
  lead: 'えっと|それでは|では|じゃあ|まあ|で',
  numberAfter: '番(?!目|組|線|地|号室)',
  first: 'まず最初に|まずは|まず|最初に|はじめに|初めに',
  next: '次に|次は|それから|そして|また|さらに|続いて|その後|あと|もう一つは|もうひとつは',
  last: '最後に|最後は|最後の(?:ポイント|理由|ステップ|一つ|ひとつ|こと)',
  announce: [
    `${HOW_MANY}(?:の(?:ポイント|理由|こと|方法|ステップ|コツ|ヒント|ルール|質問|アイデア|点|項目|もの)|あります|ある|です)`,
    `(?:ポイント|理由|方法|ステップ|コツ|こと)は${HOW_MANY}`,
  ],
  not: ['一番(?!目)', '一つも', '一度', '第一印象', '[一二]人', '一つだけ', '一緒'],
}
