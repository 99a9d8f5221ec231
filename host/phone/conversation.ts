import type { PlanKind } from '../../src/body/body-plan'
import { SHOW } from '../../src/body/plan-phrases'
import { type Language, langOf, worded } from '../../src/body/sentence'
import { withoutHesitation } from '../../src/companion/normalize-request'
import { stepLine } from '../../src/companion/step-back'
import type { BodyAnswer } from '../../src/page/body-command'
import type { HandOffAnswer } from '../../src/page/hand-off'
import type { ExpressionName } from '../../src/renderer/face/felt-expressions'
import type { CommandResult } from '../../src/stage/agent-command'
import type { MenuCatalogue } from '../../src/stage/menus'
import { spelledOut } from '../spelling'
import { MOVE_FIRST } from './answers'
import { bodyRequest, maybePicks } from './body-requests'
import type { Caption } from './captions'
import { withChineseNames } from './chinese'
import { inHerWords, shownLine, withoutRepeats } from './her-words'
import { type Before, inContext } from './in-context'
import type { Lines } from './lines'
import { PhoneCall } from './phone-call'
import { asksBack, asksCloser, onlyPose, replyTo, taskOf } from './replies'
import { ReplyVoice } from './reply-voice'
import { severalOrders } from './several-orders'
import type { StageLink } from './stage-link'

const THINKS = 1200 // ms before she answers
/** How long she takes to come close, and to make a face there. */
const COMES = 600 // ms
const MAKES_FACE = 1500 // ms
/** What her page told the phone meanwhile is still on its way when its answer is here. */
const NOTICES_COME = 50 // ms

/** How her menus tell of a pose or a look that has come, or has gone. Her answer tells the same. */
const TOLD_TWICE =
  /(?:Save it to My Poses, or say what to change|Another composes a fresh batch|^Back to how she was|in (?:her|his) wardrobe)\.$/

/** What she is busy with for a reply, by the names of her moods. */
export type Doing = 'think' | 'search' | 'create' | 'talk'

/** The chat with her, and the call that it may turn into. */
export class Conversation {
  private readonly voice: ReplyVoice
  private call: PhoneCall | null = null
  /** The latest reply's stage; null between replies. */
  doing: Doing | null = null
  private stages = 0
  /** What she did last that was asked of her in the chat. */
  private lastDone: PlanKind | null = null
  private before: Omit<Before, 'shows'> = { order: '', answer: '', walked: false }
  /** What her page has done so far, in her words. */
  private told = ''
  /** Of the user's latest line. */
  private lang: Language = 'en'
  /** Ends with the last line that she has begun or is yet to say. */
  private spoken: Promise<void> = Promise.resolve()
  /** Lines of the user's. Each takes the word from her. */
  private turn = 0
  /** Her page gives her answer to the agent, and shows it to the user as well. */
  private answering = ''
  /** The turn of the line that her page is carrying out, and will have an answer to. */
  private obeying: number | null = null
  /** Ends when her page has done the latest of what it was asked for. New clothes would cut a motion short. */
  private obeyedLast: Promise<unknown> = Promise.resolve()
  /** The turn of the latest line that stopped her. */
  private stopped = 0
  /** Ends with the latest show of looks. */
  private show: Promise<void> = Promise.resolve()
  /** Ends with the latest motion that was asked for. */
  private moved: Promise<void> = Promise.resolve()
  private endMove = () => {}

  constructor(
    private readonly stage: StageLink,
    private readonly lines: Lines,
    private readonly name: string,
    private readonly menus: () => MenuCatalogue | null,
    /** Hears that `doing` has changed. */
    private readonly changed: () => void,
  ) {
    this.voice = new ReplyVoice(stage)
  }

  get calling(): boolean {
    return this.call !== null
  }

  /** Her voice may begin only after a tap, and her answer comes later than that. */
  tapped(): void {
    this.voice.wake()
  }

  /** `told` gets the time of the call every second. */
  startCall(told: (time: string) => void): void {
    this.lines.beginCall()
    this.call = new PhoneCall(this.stage, this.lines, told)
    void this.say(`Hi! It’s ${this.name}.`)
  }

  endCall(): void {
    this.interrupt()
    this.call?.end()
    this.call = null
    this.lines.endCall()
  }

  /** The line as far as it is written: a call hears it word by word. */
  writing(line: string): void {
    if (/\s$/.test(line)) this.call?.hearYou(spelledOut(line))
  }

  /** A whole line of the user's. Her page may answer it; otherwise the phone's own agent does. */
  answer(typed: string): Promise<void> {
    const answered = this.answerTo(typed)
    if (SHOW.test(typed)) this.show = answered
    return answered
  }

  private async answerTo(typed: string): Promise<void> {
    const { stage, lines, call, before } = this
    this.interrupt()
    this.endMove() // This line may stop her: then nobody tells that she is through.
    const { turn } = this
    const said = spelledOut(typed)
    this.lang = langOf(said)
    call?.hearYou(said)
    const rowId = call?.endYours()
    if (!rowId) lines.add('yours', typed)
    const { looks, poses } = this.menus()?.studio ?? {}
    const line = inContext(withoutHesitation(said) || said, {
      ...before,
      shows: looks?.previewing || poses?.canSave || false,
    })
    stage.call('feel', line, 'user')
    this.begin(taskOf(line))
    // She shows all of her looks before one can be picked.
    if (maybePicks(line)) await this.show
    const taken = rowId ? await this.handOff(line, rowId) : null
    const orders = severalOrders(line, this.menus())
    if (orders.length === 0 && !taken) await this.carryOut(line, { hasTool: !rowId })
    let speaks = !taken
    for (const order of orders.filter(({ control }) => control !== taken?.control)) {
      await this.moved
      if (turn !== this.turn) return
      if (order.isAhead && speaks) void this.say(worded(this.lang, ...MOVE_FIRST))
      await this.carryOut(order.line, { speaks: speaks && !order.isAhead })
      speaks = false
    }
    if (orders.length > 0) this.before = { ...this.before, order: line }
  }

  /** A motion of hers has come to its end. */
  hasMoved(): void {
    this.endMove()
  }

  /** Has one order carried out by the agent's tools. Unless she speaks, she adds no words of the phone's own. */
  private async carryOut(line: string, { hasTool = true, speaks = true }): Promise<void> {
    const { stage, lines, turn } = this
    const taken = hasTool ? await this.useBodyTool(line) : null
    if (taken) return this.tell(line, taken)
    if (speaks) await new Promise((done) => setTimeout(done, THINKS))
    if (asksBack(line)) return this.stepBack(line)
    const { looks, poses } = this.menus()?.studio ?? {}
    // In a call she moves by what she says, but not in a try-on or a pose that she holds.
    const byWords = !hasTool && !looks?.previewing && !poses?.holding
    const {
      say,
      commands = [],
      face,
      promises,
      rests,
      drops,
    } = replyTo(line, this.name, this.menus(), byWords)
    if (face) {
      // What she says of her pose takes her mouth, and the time to get into it.
      await this.spoken
      if (turn !== this.turn) return
      await this.makeFace(face)
      if (turn !== this.turn) return
    }
    if (speaks) {
      const isOrder = commands.length > 0 || face || promises
      this.before = { ...this.before, order: isOrder ? line : this.before.order, answer: say }
      void this.say(say)
    }
    if (commands.some(({ action }) => action === 'walk')) this.before = { ...this.before, walked: true }
    if (rests) stage.call('letGo')
    if (drops) stage.call('look', 'prop', '')
    try {
      for (const command of commands) {
        // It would end what the user has asked for since.
        if (command.action === 'stop' && turn !== this.turn) continue
        if (command.action === 'stop') this.stopped = turn
        if (command.action === 'motion') await this.obeyedLast
        if (turn < this.stopped) continue
        await stage.call<Promise<CommandResult>>('agentCommand', command)
        if (command.action === 'motion') this.moved = new Promise((done) => (this.endMove = done))
      }
    } catch (error) {
      // What gave way to the user's next line is no trouble.
      if (turn === this.turn) lines.add('note', (error as Error).message)
    }
  }

  /** She comes close for it: from where she stands nobody would see a kiss. She speaks after it, which takes her mouth. */
  private async makeFace(face: ExpressionName): Promise<void> {
    const { stage } = this
    this.do(null) // Thinking has a face of its own.
    const comes = !this.call && !stage.call<boolean>('viewChanged')
    if (comes) {
      stage.call('closeup')
      await new Promise((done) => setTimeout(done, COMES))
    }
    stage.call('express', face)
    await new Promise((done) => setTimeout(done, MAKES_FACE))
    if (comes) stage.call('resetView', false)
  }

  /** What her page has done, in her own words. */
  private tell(line: string, result: BodyAnswer | HandOffAnswer): void {
    const answer = inHerWords(result, this.name, this.lang)
    // After a dance she is where she was.
    const walked = result.control === 'motion-control' && (this.before.walked || asksCloser(line))
    this.before = { order: line, answer, walked }
    void this.say(withoutRepeats(answer, this.told))
    this.told += ` ${answer}`
  }

  /** She says whether she can, so she tries first. */
  private async stepBack(line: string): Promise<void> {
    const walked = this.stage.call<Promise<CommandResult>>('agentCommand', { action: 'walk', walk: 'back' })
    const done = walked?.then(() => true).catch(() => false)
    return this.say(stepLine((await done) ?? false, line))
  }

  /** What a notice tells besides what she is about to say herself. */
  besidesHers(notice: string): string {
    if (notice === this.answering) return ''
    // Her menus speak English. Her own answer tells the same in the user's language.
    if (this.obeying !== null && this.lang === 'zh' && langOf(notice) === 'en') return ''
    return this.obeying !== null && TOLD_TWICE.test(notice) ? '' : withChineseNames(notice)
  }

  /** Hands a line of a call to her page. Null when it isn't hers. */
  private async handOff(line: string, rowId: string): Promise<HandOffAnswer | null> {
    const taken = await this.obeyed<HandOffAnswer>('handOff', { text: line, rowId })
    const menu = this.menus()
    // Her page reads a person's poses: to it, a dog who is to stand like a human just stands.
    if (menu && onlyPose(line, menu)) return null
    if (taken) this.tell(line, taken)
    return taken
  }

  /** Hands a line to the agent's body tool. Null when it asks nothing of her looks or poses. */
  private async useBodyTool(line: string): Promise<BodyAnswer | null> {
    const request = bodyRequest(line, this.menus(), this.lastDone)
    const result = request && (await this.obeyed<BodyAnswer>('bodyCommand', request))
    if (result?.ok) this.lastDone = result.kind
    return result
  }

  /** What her page has done, once all that it tells the phone meanwhile has come. */
  private async obeyed<Result extends BodyAnswer | HandOffAnswer>(member: string, request: unknown) {
    const { turn } = this
    this.obeying = turn
    const asked = this.stage.call<Promise<Result | null>>(member, request)?.catch(() => null)
    this.obeyedLast = Promise.resolve(asked)
    const result = (await asked) ?? null
    if (result) this.answering = shownLine(result)
    await new Promise((done) => setTimeout(done, NOTICES_COME))
    if (this.obeying === turn) this.obeying = null
    return result
  }

  /** She says a line when she is through with those before it, unless the user speaks first. */
  say(text: string): Promise<void> {
    const { turn, spoken } = this
    this.spoken = spoken.then(() => {
      if (turn === this.turn) return this.speak(text, turn)
    })
    return this.spoken
  }

  /** With her captions in time during a call. */
  private async speak(text: string, turn: number): Promise<void> {
    if (!text) return this.do(null)
    const { call } = this
    let caption: Caption | undefined
    const captioned = () => (caption ??= call?.hers())
    if (!call) this.lines.add('hers', text)
    const stage = this.begin('talk')
    const said = await this.voice.say(text, (word) => captioned()?.add(word)).catch(() => false)
    if (!said && turn === this.turn) captioned()?.hear(text)
    if (stage === this.stages) this.do(null)
  }

  private interrupt(): void {
    this.turn++
    this.voice.hush()
  }

  /** Gives the number of the stage, which a later one overtakes. */
  private begin(doing: Doing): number {
    this.do(doing)
    return ++this.stages
  }

  private do(doing: Doing | null): void {
    this.doing = doing
    this.changed()
  }
}
