import type { ToolCall } from '../agent/deeds'
import type { StageLink } from './stage-link'

/** How long she takes to come close, and to make a face there. */
const COMES = 600 // ms
const MAKES = 1500 // ms
/** So long she stays close with a face that was made, ms: who waits for her answer looks at her after it. */
const STAYS = 5000

/** The faces that she makes for the user: from where she stands nobody would see a kiss. */
export class FaceCloseBy {
  /** The face that she has come close for. */
  private shown: ToolCall | null = null

  constructor(private readonly stage: StageLink) {}

  /** Done when it can be seen. `mayCome` is false where the view isn't hers to change. */
  async make(face: ToolCall, mayCome: boolean): Promise<void> {
    const { stage } = this
    const [, , isKept] = face.args
    if (mayCome && !this.shown && !stage.call<boolean>('viewChanged')) {
      stage.call('closeup')
      this.shown = face
      await pause(COMES)
    }
    if (this.shown) this.shown = face
    stage.call(face.member, ...face.args)
    await pause(MAKES)
    if (!isKept) void pause(STAYS).then(() => this.shown === face && this.leave())
  }

  /** She does something else, of which more than her face is to be seen. Who has her come closer has the view from then on. */
  before({ tool, isClose }: ToolCall): void {
    if (tool === 'closer') this.shown = null
    else if (tool !== 'face' && !isClose) this.leave()
  }

  private leave(): void {
    if (this.shown) this.stage.call('resetView', false)
    this.shown = null
  }
}

const pause = (ms: number): Promise<void> => new Promise((done) => setTimeout(done, ms))
