import type { Avatar3D } from '../../renderer/avatar3d'
import { measured } from '../../renderer/kept-measures'
import type { Frames } from '../../skeleton/frames'
import type { Side } from '../../skeleton/sides'
import { clearRestingHands, headBallOf } from './clear-resting-hands'
import { type RestHost, restConfig } from './rest-config'
import { type RestConfig, type RestStanceReport, restStance } from './resting-stance'

type Host = RestHost & Pick<Avatar3D, 'headReferencePoint' | 'headRadius'>

/** Keeps her arms beside her as she stands: clear of her hips and of what she wears, and no farther out. */
export class RestingArms {
  /** What was found for either arm. Empty where she couldn't be measured. */
  report: Readonly<Partial<Record<Side, RestStanceReport>>> = {}
  private config: RestConfig | null = null
  private natural: Frames | null = null
  private resting: Frames = []

  constructor(private readonly avatar: Host) {}

  /** Natural with its arms at rest. The same list until she wears something else. */
  restingStance(natural: Frames): Frames {
    const config = restConfig(this.avatar)
    // Until she has been placed nobody knows how large she is.
    if (!config && !this.avatar.headRadius) return natural
    if (config === this.config && natural === this.natural) return this.resting
    this.config = config
    this.natural = natural
    this.report = {}
    try {
      this.resting = Object.freeze(this.rest(natural, config))
    } catch (error) {
      console.warn('3D hands: resting arms', error instanceof Error ? error.message : error)
      this.resting = natural
    }
    return this.resting
  }

  private rest(natural: Frames, config: RestConfig | null): Frames {
    const { bones, avatar } = this.avatar.options!
    if (!config) return clearRestingHands(bones, natural, headBallOf(this.avatar))
    const { frames, report } = restStance(bones, natural, config, (side, find) =>
      measured(avatar.model!, `arm ${side}`, find),
    )
    this.report = report
    return frames
  }
}
