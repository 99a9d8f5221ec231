/** Carries out looks, shows, acts and photos, and remembers the user's taste. */
export interface Stylist {
  /** The fashion show that waits for the user's pick. */
  readonly showing: object | null
  /** Ends a show under way. */
  stop(): void
  /** What the decision service ranks looks with. */
  extra(): Readonly<Record<string, unknown>>
  remember(kind: 'liked' | 'passed', recipe: object): void
}
