const SIGN_IN = 'Sign in again so that she can follow the conversation more closely.'

/** What the user hears of the decision service's account, by the state that the service reports. */
const REMINDERS: ReadonlyMap<string, string> = new Map([
  ['sign-in-required', SIGN_IN],
  ['missing-key', SIGN_IN],
  ['bad-key', SIGN_IN],
  ['insufficient-credits', 'Your credits are used up, so she only goes by simple rules for now.'],
])

/** Tells the user what keeps the service from answering, each thing once. */
export class AccountReminders {
  private readonly told = new Set<string>()

  constructor(private readonly notify: (text: string) => void) {}

  notice(state: string): void {
    const reminder = REMINDERS.get(state)
    if (!reminder || this.told.has(reminder)) return
    this.told.add(reminder)
    this.notify(reminder)
  }
}
