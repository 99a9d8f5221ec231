/*
 * Holds the Spanish words and pattern pieces for finding list items, where several ordinals are
 * also everyday nouns. `THING` serves twice: as the singular list nouns, and inside `not` as what
 * turns "segundo" or "cuarto" back into an ordinal. A noun added there changes both, but its
 * plural has to go into `nouns` separately.
 */
import { SEP } from '../list-marker'
import { LATIN, type ListLanguage } from './list-language'

/** What a list may be made of. */
const THING =
  'paso|consejo|punto|cosa|raz[óo]n|idea|regla|motivo|forma|manera|opci[óo]n|pregunta|truco|beneficio|ventaja|clave|parte|error|h[áa]bito'

/**
 * "Segundo" is also a moment and "cuarto" a room, so `not` rules them out unless "lugar" or a list
 * noun follows: "un segundo" is dropped, "el segundo paso" stays. After a plain "el" a pause saves
 * them too, as in "El segundo, comer bien". "En el cuarto, creo" is still a room, because the
 * pattern with "en el" makes no exception for a pause.
 */
export const es: ListLanguage = {
  name: 'Spanish',
  script: LATIN,
  spaced: true,
  card: ['uno|una', 'dos', 'tres', 'cuatro', 'cinco'],
  ord: ['primer[oa]?', 'segund[oa]', 'tercer[oa]?', 'cuart[oa]', 'quint[oa]'],
  adv: [
    'en primer lugar|primeramente',
    'en segundo lugar',
    'en tercer lugar',
    'en cuarto lugar',
    'en quinto lugar',
  ],
  art: 'el|la|lo|los|las|mi|tu|su|nuestr[oa]',
  lead: 'y|e|bueno|pues|entonces|ahora|vale|vamos|bien|ok|okay',
  number: 'n[úu]mero',
  first: 'para empezar|para comenzar|ante todo|antes que nada|primero que nada|lo primero',
  next: 'luego|despu[ée]s|adem[áa]s|tambi[ée]n|a continuaci[óo]n|seguidamente|otra cosa|otr[oa]',
  last: 'por [úu]ltimo|finalmente|para terminar|para acabar|para finalizar|(?:lo|el|la) [úu]ltim[oa]',
  noun1: THING,
  nouns:
    'pasos|consejos|puntos|cosas|razones|ideas|reglas|motivos|formas|maneras|opciones|preguntas|trucos|beneficios|ventajas|claves|partes|errores|h[áa]bitos',
  copula: 'es|ser[íi]a',
  stop: 'el la que de y es en los las por para con pero muy más mas del lo se no una un tu te está esta son hay como esto eso puedes primero segundo también tambien luego después despues usted ustedes',
  letters: /[ñ¿¡]/iu,
  not: [
    'un[oa]? de (?:l[oa]s|ell[oa]s|mis|tus|sus|nuestr[oa]s|est[oa]s|esos)',
    '(?:is|s|are|re|be|es|eres|soy) n[úu]mero uno', // also after "it’s" and "you’re"
    'primera vez',
    '[úu]ltim[oa] (?:vez|momento|d[íi]a|hora)',
    `(?:un|al|en el|del|este|ese|cada|medio) segundo(?! (?:lugar|${THING}))`,
    `(?:en el|un|al|del|mi|tu|su|este|ese) cuarto(?! (?:lugar|${THING}))`,
    // Before a pause it is the second thing, and no moment.
    `el (?:segundo|cuarto)(?! (?:lugar|${THING})| ?${SEP})`,
    'primer ministro',
    'de primera',
    'a la primera',
    'segundo plano',
    'tres cuartos',
  ],
}
