import { type Language, langOf } from '../../src/body/sentence'
import type { BodyAnswer } from '../../src/page/body-command'
import type { HandOffAnswer } from '../../src/page/hand-off'
import type { MenuCatalogue } from '../../src/stage/menus'
import type { Situation, Thought } from '../agent/agent'
import type { Tool, ToolCall } from '../agent/deeds'
import type { Caption } from './captions'
import { FaceCloseBy } from './face-close-by'
import { inHerWords, lineOf, shownLine, withoutRepeats } from './her-words'
import type { Lines } from './lines'
import { Opening } from './opening'
import { PhoneCall } from './phone-call'
import { ReplyVoice } from './reply-voice'
import type { StageLink } from './stage-link'

const THINKS = 1200 // ms before she answers
/** Nobody in a call is left in silence for longer, ms. By then she mostly knows whether she can do what she is told. */
const PATIENCE = 900
const REMEMBERED = 12 // lines that the next may be about
/** What her page told the phone meanwhile is still on its way when its answer is here. */
const NOTICES_COME = 50 // ms

/** How her menus tell of a pose or a look that has come, or has gone. Her answer tells the same. */
const TOLD_TWICE =
  /(?:Save it to My Poses, or say what to change|Another composes a fresh batch|^Back to how she was)\.$/

/** What the voice model hears of each tool's results. */
const CONTROL: Readonly<Partial<Record<Tool, HandOffAnswer['control']>>> = {
  look: 'look-control',
  pick: 'look-control',
  pose: 'pose-control',
  act: 'pose-control',
  photo: 'photo',
}

/** What she is busy with for a reply, by the names of her moods. */
export type Doing = Thought['task'] | 'talk'

export type Think = (line: string, situation: Situation) => Promise<Thought>

/** The chat with her, and the call that it may turn into. */
export class Conversation {
  readonly voice: ReplyVoice
  private call: PhoneCall | null = null
  /** The latest reply's stage; null between replies. */
  doing: Doing | null = null
  private stages = 0
  /** What the agent made of the latest lines. */
  private thoughts: readonly Thought[] = []
  /** What her page has done so far, in her words. */
  private told = ''
  /** The last of it was a question, and nobody has spoken of anything else since. */
  private asked = false
  /** What she would say to the latest wish of a call as she begins. */
  private opening: Opening | null = null
  /** Ends with the last line that she has begun or is yet to say. */
  private spoken: Promise<void> = Promise.resolve()
  /** Lines of the user's. Each takes the word from her. */
  private turn = 0
  /** Ends when the agent knows what to do with the latest line. */
  private thought: Promise<unknown> = Promise.resolve()
  /** The commands that her page is carrying out. */
  private obeying = 0
  /** What her page answered last. */
  answered = ''
  /** What she was last given to say. */
  private latest = { text: '', turn: 0 }
  /** The turn of the latest line that stopped her. */
  private stopped = 0
  /** Ends when her page has done the latest of what it was asked for. New clothes would cut a motion short. */
  private obeyed: Promise<unknown> = Promise.resolve()
  /** Ends with the latest motion that was asked for. */
  private moved: Promise<void> = Promise.resolve()
  private endMove = () => {}
  private readonly faces: FaceCloseBy

  /** `changed` hears that `doing` has. */
  constructor(
    private readonly stage: StageLink,
    private readonly lines: Lines,
    private readonly name: string,
    private readonly menus: () => MenuCatalogue | null,
    private readonly changed: () => void,
    private readonly think: Think,
    private readonly inWholeWords: (typed: string) => string,
  ) {
    this.voice = new ReplyVoice(stage)
    this.faces = new FaceCloseBy(stage)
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
    if (/\s$/.test(line)) this.call?.hearYou(this.inWholeWords(line))
  }

  /** A whole line of the user's. In a call her page may take it; otherwise the phone's agent does what it asks for. */
  async answer(typed: string): Promise<void> {
    const { stage, lines, call } = this
    this.interrupt()
    this.endMove() // This line may stop her: then nobody tells that she is through.
    const { turn } = this
    const line = this.inWholeWords(typed)
    call?.hearYou(line)
    const rowId = call?.endYours() ?? ''
    if (!rowId) lines.add('yours', typed)
    stage.call('feel', line, 'user')
    this.begin('think')
    const answers = pause(THINKS)
    const { say, announces, deeds, besides, task } = await this.thinkOf(line)
    if (turn === this.turn) this.do(task)
    const isOrder = rowId !== '' && deeds.length > 0
    const opening = new Opening(isOrder ? announces : say, (text) => void this.say(text, turn))
    if (isOrder) this.opening = opening
    // She may find that she can't. What comes of a tool that takes words, she tells when it has come.
    const showsFirst = deeds[0]?.tool === 'face' || deeds[0]?.tool === 'motion'
    if (isOrder && deeds[0].tool !== 'face') opening.sayIn(PATIENCE)
    else if (!isOrder && !opening.isOver && !showsFirst) await answers.then(opening.say)
    const taken = isOrder ? await this.handOff(line, rowId) : null
    if (taken) this.tellTaken(taken, deeds, langOf(line), opening)
    await this.carryOut(taken ? this.leftBy(taken, deeds) : deeds, langOf(line), turn, opening)
    opening.drop()
    if (besides) void this.say(besides, turn)
    if (deeds.length === 0) this.asked = false
  }

  /** A motion of hers has come to its end. */
  hasMoved(): void {
    this.endMove()
  }

  /** A result that her page has her say. */
  comment(commentary: string): void {
    const line = lineOf(commentary, this.name)
    this.asked = QUESTION.test(line)
    // She has done it before the agent knew of it.
    this.opening?.drop()
    void this.say(withoutRepeats(line, this.told))
    this.told += ` ${line}`
  }

  /** Whether a notice tells more than she is about to say herself. */
  besidesHers(notice: string): boolean {
    return notice !== this.answered && !(this.obeying > 0 && TOLD_TWICE.test(notice))
  }

  /** One line after the other, since an order may be about the one before. */
  private thinkOf(line: string): Promise<Thought> {
    const thought = this.thought.then(async () => {
      const { name, thoughts, asked } = this
      const next = await this.think(line, { name, thoughts, menu: this.menus(), asked })
      this.thoughts = [...thoughts, next].slice(-REMEMBERED)
      return next
    })
    this.thought = thought.catch(() => {})
    return thought
  }

  /** What is still to be done once her page has taken a line: it may have heard one wish of several. */
  private leftBy({ control, text }: HandOffAnswer, deeds: readonly ToolCall[]): readonly ToolCall[] {
    const done = deeds.find(({ tool }) => controlOf(tool) === control)
    const isMet = !text.startsWith('Not done')
    if (done?.tool === 'motion' && isMet) {
      // Her page lines up only the motions that the agent asks for.
      this.waitForMove()
      this.obeyed = this.moved
    }
    // "Undo that" was one wish, however the agent has heard it.
    if (deeds.length === 1 && isMet) return []
    // To stop her now would end what she has just begun, a pose above all.
    const isBegun = (tool: Tool) => controlOf(tool) === control || control === 'pose-control'
    return deeds.filter((deed) => deed !== done && !(isBegun(deed.tool) && /^(?:stop|rest)$/.test(deed.tool)))
  }

  private waitForMove(): void {
    this.moved = new Promise((done) => (this.endMove = done))
  }

  /** She says her opening when the first of them shows. */
  private async carryOut(
    deeds: readonly ToolCall[],
    lang: Language,
    turn: number,
    opening: Opening,
  ): Promise<void> {
    try {
      for (const deed of deeds) {
        const { tool, member, args, tells } = deed
        // It would end what the user has asked for since.
        if (tool === 'stop' && turn !== this.turn) continue
        if (tool === 'stop') this.stopped = turn
        // A pick waits for the whole show.
        await (tool === 'motion' || tool === 'pick' ? this.obeyed : this.moved)
        if (turn < this.stopped) return
        this.faces.before(deed)
        if (tool === 'face') await this.makeFace(deed)
        else if (tells) {
          const result = await this.obey<BodyAnswer>(member, args[0])
          if (!result.ok) this.refused(deed)
          opening.drop()
          this.tell(result, lang)
        } else await this.stage.call<Promise<unknown>>(member, ...args)
        if (tool === 'motion') this.waitForMove()
        opening.say()
      }
    } catch (error) {
      // What gave way to the user's next line is no trouble.
      if (turn !== this.turn) return
      const text = `Not done: ${(error as Error).message}`
      void this.say(inHerWords({ control: 'motion-control', text }, this.name, lang), turn)
    }
  }

  /** The next line may be about what she couldn't do: "then the other one". */
  private refused(deed: ToolCall): void {
    const marked = { ...deed, isRefused: true } as const
    this.thoughts = this.thoughts.map((thought) => ({
      ...thought,
      deeds: thought.deeds.map((one) => (one === deed ? marked : one)),
    }))
  }

  private async makeFace(deed: ToolCall): Promise<void> {
    await this.spoken // Her words take her mouth.
    this.do(null) // Thinking has a face of its own.
    await this.faces.make(deed, !this.call)
  }

  /** Hands a line of a call to her page. Null when it isn't hers. */
  private handOff(line: string, rowId: string): Promise<HandOffAnswer | null> {
    return this.obey<HandOffAnswer | null>('handOff', { text: line, rowId }).catch(() => null)
  }

  /** What her page has done, once all that it tells the phone meanwhile has come. */
  private async obey<Result extends BodyAnswer | HandOffAnswer | null>(
    member: string,
    request: unknown,
  ): Promise<Result> {
    const asked = this.stage.call<Promise<Result>>(member, request)
    if (!asked) throw new Error('She isn’t there yet.')
    this.obeying++
    this.obeyed = asked.catch(() => {})
    try {
      const result = await asked
      this.answered = result ? shownLine(result) : ''
      await pause(NOTICES_COME)
      return result
    } finally {
      this.obeying--
    }
  }

  /** What has come of a line that her page has taken. */
  private tellTaken(
    taken: HandOffAnswer,
    [deed]: readonly ToolCall[],
    lang: Language,
    opening: Opening,
  ): void {
    const isSeen = taken.control === 'motion-control' && !taken.text.startsWith('Not done')
    // Of a move there is nothing to tell but what she was going to say.
    if (isSeen && controlOf(deed.tool) === taken.control) opening.say()
    else {
      opening.drop()
      this.tell(taken, lang)
    }
  }

  /** What her page has done, in her own words. */
  private tell(result: BodyAnswer | HandOffAnswer, lang: Language): void {
    const answer = inHerWords(result, this.name, lang)
    if (!answer) return
    this.asked = QUESTION.test(answer)
    void this.say(withoutRepeats(answer, this.told))
    this.told += ` ${answer}`
  }

  /** She says a line when she is through with those before it, unless the user speaks first. */
  say(text: string, turn = this.turn): Promise<void> {
    // What she hasn't got, her page and the agent may both have heard.
    if (text && text === this.latest.text && turn === this.latest.turn) return this.spoken
    this.latest = { text, turn }
    this.spoken = this.spoken.then(() => {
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
    if (!call) {
      this.lines.add('hers', text)
      const places = placesIn(text)
      if (places) this.lines.offer(places, (place) => void this.answer(place))
    }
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

const QUESTION = /[?？]$/
const PLACES = /the (?:first|second|third)|第[一二三]套/g

/** The places of several looks that a line of hers asks to choose from. Null for any other line. */
export const placesIn = (line: string): readonly string[] | null =>
  QUESTION.test(line) ? line.match(PLACES) : null

const pause = (ms: number): Promise<void> => new Promise((done) => setTimeout(done, ms))

const controlOf = (tool: Tool): HandOffAnswer['control'] => CONTROL[tool] ?? 'motion-control'
