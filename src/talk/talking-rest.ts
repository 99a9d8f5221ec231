import type { RestHook } from '../motion/slots'
import type { BoneRecord, Frames } from '../options/frames'
import type { RestingArms } from '../poses/resting-hands'
import type { Avatar3D } from '../renderer/avatar3d'

/** Holds the arms that a talking clip leaves hanging, from frame to frame. */
export interface TalkRest<Config> {
  /** Null where her surfaces aren't measured. Now in ms. */
  apply(
    bones: readonly BoneRecord[],
    pose: Frames,
    base: Frames,
    rest: Config,
    now: number,
  ): ReturnType<RestHook>
}

/** Keeps her resting arms clear of her hips and of what she wears while she talks. */
export class TalkingRest<Config extends { readonly key: string } = { readonly key: string }> {
  private idle: Frames | null = null
  private key = ''
  private opened: Frames = []

  constructor(
    private readonly avatar: Avatar3D,
    private readonly arms: RestingArms<Config>,
    private readonly rest: TalkRest<Config>,
  ) {}

  /** Natural with her arms opened as far as her clothes need. Worked out again only when either changes. */
  stance(): Frames {
    const { idle, bones } = this.avatar.options!
    const config = this.arms.restConfig(this.avatar)
    if (idle === this.idle && config.key === this.key) return this.opened
    this.idle = idle
    this.key = config.key
    try {
      this.opened = this.arms.restingStance(bones, idle, config)
    } catch {
      this.opened = idle
    }
    return this.opened
  }

  /** For the clip player. A frame that can't be helped shows as it is. */
  readonly hold: RestHook = (pose, { base, now }) => {
    try {
      const config = this.arms.restConfig(this.avatar)
      return this.rest.apply(this.avatar.options!.bones, pose, base, config, now)
    } catch {
      return null
    }
  }
}
