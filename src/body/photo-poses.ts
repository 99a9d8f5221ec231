/** Poses of the library that a photographer might choose. */
export const PHOTO_POSES: readonly string[] = Object.freeze([
  'contrapposto',
  'hands-on-hips',
  'over-shoulder',
  'wall-lean',
  'hand-on-heart',
  'arms-crossed',
  'hands-behind-head',
  'wave',
])
