import { bodyPoses } from '../options/hand-behind-back'
import type { LookSelection } from '../options/look-selection'
import { poseGlyph } from '../poses/studio/pose-menu'
import type { Avatar3D } from '../renderer/avatar3d'
import type { TalkMode } from '../talk/talk-modes'
import type { TalkStyle } from '../talk/talk-motions'

export interface MenuEntry {
  readonly id: string
  /** At most 80 characters, as every label and name here. */
  readonly label: string
}

/** What the app needs for its menus: names and colours only, never pictures. */
export interface MenuCatalogue {
  readonly clips: readonly (MenuEntry & { readonly category: string })[]
  readonly poses: readonly (MenuEntry & { readonly glyph: string })[]
  readonly outfits: readonly MenuEntry[]
  readonly props: readonly MenuEntry[]
  readonly accessories: readonly MenuEntry[]
  readonly expressions: readonly MenuEntry[]
  readonly lighting: readonly MenuEntry[]
  readonly textures: readonly (MenuEntry & { readonly slot: string })[]
  /** What she wears now, with the defaults filled in; an empty text is none. */
  readonly current: LookSelection & {
    readonly pose: string
    readonly outfit: string
    readonly prop: string
    readonly accessory: string
    readonly lighting: string
  }
  readonly studio: StudioMenu
}

/** The studio of looks and poses as the app's menus show it. */
export interface StudioMenu {
  readonly looks: {
    readonly builtins: readonly LookEntry[]
    readonly mine: readonly LookEntry[]
    /** The slots of `textures` whose colours show on her now; null when all may. */
    readonly slots: readonly string[] | null
    /** "mine:" and an id for a saved look; empty when she wears none of them. */
    readonly wearing: string
    readonly previewing: boolean
    readonly busy: boolean
  }
  /** Null when her body can't be posed. */
  readonly poses: PoseMenu | null
  readonly talk: { readonly mode: TalkMode; readonly style: TalkStyle }
  /** 1, 0.75 or 0.5. */
  readonly opacity: number
}

export interface LookEntry {
  readonly id: string
  readonly name: string
  /** At most four colours, "#" and six hexadecimal digits. */
  readonly swatches: readonly string[]
}

export interface PoseMenu {
  readonly library: readonly {
    readonly id: string
    readonly name: string
    readonly section: string
    readonly glyph: string
  }[]
  readonly sections: readonly string[]
  readonly mine: readonly { readonly id: string; readonly name: string; readonly glyph: string }[]
  readonly current: string
  readonly holding: boolean
  readonly canSave: boolean
  readonly busy: boolean
}

/** The menus of a loaded character; null for one without an options library. */
export function menuCatalogue(avatar: Avatar3D | null, studio: () => StudioMenu): MenuCatalogue | null {
  const options = avatar?.options
  if (!options) return null
  const { outfits, props, accessories, expressions, lighting, assets } = options.catalogue()
  const clips = [...(avatar.motion?.clips.values() ?? [])]
  const { selection, data } = options
  return {
    clips: clips.map((clip) => ({ ...entry(clip), category: clip.category ?? 'Motions' })),
    poses: bodyPoses(options).map((pose) => ({ ...entry(pose), glyph: poseGlyph(pose.id, pose.label) })),
    outfits: outfits.map(entry),
    props: props.map(entry),
    accessories: accessories.map(entry),
    expressions: expressions.map(entry),
    lighting: lighting.map(entry),
    textures: assets
      .filter(({ kind }) => kind === 'texture')
      .map((asset) => ({ ...entry(asset), slot: asset.slot ?? 'color' })),
    current: {
      ...selection,
      pose: selection.body ?? '',
      outfit: selection.outfit ?? data.defaultOutfit ?? '',
      prop: selection.prop ?? '',
      accessory: selection.accessory ?? data.defaultAccessory ?? '',
      lighting: selection.lighting ?? avatar.appearance?.defaultLighting ?? '',
    } as MenuCatalogue['current'],
    studio: studio(),
  }
}

/** Labels and names on the menus are no longer than this. */
export const short = (label: string): string => label.slice(0, 80)

const entry = ({ id, label }: { readonly id: string; readonly label?: string }): MenuEntry => ({
  id,
  label: short(label || id),
})
