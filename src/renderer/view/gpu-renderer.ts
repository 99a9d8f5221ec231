import { NeutralToneMapping, SRGBColorSpace, WebGLRenderer } from 'three'
import { keepColoursInside } from './colours-inside'

/** Waits for whoever asks first. */
let prepared: WebGLRenderer | null = null

/** A transparent canvas of this many device pixels, with the classic lighting's tone mapping. */
export function createGpuRenderer(width: number, height: number): WebGLRenderer {
  const renderer = prepared ?? make(width, height)
  prepared = null
  renderer.setSize(width, height, false)
  return renderer
}

/** Makes the first one ahead: a graphics context takes a slow phone a good part of its start. */
export function prepareGpuRenderer(): void {
  try {
    prepared = make(1, 1)
  } catch {
    // Whoever asks for one hears of it.
  }
}

function make(width: number, height: number): WebGLRenderer {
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
  // Remembered from now on: asked for with the first textures, it would wait until all her programs are compiled.
  renderer.capabilities.getMaxAnisotropy()
  renderer.setPixelRatio(1)
  renderer.setClearColor(0x000000, 0)
  renderer.outputColorSpace = SRGBColorSpace
  renderer.toneMapping = NeutralToneMapping
  renderer.toneMappingExposure = 1.08
  return renderer
}
