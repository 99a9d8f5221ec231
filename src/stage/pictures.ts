import type { Avatar3D } from '../renderer/avatar3d'

/** Pictures of her, for the user and for the app's lists. */
export interface Pictures {
  /** Takes a photo; gives the id it is kept under, or the empty text. */
  photo(): Promise<string>
  /** The photo itself as a data URL; null when she can't be photographed now. */
  photoPicture(options: { readonly flash: boolean }): Promise<string | null>
  /**
   * All of her as the last frame drew her, as a data URL; the size in pixels.
   * Null when she is not the one on the stage or nothing was drawn yet: another frame may help.
   */
  lookPicture(avatar: Avatar3D, options: { readonly width: number; readonly height: number }): string | null
  /** A square face card as a data URL; the size in pixels. */
  faceCard(size: number): string | null
}

export const NO_PICTURES: Pictures = Object.freeze({
  photo: async () => '',
  photoPicture: async () => null,
  lookPicture: () => null,
  faceCard: () => null,
})
