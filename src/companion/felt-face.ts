import type { Avatar3D } from '../renderer/avatar3d'
import { FaceDirector } from '../renderer/face/face-director'
import { localExpressionForText } from '../renderer/face/face-from-text'
import { channelTest } from '../renderer/face/felt-expressions'

export type FaceRig = Pick<Avatar3D, 'channels' | 'attention'>

/** What a call shows on her face: by the words alone, or as the decision service has it. */
export class FeltFace {
  readonly director: FaceDirector

  constructor(
    private readonly now: () => number,
    random: () => number,
  ) {
    this.director = new FaceDirector(random)
  }

  /** Shows the face that a text asks for by its words, if any. */
  feel(rig: FaceRig, text: string, intensity: number): void {
    const face = localExpressionForText(text)
    if (face) this.show(rig, face, intensity)
  }

  /** Follows a decision: a face, none in particular, or nothing that counts. */
  follow(
    rig: FaceRig,
    { face, calm }: { readonly face: string | null; readonly calm: boolean },
    intensity: number,
  ): void {
    if (face) this.show(rig, face, intensity)
    else if (calm) this.director.relax(this.now())
  }

  show({ channels, attention }: FaceRig, face: string, intensity: number): void {
    const now = this.now()
    if (this.director.show(face, now, channelTest(channels), { intensity })) {
      attention.blinkSoon(now)
    }
  }

  /** Nothing lingers. */
  clear(): void {
    this.director.clear()
    this.director.levels.clear()
  }
}
