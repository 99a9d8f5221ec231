import type { Group, Material, Mesh, Object3D, Texture } from 'three'
import type { Avatar3D } from '../renderer/avatar3d'
import { Unanswered } from '../renderer/patience'
import type { AvatarFace, AvatarPortrait, FeltExpression } from '../renderer/slots'
import { roomReflections } from '../renderer/view/studio-lights'
import { besideSpeech, SpeechPresence } from '../skeleton/speech-presence'
import type { BodyMask } from '../skin/body-mask'
import { materialsOf } from '../skin/materials-of'
import { shadowShapeOf } from '../skin/shadow-shapes'
import { drawUncovered } from '../skin/uncovered-triangles'
import { type AppearanceItem, type AppearancePack, openPacks, readFile } from './appearance-packs'
import type { ExpressionChoice, MaskBox } from './character-library'
import { isStyle } from './lighting'
import { blinkOf, expressionChoices, strengthOf, wearExpression } from './look-expression'
import type { LightingStyle, LookSelection, OptionsCatalogue } from './look-selection'
import { decodeFace, type FaceDelta, SculptedFace } from './sculpted-face'
import { loadEnvironment, type Reflections, reflect, type Surroundings } from './studio-environment'
import {
  applyStyle,
  bindMasks,
  guardHands,
  isSkin,
  type LoadedSurface,
  readSurfaces,
  wantsPortrait,
} from './surfaces'
import { prepareLook, showWardrobe, updateAssets } from './update-assets'
import { type SweaterPainter, type TextureBatch, WardrobeTextures } from './wardrobe-textures'

/** What makes the layers that live inside the appearance. One without a maker is left out. */
export interface AppearanceLayers {
  face?(avatar: Avatar3D, appearance: Avatar3DAppearance): AvatarFace
  portrait?(avatar: Avatar3D, appearance: Avatar3DAppearance): AvatarPortrait
  paintSweater?: SweaterPainter
}

/** A look whose colours are loaded but don't show yet. */
export interface PreparedLook {
  /** The next `select` of the same look shows them at once. */
  commit(): void
  dispose(): void
}

/** What speech leaves of a sculpted mouth. */
const SPOKEN = 0.2

/** What can be worn without any pack, by whose clothes it belongs to. */
const BUILT_IN: ReadonlyMap<string | undefined, readonly AppearanceItem[]> = new Map([
  [
    'father',
    [
      {
        id: 'builtin/sweater-navy',
        label: 'Dark navy blue · white shirt · no stripes',
        kind: 'texture',
        slot: 'sweater',
        material: 'Layered_sweater',
        nodes: ['Layered_sweater'],
        solid: '#0a1426',
        shirt: '#ffffff',
      },
    ],
  ],
])

/**
 * What the chosen look changes in how she is drawn rather than in how she stands: light, skin and
 * eyes, the skin under her clothes, the colours and shapes of her packs, and the face that the look gives her.
 */
export class Avatar3DAppearance {
  /** Every material of the model, as it came. */
  readonly materials: ReadonlyMap<Material, LoadedSurface>
  readonly masks: ReadonlyMap<Material, BodyMask>
  /** What the masks cut by now. */
  private readonly covers = new Map<Material, readonly MaskBox[]>()
  readonly originalVisibility: ReadonlyMap<Object3D, boolean>
  /** The lighting of a look that names none. */
  readonly defaultLighting: LightingStyle
  /** The lighting now; null makes the next `select` apply one. */
  style: LightingStyle | null = null
  lights: Group | null = null
  readonly face?: AvatarFace
  readonly portrait?: AvatarPortrait

  /** For diagnosis: the last thing that could not be loaded. Empty when all is well. */
  status = ''
  /** Hears of a choice that could not be shown; the look has already gone back to what she wears. */
  onRefusal: ((item: AppearanceItem) => void) | null = null

  /** Where the packs came from. */
  indexURL = ''
  packs: readonly AppearancePack[] = []
  /** The pack whose sculpted smiles are still to come. */
  private sculptor: AppearancePack | null = null
  /** Hair, clothes, textures and expressions that a look may name. */
  items: readonly AppearanceItem[]
  /** A pack's surroundings for the studio styles. */
  environmentTarget: Reflections | null = null
  private surroundings: Surroundings | null = null
  /** About the vertical, radians. */
  environmentRotation = 0

  readonly textures: WardrobeTextures
  readonly sculpted = new SculptedFace()
  /** The item whose shape `sculpted` wears. It stays until the next one is there. */
  sculptedItem: AppearanceItem | undefined
  /** The look's expression that shows: what she goes back to when the next can't be had. */
  wornExpression: string | undefined
  /** Rises with every change of what is worn: work begun under an older number is dropped. */
  generation = 0
  /** Names the assets worn now. */
  assetSelectionKey = ''
  preparedSelection: { readonly key: string; readonly textures: TextureBatch } | null = null
  private readonly speech = new SpeechPresence()
  private packsAsked = 0
  private packsCame = false
  private preset: { readonly id: string; readonly choice: ExpressionChoice | undefined } | null = null

  constructor(
    readonly avatar: Avatar3D,
    layers: AppearanceLayers = {},
  ) {
    const model = avatar.model!
    this.textures = new WardrobeTextures(avatar, layers.paintSweater)
    this.items = BUILT_IN.get(avatar.traits.clothes) ?? []
    this.originalVisibility = visibilityOf(model)
    this.materials = readSurfaces(model, avatar.traits)
    const surfaces = [...this.materials.keys()]
    this.masks = bindMasks(surfaces)
    this.defaultLighting = surfaces.some(isSkin) ? 'studio' : 'classic'
    model.traverse(guardHands)
    this.face = layers.face?.(avatar, this)
    if (wantsPortrait(model)) this.portrait = layers.portrait?.(avatar, this)
    this.select({})
  }

  /**
   * The scene's surroundings without any pack, drawn when first asked for. While packs are on their way there may
   * be none yet.
   */
  originalEnvironment(): Texture | null {
    const { avatar } = this
    return this.packsCame ? roomReflections(avatar) : avatar.roomEnvironmentTarget
  }

  /** Shows a look. Quick when only colours or the outfit change: nothing is compiled then. */
  select(selection: LookSelection): void {
    this.preset = null
    updateAssets(this, selection)
    this.updateBodyMasks(selection)
    // While she loads, nobody has chosen for the look yet: then it is what the page draws her at.
    const { lighting, performance = this.avatar.renderProfile.performance ?? 'balanced' } = selection
    const style = isStyle(lighting) ? lighting : this.defaultLighting
    if (style === this.style) {
      this.portrait?.quality(performance)
      return
    }
    this.style = style
    applyStyle(this, style)
    this.portrait?.configure(style, performance)
  }

  /** Leaves out the skin that the look's outfit covers. */
  updateBodyMasks(selection: LookSelection): void {
    const boxes = this.avatar.options?.outfitFor(selection)?.bodyMasks ?? {}
    let isNew = false
    for (const [material, mask] of this.masks) {
      const { name } = material
      const cut = mask.cut(Object.hasOwn(boxes, name) ? boxes[name] : [])
      const before = this.covers.get(material) ?? []
      if (cut.length === before.length && cut.every((box, i) => box === before[i])) continue
      this.covers.set(material, cut)
      isNew = true
    }
    // Every change of her look comes by here, most of them twice, and few change her clothes.
    if (isNew) this.avatar.model?.traverse((node) => this.leaveOutCovered(node))
  }

  private leaveOutCovered(node: Object3D): void {
    const [material, ...more] = materialsOf(node)
    const boxes = more.length === 0 && this.covers.get(material)
    if (!boxes) return
    const mesh = node as Mesh
    drawUncovered(boxes, mesh.geometry, ...[shadowShapeOf(mesh) ?? []].flat())
    // All that goes before drawing it would take its time even for no triangle.
    if (mesh.geometry.drawRange.count > 0) mesh.layers.enable(0)
    else mesh.layers.disable(0)
  }

  /** Shows the hair and clothes items of a look. */
  applyWardrobe(selection: LookSelection): void {
    showWardrobe(this, selection)
  }

  /** To be told of every mesh whose geometry comes or is changed after the load. */
  geometryArrived(mesh: Mesh): void {
    guardHands(mesh)
    this.leaveOutCovered(mesh)
  }

  /** The expressions that this face can show, or will with the sculpts that are still to come. */
  choices(): ExpressionChoice[] {
    const { channels, authoredExpressions } = this.avatar
    const channelsOf = ({ weights = {} }: ExpressionChoice) => Object.keys(weights)
    const sculpts = [this.sculptor?.facialRig ?? []].flat()
    const has = (channel: string) => channels.has(channel) || sculpts.some((one) => one.channel === channel)
    return [
      ...expressionChoices.filter((choice) => choice.id === 'neutral' || channelsOf(choice).some(has)),
      ...authoredExpressions.filter((choice) => channelsOf(choice).every(has)),
      ...this.items.filter(({ kind }) => kind === 'expression'),
    ]
  }

  /** Gives this frame's face weights the expression of her look. */
  expression(
    weights: Map<string, number>,
    selection: LookSelection,
    speaking: boolean,
    now: number,
    felt: FeltExpression,
  ): void {
    const strength = strengthOf(selection.expressionStrength)
    const speech = this.speech.at(now, speaking)
    if (this.sculpted.active) this.sculpted.applyFace(this.sculptedWeight(strength, speech, blinkOf(weights)))
    const preset = this.presetOf(selection.expression)
    if (preset || this.sculpted.active) wearExpression(weights, preset, strength, speech, felt)
  }

  catalogue(): Pick<OptionsCatalogue, 'packs' | 'assets'> {
    return {
      packs: this.packs.map(({ id, label, isHers, files }) => ({
        id,
        label,
        ...(isHers && { isHers }),
        bytes: Object.values(files).reduce((sum, { bytes }) => sum + bytes, 0),
      })),
      assets: this.items
        .filter(({ kind }) => kind !== 'expression')
        .map(({ id, label, kind, slot }) => ({ id, label, kind, slot })),
    }
  }

  /**
   * Takes the packs of an index file in place of those before. When the index is wrong, or a newer call came
   * meanwhile, all stays as it was. Fails for surroundings or maps that can't be had, and keeps the rest. Their sculpts
   * come with `loadSculpts`. False when there is no index.
   */
  async loadPacks(address: string): Promise<boolean> {
    try {
      return await this.takePacks(address)
    } finally {
      this.packsCame = true
      if (!this.avatar.disposed && !this.avatar.scene.environment) this.refresh()
    }
  }

  private async takePacks(address: string): Promise<boolean> {
    this.indexURL = address
    const { avatar } = this
    const asked = ++this.packsAsked
    const wanted = () => !avatar.disposed && asked === this.packsAsked
    const packs = await openPacks(address)
    if (!packs) return false
    const maps = packs.find(({ portrait }) => portrait)
    const scenery = packs.find((pack) => pack.environment)
    const coming = scenery && loadEnvironment(scenery, scenery.environment!)
    // Without them she still has her colours: those of a look that names unknown ones would be forgotten for good.
    const surroundings = (await coming?.catch(() => null)) ?? null
    if (!wanted()) return true
    const target = surroundings && reflect(avatar.renderer, surroundings)
    const { environmentTarget: before } = this
    if (this.packs.length > 0) {
      avatar.options?.applyVisibility({ ...avatar.options.selection, hair: undefined, clothes: undefined })
    }
    this.packs = packs
    this.sculptor = packs.find(({ facialRig }) => facialRig) ?? null
    this.items = [...(BUILT_IN.get(avatar.traits.clothes) ?? []), ...packs.flatMap(({ items }) => items)]
    this.surroundings = surroundings
    this.environmentTarget = target
    this.environmentRotation = Number(scenery?.environment?.rotation) || 0
    this.refresh()
    before?.dispose()
    if (maps) await this.portrait?.load(maps, (file) => readFile(maps, file))
    if (maps && wanted()) this.refresh()
    await coming
    return true
  }

  /**
   * Brings the smiles that were sculpted for her face: as many bytes as all her colours, and her first picture shows
   * none of them. Fails for one that can't be had, and keeps those before it.
   */
  async loadSculpts(): Promise<void> {
    const { sculptor } = this
    if (!sculptor) return
    const settle = () => {
      if (this.sculptor === sculptor) this.sculptor = null
      this.preset = null
    }
    try {
      await this.face?.load(sculptor, (file) => readFile(sculptor, file))
    } catch (error) {
      if (!(error instanceof Unanswered)) settle()
      throw error
    }
    settle()
  }

  /** The graphics card has lost all it held: draws the surroundings again and lights her by them. */
  renewSurroundings(): void {
    const { avatar, surroundings, environmentTarget } = this
    if (surroundings) reflect(avatar.renderer, surroundings, environmentTarget)
    this.portrait?.renew()
    this.style = null
    this.select(avatar.options?.selection ?? {})
  }

  /** Loads a look's colours unseen. Rejects with "cancelled" once `valid` says that nobody wants them. */
  prepareSelection(selection: LookSelection, valid: () => boolean = () => true): Promise<PreparedLook> {
    return prepareLook(this, selection, valid)
  }

  /** Reads a file of vertex offsets for this model's own meshes. */
  decodeFace(bytes: ArrayBuffer): FaceDelta[] {
    return decodeFace(this.avatar.model!, bytes)
  }

  dispose(): void {
    this.portrait?.dispose()
    this.generation++
    this.preparedSelection?.textures.dispose()
    this.preparedSelection = null
    this.textures.dispose()
    this.sculpted.dispose()
    this.environmentTarget?.dispose()
    this.environmentTarget = null
  }

  /** Applies her look as if for the first time. */
  private refresh(): void {
    this.style = null
    this.assetSelectionKey = ''
    this.select(this.avatar.options?.selection ?? {})
  }

  private sculptedWeight(strength: number, speech: number, blink: number): number {
    const region = this.sculptedItem?.region
    const spoken = region === 'mouth' ? besideSpeech(speech, SPOKEN) : 1
    const open = region === 'eyes' ? 1 - Math.min(1, blink) : 1
    return strength * spoken * open
  }

  /** Looked up once a look: this runs every frame. */
  private presetOf(id: string | undefined): ExpressionChoice | undefined {
    if (!id) return undefined
    if (this.preset?.id !== id)
      this.preset = { id, choice: this.choices().find((choice) => choice.id === id) }
    return this.preset.choice
  }
}

function visibilityOf(model: Object3D): Map<Object3D, boolean> {
  const visibility = new Map<Object3D, boolean>()
  model.traverse((node) => visibility.set(node, node.visible))
  return visibility
}
