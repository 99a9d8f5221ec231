import { localName } from '../skeleton/bone-names'
import type { BodyRegion } from './body-regions'

/** What a bone moves, by its name. */
export type BoneKind =
  'toe' | 'foot' | 'thigh' | 'calf' | 'pelvis' | 'spine' | 'neck' | 'head' | 'hand' | 'forearm' | 'upperArm'

/** The region that skin moved by such a bone belongs to. */
export const PART: Readonly<Record<BoneKind, BodyRegion>> = Object.freeze({
  toe: 'foot',
  foot: 'foot',
  thigh: 'thigh',
  calf: 'calf',
  pelvis: 'belly',
  spine: 'belly',
  neck: 'head',
  head: 'head',
  hand: 'hand',
  forearm: 'forearm',
  upperArm: 'upperArm',
})

// Names are tested in lower case. A word has no letter beside it: digits, "_", "." and the ends separate.

/** Garments, hair, soft parts and the rig's own helpers: they move no body part. */
const NO_BODY = new RegExp(
  [
    'armou?r|skirt|hair|cloth|cape|tail|breast|butt|jiggle|physics|prop|weapon|pole|target|null',
    '(?:^|[^a-z])ik(?![a-z])',
    '_end$',
    '(?:^|[^a-z])(ear|eye|jaw|tongue|teeth|lid|brow|lip|cheek|nose|skull)',
  ].join('|'),
)

/** The first that fits decides. */
const KINDS: readonly (readonly [BoneKind, RegExp])[] = [
  ['toe', /toe/],
  ['foot', /(?:^|[^a-z])foot|(left|right)foot|ankle/],
  ['thigh', /thigh|upleg|upper_?leg|(?:^|[^a-z])hip[._]?[lr]$|^(left|right|l_|r_)hip$/],
  ['calf', /calf|shin|knee|lower_?leg|(?:^|[^a-z])leg(?![a-z])|(left|right)leg$/],
  ['pelvis', /^(c_)?root(_bend|_master)?(\.x)?$|(?:^|[^a-z])(hips|pelvis)(?![a-z])/],
  ['spine', /spine|chest|waist|abdomen|torso|belly|stomach/],
  ['neck', /neck/],
  ['head', /(?:^|[^a-z])head(?![a-z])|^c_head/],
  ['hand', /(?:^|[^a-z])(thumb|index|middle|ring|pinky|little|finger)/],
  ['forearm', /forearm|lower_?arm|elbow/],
  ['hand', /(?:^|[^a-z])hand(?![a-z])|(left|right)hand$|wrist/],
  ['upperArm', /upper_?arm|uparm|shoulder|clavicle|^(c_)?arm(_stretch|_twist(_2)?)?[._]|(left|right)arm$/],
]

/** Null for a bone that moves no part of a body. */
export function boneKind(name: string): BoneKind | null {
  const local = localName(name).toLowerCase()
  if (!local || NO_BODY.test(local)) return null
  return KINDS.find(([, test]) => test.test(local))?.[0] ?? null
}
