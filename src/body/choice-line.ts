/*
 * Turns the outcome of a pose choice into one sentence, in Chinese when the choice is marked 'zh'
 * and in English otherwise. Both languages go through the cases in the same order: a preset, a
 * saved pose, a missing saved pose, then a newly made one. The first that holds gives the
 * sentence, and none gives an empty string.
 */
import type { PoseChoice } from './pose-choice'
import { conceptWords } from './pose-concepts'
import type { Language } from './sentence'

type Chosen = Partial<PoseChoice> & { readonly lang?: Language }

/** The new pose, where one was made. */
interface Made {
  /**
   * Needed when the choice has made 'missing' or 'only' and ok isn't false, because the sentence
   * then ends with it.
   */
  readonly name?: string
  /**
   * Counts as true when left out; only the two sentences about a new pose read it.
   */
  readonly ok?: boolean
}

/** What she says about the pose that was chosen. Empty when there is nothing to explain. */
export function choiceLine(chosen: Chosen, made: Made = {}): string {
  return chosen.lang === 'zh' ? inChinese(chosen, made) : inEnglish(chosen, made)
}

function inEnglish(chosen: Chosen, { name = '', ok = true }: Made): string {
  const { preset, presetLabel: label, numberMissing, noMine, another, mine, mineName, only, nearest } = chosen
  const words = concepts(chosen)
  // Carries its own trailing space, so "no ${kind}pose" reads well with words and without.
  const kind = words && `${words} `
  // Compared with undefined, so that a falsy preset would still count as chosen.
  if (preset !== undefined) {
    if (numberMissing) return `I don’t have a ${numberMissing}, so here is ${label}, one of my own poses.`
    if (noMine) return `There’s no ${kind}pose in My Poses, so here is one of my own: ${label}.`
    if (nearest) return `The closest that I know is this: ${label}.`
    if (another) return `Here’s another one of my own poses: ${label}.`
    return `Here I am: ${label}, one of my own poses.`
  }
  if (mine) return `Here I am: ${mineName}, from My Poses.`
  if (chosen.mineMissing) return 'There’s no pose like that in My Poses.'
  if (chosen.made === 'missing') {
    const what = words ? `a ${words} pose` : 'a pose like that'
    return `I don’t have ${what} of my own, ${ok ? `so I made one: ${name}.` : 'and I couldn’t make a new one.'}`
  }
  if (chosen.made !== 'only') return ''
  return `${only} is my only ${kind}pose, ${ok ? `so I made a new one: ${name}.` : 'and I couldn’t make a new one.'}`
}

function inChinese(chosen: Chosen, { name = '', ok = true }: Made): string {
  const { preset, presetLabel: label, numberMissing, noMine, another, mine, mineName, only, nearest } = chosen
  const words = concepts(chosen)
  if (preset !== undefined) {
    const opening = another ? '换一个：' : '摆好了：'
    if (numberMissing) return `我没有“${numberMissing}”，这是我自己的${label}。`
    if (nearest) return `我会的最接近的是：${label}。`
    // Unlike in English, noMine and another can both show in this one sentence.
    return `${noMine ? `“我的姿势”里没有${words || '这样的'}姿势，` : ''}${opening}${label}（我自己的姿势）。`
  }
  if (mine) return `摆好了：${mineName}（来自“我的姿势”）。`
  if (chosen.mineMissing) return '“我的姿势”里没有这样的姿势。'
  if (chosen.made === 'missing') {
    return `我没有现成的${words || '这种'}姿势，${ok ? `所以新做了一个：${name}。` : '也没能做出一个新的。'}`
  }
  if (chosen.made !== 'only') return ''
  return `${only}是我唯一的${words}姿势，${ok ? `所以新做了一个：${name}。` : '我也没能做出一个新的。'}`
}

/**
 * What was missing is named before the full list of concepts, which serves only when missing is
 * empty or absent.
 */
const concepts = ({ missing = [], concepts: all = [], lang }: Chosen): string =>
  conceptWords(missing.length > 0 ? missing : all, lang)
