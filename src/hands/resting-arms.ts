import type { Frames } from '../options/frames'
import type { Avatar3D } from '../renderer/avatar3d'
import type { Side } from '../renderer/rig/sides'
import { restConfig } from './rest-config'
import { type ArmReport, type RestConfig, restStance } from './resting-stance'

/** Keeps her arms beside her as she stands: clear of her hips and of what she wears, and no farther out. */
export class RestingArms {
  /** What was found for either arm. Empty where she couldn't be measured. */
  report: Readonly<Partial<Record<Side, ArmReport>>> = {}
  private config: RestConfig | null = null
  private natural: Frames | null = null
  private resting: Frames = []

  constructor(private readonly avatar: Pick<Avatar3D, 'handLayer' | 'options' | 'characterId'>) {}

  /** Natural with its arms at rest. The same list until she wears something else. */
  stance(natural: Frames): Frames {
    const config = restConfig(this.avatar)
    if (!config) return natural
    if (config === this.config && natural === this.natural) return this.resting
    this.config = config
    this.natural = natural
    this.resting = natural
    this.report = {}
    try {
      const { frames, report } = restStance(this.avatar.options!.bones, natural, config)
      this.resting = Object.freeze(frames)
      this.report = report
    } catch (error) {
      console.warn('3D hands: resting arms', error instanceof Error ? error.message : error)
    }
    return this.resting
  }
}
