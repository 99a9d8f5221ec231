/*
 * Supplies the Vietnamese words that compile and listWords turn into regular expressions.
 */
import { LATIN, type ListLanguage } from './list-language'

const NOUNS =
  'điều|bước|l[ýí] do|cách|mẹo|ý tưởng|ý|điểm|việc|lời khuyên|quy tắc|câu hỏi|lựa chọn|lợi ích|phần|sai lầm|thói quen|bí quyết|gợi ý'

/**
 * Nouns may precede the ordinal, so "bước thứ hai" is item 2 at position 5. `ambiguous` holds back
 * only a bare "hai" or "ba" in a text not known to be Vietnamese; "ba lời khuyên" announces 3
 * regardless.
 */
export const vi: ListLanguage = {
  name: 'Vietnamese',
  script: LATIN,
  spaced: true,
  card: ['một', 'hai', 'ba', 'bốn', 'năm'],
  ord: ['thứ nhất|đầu tiên', 'thứ hai', 'thứ ba', 'thứ tư', 'thứ năm'],
  lead: 'và|rồi|vậy|thế thì|nào|được rồi|còn|thì|ok|okay',
  number: 'số',
  first: 'trước hết|trước tiên|để bắt đầu|một là',
  next: 'tiếp theo|tiếp đến|sau đó|kế đến|kế tiếp|ngoài ra|hơn nữa|thêm nữa|rồi',
  last: 'cuối cùng|sau cùng|để kết thúc',
  noun1: NOUNS,
  noun1after: true,
  nouns: NOUNS,
  copula: 'là',
  ambiguous: 'hai|ba',
  stop: 'là và của có không được cho bạn tôi một những này đó với trong thì để cũng nên hãy rất mình em anh đi ăn uống ngủ nhé',
  letters: /[ơưđạảấầẩẫậắằẳẵặẹẻẽếềểễệỉịọỏốồổỗộớờởỡợụủứừửữựỳỵỷỹ]/iu,
  not: [
    'một (?:chút|số|lần)',
    'lần đầu tiên',
    'một trong',
    'vào thứ',
    'thứ (?:hai|ba|tư|năm) (?:tuần|này|tới)', // days of the week
    'ba,? (?:ơi|con|mẹ)', // her father
    'là số (?:một|1)',
  ],
}
