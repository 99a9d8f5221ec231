import { hasColour } from './colour-names'
import { type DirectionId, gain } from './directions'
import { isMain } from './harmony'
import { isOwnColour } from './judge-looks'
import { closeness, type LookMeasure, type MeasuredPiece } from './look-measure'
import type { LookRecord } from './look-record'
import { type LookRequest, readRequest } from './look-request'
import type { LookRules } from './look-rules'
import { hasAll } from './paired-colours'

/** A change asked for, read against the look that it starts from. */
export interface Change {
  readonly rules: LookRules
  readonly base: LookMeasure
  readonly direction: DirectionId
  readonly request: LookRequest
  /** A colour or a garment is named. */
  readonly named: boolean
}

/** A look that may answer a change. */
export interface Candidate {
  readonly look: LookRecord
  readonly measured: LookMeasure
  /** How much it keeps, 0 to 1. */
  readonly closeness: number
  /** How far it moves the asked way. */
  readonly gain: number
  /** It has every colour and every garment named. */
  readonly asked: boolean
}

const ALL_SHARE = 0.6

export function readChange(
  rules: LookRules,
  base: LookMeasure,
  direction: DirectionId,
  prompt: string,
): Change {
  const request = readRequest(rules, prompt)
  const named = request.wished.length > 0 || request.wish.wanted.length > 0
  return { rules, base, direction, request, named }
}

export function compare(change: Change, look: LookRecord, measured: LookMeasure): Candidate {
  const { base, direction } = change
  return {
    look,
    measured,
    closeness: closeness(base, measured),
    gain: gain(direction, base, measured),
    asked: hasAsked(change, measured),
  }
}

/** Whether a look has every colour and every garment that the change names. */
export function hasAsked(change: Change, measured: LookMeasure): boolean {
  const { wish, wished, all } = change.request
  const named = wish.wanted.flatMap(({ ids }) => ids)
  const own = ownPieces(change, measured)
  const onto = named.length > 0 ? own.filter(({ garment }) => named.includes(garment)) : own.filter(isMain)
  return (
    hasAll(onto, change.request) &&
    (!all || wished.length === 0 || colourShare(change, measured) >= ALL_SHARE) &&
    kindsWorn(change, measured) === wish.wanted.length
  )
}

/** How much of a look's large garments has a colour named, 0 to 1. */
export function colourShare(change: Change, measured: LookMeasure): number {
  const main = ownPieces(change, measured).filter(isMain)
  const weigh = (pieces: readonly MeasuredPiece[]) => pieces.reduce((sum, { weight }) => sum + weight, 0)
  const coloured = main.filter((piece) => change.request.wished.some((family) => hasColour(piece, family)))
  return weigh(coloured) / (weigh(main) || 1)
}

/** How many of the kinds named a look wears. */
export const kindsWorn = ({ request }: Change, { garments }: LookMeasure): number =>
  request.wish.wanted.filter(({ ids }) => ids.some((id) => garments.has(id))).length

const ownPieces = ({ rules }: Change, { pieces }: LookMeasure) =>
  pieces.filter((piece) => isOwnColour(rules.garments, piece))
