import type { MotionAction } from '../motion/avatar3d-motion'
import type { MenuCatalogue } from './menus'
import type { Player } from './moods'

/** One tool call of the chat's agent, as the app hands it over. Only catalogue ids and plain words reach her. */
export interface AvatarCommand {
  readonly action?: string
  /** For "motion", "pose" and "expression": the id the menu catalogue lists. */
  readonly id?: string
  /** For "motion": exactly true keeps the clip going until she is stopped. */
  readonly loop?: boolean
  /** Present on an agent's own calls, absent on picks from the app's controls. */
  readonly commandKey?: string
  /** For "look", "body-pose" and "photo": what is asked, in words. */
  readonly prompt?: string
  /** For "move": "left", "right" or "center". */
  readonly position?: string
  /** For "walk": "closer", "back", "walk-around" or "run-around". */
  readonly walk?: string
}

/** What a command came to, as the app hands it back to the agent. */
export type CommandResult = Readonly<Record<string, unknown>>

/** The page as the agent's commands see it. What can't be done fails with a message for the user. */
export interface AgentHost {
  /** The character has loaded. */
  readonly ready: boolean
  catalogue(): MenuCatalogue | null
  readonly motion: Player | null
  readonly queue: MotionQueue
  /** In a call her own reply may have begun a motion for the words that brought the agent to it: it isn't played again. */
  isBegun?(motion: string): boolean
  /** "stay", or "motion:", "loop:", "pose:" or "appearance:expression:" and an id. Done once it shows. */
  action(action: string): Promise<void>
  readonly body:
    | ((request: { readonly action: string; readonly prompt: string }) => Promise<CommandResult>)
    | null
  move(position: string): Promise<void>
  /** False when she can't walk so. */
  walk(walk: string): boolean
}

const PROMPT = 300 // characters
const POSITIONS: readonly unknown[] = ['left', 'right', 'center']
const WALKS: readonly unknown[] = ['closer', 'back', 'walk-around', 'run-around']

const CHOICES = Object.freeze({
  motion: { list: 'clips', prefix: 'motion:' },
  pose: { list: 'poses', prefix: 'pose:' },
  expression: { list: 'expressions', prefix: 'appearance:expression:' },
} as const)

/** Checks a command against what she has and carries it out. Fails with a message for the agent and the user. */
export async function runAvatarCommand(command: AvatarCommand, host: AgentHost): Promise<CommandResult> {
  if (!host.ready) throw new Error('Avatar is still loading')
  switch (command.action) {
    case 'state':
      return describe(host.catalogue())
    case 'motion':
    case 'pose':
    case 'expression':
      return perform(command.action, command, host)
    case 'look':
    case 'body-pose':
    case 'photo':
      return askBody(command.action, command.prompt, host)
    case 'stop':
      host.queue.drop()
      await host.action('stay')
      return { stopped: true }
    case 'move':
      return move(command.position, host)
    case 'walk':
      return walk(command.walk, host)
    default:
      throw new Error('Unsupported Avatar action')
  }
}

function describe(catalogue: MenuCatalogue | null): CommandResult {
  const { clips = [], poses = [], expressions = [] } = catalogue ?? {}
  return { ready: true, motions: clips, poses, expressions }
}

async function perform(
  action: keyof typeof CHOICES,
  { id, loop, commandKey }: AvatarCommand,
  host: AgentHost,
): Promise<CommandResult> {
  const { list, prefix } = CHOICES[action]
  const known = typeof id === 'string' && host.catalogue()?.[list].some((entry) => entry.id === id)
  if (!known) throw new Error('Unknown or uninstalled Avatar action; read avatar_state first')
  const looped = action === 'motion' && loop === true
  if (action === 'motion' && !looped && commandKey) {
    return host.queue.play(id, host.isBegun?.(id) ? { ...host, action: async () => {} } : host)
  }
  await host.action(`${looped ? 'loop:' : prefix}${id}`)
  return { started: true, action, id }
}

async function askBody(action: string, prompt: unknown, host: AgentHost): Promise<CommandResult> {
  if (!host.body) throw new Error('Unsupported Avatar action')
  const words = typeof prompt === 'string' ? prompt : ''
  if (action !== 'photo' && words.trim() === '') throw new Error('Describe the look or pose in prompt')
  return host.body({ action, prompt: words.slice(0, PROMPT) })
}

async function move(position: string | undefined, host: AgentHost): Promise<CommandResult> {
  if (!position || !POSITIONS.includes(position)) throw new Error('Unknown screen position')
  await host.move(position)
  return { moved: true, position }
}

function walk(way: string | undefined, host: AgentHost): CommandResult {
  if (!way || !WALKS.includes(way)) throw new Error('Unknown walk')
  if (!host.walk(way)) throw new Error('The Avatar cannot walk right now')
  return { started: true, action: 'walk', walk: way }
}

export interface MotionQueue {
  /** Plays a clip, or queues it behind the ones asked just before it. */
  play(id: string, host: QueueHost): Promise<CommandResult>
  /** Forgets what waits. */
  drop(): void
}

type QueueHost = Pick<AgentHost, 'action' | 'motion'>

export interface QueueSettings {
  readonly now: () => number
  readonly sleep: (ms: number) => Promise<void>
  /** A motion asked this soon after the one before waits for it, ms. */
  readonly burstMs?: number
  readonly pollMs?: number
  /** How many may wait. */
  readonly depth?: number
}

/** Motions that follow each other. One that doesn't play to its end breaks the chain for all behind it. */
interface Chain {
  /** Whether the latest of them played to its end. */
  tail: Promise<boolean>
  waiting: number
  latest: string
  broken: boolean
}

const OVERTIME = 3000 // ms past a clip's length until the page must have stopped drawing her
const SLOWEST = 0.25 // playback rate

/** Lets an agent's motions that are asked in one burst play one after another instead of cutting each other off. */
export function createMotionQueue({
  now,
  sleep,
  burstMs = 1500,
  pollMs = 100,
  depth = 4,
}: QueueSettings): MotionQueue {
  let chain: Chain | null = null
  let askedAt = Number.NEGATIVE_INFINITY

  /** Adds a link that answers whether its motion played to its end. A failure anywhere breaks the chain. */
  function link(to: Chain, motion: Promise<boolean>): void {
    to.tail = motion
      .catch(() => false)
      .then((whole) => {
        to.broken ||= !whole
        return whole
      })
  }

  async function queued(to: Chain, before: Promise<boolean>, id: string, host: QueueHost): Promise<boolean> {
    const whole = await before
    to.waiting--
    if (!whole || to !== chain) return false
    await host.action(`motion:${id}`)
    return playedWhole(id, host)
  }

  async function playedWhole(id: string, { motion }: QueueHost): Promise<boolean> {
    const action = motion?.active
    if (!motion || action?.id !== id) return false
    const begun = now()
    while (motion.active === action) {
      // Its own clock waits while she gets up for it.
      if (now() > Math.max(begun, action.clockAt || 0) + length(action) + OVERTIME) return false
      await sleep(pollMs)
    }
    return motion.lastFinished === action
  }

  return {
    async play(id, host) {
      const joined = chain && !chain.broken && now() - askedAt < burstMs ? chain : null
      if (joined && joined.waiting >= depth) throw new Error('Too many motions at once; ask for fewer')
      askedAt = now()
      if (joined) {
        const after = joined.latest
        joined.waiting++
        joined.latest = id
        link(joined, queued(joined, joined.tail, id, host))
        return { queued: true, action: 'motion', id, after }
      }
      const begun = host.action(`motion:${id}`)
      chain = { tail: Promise.resolve(true), waiting: 0, latest: id, broken: false }
      link(
        chain,
        begun.then(() => playedWhole(id, host)),
      )
      await begun
      return { started: true, action: 'motion', id }
    },
    drop() {
      chain = null
    },
  }
}

function length({ clip, rate }: MotionAction): number {
  return (1000 * (clip.frames.length - 1)) / clip.fps / Math.max(SLOWEST, rate)
}
