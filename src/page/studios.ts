import type { BodyRoute } from '../body/body-route'
import type { Stylist } from '../body/stylist'
import type { LookPreview } from '../looks/look-preview'
import type { PoseLibrary } from '../poses/pose-library'
import type { PoseStudio } from '../poses/pose-studio'
import type { MenuCatalogue } from './menus'

/** Her looks and poses as the menus, the agent and the call choose them. */
export interface Studios {
  readonly looks: LookPreview | null
  readonly poses: PoseStudio | null
  readonly poseLibrary: PoseLibrary | null
  readonly stylist: Stylist | null
  readonly route: BodyRoute | null
  /** Reads what the app keeps for her: looks, poses, taste. Never fails. */
  load(): Promise<void>
  /** Null before she is here. */
  catalogue(): MenuCatalogue | null
  /** Changes one part of her look; an automatic choice is not kept by the app. */
  choose(kind: string, value: unknown, options?: { readonly automatic?: boolean }): boolean
  /** One of her own body poses; the empty id is her usual stance. */
  wearOwnPose(id: string): boolean
  resetLook(): Promise<void>
  restoreArtistDefaults(): Promise<void>
  /** "builtin:" or "mine:" and an id. */
  wearLook(ref: string): Promise<boolean>
  saveLook(): Promise<boolean>
  removeLook(id: string): Promise<boolean>
  /** Something else takes her body over. */
  releasePose(): void
  /** A pose or a look is being made on her: nothing automatic may move her. */
  bodyHeld(): boolean
}

/** Her menus without the studios: everything can be listed, nothing be tried on or kept. */
export function bareStudios(catalogue: () => MenuCatalogue | null): Studios {
  return {
    looks: null,
    poses: null,
    poseLibrary: null,
    stylist: null,
    route: null,
    load: async () => {},
    catalogue,
    choose: () => false,
    wearOwnPose: () => false,
    resetLook: async () => {},
    restoreArtistDefaults: async () => {},
    wearLook: async () => false,
    saveLook: async () => false,
    removeLook: async () => false,
    releasePose: () => {},
    bodyHeld: () => false,
  }
}
