import type { Material } from 'three'

/** What a surface of a portrait is. One without a kind is clothing. */
export type SurfaceKind = 'hair' | 'scalp' | 'lash' | 'skin' | 'iris' | 'cornea'

const KINDS: ReadonlySet<unknown> = new Set<SurfaceKind>(['hair', 'scalp', 'lash', 'skin', 'iris', 'cornea'])

/** Materials of models that were made before materials could say what they are. */
const BY_NAME: ReadonlyMap<string, SurfaceKind> = new Map([
  ['Top_Zov01A_M', 'skin'],
  ['Hed_Hair_21A_Ponytail02_M', 'hair'],
  ['Hed_clr_M', 'cornea'],
  ['Hed_Eye_M', 'iris'],
])

export function surface({ name, userData }: Material): SurfaceKind | undefined {
  if (KINDS.has(userData.avatarPortrait)) return userData.avatarPortrait
  return BY_NAME.get(name.replace('Hair-', 'Hair_'))
}
