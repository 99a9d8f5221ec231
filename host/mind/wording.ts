import type { Features } from './features'

/** How much each trait of a sentence tells, by how rare it is among some examples. */
export class Wording {
  constructor(
    private readonly examples: number,
    /** How many examples have each trait. */
    readonly counts: ReadonlyMap<string, number>,
  ) {}

  /** Traits that fewer examples have are left out. */
  static of(examples: readonly Features[], fewest = 1): Wording {
    const counts = new Map<string, number>()
    for (const traits of examples) {
      for (const trait of traits.keys()) counts.set(trait, (counts.get(trait) ?? 0) + 1)
    }
    return new Wording(examples.length, new Map([...counts].filter(([, count]) => count >= fewest)))
  }

  /** A sentence's traits and how much each of them counts; their squares add up to 1. */
  weighed(traits: Features): readonly (readonly [trait: string, weight: number])[] {
    const weights = [...traits].map(
      ([trait, count]) =>
        [trait, count * Math.log((this.examples + 1) / ((this.counts.get(trait) ?? 0) + 0.5))] as const,
    )
    const length = Math.hypot(...weights.map(([, weight]) => weight)) || 1
    return weights.map(([trait, weight]) => [trait, weight / length])
  }
}
