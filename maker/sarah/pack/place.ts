/** Where the pack lies in her folder, and what it is called. */
export const PACK = { id: 'sarah-original', label: 'Original', folder: 'appearance/sarah-original' } as const
export const INDEX = 'appearance/library.json'
/** Pictures of how light reaches and enters her skin. */
export const SKIN_MAPS = { skinAO: 'skin-creases.png', skinScatter: 'skin-scatter.png' } as const
/** Whole expressions, by the channel that shows them. */
export const FACIAL_RIG = [
  { channel: 'portraitSmile', file: 'open-smile.json' },
  { channel: 'portraitLaugh', file: 'laugh.json' },
  { channel: 'portraitGrin', file: 'grin.json' },
] as const
