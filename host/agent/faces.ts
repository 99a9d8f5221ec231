import { wantsFace } from '../../src/body/face-deeds'
import { namedFace } from '../../src/body/named-face'
import { ordersHer } from '../../src/body/order-form'
import { likeliest } from '../mind/mind'
import { wantsOf } from '../mind/wants'
import type { ToolCall } from './deeds'

/** How strongly she makes a face, 0..1: what is asked for again is to be more. */
const STRENGTH = Object.freeze({ less: 0.4, first: 0.75, more: 1 })
/** So likely a line names a face, and isn't only about the last one. */
const NAMED = 0.1
/** So likely it is that face and no other. */
const SURE = 0.4
export const AGAIN = /\bagain\b|再/i
/** It is to stay: "smile, and keep it". */
const KEEPS = /\b(?:keep|hold|stay|leave|(?:don['’]?t|never|without) (?:stop|drop|lose|mov)\w*)\b|保持|别停/i

/** The face that a line asks for; the one that she made last is wanted stronger: "angrier". */
export async function faceFor(line: string, last: ToolCall | undefined): Promise<ToolCall> {
  const [face, chance] = await faceIn(line)
  // "Make the scared face again" may name it in words of its own.
  if (last?.tool === 'face' && chance < SURE && AGAIN.test(line)) return last
  return express(face, isFace(last, face) ? STRENGTH.more : STRENGTH.first, KEEPS.test(line))
}

/** The face that she made last in another way, or the other one that a line names: "now a happy one". */
export async function changedFace(line: string, last: ToolCall, isLess: boolean): Promise<ToolCall> {
  const [named, chance] = await faceIn(line)
  if (chance > NAMED && !isFace(last, named)) return express(named, STRENGTH.first, KEEPS.test(line))
  const [face, , isKept] = last.args
  return express(String(face), isLess ? STRENGTH.less : STRENGTH.more, isKept === true || KEEPS.test(line))
}

const MORE =
  /^(?:(?:no|nah|not enough|and|but|a (?:bit|little|lot)|much|way|even|far)[,.!]? )*(?:more|stronger|bigger|wider|sadder|madder|crosser|meaner|fiercer|(?!earl|eas)[a-z]+ier)\b(?! (?:of|than (?!that|this)))/i
/** Whether a line wants more of the face that she makes: "sadder than that". */
export const wantsMore = (line: string): boolean => MORE.test(line)

/** "Like you've seen a ghost", "a happy one please". */
const ASKS = /\b(?:face|your|like|as if|please|pls|ones?|now|then)\b|脸|像/i
const FEW = 4 // words
/**
 * Whether words that name a feeling only tell of it: "sad a bit, but in summer we're flying there". A few are a wish, unless
 * they answer what she has asked or belong to what somebody tells.
 */
export const onlyTells = (words: string, isOfTalk: boolean): boolean =>
  !ordersHer(words) && !wantsFace(words) && !ASKS.test(words) && (isOfTalk || words.split(/\s+/).length > FEW)

/** The face that she makes, to stay. */
export const keptFace = ({ args: [face, strength] }: ToolCall): ToolCall =>
  express(String(face), Number(strength), true)

/** The face that a line names, or names likeliest, and how likely it names one. */
async function faceIn(line: string): Promise<readonly [face: string, chance: number]> {
  const named = namedFace(line)
  if (named) return [named, 1]
  const faces = [...(await wantsOf(line))].filter(([want]) => want.startsWith('act face '))
  const [want, chance] = likeliest(new Map(faces))
  return [want.split(' ')[2], chance]
}

const isFace = (deed: ToolCall | undefined, face: string): boolean =>
  deed?.tool === 'face' && deed.args[0] === face

const express = (face: string, strength: number, isKept: boolean): ToolCall => ({
  tool: 'face',
  member: 'express',
  args: [face, strength, isKept],
})
