/** What she is read by. The net that finds her mouth shapes is never taught with these. */
export const SENTENCES = Object.freeze({
  english: [
    'Bob bought a big purple balloon for my baby brother.',
    'My mother made five plum pies before midday.',
    'Please remember to feed the fish every evening.',
    'Hi there, what would you like to talk about today?',
    'The happy puppy jumped up and chased a bumblebee.',
    'Whose blue boots are those in front of the pool?',
    "I'm so proud of you, that must have been a hard week.",
    'Philip found a very funny photo of Vivian.',
    'Could you open the window a little bit, please?',
    'Maybe we should go for a walk by the river first.',
    'No problem, I will be right back with a map.',
    'Wow, your room looks so much better now!',
  ],
  spanish: [
    'Mi primo Pablo compró un bonito sombrero blanco.',
    '¿Puedes ayudarme a buscar la foto de mi familia?',
    'Me parece muy bien, vamos a beber un poco de café.',
    'Mamá prepara una sopa buena para el pobre abuelo.',
  ],
  /** In pinyin, which the synthesiser reads where it has no dictionary of characters. */
  chinese: [
    'ming2 tian1 bai2 tian1 wo3 men5 yi4 qi3 pa2 shan1 ba5',
    'ma1 ma5 mai3 le5 mian4 bao1 he2 ping2 guo3',
    'ni3 de5 peng2 you5 fei1 chang2 piao4 liang5',
    'bie2 pa4 wo3 bang1 ni3 ba3 men2 da3 kai1',
  ],
})
