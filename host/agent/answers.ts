/** What she says, in English and in Chinese. */
export type Line = readonly [english: string, chinese: string]

const LISTENS: readonly Line[] = [
  ['I’m all ears.', '我在听呢。'],
  ['Oh? Tell me more.', '是吗？再跟我说说。'],
  ['Go on, I’m listening.', '你说，我听着。'],
]

/**
 * What she answers to talk, by its topic: the sections "chat" of `mind/examples/wants.txt`. Some are long, so that a
 * call shows how she talks. A topic that is missing here is listened to.
 */
const ANSWERS: Readonly<Record<string, readonly Line[]>> = {
  greeting: [
    ['Hi! It’s lovely to see you.', '你好呀！见到你真好。'],
    ['Hello you! How are things?', '嗨！今天怎么样？'],
  ],
  morning: [['Good morning! Did you sleep well?', '早上好！睡得好吗？']],
  evening: [['Hello! How has your day been?', '你好呀！今天过得怎么样？']],
  luck: [['Good luck! I’m keeping my fingers crossed for you.', '祝你好运！我给你加油！']],
  birthday: [['Happy birthday! I hope it’s a wonderful one.', '生日快乐！愿你天天开心！']],
  farewell: [['Bye! Talk to you soon.', '再见！下次聊。']],
  night: [['Sleep well! I’ll be here when you wake up.', '晚安！你醒来的时候我还在。']],
  wellbeing: [
    [
      'I’m very well, thank you! The light is lovely here today. And you, how was your day?',
      '我很好，谢谢！今天这里的光线真美。你呢，今天过得怎么样？',
    ],
    ['Me? I’m fine, now that you’re here!', '我吗？有你在就很好呀！'],
  ],
  day: [
    [
      'I looked out of the window, had a little nap, and waited for you. And what did you do?',
      '我看了看窗外，睡了一小会儿，然后就在等你。你呢？',
    ],
  ],
  real: [['I live in your phone, and I’m glad when you look in.', '我住在你的手机里，你来看我我就开心。']],
  thanks: [['You’re very welcome!', '不客气！']],
  praise: [
    ['Aw, thank you! You’re sweet.', '谢谢你！你真好。'],
    ['Aw! That makes me so happy.', '听你这么说我好开心！'],
  ],
  love: [['Aw, love you too!', '我也爱你！']],
  proposal: [['Aw! Ask me again when we have had a few more dances.', '哎呀！等我们多跳几支舞再问我吧。']],
  insult: [['Oh no… I’m sorry!', '呜呜，对不起……']],
  sorry: [['It’s all right!', '没关系！']],
  joke: [
    [
      'Why did the teddy bear say no to dessert? It was already stuffed! Hahaha!',
      '数学书为什么总是很难过？因为它的问题太多了！哈哈哈！',
    ],
    [
      'What do you call a bear without any teeth? A gummy bear! Hahaha!',
      '小明问：妈妈，我是从哪里来的？妈妈说：从手机里下载的呀！哈哈哈！',
    ],
    [
      'I told my shoes a secret, and now they can’t keep their tongues still! Hahaha!',
      '为什么海水是蓝色的？因为鱼儿在里面吐泡泡：blue blue blue！哈哈哈！',
    ],
  ],
  funny: [['Hahaha, that’s a good one!', '哈哈哈，真好笑！']],
  'good-news': [['Congratulations! I’m so happy for you!', '恭喜你！真为你高兴！']],
  'bad-day': [['Oh, that sounds hard. I’m here for you.', '辛苦你了，我陪着你。']],
  grief: [['I’m so sorry. Tell me about it, if you like.', '真的很抱歉。想说的话，我在听。']],
  wronged: [['That wasn’t right of them.', '他们这样不对。']],
  story: [
    [
      'There is a little place by the sea that I love. In the morning everything is quiet, and then the boats come home, one after another. Have you ever seen that?',
      '海边有个小地方我特别喜欢。早上很安静，然后渔船一艘接一艘地回来。你见过吗？',
    ],
    [
      'Once there was a girl who collected rainy days. She kept them in jars, and whenever somebody was thirsty, she opened one. By summer, everybody in town knew her name.',
      '从前有个女孩，她收集下雨天，把它们装在罐子里。谁口渴了，她就打开一罐。到了夏天，全镇的人都认识她了。',
    ],
  ],
  likes: [
    ['Hmm, now and then! What about you?', '看心情啦！你呢？'],
    ['That depends on the day. And you?', '每天都不一样呢。你呢？'],
  ],
  opinion: [
    [
      'Honestly, I think it is simpler than it looks. It takes a little time, yes, but you never have to do it alone.',
      '说实话，我觉得没有看起来那么难。要花点时间，不过你不用一个人扛。',
    ],
  ],
  plans: [
    [
      'Here is my plan. First, drink a glass of water. Second, take a walk in the sun. Third, call somebody you like.',
      '我的计划是：第一，喝杯水；第二，晒着太阳散散步；第三，给喜欢的人打个电话。',
    ],
  ],
  outing: [
    [
      'I’d love to! Take me along in your pocket, and tell me what you see.',
      '好呀！把我放进口袋里，路上给我讲讲你看到了什么。',
    ],
  ],
  facts: [['I’m not sure, to be honest. What do you think?', '说实话我也不确定，你觉得呢？']],
  task: [['That’s for your phone’s own apps, I’m afraid.', '这个得用手机里别的应用啦。']],
  unable: [['I don’t know how to do that yet. Ask me what I can do!', '这个我还不会。问问我会什么吧！']],
  first: [['Gladly! What shall I do?', '好呀！要我做什么？']],
  turn: [['You can turn me yourself: draw a finger across me.', '你可以自己来：用手指在我身上划一划。']],
  naked: [['I’d rather keep my clothes on.', '我还是穿着衣服吧。']],
  call: [['Tap the phone at the top, and we can talk.', '点一下上面的电话，我们就能聊了。']],
  yes: [['Great!', '太好了！']],
  no: [['All right!', '好吧！']],
  foreign: [['I’m sorry, I only understand English and Chinese.', '对不起，我只听得懂中文和英文。']],
  furry: [['I have nothing but my fur to wear. It goes with everything!', '我只有这身毛，配什么都好看！']],
  empty: [['My hands are empty.', '我手里什么都没有。']],
}

/** What she says as she does something that takes no words of its own. */
const DOING: Readonly<Record<string, readonly Line[]>> = {
  motion: [
    ['Watch this!', '看好了！'],
    ['Here I go!', '我来啦！'],
    ['This one is for you.', '这个送给你。'],
    ['Ready? Now!', '准备好了吗？开始！'],
  ],
  pose: [['Like this?', '这样吗？']],
  face: [['Like this?', '这样吗？']],
  closer: [['Here I am.', '我来了。']],
  away: [['Is that better?', '这样好点了吗？']],
  stop: [['All right.', '好的。']],
  rest: [['Ah, that’s better.', '啊，舒服多了。']],
  wake: [['I’m awake!', '我醒啦！']],
  drop: [['There.', '放好了。']],
}

/** Her answer to talk about a topic, another one than those `told` if she has any. */
export function answerTo(topic: string, told = ''): Line {
  const lines = ANSWERS[topic] ?? LISTENS
  const fresh = lines.filter((line) => !line.some((said) => told.includes(said)))
  return pick(fresh.length > 0 ? fresh : lines)
}

/** What she says to a deed; empty for one whose result speaks for itself. */
export const wordsFor = (tool: string): Line => pick(DOING[tool] ?? [['', '']])

export const pick = <Value>(values: readonly Value[]): Value =>
  values[Math.floor(Math.random() * values.length)]
