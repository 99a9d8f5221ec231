import { readFile } from 'node:fs/promises'
import type { Quaternion, Vector3 } from 'three'
import type { CommandObject } from '../../src/page/command-object'
import type { Avatar3D } from '../../src/renderer/avatar3d'
import type { Message } from './stage'

/** The page's clock in the test's hands. */
export interface Simulation {
  /** Display callbacks that the page was given. */
  readonly callbacks: number
  /** Lets so many ms pass on a display of 60 Hz. `drawn` is told of each frame. */
  run(ms: number, drawn?: () => void): Promise<void>
  /** Lets no more time pass until this is done. */
  hold<T>(work: Promise<T>): Promise<T>
}

declare global {
  interface Window {
    hostMessages: Message[]
    simulation: Simulation
    character: Avatar3D
    puppy: CommandObject
    /** Where a bone is, world metres, and how it is turned from its rest. */
    placeOf(bone: string): Vector3
    turnOf(bone: string): Quaternion
    drawOne(): Promise<void>
  }
}

const script = (name: string): Promise<string> => readFile(`test/browser/${name}.js`, 'utf8')

/** For a stage's `before`: `window.simulation`, `window.character`, the same without her picture, and all of it. */
export const simulatedTime = (): Promise<string> => script('simulated-clock')
export const slowAnswers = (): Promise<string> => script('slow-answers')
export const heldCharacter = (): Promise<string> => script('held-character')
export const herBones = (): Promise<string> => script('her-bones')
export const drawnOnDemand = (): Promise<string> => script('drawn-on-demand')
export const unseenCharacter = async (): Promise<string> =>
  (await heldCharacter()) + (await script('unseen-character'))
export const simulatedClock = async (): Promise<string> => (await simulatedTime()) + (await unseenCharacter())
