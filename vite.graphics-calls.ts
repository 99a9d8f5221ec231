import { fileURLToPath } from 'node:url'
import type { Plugin } from 'vite'
import { changedLibrary } from './vite.library'

interface Change {
  /** How the library does it, in so many places. */
  readonly found: RegExp
  readonly times: number
  readonly text: string
}

const CHANGES: readonly Change[] = [
  // Sets one sampler to the texture `v`.
  {
    found: /const unit = textures\.allocateTextureUnit\(\);/g,
    times: 4,
    text: 'const unit = textures.allocateTextureUnit( v, cache[ 0 ] );',
  },
  // Hands over a material's values.
  {
    found: /(WebGLUniforms\.upload\( _gl, .+), textures \);/g,
    times: 2,
    text: '$1, texturePlaces( textures, _gl ) );',
  },
  // Sends vectors or matrices in a row.
  {
    found: /const data = flatten\( v, this\.size, \d+ \);/g,
    times: 6,
    text: '$& if ( isSent( this.cache, data ) ) return;',
  },
  // Tells how a texture is read. In another way the library makes it anew, and else only its numbers change.
  {
    found: /setTextureParameters\( textureType, texture \);/g,
    times: 1,
    text: 'if ( forceUpload || sourceProperties.__version === undefined ) $&',
  },
  // Notes where the lights are for a picture.
  {
    found: /lights\.setupView\( lightsArray, camera \);/g,
    times: 1,
    text: '$& lights.state.revision = lightsRevision( lights.state );',
  },
  // Hands them to a program.
  {
    found: /markUniformsLightsNeedsUpdate\( m_uniforms, refreshLights \);/g,
    times: 1,
    text: `const isLitAnew = refreshLights && program.litBy !== lights.state.revision;
    markUniformsLightsNeedsUpdate( m_uniforms, isLitAnew );
    m_uniforms.directionalShadowMatrix.needsUpdate = isLitAnew;
    program.litBy = lights.state.revision;`,
  },
]

const ours = (path: string) => JSON.stringify(fileURLToPath(new URL(path, import.meta.url)))
const IMPORTS = `import { lightsRevision } from ${ours('src/renderer/sent-lights.ts')}
import { isSent } from ${ours('src/renderer/sent-rows.ts')}
import { texturePlaces } from ${ours('src/renderer/textures/texture-places.ts')}
`

/**
 * Has the rendering library tell the graphics card only what is new: textures stay where they are, and lights and
 * rows of numbers are sent when they change.
 */
export const graphicsCalls = (): Plugin =>
  changedLibrary(
    'graphics-calls',
    (text) =>
      CHANGES.every(({ found, times }) => text.match(found)?.length === times)
        ? IMPORTS + CHANGES.reduce((all, { found, text }) => all.replace(found, text), text)
        : undefined,
    'The rendering library talks to the graphics card in another way now.',
  )
