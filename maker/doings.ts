/** Something she does, and how long it takes, seconds: a stance, a pose that is solved on her body, a clip, or a gesture while she speaks. */
export interface Doing {
  readonly kind: 'stance' | 'pose' | 'clip' | 'gesture'
  readonly id: string
  readonly seconds: number
}

/** Moments of it, seconds: evenly over what she does, without those in which it begins and ends. What she holds has one. */
export function momentsOf({ seconds }: Doing, samples: number): number[] {
  const count = seconds ? samples : 1
  return Array.from({ length: count }, (_, i) => (seconds * (i + 0.5)) / count)
}
