/*
 * Sets strengths, colours, exposure and surroundings in layers, each overwriting the one before:
 * plain values first, then those for authored characters, then those of a calibration. The classic
 * style skips all these values and gets at most the rig of lamps. In the other styles the key
 * light is also left on the portrait, set up to throw shadows.
 */
import { AgXToneMapping, type DirectionalLight, type Light } from 'three'
import type { LightingStyle } from '../options/look-selection'
import type { AvatarPortrait } from './avatar3d-portrait'
import { LightRig } from './light-rig'

/** Strengths of the appearance's lights: the key, three fills and the sky. */
const STUDIO = Object.freeze({ lights: [1.9, 0.32, 0.4, 0.45, 0.12], keyColor: '#ffefe0' })
/** Beside the lamps that go round with the camera they only fill in; the key still throws the shadows. */
const BESIDE_RIG = Object.freeze({ lights: [0.5, 0.05, 0.1, 0.05, 0.02], environment: 0.28 })

const PLAIN = Object.freeze({
  studio: { exposure: 0.92, environment: 0.5 },
  soft: { exposure: 0.98, environment: 0.6 },
})
const AUTHORED = Object.freeze({
  studio: { exposure: 1.5, environment: 1, key: 1 },
  soft: { exposure: 1.6, environment: 1.15, key: 0.65 },
})
const AUTHORED_KEY = '#fffaf5'

/** Sets the scene's lights, surroundings and exposure for a portrait in this style. */
export function lightPortrait(portrait: AvatarPortrait, style: LightingStyle): void {
  const { avatar, appearance, calibration, authored } = portrait
  // May be empty in the classic style only: the others take the first light as the key and need
  // one for each of the five strengths.
  const lights = (appearance.lights?.children ?? []) as Light[]
  const { scene, renderer } = avatar
  if (style !== 'classic') {
    setStrengths(lights, STUDIO.lights)
    const { exposure, environment } = PLAIN[style]
    renderer.toneMappingExposure = exposure
    scene.environmentIntensity = environment
    lights[0].color.set(STUDIO.keyColor)
    if (authored) lightAuthored(portrait, lights[0], style)
    portrait.key = lights[0] as DirectionalLight
    portrait.key.castShadow = true
    portrait.key.shadow.bias = -0.0004
    portrait.key.shadow.normalBias = 0.004
    // A light's target has to be in the scene for its world matrix to follow when it is moved.
    scene.add(portrait.key.target)
  }
  if (!calibration) return
  // Made once and kept, so a later change of style reuses it instead of adding more lamps.
  if (!portrait.rig) {
    portrait.rig = new LightRig(calibration.keyColor, calibration.rim)
    scene.add(portrait.rig.area, portrait.rig.fast)
  }
  if (style === 'classic') return
  // These must come last to win: for an authored character in the soft style the key goes from 1.9
  // to 0.65 to 0.5, and the surroundings from 0.6 to 1.15 to 0.28. The tone mapping chosen for
  // authored ones stays.
  renderer.toneMappingExposure = style === 'soft' ? calibration.softExposure : calibration.exposure
  scene.environmentIntensity = BESIDE_RIG.environment
  setStrengths(lights, BESIDE_RIG.lights)
}

function lightAuthored(portrait: AvatarPortrait, key: Light, style: 'studio' | 'soft'): void {
  const { scene, renderer } = portrait.avatar
  const values = AUTHORED[style]
  renderer.toneMapping = AgXToneMapping
  renderer.toneMappingExposure = values.exposure
  key.color.set(AUTHORED_KEY)
  key.intensity = values.key
  scene.environment = portrait.studioEnvironment()
  scene.environmentRotation.set(0, 0, 0)
  scene.environmentIntensity = values.environment
}

const setStrengths = (lights: readonly Light[], strengths: readonly number[]): void =>
  strengths.forEach((strength, i) => {
    lights[i].intensity = strength
  })
