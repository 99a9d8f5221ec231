import { NeutralToneMapping, SRGBColorSpace, WebGLRenderer } from 'three'
import { keepColoursInside } from './colours-inside'

/** A transparent canvas of this many device pixels, with the classic lighting's tone mapping. */
export function createGpuRenderer(width: number, height: number): WebGLRenderer {
  // At its size from the start: the graphics card would first make another one.
  const canvas = Object.assign(document.createElement('canvas'), { width, height })
  keepColoursInside()
  const renderer = new WebGLRenderer({
    canvas,
    alpha: true,
    premultipliedAlpha: true,
    antialias: true,
    powerPreference: 'low-power',
    preserveDrawingBuffer: false,
  })
  // Asking after every program's errors waits for the graphics card each time. The browser tells of a broken one.
  renderer.debug.checkShaderErrors = false
  renderer.setPixelRatio(1)
  renderer.setSize(width, height, false)
  renderer.setClearColor(0x000000, 0)
  renderer.outputColorSpace = SRGBColorSpace
  renderer.toneMapping = NeutralToneMapping
  renderer.toneMappingExposure = 1.08
  return renderer
}
