/*
 * Translates both ways between Chinese speech and the English that the rules and menus are written
 * in. What is said to her is reduced to one short English phrase by the first pattern that fits,
 * so details of the line are lost. What she says keeps its Chinese sentence, and only the names in
 * it are swapped. Lines that aren't Chinese pass through both ways untouched.
 */
import { langOf } from '../../src/body/sentence'
import { avatarIntent } from '../../src/companion/avatar-intent'

/** What is said to her in Chinese, as her English rules would hear it. The first that fits counts. */
const MEANINGS: readonly (readonly [chinese: RegExp, english: string])[] = [
  [/你.{0,5}(?:不开心|难过|生气|伤心|不高兴)/, 'are you sad?'],
  [/你.{0,3}(?:舒服|还好|冷|累|饿)[吗么]/, 'are you okay?'],
  [/你(?:都|还)?(?:会|能)(?:做|干)?(?:什么|些什么|啥)/, 'what can you do?'],
  [/你好吗|最近怎么样|过得怎么样|在(?:干嘛|做什么|忙什么)/, 'how are you?'],
  [/笑话/, 'tell me a joke'],
  [/哈哈|好笑/, 'haha'],
  [/去世|过世|葬礼/, 'somebody died'],
  [/好累|很累|太累|累死|难过|伤心|生病|难受|压力|孤单|害怕|不开心|心情不好/, 'i had a hard day'],
  [/好消息|升职|考过|通过了|我赢|恭喜/, 'great news'],
  [/爱你|喜欢你(?!的)|想你/, 'love you'],
  [/真棒|好棒|太棒|厉害|乖/, 'well done'],
  [/零食|骨头|饼干/, "here's a treat"],
  [/打(?:个)?电话/, 'call me'],
  [/^保存|^存一下/, 'save it'],
  [/再见|拜拜/, 'bye'],
  [/故事|聊聊/, 'tell me a story'],
]

/** Whoever speaks of themselves or of yesterday orders nothing. */
const TELLS = /^(?:我|他|她|昨天|刚才|今天)/
/**
 * The gaps let a verb and its object stand apart: 跳舞, 跳个舞 and 跳一支舞 are all "dance". The single
 * character 抱 comes last, so that 转身抱抱我 is still "turn around".
 */
const ORDERS: readonly (readonly [chinese: RegExp, english: string])[] = [
  [/飞吻|亲(?:我|一[个下])/, 'blow me a kiss'],
  [/鬼脸/, 'make a silly face'],
  [/可怜|委屈/, 'look sad'],
  [/挥.{0,3}手|打.{0,2}招呼/, 'wave'],
  [/睡(?:一?[会下]儿?|觉|个)|打个?盹|午觉/, 'take a nap'],
  [/醒[醒来一]|起床/, 'wake up'],
  [/跳.{0,4}舞/, 'dance'],
  [/鞠.{0,2}躬/, 'bow'],
  [/击.{0,2}掌/, 'high five'],
  [/鼓.{0,2}掌/, 'clap'],
  [/握.{0,2}手|(?:伸|给).{0,3}爪/, 'shake hands'],
  [/打.{0,2}滚/, 'roll over'],
  [/转.{0,2}[圈身]|转过去|背[面影后]/, 'turn around'],
  [/懒腰/, 'stretch'],
  [/跟头|空翻/, 'backflip'],
  [/比.{0,2}心/, 'hand heart'],
  [/抱/, 'hug me'],
]

/** A line as her menus and her English rules take it: 跳个舞 is "dance" to them. */
export function inEnglish(line: string): string {
  // English is what the rules read already.
  if (langOf(line) !== 'zh') return line
  // Cuts off a leading 起来 or 站起来 with its comma, so that the rest is matched by itself. Both parts
  // may be empty and the dot crosses line breaks, so this matches any line and the result is never
  // null.
  const [, rising = '', rest] = /^(站?起来[，,]?)?(.*)$/s.exec(line)!
  // 我昨天跳舞了 begins with 我, so it isn't taken for an order to dance, while 我好累 still finds its
  // meaning. Meanings stand first and win over orders: 再见，抱抱 is "bye".
  const meant = [...MEANINGS, ...(TELLS.test(rest) ? [] : ORDERS)].find(([chinese]) => chinese.test(rest))
  // The tables count only where `avatarIntent` returns null or undefined.
  const asked = avatarIntent(rest) ?? meant?.[1]
  // The whole line goes back, with the part that was cut off.
  if (!asked) return line
  // 站起来，跳个舞 becomes "stand up and dance" when the table supplies the order.
  return rising ? `stand up and ${asked}` : asked
}

/** Her wardrobe and her poses have English names. */
const NAMES: ReadonlyMap<string, string> = new Map(
  `black 黑色, charcoal 炭灰色, grey 灰色, silver 银色, white 白色, ivory 象牙白, cream 奶油色, beige 米色, camel 驼色
  tan 浅棕色, brown 棕色, chocolate 巧克力色, burgundy 酒红色, dark red 深红色, red 红色, light red 浅红色, coral 珊瑚色
  peach 桃色, blush 浅粉色, pink 粉色, rose 玫瑰色, magenta 品红色, lilac 淡紫色, purple 紫色, navy 藏青色, denim 牛仔蓝
  blue 蓝色, sky blue 天蓝色, teal 青色, green 绿色, sage 灰绿色, olive 橄榄绿, mustard 芥末黄, gold 金色, orange 橙色
  rust 铁锈色, dark brown 深棕色, soft blue 浅蓝色, old rose 玫瑰色, jet 黑色, nude 裸色, blonde 金色, chestnut 栗色, ash 灰棕色
  tie-front top 系带上衣, v-neck dress V领连衣裙, chain-belt jeans 链条牛仔裤, tie-side bikini 系带比基尼
  chain-trim coat 链边外套, high-heel sandals 高跟凉鞋, chain boots 链条短靴, sneakers 运动鞋, hair 头发, earrings 耳环
  no earrings 摘下耳环, new makeup 新妆容, no makeup 素颜, dress 连衣裙, top 上衣, pants 牛仔裤, coat 外套, boots 高跟鞋, bottoms 比基尼
  standing at ease 自然站立, lying 趴着, hands clasped 双手相握
  sitting 坐姿, standing 站姿, kneeling 跪姿, crawling 爬行, weight on one leg 单腿站, cross-legged 盘腿坐
  seated, hands on knees 坐着手放膝上, deep squat 深蹲, overhead stretch 伸懒腰, hands on hips 双手叉腰, arms crossed 双臂交叉
  thinking 思考, pointing at you 指着你, waving hello 挥手问好, superhero landing 超级英雄落地, proposal 求婚, tree pose 树式
  wall lean 靠墙, mid-stride 迈步, disco point 迪斯科, over the shoulder 回眸, lying down 躺下, propped on an elbow 侧卧
  hugging knees 抱膝坐, warrior two 战士二式, hands behind head 双手抱头, shrug 耸肩, hand on heart 手放胸口, star jump 开合跳
  lunge 弓步, leaning back 后仰坐, sitting on heels 跪坐, a bow 鞠躬, surprised 惊讶, victory 胜利, shy 害羞, scared 害怕`
    .split(/,(?! hands on knees)|\n/)
    .map((pair) => pair.trim().split(/ (?=[^ ]+$)/) as [string, string]),
)
/**
 * Otherwise "sitting" would win over "sitting on heels" and leave "on heels" in English.
 */
const LONGEST_FIRST = [...NAMES.keys()].sort((a, b) => b.length - a.length)
/**
 * Names go in unescaped, so one with a pattern sign such as a bracket would need escaping.
 */
const NAME = new RegExp(`\\b(?:${LONGEST_FIRST.join('|')})\\b`, 'gi')
/**
 * Looks at the neighbours without consuming them, so the spaces on both sides of a single
 * character go too.
 */
const BLANK = /(?<=[\u3002\u3400-\u9fff]) (?=[\u3400-\u9fff\dV])/g

/** A Chinese sentence with the names in it in Chinese too; any other as it is. */
export const withChineseNames = (sentence: string): string =>
  langOf(sentence) === 'zh'
    ? sentence
        .replace(/ & /g, '配')
        .replace(NAME, (name) => NAMES.get(name.toLowerCase())!)
        .replace(BLANK, '')
    : sentence
