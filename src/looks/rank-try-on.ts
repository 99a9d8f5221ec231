/*
 * Orders looks by an outside answer where there is one, and reports who gave it. `ask` fetches the
 * answer, `rankingOf` reduces it to a list of ids and `rankLooks` applies that within each tier. A
 * null answer takes the same path and leaves tier and score to decide.
 */
import type { AskInstinct, DecisionResult } from '../companion/decisions'
import type { LookQuestion } from '../companion/instinct-protocol'
import type { LookRecord } from './look-record'
import { rankLooks } from './rank-looks'
import type { StylingProvider } from './try-on'

/** Looks in the order in which to try them, and who ordered them. Never fails: unanswered, the local order holds. */
export async function rankTryOn(
  looks: readonly LookRecord[],
  decide: AskInstinct | undefined,
  question: Omit<LookQuestion, 'looks'>,
): Promise<{ readonly ranked: readonly LookRecord[]; readonly provider: StylingProvider }> {
  const candidates = looks.map(({ id, description }) => ({ id, description }))
  const answer = await ask(decide, { ...question, looks: candidates })
  const ranking = rankingOf(answer)
  return { ranked: rankLooks(looks, ranking ?? []), provider: providerOf(answer, ranking, looks.length) }
}

async function ask(decide: AskInstinct | undefined, question: LookQuestion): Promise<DecisionResult | null> {
  try {
    // The `await` has to stay inside the `try`: a bare returned promise would carry its rejection
    // past the `catch`.
    return (await decide?.({ kind: 'look', ...question })) ?? null
  } catch {
    return null
  }
}

/**
 * A lone choice of look-3 becomes ['look-3'], which leads its tier while the rest follow by score.
 */
function rankingOf(answer: DecisionResult | null): readonly string[] | null {
  const decision = answer?.decision?.kind === 'look' ? answer.decision : null
  return answer?.styling?.ranking ?? decision?.ranking ?? (decision?.choice ? [decision.choice] : null)
}

function providerOf(
  answer: DecisionResult | null,
  ranking: readonly string[] | null,
  candidates: number,
): StylingProvider {
  const { styling } = answer ?? {}
  // A ranking under any other source, or with no `styling` at all, is credited to 'rulo'.
  if (ranking && styling?.source !== 'rulo') {
    return { source: 'rulo', reason: '', candidates, latencyMs: styling?.latencyMs ?? 0 }
  }
  return styling ? { ...styling, candidates } : { source: 'local', reason: 'unavailable', candidates }
}
