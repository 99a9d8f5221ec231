import type { Accessory, AuthoredPose, ExpressionChoice, Outfit, PoseGroup, Prop } from './character-library'

export type LightingStyle = 'studio' | 'soft' | 'classic'
export type PerformanceProfile = 'minimal' | 'eco' | 'balanced' | 'quality'
export type WalkStyle = 'walking-woman' | 'walk' | 'casual-walk' | 'stage-walk'

/**
 * What she wears and how she stands. Every value is text, because looks are kept and sent as they are.
 * An absent key means her own default. Only `select` of the options library makes one that is worn.
 */
export interface LookSelection {
  readonly body?: string
  readonly hands?: string
  readonly leftHand?: string
  readonly rightHand?: string
  readonly outfit?: string
  /** The canonical key of a garment combination; `outfit` then names the outfit it behaves as. */
  readonly garments?: string
  readonly prop?: string
  readonly accessory?: string
  readonly playTransitions?: 'false'
  readonly followCursor?: 'true' | 'false'
  readonly walkStyle?: WalkStyle
  readonly performance?: PerformanceProfile
  readonly lighting?: LightingStyle
  readonly expression?: string
  /** 0 to 1, as text. */
  readonly expressionStrength?: string
  readonly hair?: string
  readonly clothes?: string
  readonly [texture: `texture:${string}`]: string | undefined
}

/** The keys that say how she stands. */
export type PoseKey = 'body' | 'hands' | 'leftHand' | 'rightHand'

/** One thing that may be chosen. */
export interface Choice {
  readonly id: string
  /** At most 80 characters. */
  readonly label: string
}

export interface PackChoice extends Choice {
  readonly bytes: number
  /** She came with it: it stays. */
  readonly isHers?: boolean
}

export interface AssetChoice extends Choice {
  readonly kind: string
  readonly slot?: string
}

/** Everything that may be chosen for her. Blocked poses and retired items are left out. */
export interface OptionsCatalogue {
  readonly poses: readonly (Choice & { readonly group: PoseGroup })[]
  readonly outfits: readonly Choice[]
  /** `pose` only for a held prop. */
  readonly props: readonly (Choice & { readonly pose?: string })[]
  readonly accessories: readonly Choice[]
  readonly walkingStyles: readonly Choice[]
  readonly expressions: readonly Choice[]
  readonly lighting: readonly Choice[]
  readonly packs: readonly PackChoice[]
  readonly assets: readonly AssetChoice[]
}

/** Both hands alike, and each by itself. */
export const HAND_KEYS = Object.freeze(['hands', 'leftHand', 'rightHand'] as const)
export const POSE_KEYS: readonly PoseKey[] = Object.freeze(['body', ...HAND_KEYS])

/** The keys that change how she stands, or when her idle cycle goes on. All others change only her look. */
const STANCE_KEYS: readonly (keyof LookSelection)[] = Object.freeze([
  ...POSE_KEYS,
  'outfit',
  'prop',
  'playTransitions',
])

const WALKING_STYLES: readonly (Choice & { readonly id: WalkStyle })[] = Object.freeze([
  { id: 'walking-woman', label: 'Walking Woman' },
  { id: 'walk', label: 'Natural walk' },
  { id: 'casual-walk', label: 'Casual stroll' },
  { id: 'stage-walk', label: 'Runway walk' },
])

const LIGHTING: readonly (Choice & { readonly id: LightingStyle })[] = Object.freeze([
  { id: 'studio', label: 'Studio portrait' },
  { id: 'soft', label: 'Soft studio' },
  { id: 'classic', label: 'Classic' },
])

const PROFILES: readonly { readonly id: PerformanceProfile }[] = Object.freeze([
  { id: 'balanced' },
  { id: 'eco' },
  { id: 'minimal' },
  { id: 'quality' },
])

const LABEL_LENGTH = 80

/** What one character has to wear, to hold and to stand in. */
export interface Belongings {
  readonly poses: ReadonlyMap<string, AuthoredPose>
  blocked(pose: string): boolean
  readonly outfits: readonly Outfit[]
  readonly props: readonly Prop[]
  readonly accessories: readonly Accessory[]
  /** The outfit that a garment combination makes, or null when it makes none. */
  compose(garments: string): Outfit | null
  hasClip(id: string): boolean
  readonly expressions: readonly ExpressionChoice[]
  readonly items: readonly AssetChoice[]
}

/** Keeps of a proposed look just what she can show. Never fails: what it doesn't know is dropped. */
export function cleanSelection(
  value: Readonly<Record<string, unknown>>,
  wardrobe: Belongings,
): LookSelection {
  const look: Record<string, string> = {}
  const keep = (key: string, allowed: readonly { readonly id: string }[]) => {
    const chosen = allowed.find(({ id }) => id === value[key])
    if (chosen) look[key] = chosen.id
  }
  for (const key of POSE_KEYS) {
    const pose = wardrobe.poses.get(String(value[key]))
    if (pose?.group === key && !(key === 'body' && wardrobe.blocked(pose.id))) look[key] = pose.id
  }
  keep('outfit', wardrobe.outfits.filter(isOffered))
  keep('prop', wardrobe.props.filter(isOffered))
  keep('accessory', wardrobe.accessories)
  const composed =
    typeof value.garments === 'string' && value.garments ? wardrobe.compose(value.garments) : null
  if (composed?.composed) {
    look.outfit = composed.id
    look.garments = composed.composed
  }
  if (String(value.playTransitions) === 'false') look.playTransitions = 'false'
  if (/^(true|false)$/.test(String(value.followCursor))) look.followCursor = String(value.followCursor)
  keep('walkStyle', walkingStyles(wardrobe))
  keep('performance', PROFILES)
  keep('lighting', LIGHTING)
  keep('expression', wardrobe.expressions)
  const strength = readNumber(value.expressionStrength)
  if (strength !== null) look.expressionStrength = String(Math.min(1, Math.max(0, strength)))
  for (const item of wardrobe.items) {
    const key = itemKey(item)
    if (key && value[key] === item.id) look[key] = item.id
  }
  return look
}

/** What may be chosen, with the appearance's own packs and assets. */
export function catalogueOf(
  wardrobe: Belongings,
  stock: Pick<OptionsCatalogue, 'packs' | 'assets'>,
): OptionsCatalogue {
  const held = new Set(wardrobe.props.filter((prop) => isHeld(prop, wardrobe.poses)))
  /** The colours of a prop lie in a slot of its name. */
  const unseen = new Set(wardrobe.props.filter((prop) => !isOffered(prop)).map(({ id }) => id))
  return {
    poses: [...wardrobe.poses.values()]
      .filter(({ id }) => !wardrobe.blocked(id))
      .map((pose) => ({ ...choice(pose), group: pose.group })),
    outfits: wardrobe.outfits.filter(isOffered).map(choice),
    props: wardrobe.props
      .filter(isOffered)
      .map((prop) => (held.has(prop) ? { ...choice(prop), pose: prop.pose } : choice(prop))),
    accessories: wardrobe.accessories.map(choice),
    walkingStyles: walkingStyles(wardrobe),
    expressions: wardrobe.expressions.map(choice),
    lighting: LIGHTING,
    ...stock,
    assets: stock.assets.filter(({ slot = '' }) => !unseen.has(slot)),
  }
}

/** Whether she holds a prop in a pose of its own. One whose pose is missing just hangs where it is. */
export function isHeld(prop: Prop, poses: ReadonlyMap<string, AuthoredPose>): boolean {
  return !prop.retired && poses.get(prop.pose ?? '')?.group === 'body'
}

/** Whether two looks say the same, in the same order. */
export function sameSelection(a: LookSelection, b: LookSelection): boolean {
  return JSON.stringify(a) === JSON.stringify(b)
}

export function samePose(a: LookSelection, b: LookSelection): boolean {
  return POSE_KEYS.every((key) => a[key] === b[key])
}

/** Whether going from one look to the other leaves her stance alone. */
export function sameStance(a: LookSelection, b: LookSelection): boolean {
  return STANCE_KEYS.every((key) => a[key] === b[key])
}

/** A look without any pose: she wears it in Natural. */
export function withoutPose(selection: LookSelection): LookSelection {
  const { body: _body, hands: _hands, leftHand: _left, rightHand: _right, ...look } = selection
  return look
}

function walkingStyles(wardrobe: Belongings): typeof WALKING_STYLES {
  return WALKING_STYLES.filter(({ id }) => wardrobe.hasClip(id))
}

function isOffered(item: { readonly retired?: boolean }): boolean {
  return !item.retired
}

function choice({ id, label }: { readonly id: string; readonly label?: string }): Choice {
  return { id, label: String(label || id).slice(0, LABEL_LENGTH) }
}

/** The key under which a look names an item; expressions have a key of their own. */
function itemKey({ kind, slot = 'color' }: AssetChoice): string | null {
  if (kind === 'texture') return `texture:${slot}`
  return kind === 'hair' || kind === 'clothes' ? kind : null
}

function readNumber(value: unknown): number | null {
  if (typeof value !== 'number' && (typeof value !== 'string' || !value.trim())) return null
  const number = Number(value)
  return Number.isFinite(number) ? number : null
}
