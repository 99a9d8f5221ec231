import type { MaterialHook } from './material-hooks'

/** The colours of such a surface, those at its vertices too, hold the shade and the light that it should show. */
export const isPainted = (extras: Record<string, unknown>): boolean =>
  extras.avatarPortraitProfile === 'painted'

/** What colours need for one way of lighting them. GLSL numbers. */
export interface Strengthening {
  /** How much stronger bright colours get. */
  readonly power: string
  /** How much of their light dark and bright ones keep, and the light at which the one begins to go over into the other and where it has. */
  readonly depth: readonly [dark: string, bright: string]
  readonly between: readonly [string, string]
  /** What is left of their green. */
  readonly green?: string
}

/**
 * Film and many lamps pale colours, bright ones most, and lift dark ones. Those of a painted character were mixed for a
 * plain screen: this gives them the strength and the depth that the light will take.
 */
export const strengthened = (
  key: string,
  { power, depth, between, green = '1.0' }: Strengthening,
): MaterialHook => ({
  name: 'Portrait paint',
  key,
  fragment: [
    [
      '#include <color_fragment>',
      `#include <color_fragment>
float paintLuma = max( 0.001, dot( diffuseColor.rgb, vec3( 0.2126, 0.7152, 0.0722 ) ) );
float paintPower = mix( 1.1, ${power}, smoothstep( 0.05, 0.5, paintLuma ) );
float paintDepth = mix( ${depth[0]}, ${depth[1]}, smoothstep( ${between[0]}, ${between[1]}, paintLuma ) );
diffuseColor.rgb = paintDepth * paintLuma * pow( min( diffuseColor.rgb / paintLuma, vec3( 4.0 ) ), vec3( paintPower ) );
diffuseColor.g *= ${green};`,
    ],
  ],
})

/** For the studio styles of who has no portrait of their own. Found by eye on the puppy's honey, cream and teal. */
export const UNDER_LAMPS = strengthened('lamp-paint', {
  power: '1.7',
  depth: ['0.52', '0.88'],
  between: ['0.35', '0.85'],
})
