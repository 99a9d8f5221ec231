/*
 * Supplies the Indonesian words that compile and listWords join into regular expressions; the only
 * work done here is putting strings together.
 */
import { LATIN, type ListLanguage } from './list-language'

/**
 * Serves as both noun1 and nouns, so a word added here counts beside an ordinal and after a number
 * alike: "langkah ketiga" is item 3, "tiga langkah" announces 3.
 */
const NOUNS =
  'hal|langkah|tips|tip|saran|alasan|cara|ide|poin|aturan|pilihan|pertanyaan|trik|manfaat|bagian|kesalahan|kebiasaan|kunci|nasihat'

/** "Yang kedua adalah …": the second one is. */
const ONE_IS = '(?= (?:adalah|ialah|yaitu|itu))'

/**
 * A bare "dua" or "lima" counts only once the text is known to be Indonesian. In "yang kedua," the
 * article becomes the lead, so the marker is item 2 at position 5.
 */
export const id: ListLanguage = {
  name: 'Indonesian',
  script: LATIN,
  spaced: true,
  card: ['satu', 'dua', 'tiga', 'empat', 'lima'],
  ord: ['pertama', 'kedua', 'ketiga', 'keempat', 'kelima'],
  adv: [
    `pertama-tama|yang pertama${ONE_IS}`,
    `yang kedua${ONE_IS}`,
    `yang ketiga${ONE_IS}`,
    `yang keempat${ONE_IS}`,
    `yang kelima${ONE_IS}`,
  ],
  art: 'yang',
  lead: 'dan|nah|jadi|baik|baiklah|sekarang|terus|oke|ok|okay',
  number: 'nomor',
  first: 'mula-mula|untuk memulai|sebelum semuanya',
  next: 'kemudian|lalu|selanjutnya|berikutnya|setelah itu|selain itu|lantas',
  last: 'terakhir|yang terakhir|sebagai penutup|akhirnya',
  noun1: NOUNS,
  noun1after: true,
  nouns: NOUNS,
  copula: 'adalah|ialah|yaitu',
  ambiguous: 'dua|lima',
  stop: 'yang dan di ini itu dengan untuk tidak adalah dari pada kamu anda saya bisa akan juga ada ke seperti lebih karena harus jangan apa pertama ya',
  letters: /(?:^|[^\p{L}])(?:yang|dengan|tidak|adalah)(?!\p{L})/iu,
  not: [
    'satu-satunya',
    '(?:pertama|kedua|ketiga|terakhir) kali(?:nya)?',
    'kedua orang',
    'keduanya',
    'salah satu(?:nya)?',
    'satu lagi',
    'satu per satu',
  ],
}
