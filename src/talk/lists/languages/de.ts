/*
 * Holds the German words and pattern pieces for finding list items and for telling the language.
 * The strings are pieces of regular expressions, except `stop`, which is plain words with spaces
 * between.
 */
import { LATIN, type ListLanguage } from './list-language'

/**
 * Place gives the number in `card`, `ord` and `adv`: "zweitens" is at index 1 and means 2. An
 * entry may have bare alternatives, so it needs a group around it inside a larger pattern. "Zum
 * ersten" opens an item, but "zum ersten Mal" is a time, which the first `not` pattern covers.
 * `nouns` allows a dative ending, as in "Punkte" and "Punkten".
 */
export const de: ListLanguage = {
  name: 'German',
  script: LATIN,
  spaced: true,
  card: ['eins', 'zwei', 'drei', 'vier', 'fünf'],
  ord: ['erste[nrs]?', 'zweite[nrs]?', 'dritte[nrs]?', 'vierte[nrs]?', 'fünfte[nrs]?'],
  adv: [
    'erstens|als erstes|zum ersten|zum einen',
    'zweitens|als zweites|zum zweiten|zum anderen',
    'drittens|als drittes|zum dritten',
    'viertens|als viertes',
    'fünftens|als fünftes',
  ],
  art: 'der|die|das|den|meine?|deine?|unsere?',
  lead: 'und|also|gut|nun|na gut|okay|ok|so|ja|tja',
  number: 'nummer',
  first: 'zuerst|zuallererst|zunächst|zu beginn',
  next: 'dann|danach|außerdem|als nächstes|anschließend|ferner|weiterhin|des weiteren|darüber hinaus|dazu kommt|noch etwas|eine? weitere[rs]?|(?:der|die|das) nächste',
  last: 'zuletzt|zum schluss|zum abschluss|schließlich|abschließend|als letztes|(?:der|die|das) letzte',
  noun1:
    'punkt|tipp|rat|schritt|grund|sache|ding|idee|regel|frage|möglichkeit|option|vorteil|trick|teil|fehler|weg|vorschlag|gewohnheit',
  nouns:
    'punkten?|tipps|ratschlägen?|schritten?|gründen?|sachen|dingen?|ideen|regeln|fragen|möglichkeiten|optionen|vorteilen?|tricks|teilen?|fehlern?|wegen?|vorschlägen?|gewohnheiten',
  copula: 'ist|wäre',
  stop: 'der die das und ist nicht ich du sie wir ihr ein eine einen dem den zu mit auf für von sich auch aber wenn wie kannst musst dein deine es im noch nur sehr dann man zuerst bitte',
  letters: /[ßäöü]/iu,
  not: [
    '(?:das|zum|beim|jedes) (?:erste|zweite|dritte|vierte|fünfte|letzte)n? mal',
    'auf einmal',
    'noch eins',
    'erste hilfe',
    'erster klasse',
    'die zweite h[äa]lfte',
    '(?:die|der|den) letzten? (?:woche|nacht|zeit|tage|minute|moment)',
  ],
}
