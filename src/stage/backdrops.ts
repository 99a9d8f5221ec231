/** What a show can be recorded before. */
export const BACKDROPS = Object.freeze(['studio', 'transparent', 'current'] as const)
export type Backdrop = (typeof BACKDROPS)[number]

export const DEFAULT_BACKDROP: Backdrop = 'studio'

export const BACKDROP_LABELS: Readonly<Record<Backdrop, string>> = Object.freeze({
  studio: 'White studio',
  transparent: 'Transparent',
  current: 'Current look',
})

export const backdropOf = (value: unknown): Backdrop =>
  BACKDROPS.find((backdrop) => backdrop === value) ?? DEFAULT_BACKDROP

const H264 = ['video/mp4;codecs=avc1.640028,mp4a.40.2', 'video/mp4;codecs=avc1,mp4a.40.2', 'video/mp4']
const VP9 = ['video/webm;codecs=vp9,opus', 'video/webm;codecs=vp8,opus', 'video/webm']

/** The formats to record in, best first. H.264 can't carry transparency. */
export const mimeTypesFor = (backdrop: Backdrop): readonly string[] =>
  backdrop === 'transparent' ? [...VP9, ...H264] : [...H264, ...VP9]
