/*
 * Turns what a host knows about a character into plain cards and flags, and turns the user's
 * commands into action names for that host. A command is first checked against what the host lists
 * at that moment, then the host is awaited, and then the state is read afresh, so the answer shows
 * the result. The id of a library pose is kept per host between calls, so commands and readings
 * must share one host object.
 */
import { MORE_POSES, POSE_GROUPS, poseGlyph } from '../poses/studio/pose-menu'

/**
 * Ids and names come in as unknown and are made strings before they are compared or shown, so a
 * numeric id 7 matches the command id '7'.
 */
type Named = Readonly<{ id: unknown; name?: unknown; label?: unknown }>

/** The character as the user's panel of looks and poses sees her. Only names and colours pass, never a picture. */
export interface PanelHost {
  ready(): boolean
  catalogue(): { readonly poses: readonly Named[]; readonly current: { readonly pose?: unknown } } | null
  looks(): {
    readonly builtins: readonly (Named & { readonly swatches?: readonly unknown[] })[]
    readonly mine: readonly (Named & { readonly swatches?: readonly unknown[] })[]
    readonly wearing: unknown
    readonly previewing: boolean
    readonly busy: boolean
  } | null
  /** Null without a pose studio. */
  poses(): {
    readonly library: readonly Named[]
    readonly mine: readonly Named[]
    readonly holding: boolean
    /** The pose of hers that she holds, when it is one of My Poses. */
    readonly current: unknown
    readonly canSave: boolean
    readonly busy: boolean
  } | null
  /** Whether a look or a pose can be made from the user's words. */
  canDescribe?(): boolean
  action(name: string): Promise<unknown>
  body?(command: {
    readonly action: string
    readonly prompt: string
  }): Promise<{ ok?: unknown; text?: unknown }>
}

export interface LookCard {
  readonly id: string
  readonly name: string
  /** At most four colours, "#" and six hexadecimal digits. */
  readonly swatches: readonly string[]
}

export interface PoseCard {
  readonly id: string
  readonly name: string
  readonly glyph: string
}

export interface PanelState {
  readonly ready: true
  readonly looks: {
    readonly builtins: readonly LookCard[]
    readonly mine: readonly LookCard[]
    readonly wearing: string
    readonly previewing: boolean
    readonly busy: boolean
    readonly describe: boolean
  } | null
  readonly poses: {
    /** Those that she came with. */
    readonly own: readonly PoseCard[]
    readonly current: string
    readonly library: readonly { readonly title: string; readonly poses: readonly PoseCard[] }[]
    readonly mine: readonly PoseCard[]
    /** "mine:" or "library:" and an id, or empty. */
    readonly held: string
    readonly holding: boolean
    readonly canSave: boolean
    readonly busy: boolean
    readonly studio: boolean
    readonly describe: boolean
  } | null
  /** What came of a description. */
  readonly answer?: { readonly ok: boolean; readonly text: string }
}

const SWATCHES = 4
const COLOUR = /^#[0-9a-f]{6}$/i
const PROMPT = 300 // characters
const ANSWER = 400 // characters

/** The studio tells that it holds a pose, not which one of the library: the one last asked for here is kept. */
const asked = new WeakMap<PanelHost, string>()

/** What the panel shows now. */
export function panelState(host: PanelHost): PanelState {
  const looks = host.looks()
  const describe = host.canDescribe?.() === true
  return {
    ready: true,
    looks: looks && {
      builtins: looks.builtins.map(lookCard),
      mine: looks.mine.map(lookCard),
      wearing: text(looks.wearing),
      previewing: looks.previewing,
      busy: looks.busy,
      describe,
    },
    poses: posesState(host, describe),
  }
}

function posesState(host: PanelHost, describe: boolean): PanelState['poses'] {
  // A missing catalogue counts as one without poses, so a character with only a studio still gets
  // a pose panel.
  const { poses: own = [], current = {} } = host.catalogue() ?? {}
  const studio = host.poses()
  // Null hides the whole pose section, so it needs both to be absent: a studio, and poses of her
  // own.
  if (!studio && own.length === 0) return null
  const holding = studio?.holding === true
  // Reading the state also clears the memory once nothing is held. Without this, a later hold that
  // began elsewhere would be shown under the old library id.
  if (!holding) asked.delete(host)
  return {
    own: own.map(poseCard),
    current: holding ? '' : text(current.pose),
    library: sections(studio?.library ?? []),
    mine: (studio?.mine ?? []).map(poseCard),
    held: holding ? heldPose(studio?.current, asked.get(host)) : '',
    holding,
    canSave: studio?.canSave === true,
    busy: studio?.busy === true,
    studio: studio !== null,
    describe: describe && studio !== null,
  }
}

/**
 * A saved pose reported by the studio wins over the remembered library id. With neither, the
 * result is empty although she holds something, for example when the pose was made from a
 * description.
 */
function heldPose(mine: unknown, library: string | undefined): string {
  if (mine) return `mine:${mine}`
  return library ? `library:${library}` : ''
}

/**
 * Cards follow the order of ids within each group, and ids that the library lacks add nothing.
 * Whatever no group names goes into a last section, so no library pose is lost, and empty sections
 * are dropped.
 */
function sections(library: readonly Named[]) {
  const cards = library.map(poseCard)
  const grouped = new Set(POSE_GROUPS.flatMap(({ ids }) => ids))
  const groups = POSE_GROUPS.map(({ title, ids }) => ({
    title,
    poses: ids.flatMap((id) => cards.filter((card) => card.id === id)),
  }))
  const more = { title: MORE_POSES, poses: cards.filter(({ id }) => !grouped.has(id)) }
  return [...groups, more].filter(({ poses }) => poses.length > 0)
}

function lookCard({ id, name, swatches = [] }: Named & { readonly swatches?: readonly unknown[] }): LookCard {
  const isColour = (swatch: unknown): swatch is string => typeof swatch === 'string' && COLOUR.test(swatch)
  // Filtering comes before cutting, so a bad entry doesn't use up a place: red, 'url(x)', green,
  // blue, white, black gives red, green, blue and white. An empty name falls back to the id.
  return { id: text(id), name: text(name || id), swatches: swatches.filter(isColour).slice(0, SWATCHES) }
}

function poseCard({ id, name, label }: Named): PoseCard {
  const card = { id: text(id), name: text(name || label || id) }
  // The glyph is chosen from the finished strings, after the name has fallen back to the label or
  // the id.
  return { ...card, glyph: poseGlyph(card.id, card.name) }
}

/**
 * Carries out what the user asks for in the panel, and answers what it shows then.
 * Every id is looked up among what she has. Fails with a message for the user; nothing has changed then.
 */
export async function runAvatarPanel(command: unknown, host: PanelHost): Promise<PanelState> {
  // Even a plain reading of the state is refused until the host is ready.
  if (!host.ready()) throw new Error('Avatar is still loading')
  const { action, op, id, kind, prompt } = record(command)
  switch (action) {
    case 'state':
      return panelState(host)
    case 'look':
      // The action name is worked out before the host is called, so an unknown look throws while
      // nothing has been changed.
      await host.action(lookAction(host, op, text(id)))
      return panelState(host)
    case 'pose':
      await pose(host, op, text(id))
      return panelState(host)
    case 'describe': {
      const answer = await describeIt(host, kind, text(prompt))
      return { ...panelState(host), answer }
    }
    default:
      throw new Error('Unsupported panel action')
  }
}

const LOOK_ACTIONS: ReadonlyMap<unknown, string> = new Map([
  ['another', 'look:another'],
  ['keep', 'look:keep'],
  ['undo', 'look:undo'],
  ['save', 'look:save-mine'],
  ['restore', 'appearance-reset'],
])

/**
 * Operations from the table need no id. The others must find theirs in the matching list, so
 * 'wear' with the id of a saved look is refused.
 */
function lookAction(host: PanelHost, op: unknown, id: string): string {
  const looks = host.looks()
  if (!looks) throw new Error('Looks are not available for this character')
  const plain = LOOK_ACTIONS.get(op)
  if (plain) return plain
  if (op === 'wear' && has(looks.builtins, id)) return `look:wear:${id}`
  if (op === 'wear-mine' && has(looks.mine, id)) return `my-look:wear:${id}`
  if (op === 'remove-mine' && has(looks.mine, id)) return `my-look:remove:${id}`
  throw new Error('Unknown look; read the panel state first')
}

async function pose(host: PanelHost, op: unknown, id: string): Promise<void> {
  // This must come first: it throws for an unknown pose, and the remembered id has to survive a
  // refused command.
  const action = poseAction(host, op, id)
  // Removing a saved pose keeps the remembered library id, and a library request replaces it only
  // once it has succeeded. The other operations forget it before the host acts, so it is gone even
  // if the action then fails.
  if (op !== 'remove-mine' && op !== 'library') asked.delete(host)
  await host.action(action)
  // Set only after the host has finished, so a rejected request never records a pose that was not
  // taken up.
  if (op === 'library') asked.set(host, id)
}

/**
 * Returning to the natural pose or one of her own works without a studio; the remaining operations
 * need one. All failures share one message, including a missing studio.
 */
function poseAction(host: PanelHost, op: unknown, id: string): string {
  const studio = host.poses()
  if (op === 'natural') return 'pose:'
  if (op === 'own' && has(host.catalogue()?.poses, id)) return `pose:${id}`
  if (studio && op === 'release') return 'body-pose:release'
  if (studio && op === 'save') return 'my-pose:save'
  if (op === 'library' && has(studio?.library, id)) return `body-pose:library:${id}`
  if (op === 'apply-mine' && has(studio?.mine, id)) return `my-pose:apply:${id}`
  if (op === 'remove-mine' && has(studio?.mine, id)) return `my-pose:remove:${id}`
  throw new Error('Unknown pose; read the panel state first')
}

async function describeIt(host: PanelHost, kind: unknown, words: string): Promise<PanelState['answer']> {
  if (kind !== 'look' && kind !== 'pose') throw new Error('Describe a look or a pose')
  // Trimming first keeps leading spaces from using up the 300 characters, and a prompt of spaces
  // alone becomes empty and is refused below.
  const prompt = words.trim().slice(0, PROMPT)
  if (!prompt) throw new Error('Describe the look or pose first')
  if (!host.canDescribe?.() || !host.body) {
    throw new Error('Describing is not available for this character')
  }
  // A described pose replaces the library one, so its id is forgotten before the host starts,
  // whatever the outcome.
  if (kind === 'pose') asked.delete(host)
  const { ok, text: said } = await host.body({ action: kind === 'pose' ? 'body-pose' : 'look', prompt })
  // Only a literal true counts as success; a truthy value such as 'yes' gives false. The message
  // is cut to 400 characters.
  return { ok: ok === true, text: text(said).slice(0, ANSWER) }
}

/**
 * An empty id never matches. Otherwise a command without an id would match an entry that lacks
 * one, since both become empty strings.
 */
const has = (list: readonly Named[] | undefined, id: string): boolean =>
  id !== '' && list?.some((entry) => text(entry.id) === id) === true

const text = (value: unknown): string => String(value ?? '')

/**
 * Null or a primitive becomes an empty record, so a malformed command ends as an unsupported
 * action instead of a type error.
 */
const record = (value: unknown): Readonly<Record<string, unknown>> =>
  typeof value === 'object' && value !== null ? (value as Record<string, unknown>) : {}
