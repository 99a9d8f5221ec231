/** What it means that she was heard some time ago, in seconds since then. */
export const HEARD = Object.freeze({
  /** Less: she is speaking. */
  speaking: 0.35,
  /** Less: she is in the middle of what she says. */
  lately: 1.1,
  /** More: her next word begins a new stretch of speech. */
  stretch: 1.2,
  /** Less: something of her may still move because she talked. */
  settling: 2.2,
})

/** A stretch of speech shorter than this is a sound and no reply, seconds. */
export const SOUND = 0.25
