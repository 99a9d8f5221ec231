/** One tool call of the chat's agent, as the app hands it over. Only catalogue ids and plain words reach her. */
export interface AvatarCommand {
  readonly action?: string
  /** For "motion", "pose" and "expression": the id the menu catalogue lists. */
  readonly id?: string
  /** For "motion": exactly true keeps the clip going until she is stopped. */
  readonly loop?: boolean
  /** Present on an agent's own calls, absent on picks from the app's controls. */
  readonly commandKey?: string
  /** For "look", "body-pose" and "photo": what is asked, in words. */
  readonly prompt?: string
  /** For "move": "left", "right" or "center". */
  readonly position?: string
  /** For "walk": "closer", "back", "walk-around" or "run-around". */
  readonly walk?: string
}
