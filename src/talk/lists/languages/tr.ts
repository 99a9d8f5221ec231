import { LATIN, type ListLanguage } from './list-language'

/** What lists are made of; Turkish leaves it in the singular after a number. "Üç önerim var": I have three. */
const NOUNS =
  'adım|ipucu|nokta|şey|neden|sebep|fikir|kural|yol|yöntem|seçenek|soru|avantaj|fayda|bölüm|hata|alışkanlık|konu|(?:öneri|tavsiye|sır)(?:m|im|ım|miz)?'

/** A capital İ is no other case of i to a regular expression, so words that begin with it name both. */
export const tr: ListLanguage = {
  name: 'Turkish',
  script: LATIN,
  spaced: true,
  card: ['bir', '[iİ]ki', 'üç', 'dört', 'beş'],
  ord: ['birinci|[iİ]lk', '[iİ]kinci', 'üçüncü', 'dördüncü', 'beşinci'],
  adv: [
    'birincisi|birinci olarak|[iİ]lk olarak',
    '[iİ]kincisi|[iİ]kinci olarak',
    'üçüncüsü|üçüncü olarak',
    'dördüncüsü|dördüncü olarak',
    'beşincisi|beşinci olarak',
  ],
  lead: 've|peki|tamam|şimdi|evet|yani|o zaman|hadi|ok|okay',
  number: 'numara',
  first: 'öncelikle|her şeyden önce|[iİ]lk önce|önce|başlangıç olarak',
  next: 'sonra|daha sonra|bundan sonra|ondan sonra|ardından|ayrıca|sonraki|başka bir|bunun yanında',
  last: 'son olarak|en son|nihayet|sonuncusu|son bir şey',
  noun1: NOUNS,
  nouns: NOUNS,
  ambiguous: 'bir',
  stop: 've bir bu için çok ama ne ile değil var yok sen gibi daha olarak önce sonra şey kadar mı nasıl bana sana iyi ben biraz',
  letters: /[ışğİ]/u,
  not: [
    'bir (?:şey|gün)\\p{L}*',
    '[iİ]lk (?:kez|defa)',
    'birinci sınıf',
    'bir (?:kere|kez|süre|de)',
    'önce (?:sen|siz)',
    'bir numara\\p{L}*',
  ],
}
