/*
 * Puts Chinese names into Chinese sentences that still carry English ones. The table is read once,
 * on loading, into a map and a pattern made of its keys. Each entry is cut at its last space, so
 * the Chinese side can't contain one.
 */
import { langOf } from '../../src/body/sentence'

/** Her wardrobe and her poses have English names. */
const NAMES: ReadonlyMap<string, string> = new Map(
  `black 黑色, charcoal 炭灰色, grey 灰色, silver 银色, white 白色, ivory 象牙白, cream 奶油色, beige 米色, camel 驼色
  tan 浅棕色, brown 棕色, chocolate 巧克力色, burgundy 酒红色, dark red 深红色, red 红色, light red 浅红色, coral 珊瑚色
  peach 桃色, blush 浅粉色, pink 粉色, rose 玫瑰色, magenta 品红色, lilac 淡紫色, purple 紫色, navy 藏青色, denim 牛仔蓝
  blue 蓝色, sky blue 天蓝色, teal 青色, green 绿色, sage 灰绿色, olive 橄榄绿, mustard 芥末黄, gold 金色, orange 橙色
  rust 铁锈色, tartan 格子, gingham 方格, sparkly 亮片, floral 碎花, striped 条纹, printed 印花, dark brown 深棕色, soft blue 浅蓝色, old rose 玫瑰色, jet 黑色, nude 裸色, blonde 金色, chestnut 栗色, ash 灰棕色
  tie-front top 系带上衣, v-neck dress V领连衣裙, chain-belt jeans 链条牛仔裤, tie-side bikini 系带比基尼
  chain-trim coat 链边外套, strap heels 绑带高跟鞋, chain boots 链条短靴, sneakers 运动鞋, hair 头发, earrings 耳环
  no earrings 摘下耳环, scarf 围巾, no scarf 摘下围巾, new makeup 新妆容, no makeup 素颜, dress 连衣裙, top 上衣, pants 牛仔裤, coat 外套, boots 高跟鞋, bottoms 比基尼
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
 * A pattern takes the first alternative that fits, not the longest. With "lying" ahead of "lying
 * down", the latter would become "趴着 down".
 */
const LONGEST_FIRST = [...NAMES.keys()].sort((a, b) => b.length - a.length)
/**
 * The word edges keep "red" out of "covered". Any case matches, so keys must be lower case for the
 * lookup to find them.
 */
const NAME = new RegExp(`\\b(?:${LONGEST_FIRST.join('|')})\\b`, 'gi')
/**
 * Spaces left around a replaced name: "穿上 红色 裙子" becomes "穿上红色裙子". The V is for V领连衣裙, which
 * begins with a Latin letter.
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
