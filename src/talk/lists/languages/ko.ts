/*
 * Supplies the Korean words and whole announcement patterns from which compile builds its regular
 * expressions.
 */
import type { ListLanguage } from './list-language'

/**
 * A noun must not be followed by another letter, so without its optional particles noun1 would
 * miss "이유는". In "세 가지" the group `said` holds "세", which SAID turns into 3.
 */
export const ko: ListLanguage = {
  name: 'Korean',
  script: '[\\uac00-\\ud7af]',
  spaced: true,
  card: ['하나', '둘', '셋', '넷', '다섯'],
  ord: ['첫째|첫 ?번째', '둘째|두 ?번째', '셋째|세 ?번째', '넷째|네 ?번째', '다섯째|다섯 ?번째'],
  lead: '그리고|자|음|그럼|그러면|좋아요?|네|이제',
  number: '번호',
  numberAfter: '번(?!째| *더)',
  first: '가장 먼저|제일 먼저|먼저|우선|일단|무엇보다도?',
  next: '그 ?다음(?:에|은|으로)?|다음(?:으로|은|에)|그런 다음|그 후에?|이어서|또한?|게다가',
  last: '마지막(?:으로|은)?|끝으로',
  // Its particle is glued to the noun.
  noun1:
    '(?:이유|방법|팁|단계|조언|것|포인트|규칙|질문|아이디어|원칙|비결|습관|실수|장점)(?:은|는|이|가|도|로|으로)?',
  announce: ['(?<said>두|세|네|다섯|[2-5]) *가지'],
  ordSuffix: '[는은로가,]',
  not: [
    '하나도',
    '하나(?:님|같이)\\p{L}*',
    '[한두세네] 번(?!째)\\p{L}*',
    '(?:하루|일주일|한 달|일 년)에 \\p{Nd}+번',
    '(?:첫|두|세|네|다섯) ?번째로 (?:큰|작은|좋은|높은|많은|긴)', // the second largest
    '첫(?:사랑|날|눈)\\p{L}*',
    '먼저 (?:가|갈|들어갈|잘|실례)\\p{L}*', // taking one's leave
  ],
}
