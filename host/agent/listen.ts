import { likeliest } from '../mind/mind'
import { answersOf } from '../mind/read-examples'
import { grouped, wantsOf } from '../mind/wants'
import { chancesOf } from './choose'

/** Talk that only tells of something. What she answers to it depends on whether that is good or bad. */
export const TOLD =
  /^(?:news(?! (?:saying|facts|away|wrong|hungry|secret|soon))|good-news|bad-day|grief|wronged|crisis)\b/
const GOOD = /^good-news\b/
const BAD = /^(?:bad-day|grief|wronged|crisis)\b/

const GLAD = /^(?:smile|beam|laugh|proud|affection|playful)$/
const SORRY = /^(?:concern|sad|angry|shock|disgust)$/

/** A question that would fit anything is better than joy at what hurts. */
const SURE = 0.6
/** "I'm glad" needs more than sympathy does, and so does a laugh. */
const VERY_SURE = 0.8
/** What a topic of its own is worth an answer of its own from. */
const CLEAR = 0.4
const A_LITTLE = 0.25

type Mood = 'joy' | 'sorrow' | 'neither'
const OPPOSITE: Readonly<Record<Mood, Mood | null>> = { joy: 'sorrow', sorrow: 'joy', neither: null }

/**
 * How a friend meets what she is told: a topic with answers of its own, or the name of what she feels. Three ways to tell
 * good from bad are asked, since each of them errs by itself: what it's about, what face a listener would make, and how
 * the same thing ends for others.
 */
export async function heardAs(line: string, topic: string): Promise<string> {
  const [wants, faces, moods] = await Promise.all([
    wantsOf(line),
    chancesOf(line, 'listening'),
    chancesOf(line, 'moods'),
  ])
  const topics = grouped(wants, (want) => moodOf(want.replace('chat ', ''), GOOD, BAD))
  const felt = grouped(faces, (face) => moodOf(face, GLAD, SORRY))
  const shares = new Map(
    (['joy', 'sorrow', 'neither'] as const).map((mood) => {
      const told = mood === 'neither' ? 0 : (topics.get(mood) ?? 0)
      return [
        mood,
        (told + (topics.get('neither') ?? 0) * (felt.get(mood) ?? 0) + (moods.get(mood) ?? 0)) / 2,
      ]
    }),
  )
  const [mood, share] = likeliest<Mood>(shares)
  const [group] = topic.split(' ')
  const own = grouped(wants, (want) => want.split(' ')[1]).get(group) ?? 0
  const about = (wants.get(`chat ${topic}`) ?? 0) > CLEAR ? topic : group
  const told = moodOf(topic, GOOD, BAD)
  // What stands in the examples is known for what it is.
  if (own === 1 && group !== 'news') return topic
  const isClear = own > SURE ? mood !== OPPOSITE[told] : own > CLEAR && share > SURE && mood === told
  if (told !== 'neither' && isClear) return about
  const [face, chance] = likeliest(faces)
  const isFelt = mood !== 'neither' && face !== 'smile' && moodOf(face, GLAD, SORRY) === mood
  if (isFelt && share > SURE && chance > (mood === 'joy' ? VERY_SURE : SURE) && answersOf('listening')[face])
    return face
  if (mood === 'sorrow' && share > SURE) return 'bad-day'
  if ((shares.get('sorrow') ?? 0) > A_LITTLE) return 'news mixed'
  if (mood === 'joy') return share > VERY_SURE ? 'smile' : 'news bright'
  return group === 'news' ? about : 'news'
}

const moodOf = (one: string, good: RegExp, bad: RegExp): Mood =>
  good.test(one) ? 'joy' : bad.test(one) ? 'sorrow' : 'neither'
