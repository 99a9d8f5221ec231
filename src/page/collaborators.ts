/*
 * Gathers what the page takes from other folders into one table: ready sets of rules, and
 * functions that each build one object from the options they are given. The interface names the
 * full set, while the table is typed as partial, so whoever reads an entry has to allow for its
 * absence. Importing it runs none of the makers.
 */
import { BodyRoute, type BodyRouteOptions } from '../body/body-route'
import { STYLING, type StylingDecisions } from '../body/styling-decisions'
import { Stylist, type StylistOptions } from '../body/stylist'
import { AvatarInstinct, type InstinctOptions } from '../companion/avatar-instinct'
import { LOOK_PARTS, type LookParts } from '../looks/look-parts'
import { LookPreview, type LookPreviewOptions } from '../looks/look-preview'
import { PoseStudio, type PoseStudioOptions } from '../poses/studio/pose-studio'
import { POSE_LIBRARY, type PoseLibrary, poseById } from '../poses/written/pose-library'
import { TurnBreaks } from '../talk/turn-breaks'
import { HerSpeech, type HerSpeechOptions } from '../talk/words/her-speech'
import { TalkFeed, type TalkFeedOptions } from '../talk/words/talk-feed'
import { type SegmentCallbacks, TranscriptSegments } from '../talk/words/transcript-segments'

/** Everything from other rooms that the page brings together: sets of rules, and makers that run once. */
export interface Collaborators {
  /**
   * The first three are shared values, the same for every reader.
   */
  readonly styling: StylingDecisions
  readonly poseLibrary: PoseLibrary
  readonly lookParts: LookParts

  /**
   * A maker keeps nothing: a second call would build a second object, so running it once is up to
   * the caller.
   */
  instinct(options: InstinctOptions): AvatarInstinct
  talkFeed(options: TalkFeedOptions): TalkFeed
  herSpeech(options: HerSpeechOptions): HerSpeech
  turnBreaks(): TurnBreaks
  segments(callbacks: SegmentCallbacks): TranscriptSegments
  lookPreview(options: LookPreviewOptions): LookPreview
  poseStudio(options: PoseStudioOptions): PoseStudio
  stylist(options: StylistOptions): Stylist
  bodyRoute(options: BodyRouteOptions): BodyRoute
}

/** Whoever is missing here is not on the page, which then does without. */
export const COLLABORATORS: Partial<Collaborators> = Object.freeze({
  styling: STYLING,
  poseLibrary: { POSE_LIBRARY, poseById },
  lookParts: LOOK_PARTS,
  // The arrow is needed because a class can't be called without "new"; it also puts off the
  // building until the page has its options.
  instinct: (options: InstinctOptions) => new AvatarInstinct(options),
  talkFeed: (options: TalkFeedOptions) => new TalkFeed(options),
  lookPreview: (options: LookPreviewOptions) => new LookPreview(options),
  poseStudio: (options: PoseStudioOptions) => new PoseStudio(options),
  stylist: (options: StylistOptions) => new Stylist(options),
  bodyRoute: (options: BodyRouteOptions) => new BodyRoute(options),
  herSpeech: (options: HerSpeechOptions) => new HerSpeech(options),
  turnBreaks: () => new TurnBreaks(),
  segments: (callbacks: SegmentCallbacks) =>
    new TranscriptSegments({
      ...callbacks,
      // Comes after the spread callbacks, so these two timers win over any of the same name. The
      // number that setTimeout returns is the handle that cancel takes.
      later: (run, ms) => window.setTimeout(run, ms),
      cancel: (timer: number) => clearTimeout(timer),
    }),
})
