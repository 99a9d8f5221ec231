import { turnsFromHer } from '../body/let-go'
import type { FaceMood } from '../renderer/face/felt-expressions'
import type { AvatarTalk } from '../talk/avatar-talk'
import { previewWaits } from '../talk/talk-motions'
import { SOUND } from '../talk/voice-times'
import type { Page } from './page'

/** Moods in which a reply of hers is on its way. */
const REPLYING: readonly string[] = ['think', 'search', 'create', 'talk']

/** Her hands are on their way to her first word this long before it is heard, ms. */
const SETS_OUT = 200
/** Silent frames for this long, and the talking clips are fetched before she needs them, ms. */
const PREFETCH_AFTER = 4000

/** Her body in a conversation, once in every frame: turns, talking gestures and what gives way to them. */
export class TalkStep {
  private conversing = false
  private silentSince: number | null = null

  constructor(private readonly page: Page) {}

  run(now: number, speaking: boolean, felt: FaceMood): void {
    const { page } = this
    const { avatar, call, moods, turnBreaks } = page
    if (turnBreaks) {
      const reply = call.working || REPLYING.includes(moods.mood)
      turnBreaks.tick(now, { call: call.on, her: speaking, user: false, reply })
      avatar?.options?.hold('playTransitions', turnBreaks.holding)
    }
    const talk = avatar?.talkLayer
    if (!talk) return
    this.followTurns(talk, now)
    this.prefetch(talk, now, speaking)
    const { mode, style, motions } = page.talk
    talk.setMode(mode)
    talk.setStyle(style)
    talk.setMotions(motions)
    talk.setAllowed(true)
    const wait = speaking ? 0 : page.voice.untilHeard(now)
    if (wait < SETS_OUT) talk.voice(now / 1000, page.voice.queued(now + wait + SOUND * 1000))
    this.readWords()
    this.playPreview(now, speaking)
    this.leavePose(talk, now)
    talk.setTone(toneOf(felt))
    talk.sorrow = felt.sad
  }

  /** She talks from her natural stance, and takes her own up again afterwards. */
  private followTurns(talk: AvatarTalk, now: number): void {
    const holding = this.page.turnBreaks?.holding ?? false
    if (holding === this.conversing) return
    this.conversing = holding
    try {
      if (holding) talk.enterNatural(now)
      else talk.leaveNatural(now)
    } catch {
      // She talks from where she stands.
    }
  }

  private prefetch(talk: AvatarTalk, now: number, speaking: boolean): void {
    if (talk.prefetched || speaking) return
    this.silentSince ??= now
    if (now - this.silentSince > PREFETCH_AFTER) talk.prefetch()
  }

  private readWords(): void {
    try {
      this.page.call.herSpeech?.tick()
      this.page.talkFeed?.tick()
    } catch {
      // Her gestures may miss a word.
    }
  }

  private playPreview(now: number, speaking: boolean): void {
    const { previews, call, studios, moods, spokeAt } = this.page
    if (studios.bodyHeld()) return
    const waits = previewWaits({ call: call.on, speaking, quietFor: now - spokeAt })
    const motion = previews.take(now, waits)
    if (motion) moods.playClip(motion)
  }

  /** A pose that was made for her in an earlier turn gives way as she begins to talk of something else. */
  private leavePose(talk: AvatarTalk, now: number): void {
    const { avatar, call, studios } = this.page
    const isAsked = studios.poses?.state.busy === true || studios.route?.turns.about(call.turn) === true
    const body = isAsked || !call.exchange.pieces.some(({ text }) => turnsFromHer(text))
    const leave = talk.poseToLeave(now, { turn: call.saidTurn, body })
    if (!leave) return
    if (leave === 'automatic') {
      try {
        avatar?.poseDirector?.clear(now)
        return
      } catch {
        // There is no way back: she lets go at once.
      }
    }
    // The studio lets go too, or the menus would offer to keep a pose that is gone.
    studios.releasePoseControl()
  }
}

function toneOf({ anger, smile, surprise }: FaceMood): 'angry' | 'excited' | 'calm' {
  if (anger > 0.3) return 'angry'
  return smile > 0.6 || surprise > 0.45 ? 'excited' : 'calm'
}
