import type { Situation, Thought } from '../agent/agent'

const PATIENCE = 20_000 // ms

/** Puts a line to the agent, which thinks outside the phone. */
export async function askAgent(line: string, situation: Situation): Promise<Thought> {
  const body = JSON.stringify({ line, situation })
  const signal = AbortSignal.timeout(PATIENCE)
  const reply = await fetch('/host/agent', { method: 'POST', body, signal }).catch(() => null)
  if (!reply?.ok) throw new Error('The agent doesn’t answer.')
  return reply.json()
}
