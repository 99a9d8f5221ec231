/** An id for a turn that the page starts itself. */
export function uuid(): string {
  // Browsers keep randomUUID for secure pages, and a web view's local origin may not count as one.
  return crypto.randomUUID?.() ?? Date.now().toString(36) + Math.random().toString(36).slice(2)
}
