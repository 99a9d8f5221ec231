import {
  CustomBlending,
  Mesh,
  OneMinusSrcAlphaFactor,
  OrthographicCamera,
  PlaneGeometry,
  ShaderMaterial,
  type WebGLRenderer,
  ZeroFactor,
} from 'three'

/** Runs from the drawing's lower edge up; `strip` is its part of the drawing's height. */
const VERTEX = `
uniform float strip;
varying float height;
void main() {
  height = uv.y;
  gl_Position = vec4(uv.x * 2.0 - 1.0, uv.y * strip * 2.0 - 1.0, 0.0, 1.0);
}`

const FRAGMENT = `
varying float height;
void main() {
  gl_FragColor = vec4(0.0, 0.0, 0.0, 1.0 - smoothstep(0.0, 1.0, height));
}`

/** Lets the picture that was just drawn melt away towards its lower edge. */
export class FloorFade {
  private readonly camera = new OrthographicCamera()
  private readonly material = new ShaderMaterial({
    uniforms: { strip: { value: 0 } },
    vertexShader: VERTEX,
    fragmentShader: FRAGMENT,
    transparent: true,
    depthTest: false,
    depthWrite: false,
    toneMapped: false,
    // Colour and alpha are scaled alike: the canvas is premultiplied.
    blending: CustomBlending,
    blendSrc: ZeroFactor,
    blendDst: OneMinusSrcAlphaFactor,
  })
  private readonly quad = new Mesh(new PlaneGeometry(), this.material)

  constructor(private readonly renderer: WebGLRenderer) {
    this.quad.frustumCulled = false
  }

  /** Over this part of the drawing's height. */
  draw(strip: number): void {
    const { renderer, quad, camera, material } = this
    material.uniforms.strip.value = strip
    const target = renderer.getRenderTarget()
    const { autoClear } = renderer
    renderer.autoClear = false
    try {
      renderer.setRenderTarget(null)
      renderer.render(quad, camera)
    } finally {
      renderer.autoClear = autoClear
      renderer.setRenderTarget(target)
    }
  }
}
