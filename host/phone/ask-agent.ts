import type { Situation, Thought } from '../agent/agent'

/** Puts a line to the agent, which thinks outside the phone. */
export async function askAgent(line: string, situation: Situation): Promise<Thought> {
  const reply = await fetch('/host/agent', { method: 'POST', body: JSON.stringify({ line, situation }) })
  if (!reply.ok) throw new Error('The agent doesn’t answer.')
  return reply.json()
}
