/** Pictures of her, for the user and for the app's lists. */
export interface Pictures {
  /** Takes a photo; gives the id it is kept under, or the empty text. */
  photo(): Promise<string>
  /** A square face card as a data URL; the size in pixels. */
  faceCard(size: number): string | null
}

export const NO_PICTURES: Pictures = Object.freeze({
  photo: async () => '',
  faceCard: () => null,
})
