/**
 * A change made unseen while the user is still speaking. Nothing shows until it is committed; whoever holds the job
 * either commits or drops it. It holds only for the character who was on screen when it was made.
 */
export interface AheadJob<Made = unknown> {
  /** What was made, or null. Never fails. */
  readonly ready: Promise<Made | null>
  /** Lets the job go unseen, with all that it prepared. */
  drop(): void
  /** Shows the change; true when it is on show. A dropped or used job shows nothing. */
  commit(): Promise<boolean>
}
