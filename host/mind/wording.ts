import type { Features } from './features'

/** How much each trait of a sentence tells, by how rare it is among some examples. */
export class Wording {
  private readonly counts = new Map<string, number>()

  constructor(private readonly examples: readonly Features[]) {
    for (const traits of examples) {
      for (const trait of traits.keys()) this.counts.set(trait, (this.counts.get(trait) ?? 0) + 1)
    }
  }

  /** The traits that so many examples have, or more. */
  sharedBy(fewest: number): readonly string[] {
    return [...this.counts].flatMap(([trait, count]) => (count >= fewest ? [trait] : []))
  }

  /** A sentence's traits and how much each of them counts; their squares add up to 1. */
  weighed(traits: Features): readonly (readonly [trait: string, weight: number])[] {
    const weights = [...traits].map(
      ([trait, count]) =>
        [
          trait,
          count * Math.log((this.examples.length + 1) / ((this.counts.get(trait) ?? 0) + 0.5)),
        ] as const,
    )
    const length = Math.hypot(...weights.map(([, weight]) => weight)) || 1
    return weights.map(([trait, weight]) => [trait, weight / length])
  }
}
