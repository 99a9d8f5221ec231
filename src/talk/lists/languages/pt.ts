/*
 * Supplies the Portuguese words that compile and listWords turn into regular expressions. THING
 * names what may follow an ordinal, and also guards the exceptions for "segundo" and "quarto", so
 * a noun added to it changes both.
 */
import { SEP } from '../list-marker'
import { LATIN, type ListLanguage } from './list-language'

/** What a list may be made of. */
const THING =
  'passo|dica|conselho|ponto|coisa|raz[ãa]o|ideia|regra|motivo|forma|maneira|jeito|opç[ãa]o|pergunta|truque|benef[íi]cio|vantagem|parte|erro|h[áa]bito'

/**
 * A match that overlaps an entry of `not` is dropped, and the lookaheads there spare true items:
 * "um segundo" is lost, "um segundo passo" is not. "O quarto é grande" is dropped, while "o
 * quarto," stays item 4 because SEP follows; the end of the text alone doesn't spare it. A bare
 * "um" or "uma" counts only once the text is known to be Portuguese.
 */
export const pt: ListLanguage = {
  name: 'Portuguese',
  script: LATIN,
  spaced: true,
  card: ['uma?', 'dois|duas', 'tr[êe]s', 'quatro', 'cinco'],
  ord: ['primeir[oa]', 'segund[oa]', 'terceir[oa]', 'quart[oa]', 'quint[oa]'],
  adv: [
    'em primeiro lugar|primeiramente',
    'em segundo lugar',
    'em terceiro lugar',
    'em quarto lugar',
    'em quinto lugar',
  ],
  art: '(?:[oa] )?(?:meu|minha|teu|tua|seu|sua|noss[oa])|[oa]s?',
  lead: 'e|bom|bem|então|agora|olha|certo|pois|ok|okay',
  number: 'n[úu]mero',
  first: 'pa?ra começar|antes de mais nada|antes de tudo|primeiro de tudo|primeiro que tudo',
  next: 'depois|em seguida|a seguir|al[ée]m disso|tamb[ée]m|outra coisa|outr[oa]',
  last: 'por [úu]ltimo|por fim|finalmente|pa?ra terminar|pa?ra concluir|[oa] [úu]ltim[oa]',
  noun1: THING,
  nouns:
    'passos|dicas|conselhos|pontos|coisas|raz[õo]es|ideias|regras|motivos|formas|maneiras|jeitos|opç[õo]es|perguntas|truques|benef[íi]cios|vantagens|partes|erros|h[áa]bitos',
  copula: 'é|seria',
  ambiguous: 'uma?',
  stop: 'e o que de em para com mas muito mais uma você te está são tem como isso isto pode primeiro segundo também depois não seu sua eu da na dos das é vai ser já',
  letters: /[ãõ]|(?:^|[^\p{L}])(?:até|você|vamos contar|obrigad[oa])(?![\p{L}\p{M}])/iu,
  not: [
    'uma? d[oa]s',
    'uma vez',
    'primeira vez|[úu]ltima (?:vez|hora)|[úu]ltimo (?:momento|dia)',
    `um segundo(?! (?:${THING}))`,
    'segundo (?:el[ea]s?|[oa]s?|me|dizem)',
    `(?:um|no|meu|seu) quarto(?! (?:lugar|${THING}))`,
    // Before a pause it is the fourth thing, and no room.
    `o quarto(?! (?:lugar|${THING})| ?${SEP})`,
    'primeiro(?:-| )ministro',
    'dois ou tr[êe]s',
    // Monday, Wednesday and Thursday are called by their numbers.
    '(?:segunda|quarta|quinta)(?:-| )feira',
    '(?:na|nesta|nessa|até|toda|próxima) (?:segunda|quarta|quinta)',
  ],
}
