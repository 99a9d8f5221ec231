import type { Avatar3DMotion, MotionAction } from '../motion/avatar3d-motion'

interface Plan {
  /** Where several stand together, it is the first of them that she has. */
  readonly clips: readonly (string | readonly string[])[]
  /** A pose of hers that says it for as long as the mood lasts. Who has it needs no clips. */
  readonly pose?: string
  /** The felt expression that she wears meanwhile. */
  readonly face?: string
  /** Keep choosing from the clips, one after another. Otherwise one of them plays once. */
  readonly loop?: boolean
  /** The breather after each clip, ms. */
  readonly gap?: number
  /** How long she takes it in before the first clip, ms. Who feels something by then stays with the user: the first is left out. */
  readonly takesIn?: number
  /** A feeling strong enough to take her out of a pose that was chosen for her. */
  readonly strong?: boolean
}

export type MoodName = 'idle' | 'think' | 'search' | 'create' | 'talk' | 'happy' | 'sad' | 'listen'

/** What she does while the app runs a reply. A clip she lacks is skipped. */
export const MOODS: Readonly<Record<MoodName, Plan>> = Object.freeze({
  idle: { clips: [] },
  think: {
    clips: ['short-breathe-and-look-around', 'listening-gesture'],
    loop: true,
    gap: 1400,
    takesIn: 600,
  },
  search: { clips: ['penguin-walk', 'listening-gesture'], loop: true, gap: 900 },
  create: { clips: ['talk-with-hands-open', 'listening-gesture'], loop: true, gap: 1200 },
  talk: {
    // Who has the second of these takes her right hand behind her back in the third: only the user may ask for that.
    clips: ['talk-with-hands-open', ['stand-and-chat', 'talk-with-right-hand-open']],
    loop: true,
    gap: 1800,
  },
  happy: { clips: ['happy-jump-female', 'victory-fist-pump', 'cheer-with-one-hand-up'], strong: true },
  sad: { clips: ['shrug', 'confused-scratch'], strong: true, pose: 'downcast', face: 'sad' },
  listen: { clips: ['listening-gesture'] },
})

/** How she tells bad news, or answers it: every gesture would be one too many. */
const GRAVELY: Plan = Object.freeze({ clips: [], pose: 'downcast', face: 'concern' })

/** The small things a resting character does on her own. */
export const AMBIENT = Object.freeze([
  'short-breathe-and-look-around',
  'listening-gesture',
  'shake-off',
  'nod-yes',
  'slow-blink',
  'groom',
  'arch-stretch',
])

const AMBIENT_EVERY = [16_000, 28_000] as const // ms
const NAP = 'nap'
const NAP_AFTER = 45_000 // ms left alone

/** A voice below this level is silence, 0..1. */
export const SILENT = 0.02

/** The clip player, as far as moods and tricks need it. */
export type Player = Pick<
  Avatar3DMotion,
  'clips' | 'active' | 'pending' | 'lastFinished' | 'elapsed' | 'play' | 'stop'
>

/** What the app hears of her moods, and what comes with each. */
export interface MoodMessages {
  warning: { readonly message: string }
  /** A trick played to its end. */
  finished: { readonly id: string }
  napping: Record<never, never>
  awake: Record<never, never>
}

export interface MoodHost {
  now(): number
  random(): number
  player(): Player | null
  /** The voice level, 0..1; 1 while she has more to say. */
  voice(): number
  /** Her talking gestures move her, so the "talk" mood needs no clips. */
  gestures(): boolean
  /** She stands as she does by herself, and not in a pose that somebody chose for her, sitting or standing. */
  atEase(): boolean
  /** A feeling is on her face. */
  feels(): boolean
  /** She has asked which of several the user likes, and waits for the answer. */
  awaits(): boolean
  /** What she feels is sad. */
  grieves(): boolean
  /** Takes a pose of hers until she is told null, unless one was chosen for her. False when she has none of that name. */
  stand(pose: string | null): boolean
  /** She sits, kneels or lies. Nothing but a trick or a nap is worth getting up for. */
  sits?(): boolean
  /** She is on her way down. A clip waits, or she would turn round halfway. */
  sitsDown?(): boolean
  /** A clip takes her over, also out of a pose that she was held in. */
  takeOver(): void
  post<Type extends keyof MoodMessages>(type: Type, fields: MoodMessages[Type]): void
  /** Asks for a frame at the governed rate. */
  schedule(): void
  /** Asks for a frame that is drawn at once. */
  repaint(): void
  /** A clip has begun: its opening must be seen, even when the loop slept. */
  started(): void
}

type Reason = 'trick' | 'mood' | 'nap' | 'wakes' | 'ambient'

/** A clip the page asked for. Compared by identity: the same clip may be asked for twice. */
interface Playing {
  readonly id: string
  readonly reason: Reason
  /** Set once the player has begun it. */
  action: MotionAction | null
}

/** A clip that waits for the next frame. One that `stays` is left out where she would have to get up for it. */
interface Trick {
  readonly id: string
  readonly loop: boolean
  readonly stays: boolean
}

interface Opening extends Pick<Trick, 'loop' | 'stays'> {
  /** Where in the clip she begins, seconds. */
  readonly offset?: number
}

/** Chooses the clips that move her: tricks first, then her mood, naps and the small things in between. */
export class MoodDirector {
  mood: MoodName = 'idle'
  private index = 0
  private next = 0
  private played = false
  /** How her mood shows; in a sad moment she talks otherwise. */
  private plan: Plan = MOODS.idle
  /** She is in the pose of her mood. */
  private stands = false
  /** Her replies so far: each begins with another gesture than the one before. */
  private replies = 0
  private lastAmbient = ''
  private trick: Trick | null = null
  /** Tells which clip follows the trick under way, if any. */
  private following: (() => string | null) | null = null
  private playing: Playing | null = null
  private ambientAt = Number.POSITIVE_INFINITY
  private napsAllowed = true
  private napAfter = NAP_AFTER
  private napping = false
  private activeAt: number

  constructor(private readonly host: MoodHost) {
    this.activeAt = host.now()
  }

  /** What she wears on her face whenever no other feeling shows, by its name among the expressions; null is nothing. */
  get face(): string | null {
    return this.plan.face ?? null
  }

  /** She has arrived: the first ambient moment is planned, and nobody has left her alone yet. */
  begin(): void {
    this.touch()
    this.planAmbient(this.host.now())
  }

  /** Something happened to her: the nap clock starts over, and a nap ends. */
  stir(): void {
    this.touch()
    if (this.playing?.reason === 'nap') this.wake()
  }

  /** The nap clock starts over; a nap goes on. */
  touch(): void {
    this.activeAt = this.host.now()
  }

  setMood(name: string): void {
    if (!isMood(name) || name === this.mood) return
    this.stir()
    // A new mood interrupts the old one's clip, never a trick. Nor does anybody answer half asleep.
    if (this.playing && !['trick', 'wakes'].includes(this.playing.reason)) this.halt()
    if (this.stands) this.host.stand(null)
    this.stands = false
    this.mood = name
    this.plan = name === 'talk' && !this.host.gestures() && this.host.grieves() ? GRAVELY : MOODS[name]
    this.index = name === 'talk' ? this.replies++ : 0
    this.played = false
    this.next = this.host.now() + (this.plan.takesIn ?? 0)
    this.planAmbient(this.host.now())
    // She turns to the user, or away: at rest the next frame is long in coming.
    this.host.repaint()
  }

  /** `after` is how long she is left alone before a nap, ms; anything but a positive number keeps it. */
  naps(allowed: boolean, after?: unknown): void {
    this.napsAllowed = allowed
    if (typeof after === 'number' && after > 0) this.napAfter = after
    if (allowed) this.touch()
    else this.stir()
    this.host.schedule()
  }

  /**
   * Makes a clip the next thing she does. It starts with the next frame. False when she has no such clip. A clip that
   * `stays` only shows a mood: she doesn't get up for it.
   */
  playClip(id: string, loop = false, stays = false): boolean {
    if (!this.host.player()?.clips.has(id)) return false
    this.stir()
    this.halt()
    this.trick = { id, loop, stays }
    this.host.repaint()
    return true
  }

  /**
   * Has another trick follow the one under way before she goes back to where she was: from the floor she got up for each.
   * `next` is asked at its end, and gives null when nobody wants one any more.
   */
  goOn(next: () => string | null): void {
    this.following = next
  }

  /** Drops a waiting trick and stops what plays. `immediate` leaves her in the pose she is in. */
  stopClip({ immediate = false }: { immediate?: boolean } = {}): void {
    this.trick = null
    this.halt(immediate)
    this.host.schedule()
  }

  /** The clip waits to start or plays as a trick. */
  isTrick(id: string): boolean {
    return this.trick?.id === id || (this.playing?.reason === 'trick' && this.playing.id === id)
  }

  /** Runs once in every frame, after the clip player. Under reduced motion nothing starts and a trick waits. */
  direct(now: number, reduce: boolean): void {
    const player = this.host.player()
    if (!player) return
    const goesOn = this.playing !== null && !isBusy(player) && this.ended(player, now)
    // Her words need her arms, whether or not the app tells that she talks.
    if (this.playing?.reason === 'ambient' && this.host.gestures() && this.host.voice() >= SILENT) this.halt()
    if (reduce || (!goesOn && this.host.sitsDown?.())) return
    const { trick } = this
    if (trick && !isLanding(player)) {
      this.trick = null
      this.start(player, trick.id, 'trick', trick)
      return
    }
    if (isBusy(player)) return
    if (this.startMood(player, now) || this.mood !== 'idle') return
    if (!this.startNap(player, now)) this.startAmbient(player, now)
  }

  private startMood(player: Player, now: number): boolean {
    const { plan } = this
    if (this.stands) return false
    if (plan.pose && !this.played && this.host.stand(plan.pose)) {
      this.stands = true
      return true
    }
    const still = !plan.strong && !this.host.atEase()
    const gestures = this.mood === 'talk' && this.host.gestures()
    const clips = still || gestures ? [] : installed(player, plan.clips)
    if (clips.length === 0 || now < this.next || (this.played && !plan.loop)) return false
    // "My dog died", and he looked out of the window.
    if (plan.takesIn && !this.played && this.host.feels()) this.index++
    const id = plan.loop ? clips[this.index++ % clips.length] : this.pick(clips)
    this.played = true
    this.start(player, id, 'mood')
    return true
  }

  private startNap(player: Player, now: number): boolean {
    if (this.host.voice() >= SILENT || this.host.awaits()) this.touch()
    const tired = this.napsAllowed && now - this.activeAt >= this.napAfter
    if (!tired || !player.clips.has(NAP)) return false
    this.touch()
    this.start(player, NAP, 'nap')
    return true
  }

  private startAmbient(player: Player, now: number): void {
    if (now < this.ambientAt) return
    this.planAmbient(now)
    const others = installed(player, AMBIENT).filter((id) => id !== this.lastAmbient)
    const clips = others.length > 0 ? others : installed(player, AMBIENT)
    // Nobody gets up from a chair to look around, or stops laughing for it. A nap is worth it.
    const free = this.host.atEase() && !this.host.feels() && this.host.voice() < SILENT
    if (!free || clips.length === 0) return
    this.lastAmbient = this.pick(clips)
    this.start(player, this.lastAmbient, 'ambient')
  }

  /** She comes to as she does by herself: her eyes first, then her head, and up when she has stretched. */
  private wake(): void {
    const player = this.host.player()
    const { from, to } = player?.clips.get(NAP)?.sleeps ?? {}
    const seconds = player?.elapsed(this.host.now()) ?? 0
    if (!player?.active || from === undefined || to === undefined || seconds < from) {
      this.halt()
      return
    }
    this.forget()
    // Past that she is waking up already.
    if (seconds < to) void this.start(player, NAP, 'wakes', { loop: false, stays: false, offset: to })
  }

  private async start(
    player: Player,
    id: string,
    reason: Reason,
    { loop, stays, offset = 0 }: Opening = { loop: false, stays: reason !== 'nap' },
  ): Promise<void> {
    const playing: Playing = { id, reason, action: null }
    this.playing = playing
    const sits = this.host.sits?.() === true
    let problem = sits && stays ? '' : `${id} didn't start`
    if (!sits) this.host.takeOver()
    try {
      const seated = sits && { stays, takesOver: () => this.host.takeOver() }
      const started = await player.play(id, { loop, offset, ...seated })
      // Replaced or stopped while its file was loading: nobody waits for it any more.
      if (this.playing !== playing) return
      if (started) {
        playing.action = player.active
        if (reason === 'nap') this.fallAsleep()
        this.host.started()
        return
      }
    } catch (error) {
      problem = `${id}: ${error instanceof Error ? error.message : String(error)}`
    }
    if (this.playing === playing) this.forget()
    if (problem) this.host.post('warning', { message: problem })
  }

  /** The player has neither a clip nor one on its way: what the page started is over. True when another follows. */
  private ended(player: Player, now: number): boolean {
    const { playing, following } = this
    if (!playing) return false
    const whole = playing.action !== null && player.lastFinished === playing.action
    if (playing.reason === 'trick' && whole) this.host.post('finished', { id: playing.id })
    if (playing.reason === 'nap') this.activeAt = now
    this.forget()
    const id = playing.reason === 'trick' && whole && !this.trick ? following?.() : null
    if (id) this.trick = { id, loop: false, stays: false }
    return id != null
  }

  private halt(immediate = false): void {
    const player = this.host.player()
    if (player && isBusy(player)) player.stop({ now: this.host.now(), immediate })
    this.forget()
  }

  /** Nothing plays any more. Whatever ended a nap, the app hears that she is awake. */
  private forget(): void {
    // Whoever has waited for her to wake up waits no longer.
    if (this.playing && this.playing.reason !== 'wakes') this.next = this.host.now() + (this.plan.gap ?? 0)
    this.playing = null
    this.following = null
    if (!this.napping) return
    this.napping = false
    // What came due while she slept is no reason to jump up.
    this.planAmbient(this.host.now())
    this.host.post('awake', {})
  }

  private fallAsleep(): void {
    this.napping = true
    this.host.post('napping', {})
  }

  private planAmbient(now: number): void {
    const [least, most] = AMBIENT_EVERY
    this.ambientAt = now + least + (most - least) * this.host.random()
  }

  private pick(clips: readonly string[]): string {
    return clips[Math.floor(this.host.random() * clips.length)]
  }
}

function isMood(name: string): name is MoodName {
  return Object.hasOwn(MOODS, name)
}

function isBusy(player: Player): boolean {
  return player.active !== null || player.pending !== null
}

/**
 * Whether the clip that a trick has stopped still plays on to her next step. Her talking clip begins anew as soon as
 * nothing else moves her, loading or playing: a trick that waited for that would wait until she has said all.
 */
const isLanding = ({ active }: Player): boolean => active !== null && !active.talk

function installed(player: Player, clips: Plan['clips']): readonly string[] {
  return clips.flatMap((choice) => [choice].flat().find((id) => player.clips.has(id)) ?? [])
}
