/*
 * Supplies the Dutch words that compile and listWords turn into regular expressions, and the
 * common words by which languagesOf recognises Dutch.
 */
import { LATIN, type ListLanguage } from './list-language'

/**
 * "De tweede stap" gives item 2 at position 3, the article being passed over, and "drie tips"
 * announces 3. "De laatste keer" would match `last`, but overlaps an entry of `not` and is
 * dropped. One hit in `letters` scores 2, the least that tells anything; "het is niet" adds a
 * point each for "het" and "niet" and reaches 4 against 1 for English.
 */
export const nl: ListLanguage = {
  name: 'Dutch',
  script: LATIN,
  spaced: true,
  card: ['[ée][ée]n', 'twee', 'drie', 'vier', 'vijf'],
  ord: ['eerste', 'tweede', 'derde', 'vierde', 'vijfde'],
  adv: [
    'ten eerste|als eerste|in de eerste plaats|op de eerste plaats',
    'ten tweede|als tweede|in de tweede plaats',
    'ten derde|als derde|in de derde plaats',
    'ten vierde|als vierde',
    'ten vijfde|als vijfde',
  ],
  art: 'de|het|mijn|jouw|je|onze?',
  lead: 'en|dus|nou|nu|goed|kijk|ja|ok[ée]|ok|okay',
  number: 'nummer',
  first: 'om (?:mee )?te beginnen|allereerst|eerst',
  next: 'dan|daarna|vervolgens|verder|bovendien|daarnaast|nog iets|een andere?|(?:de|het) volgende',
  last: 'tot slot|ten slotte|tenslotte|als laatste|ter afsluiting|(?:de|het) laatste',
  noun1:
    'stap|tip|punt|ding|reden|idee|regel|vraag|manier|optie|truc|voordeel|deel|fout|gewoonte|advies|suggestie',
  nouns:
    'stappen|tips|punten|dingen|zaken|redenen|ideeën|regels|vragen|manieren|opties|trucs|voordelen|delen|fouten|gewoontes|gewoonten|adviezen|suggesties',
  copula: 'is|zou zijn',
  stop: 'de het een van ik je jij niet dat die op te met voor zijn er ook maar aan wat wel kan moet dan naar dit heb bij om als eerst jouw goed veel',
  letters: /(?:^|[^\p{L}])(?:het|niet|ook|zijn|één)(?![\p{L}\p{M}])/iu,
  not: [
    'de (?:eerste|tweede|derde|laatste) keer',
    'de laatste (?:tijd|dagen|minuut)|het laatste moment',
    'voor het eerst',
    'eerste hulp',
    '[ée][ée]n van',
  ],
}
