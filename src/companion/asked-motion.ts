/** The words for her motions. */
export interface MotionWords {
  /**
   * The motion a line asks for: an intent such as "dance", or "clip:" and an id.
   * "Again" refers to the earlier lines, newest first.
   */
  askedMotion(
    line: string,
    clips: readonly { readonly id: string; readonly label?: string }[],
    earlier: readonly string[],
  ): string | null
}
