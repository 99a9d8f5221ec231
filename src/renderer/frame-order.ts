/** Milliseconds that the last frame spent in each phase; `layers` is the sum of its seven parts. */
export interface RenderPhases {
  layers: number
  layerMotion: number
  layerClear: number
  layerPre: number
  layerTalk: number
  layerHands: number
  layerGuards: number
  layerView: number
  face: number
  extras: number
  draw: number
}

/** A body step that ran ahead of its frame. */
export interface PreparedMotionFrame {
  readonly now: number
  readonly reduce: boolean
}
