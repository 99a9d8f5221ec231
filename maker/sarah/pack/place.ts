/** Where the pack lies in her folder, and what it is called. */
export const PACK = { id: 'sarah-original', label: 'Original', folder: 'appearance/sarah-original' } as const
export const INDEX = 'appearance/library.json'
