/** The step in which cloth goes through what its shares are told for, seconds. */
export const CLOTH_STEP = 1 / 235

/** How much comes back in a step of so many seconds of what comes back by such a share in a plain one. */
export const inStep = (share: number, seconds: number): number => 1 - (1 - share) ** (seconds / CLOTH_STEP)
