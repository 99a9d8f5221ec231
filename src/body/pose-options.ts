import { text } from '../companion/clean-input'

const ID = /^[a-z][a-z0-9-]{1,39}$/
const DESCRIPTION = 160 // characters
const MOST = 64

/** The poses that a question may offer, by id. "other" is kept for an answer of its own. */
export function poseOptions(
  poses: Readonly<Record<string, string>> | null | undefined,
): Readonly<Record<string, string>> {
  const described = Object.entries(poses ?? {}).flatMap(([id, description]) => {
    const words =
      ID.test(id) && id !== 'other' && typeof description === 'string' ? text(description, DESCRIPTION) : ''
    return words ? [[id, words] as const] : []
  })
  return Object.fromEntries(described.slice(0, MOST))
}
