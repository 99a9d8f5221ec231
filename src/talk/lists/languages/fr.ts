/*
 * Holds the French words and pattern pieces for finding list items and for telling the language.
 * Accents are optional in many patterns, so "etape" is found like "étape"; `stop` holds plain
 * words and takes no such brackets.
 */
import { LATIN, type ListLanguage } from './list-language'

/** What a list may be made of. */
const THING =
  'point|conseil|[ée]tape|chose|raison|id[ée]e|r[èe]gle|astuce|option|question|fa[çc]on|mani[èe]re|m[ée]thode|avantage|partie|erreur|habitude|cl[ée]|solution'

/**
 * The first `card` entry matches "un" and "une", which are articles as well, so `not` lists
 * phrases such as "un problème" and "un des". "Une seconde" is a moment unless a noun from `THING`
 * follows: "une seconde raison" gives 2, "une seconde, s’il te plaît" nothing. `letters` also
 * accepts "c'est" with either apostrophe, for sentences without a telling accent. It checks its
 * edges with `\p{L}`, since `\b` doesn't take accented letters for part of a word.
 */
export const fr: ListLanguage = {
  name: 'French',
  script: LATIN,
  spaced: true,
  card: ['une?', 'deux', 'trois', 'quatre', 'cinq'],
  ord: ['premier|premi[èe]re', 'deuxi[èe]me|seconde?', 'troisi[èe]me', 'quatri[èe]me', 'cinqui[èe]me'],
  adv: [
    'premi[èe]rement|en premier lieu|dans un premier temps',
    'deuxi[èe]mement|en deuxi[èe]me lieu|secondement|en second lieu|dans un (?:second|deuxi[èe]me) temps',
    'troisi[èe]mement|en troisi[èe]me lieu',
    'quatri[èe]mement|en quatri[èe]me lieu',
    'cinqui[èe]mement|en cinqui[èe]me lieu',
  ],
  art: 'les?|la|une?|m(?:on|a)|t(?:on|a)|s(?:on|a)|notre|votre',
  lead: 'et|alors|donc|bon|eh bien|bien|maintenant|voil[àa]|ok|okay',
  number: 'num[ée]ro',
  first: "tout d'abord|d'abord|pour commencer|avant tout|avant toute chose",
  next: "ensuite|puis|apr[èe]s (?:[çc]a|cela)|de plus|en plus|en outre|par ailleurs|[ée]galement|(?:une )?autre chose|un(?:e)? autre|l'autre",
  last: 'enfin|pour finir|pour terminer|pour conclure|finalement|en dernier(?: lieu)?|le dernier|la derni[èe]re|dernier point|derni[èe]re chose',
  noun1: THING,
  nouns:
    'points|conseils|[ée]tapes|choses|raisons|id[ée]es|r[èe]gles|astuces|options|questions|fa[çc]ons|mani[èe]res|m[ée]thodes|avantages|parties|erreurs|habitudes|cl[ée]s|solutions',
  copula: "est|c'est|serait",
  stop: 'le la les de des que qui est et en pour dans avec mais très pas une un tu vous nous je ce cette sont il elle sur au aux du votre peux peut ensuite puis aussi faire abord moi toi ça',
  letters: /[çœêùâîë]|(?:^|[^\p{L}])c['’]est(?!\p{L})/iu,
  not: [
    "l'une? de(?:s)?",
    'une? (?:peu|fois|jour)',
    '(?:premi[èe]re|derni[èe]re) fois',
    'derni[èe]re minute|dernier moment',
    'premier ministre',
    `une seconde(?! (?:${THING}))`,
    'seconde main',
    'au premier (?:abord|coup)',
    'un probl[èe]me',
    'un des|un de ces',
  ],
}
