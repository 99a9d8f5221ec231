import { bodyRequest, interpretBody } from './body-question'
import { interpretPhoto, photoRequest } from './photo-question'
import { interpretPick, pickRequest } from './pick-question'
import { interpretSuggest, suggestRequest } from './suggest-question'

export type { BodyDecision, BodyQuestion } from './body-question'
export type { PhotoPoseDecision, PhotoPoseQuestion } from './photo-question'
export type { PickDecision, PickQuestion } from './pick-question'
export type { SuggestDecision, SuggestQuestion } from './suggest-question'

/** The questions about looks, poses and photos: how they are put and how their answers are read. */
export const STYLING = Object.freeze({
  bodyRequest,
  pickRequest,
  photoRequest,
  suggestRequest,
  interpretBody,
  interpretPick,
  interpretPhoto,
  interpretSuggest,
})

export type StylingDecisions = typeof STYLING
