/*
 * Supplies the Italian words that compile and listWords turn into regular expressions. Singular
 * nouns follow an ordinal and plural ones a number, so the two lists differ. The singular ones
 * also decide which uses of "secondo" are no list.
 */
import { LATIN, type ListLanguage } from './list-language'

/** What a list may be made of. */
const THING =
  'passo|passaggio|consiglio|punto|cosa|ragione|motivo|idea|regola|modo|metodo|opzione|domanda|trucco|vantaggio|parte|errore|abitudine|aspetto'

/**
 * A match that overlaps an entry of `not` is dropped, so the lookaheads there keep real list words
 * alive. "Prima di partire" is dropped, but "prima di tutto" must pass because `first` reads it as
 * item 1. Likewise "un secondo" is a moment, while "un secondo consiglio" can still be item 2.
 */
export const it: ListLanguage = {
  name: 'Italian',
  script: LATIN,
  spaced: true,
  card: ['un[oa]', 'due', 'tre', 'quattro', 'cinque'],
  ord: ['prim[oa]', 'second[oa]', 'terz[oa]', 'quart[oa]', 'quint[oa]'],
  adv: [
    'in primo luogo|per prima cosa|come prima cosa',
    'in secondo luogo|come seconda cosa',
    'in terzo luogo|come terza cosa',
    'in quarto luogo',
    'in quinto luogo',
  ],
  art: '(?:il |la )?(?:mi[oa]|tu[oa]|su[oa]|nostr[oa])|il|lo|la|gli|le',
  lead: 'ed?|allora|bene|beh|dunque|ecco|ora|adesso|va bene|ok|okay',
  number: 'numero',
  first: 'innanzitutto|anzitutto|prima di tutto|per cominciare|per iniziare',
  next: "poi|dopodich[éeè]|inoltre|in seguito|successivamente|in più|altra cosa|un altro|un'altra",
  last: "infine|per ultim[oa]|per finire|per concludere|da ultimo|l'ultim[oa]|ultima cosa",
  noun1: THING,
  nouns:
    'passi|passaggi|consigli|punti|cose|ragioni|motivi|idee|regole|modi|metodi|opzioni|domande|trucchi|vantaggi|parti|errori|abitudini|aspetti',
  copula: 'è|sarebbe',
  ambiguous: 'due',
  stop: 'e il che di è per con ma molto più del della lo gli non una un ti sono come questo questa puoi devi prima poi anche nel alla hai tuo tua mi si bene',
  letters: /(?:^|[^\p{L}])(?:è|perché|anche|sono|della)(?![\p{L}\p{M}])/iu,
  not: [
    'un[oa]? (?:dei|degli|delle)',
    '(?:is|s|are|re|be|è|sei) numero uno',
    "la prima volta|l'ultima volta",
    'prima (?:di(?! tutto)|che|del|della|dello|dei|degli|delle|o poi)',
    `un secondo(?! (?:${THING}))`,
    "(?:un|il) quarto d'ora",
    'primo ministro',
    'secondo (?:me|te|lui|lei|noi|voi|loro|il|la|i|le|gli|quanto|cui)',
  ],
}
