import { readFile } from 'node:fs/promises'
import type { CommandObject } from '../src/page/command-object'
import type { Avatar3D } from '../src/renderer/avatar3d'
import type { Message } from './stage'

/** The page's clock in the test's hands, and the character herself. */
export interface Simulation {
  readonly avatar: Avatar3D
  /** Display callbacks that the page was given. */
  readonly callbacks: number
  /** Lets so many ms pass on a display of 60 Hz. */
  run(ms: number): Promise<void>
}

declare global {
  interface Window {
    hostMessages: Message[]
    simulation: Simulation
    puppy: CommandObject
  }
}

/** Goes into a stage's `before`. */
export const simulatedClock = (): Promise<string> => readFile('test/simulated-clock.js', 'utf8')
