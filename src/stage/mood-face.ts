import type { FaceDirector } from '../renderer/face/face-director'
import { channelTest } from '../renderer/face/felt-expressions'

/** A feeling that lasts is worn more softly than one that comes over her. */
const LASTING = 0.65

/** Keeps the face of her mood on her whenever no other feeling shows: a single showing would be over long before it. */
export class MoodFace {
  private worn: string | null = null

  /** Once a frame, with the name of the expression, or null. */
  wear(
    wanted: string | null,
    face: FaceDirector,
    channels: Parameters<typeof channelTest>[0],
    now: number,
  ): void {
    const shown = face.showing(now)
    if (this.worn !== wanted && shown !== undefined && shown === this.worn) face.relax(now)
    if (wanted !== null && shown === undefined)
      face.show(wanted, now, channelTest(channels), { intensity: LASTING })
    this.worn = wanted
  }
}
