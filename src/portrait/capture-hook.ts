import type { IUniform, Texture } from 'three'
import type { MaterialHook } from '../skin/material-hooks'
import type { SurfaceKind } from './surface-kind'

/** What all captured materials of one portrait share. */
export interface CaptureUniforms {
  /** True only while the light in her skin is captured. */
  readonly capture: IUniform<boolean>
  readonly skinScatter: IUniform<Texture | null>
}

const COMMON = '#include <common>'
const ALPHA = '#include <alphatest_fragment>'
const TONES = '#include <tonemapping_fragment>'

/** The strength of scattering where no map tells it. */
const USUAL_SCATTER = 0.0235

/** Iris takes part in the darkening of creases, but not in diffusion. */
const IRIS_MASK = 0.25

/**
 * Lets a material write, on demand, only the light that comes diffusely out of her skin, and beside it the
 * skin's colour. Everything that isn't skin or iris merely covers what is behind it, unlit.
 */
export function captureHook(
  kind: SurfaceKind | undefined,
  transparent: boolean,
  { capture, skinScatter }: CaptureUniforms,
): MaterialHook {
  const begin = `uniform bool avatarDiffusePass;
layout( location = 1 ) out highp vec4 avatarAlbedo;`
  if (kind !== 'skin' && kind !== 'iris') {
    return {
      name: 'Portrait capture',
      key: `diffusion:cover:${transparent}`,
      uniforms: { avatarDiffusePass: capture },
      fragment: [
        [COMMON, `${COMMON}\n${begin}`],
        [
          ALPHA,
          `${ALPHA}
avatarAlbedo = vec4( 0.0 );
if ( avatarDiffusePass ) {
  gl_FragColor = vec4( 0.0, 0.0, 0.0, ${transparent ? 'diffuseColor.a' : '0.0'} );
  return;
}`,
        ],
      ],
    }
  }
  const mapped = kind === 'skin' && skinScatter.value !== null
  const scatter = mapped ? 'texture2D( diffusionRadiusMap, vMapUv ).r' : USUAL_SCATTER
  const mask = kind === 'iris' ? IRIS_MASK : `0.5 + min( 0.049, ${scatter} ) * 10.0`
  return {
    name: 'Portrait capture',
    key: `diffusion:${kind}:${mapped}`,
    uniforms: { avatarDiffusePass: capture, diffusionRadiusMap: skinScatter },
    fragment: [
      [COMMON, `${COMMON}\n${begin}${mapped ? '\nuniform sampler2D diffusionRadiusMap;' : ''}`],
      [
        TONES,
        `avatarAlbedo = vec4( 0.0 );
if ( avatarDiffusePass ) {
  gl_FragColor = vec4( totalDiffuse / max( material.diffuseContribution, vec3( 0.001 ) ), ${mask} );
  avatarAlbedo = vec4( material.diffuseContribution, gl_FragColor.a );
}
${TONES}`,
      ],
    ],
  }
}
