/** What she and the plain figure are both seen doing. */
export const DEEDS = ['at rest', 'speaking', 'dancing'] as const
export type Deed = (typeof DEEDS)[number]
