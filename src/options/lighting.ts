import {
  ACESFilmicToneMapping,
  DirectionalLight,
  Group,
  HemisphereLight,
  NeutralToneMapping,
  type ToneMapping,
} from 'three'
import type { LightingStyle } from './look-selection'

interface StyleValues {
  readonly toneMapping: ToneMapping
  readonly exposure: number
  /** Of the reflections and soft light that come from all around. */
  readonly environment: number
}

export const STYLES: Readonly<Record<LightingStyle, StyleValues>> = Object.freeze({
  studio: { toneMapping: ACESFilmicToneMapping, exposure: 0.93, environment: 0.55 },
  soft: { toneMapping: ACESFilmicToneMapping, exposure: 1.03, environment: 0.75 },
  classic: { toneMapping: NeutralToneMapping, exposure: 1.08, environment: 0.5 },
})

/** Key, fill, cool rim, warm rim. Directional, so that exposure doesn't change with where she stands. */
const LAMPS: readonly { colour: string; intensity: number; from: readonly [number, number, number] }[] = [
  { colour: '#fffaf5', intensity: 2.15, from: [-2.15, 3.42, 3.43] },
  { colour: '#ffe0e0', intensity: 0.7, from: [2.41, 2.92, 1.91] },
  { colour: '#91b6ff', intensity: 0.85, from: [1.52, 3.1, -1.66] },
  { colour: '#fff4e8', intensity: 0.7, from: [-2.22, 3.22, -2.73] },
]

/** The lights of the studio styles. Others find them by their place in the group: the lamps, then the sky. */
export function portraitLights(): Group {
  const lights = new Group()
  lights.name = 'portraitLights'
  for (const { colour, intensity, from } of LAMPS) {
    const lamp = new DirectionalLight(colour, intensity)
    lamp.position.set(...from)
    lights.add(lamp)
  }
  lights.add(new HemisphereLight('#fff8f0', '#6d6978', 0.28))
  return lights
}

export const isStyle = (value: unknown): value is LightingStyle =>
  typeof value === 'string' && Object.hasOwn(STYLES, value)
