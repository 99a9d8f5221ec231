/*
 * Runs sentences in many languages through `planClauses` and compares the numbers it attaches to
 * clauses with a string such as "1 2 3". The sentences with lists and those with look-alike words
 * check each other: a rule loosened to catch a new list word tends to break the second kind, and
 * one tightened to spare a phrase tends to break the first. One case asks `languagesOf` directly.
 */
import { describe, expect, it } from 'vitest'
import { planClauses } from '../words/gesture-plan'
import { languagesOf } from './list-languages'

/** The numbers that her fingers show while she says it. */
function counts(text: string): string {
  // A clause without a count adds nothing, so the numbers keep the order of their clauses with no
  // gap. Text in which nothing is counted gives the empty string.
  return planClauses(text)
    .flatMap(({ count }) => count ?? [])
    .join(' ')
}

// The language is there for the title alone. Some rows name each number, others leave it to the
// place in the list: "then" and "finally" carry no number of their own, so 2 and 3 must follow
// from the item before.
describe('what people count while they speak', () => {
  it.each([
    ['English', 'First of all, you need sleep. Then drink some water. And finally, go for a walk.'],
    ['English', 'One, two, three.'],
    ['Chinese', '首先，多喝水。其次，早点睡觉。最后，多运动。'],
    ['Chinese', '第一，早起。第二，跑步。第三，吃早饭。'],
    ['Chinese', '①早起②跑步③吃饭'],
    ['Spanish', 'Primero, bebe agua. Segundo, duerme bien. Y por último, sal a caminar.'],
    ['Spanish', 'El primer paso es dormir. El segundo paso es comer bien. El tercer paso es descansar.'],
    ['Spanish', 'El primero, dormir bien. El segundo, comer bien. El tercero, descansar.'],
    ['French', "D'abord, bois beaucoup d'eau. Ensuite, couche-toi tôt. Enfin, va marcher un peu."],
    ['French', 'Le premier, c’est de dormir. Le deuxième, c’est de boire. Le troisième, c’est de marcher.'],
    ['German', 'Erstens trinkst du zu wenig. Zweitens schläfst du zu kurz. Drittens sitzt du zu viel.'],
    ['German', 'Zuerst trinkst du ein Glas Wasser. Dann gehst du los. Und zum Schluss ruhst du dich aus.'],
    ['Italian', 'Prima di tutto, bevi molta acqua. Poi, vai a letto presto. Infine, fai una passeggiata.'],
    ['Portuguese', 'Primeiro, beba bastante água. Segundo, durma cedo. Por último, faça uma caminhada.'],
    ['Dutch', 'Ten eerste moet je drinken. Ten tweede moet je op tijd naar bed. Tot slot moet je wandelen.'],
    ['Turkish', 'Birincisi, bol su iç. İkincisi, erken uyu. Üçüncüsü, yürüyüş yap.'],
    ['Vietnamese', 'Thứ nhất, hãy uống nhiều nước. Thứ hai, hãy ngủ sớm. Thứ ba, hãy đi bộ mỗi ngày.'],
    ['Vietnamese', 'Một là ngủ sớm, hai là uống đủ nước, ba là tập thể dục.'],
    ['Indonesian', 'Pertama, minum air yang banyak. Kedua, tidur lebih awal. Ketiga, jalan kaki.'],
    ['Russian', 'Во-первых, пей больше воды. Во-вторых, ложись спать пораньше. В-третьих, гуляй.'],
    ['Russian', 'Раз, два, три!'],
    ['Arabic', 'أولاً، اشرب الكثير من الماء. ثانياً، نم مبكراً. ثالثاً، امش كل يوم.'],
    ['Hindi', 'सबसे पहले, खूब पानी पियो। दूसरी बात, जल्दी सो जाओ। तीसरी बात, रोज़ टहलने जाओ।'],
    ['Japanese', 'まず、水をたくさん飲みましょう。次に、早く寝ましょう。最後に、少し歩きましょう。'],
    ['Japanese', 'いち、に、さん'],
    ['Korean', '첫째, 물을 많이 마셔요. 둘째, 일찍 자요. 셋째, 매일 산책해요.'],
    ['Korean', '첫 번째는 물 마시기예요. 두 번째는 일찍 자기예요. 세 번째는 산책이에요.'],
    ['Thai', 'อย่างแรก ดื่มน้ำเยอะๆ อย่างที่สอง นอนให้เร็วขึ้น อย่างที่สาม ออกไปเดินเล่น'],
    ['Thai', 'ก่อนอื่น ดื่มน้ำเยอะๆ จากนั้น ไปเดินเล่น สุดท้าย นอนให้เร็ว'],
  ])('%s: %s', (_, text) => expect(counts(text)).toBe('1 2 3'))

  // The amount comes first as a number of its own, so "three tips" puts a 3 before the items. The
  // last item often has no number word, as in "the last one", and must still come out as 3.
  it.each([
    ['I have three tips for you. One is to sleep more. Then there is water, and the last one is sport.'],
    ['我有三个建议：第一个建议是早睡，第二个建议是多喝水，最后一个建议是运动。'],
    ['Tengo tres consejos para ti. Primero, duerme. Segundo, come bien. Y por último, descansa.'],
    ['Sana üç önerim var. Birincisi, su iç. İkincisi, uyu. Son olarak, yürü.'],
    ['세 가지 팁이 있어요. 첫째, 물을 마셔요. 둘째, 일찍 자요. 마지막으로 산책해요.'],
    ['三つのポイントがあります。一つ目は、水です。二つ目は、睡眠です。最後に、運動です。'],
  ])('says how many, then counts them: %s', (text) => expect(counts(text)).toBe('3 1 2 3'))
})

// An ordinal before a list noun shows its own number even when no earlier item was said, so the
// fourth tip alone gives 4. In "the second one" the "one" must not add a 1 after the 2.
it.each([
  ['Mi cuarto consejo es dormir más.', '4'],
  ['O quarto passo é dormir bem.', '4'],
  ['Une seconde raison est la santé.', '2'],
  ['First, read. And the second one is to sleep.', '1 2'],
])('%s shows %s', (text, number) => expect(counts(text)).toBe(number))

// The sentence has none of the letters that mark French, and "de" and "la" are stop words of
// Spanish too. "Et" and "du" have to decide, and Spanish may not stay in the set beside French.
it('tells French by its small words from Spanish', () => {
  expect([...languagesOf('Prends de la farine et du sucre de canne.')!]).toEqual(['fr'])
})

// Each row holds a word that could open or number an item elsewhere. "El segundo en que te vi" is
// a moment, while "El segundo, comer bien" above is an item, so a change to one pattern has to
// satisfy both. In "第十二次" the numeral after 十 must also keep 第十 from being read as a tenth item.
describe('the same words where nothing is counted', () => {
  it.each([
    'The first time I saw you I was nervous.',
    'At first I was scared.',
    'One-way tickets are cheaper.',
    'See you at 10:30.',
    '第一次去北京我很紧张。',
    '第十二次了，你又迟到。',
    '还有一件事想告诉你。',
    '再次感谢你的帮助。',
    'Un segundo, por favor.',
    'Está en el cuarto de baño.',
    'Ahora está en el cuarto, creo.',
    'El segundo en que te vi lo supe.',
    'Uno de ellos es mi hermano.',
    "C'est un problème pour moi.",
    'Attends une seconde, s’il te plaît.',
    'Das erste Mal war ich nervös.',
    'Auf einmal war alles still.',
    'Secondo me hai ragione.',
    'Prima di uscire bevo un caffè.',
    'Segunda-feira eu vou viajar.',
    'Um dos meus amigos mora aqui.',
    'De eerste keer was ik zenuwachtig.',
    'Bir şey söylemek istiyorum.',
    'İlk kez seni gördüm.',
    'Thứ hai tuần sau mình gặp nhau nhé.',
    'Pertama kali aku melihatmu, aku senang.',
    'Salah satu temanku tinggal di sini.',
    'Как раз сейчас я иду домой.',
    'Один из моих друзей живёт здесь.',
    'واحد من أصدقائي يسكن هنا.',
    'पहली बार तुम्हें देखा तो अच्छा लगा।',
    'これが一番好きです。',
    '第一印象がとても良かったです。',
    '첫사랑이 생각나요.',
    '하루에 3번 드세요.',
    '먼저 갈게요!',
    'ครั้งแรกที่เจอเธอฉันดีใจมาก',
  ])('%s', (text) => expect(counts(text)).toBe(''))
})
