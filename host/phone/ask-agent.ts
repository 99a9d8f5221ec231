import type { Situation, Thought } from '../agent/agent'

const PATIENCE = 20_000 // ms

/** Puts a line to the agent, which thinks outside the phone. */
export async function askAgent(line: string, situation: Situation): Promise<Thought> {
  const thought = await ask<Thought>('agent', { line, situation })
  if (!thought) throw new Error('The agent doesn’t answer.')
  return thought
}

/** A typed line in whole words; as it is where nobody answers. */
export const spelledOut = async (typed: string): Promise<string> =>
  (await ask<string>('spelling', { typed })) ?? typed

async function ask<Answer>(what: string, question: object): Promise<Answer | null> {
  const body = JSON.stringify(question)
  const signal = AbortSignal.timeout(PATIENCE)
  const reply = await fetch(`/host/${what}`, { method: 'POST', body, signal }).catch(() => null)
  return reply?.ok ? reply.json() : null
}
