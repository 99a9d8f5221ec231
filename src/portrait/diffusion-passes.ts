/*
 * Draws two full-screen shaders: one smears captured light along a direction, the other mixes the
 * smeared light into the picture, darkens its hollows and puts the result through a film table.
 * Both are materials for one shared sheet, so a caller fills a step's uniforms, sets the render
 * target and then draws. The smear follows a single direction per draw, so spreading light both
 * ways takes a draw for each axis before the composite reads `softLight`.
 */
import {
  type Data3DTexture,
  GLSL3,
  Matrix4,
  Mesh,
  NoBlending,
  OrthographicCamera,
  PlaneGeometry,
  Scene,
  ShaderMaterial,
  type Texture,
  Vector2,
  Vector3,
  type WebGLRenderer,
} from 'three'
import { DISPLAY_PLACE, readTable } from './display-transform'

/**
 * The sheet's corners already lie at -1 and 1, so they go straight to clip space and no camera
 * matrix is applied.
 */
const VERTEX = `
out vec2 place;
void main() {
  place = uv;
  gl_Position = vec4( position.xy, 0.0, 1.0 );
}`

/**
 * Alpha of `light` is mask and width at once: below 0.5 a texel passes unchanged, and 1.0 gives a
 * reach of 0.05 times `radius`. `variance` is set per channel; a larger one lets outer samples
 * count for more, so that colour spreads wider. The centre's 0.04 starts both sum and weight,
 * which keeps the division sound when all neighbours are rejected. Alpha is written back as it
 * was, so the next draw finds the same mask.
 */
const BLUR = `
precision highp float;
uniform sampler2D light;
uniform sampler2D depth;
uniform vec2 texel;
uniform vec2 direction;
uniform vec2 range;
uniform float scale;
uniform float radius;
uniform vec3 variance;
in vec2 place;
out vec4 result;

float distanceAt( vec2 at ) {
  float z = texture( depth, at ).r;
  return range.x * range.y / ( range.y - z * ( range.y - range.x ) );
}

const float OFFSETS[ 6 ] = float[]( 0.04, 0.10, 0.22, 0.42, 0.70, 1.0 );
const float AREAS[ 6 ] = float[]( 0.05, 0.09, 0.16, 0.24, 0.29, 0.15 );

void main() {
  vec4 centre = texture( light, place );
  result = centre;
  if ( centre.a < 0.5 ) return;
  float away = distanceAt( place );
  // A length on her skin, so that coming closer doesn't blur her more.
  float reach = max( 0.001, ( centre.a - 0.5 ) * 0.1 ) * radius;
  float pixels = min( 64.0, reach * scale / max( away, 0.01 ) );
  vec3 sum = centre.rgb * 0.04;
  vec3 weight = vec3( 0.04 );
  for ( int i = 0; i < 6; i ++ ) {
    float x = 3.0 * OFFSETS[ i ];
    vec3 share = AREAS[ i ] * exp( - 0.5 * x * x / variance );
    for ( int side = - 1; side <= 1; side += 2 ) {
      vec2 at = place + float( side ) * OFFSETS[ i ] * pixels * texel * direction;
      vec4 near = texture( light, at );
      // Neither over an edge in depth nor onto what isn't skin.
      float same = exp( - abs( distanceAt( at ) - away ) / max( 0.8 * reach, 0.0001 ) ) * smoothstep( 0.015, 0.7, near.a );
      sum += near.rgb * share * same;
      weight += share * same;
    }
  }
  result = vec4( sum / weight, centre.a );
}`

/**
 * `beauty` holds colour multiplied by alpha, so alpha is divided out before the film and
 * multiplied in after: 0.2 at alpha 0.5 is developed as 0.4. The early return keeps alpha near
 * zero out of that division. Only the difference between soft and sharp light is added, so the
 * rest of the picture's colour stays. Captured alpha from 0.1 to 0.5 gets the darkening alone,
 * since `skin` is still 0 there.
 */
const COMPOSITE = `
precision highp float;
precision highp sampler3D;
uniform sampler2D beauty;
uniform sampler3D film;
uniform float exposure;
#ifdef SKIN
uniform sampler2D light;
uniform sampler2D albedo;
uniform sampler2D softLight;
uniform sampler2D depth;
uniform vec2 texel;
uniform mat4 unproject;
uniform float strength;
uniform float aoStrength;
uniform float aoRadius;
uniform float scale;
#endif
in vec2 place;
out vec4 result;
${DISPLAY_PLACE}

#ifdef SKIN
vec3 positionAt( vec2 at ) {
  vec4 point = unproject * vec4( vec3( at, texture( depth, at ).r ) * 2.0 - 1.0, 1.0 );
  return point.xyz / point.w;
}

float occlusion( vec3 point, vec3 normal ) {
  float reach = clamp( aoRadius * scale / max( - point.z, 0.01 ), 2.0, 32.0 );
  float sum = 0.0;
  for ( int i = 0; i < 8; i ++ ) {
    float angle = float( i ) * 0.785398163;
    vec2 way = vec2( cos( angle ), sin( angle ) ) * reach * texel;
    for ( int ring = 1; ring <= 2; ring ++ ) {
      vec3 to = positionAt( place + way * float( ring ) * 0.5 ) - point;
      float away = length( to );
      sum += max( 0.0, dot( normal, to ) / max( away, 0.0001 ) - 0.12 ) * ( 1.0 - smoothstep( 0.15 * aoRadius, aoRadius, away ) );
    }
  }
  return clamp( sum / 8.0, 0.0, 0.65 );
}
#endif

void main() {
  vec4 picture = texture( beauty, place );
  result = vec4( 0.0 );
  if ( picture.a < 0.00001 ) return;
  vec3 colour = picture.rgb;
  #ifdef SKIN
    vec4 captured = texture( light, place );
    if ( captured.a > 0.1 ) {
      vec3 skinColour = texture( albedo, place ).rgb;
      vec3 sharp = captured.rgb * skinColour;
      vec3 soft = texture( softLight, place ).rgb * skinColour;
      // From texel to texel: the depth is coarser than the picture, which would step.
      vec3 point = positionAt( place );
      vec3 across = positionAt( place + vec2( texel.x, 0.0 ) ) - point;
      vec3 up = positionAt( place + vec2( 0.0, texel.y ) ) - point;
      float dark = occlusion( point, normalize( cross( across, up ) ) ) * aoStrength;
      float skin = smoothstep( 0.5, 0.65, captured.a );
      colour = max( vec3( 0.0 ), colour - sharp * dark + ( soft - sharp ) * strength * skin );
    }
  #endif
  vec3 film01 = displayPlace( colour / picture.a * exposure );
  result = vec4( ${readTable('film', 'film01')} * picture.a, picture.a );
}`

/** The two full-screen steps between the drawn light and the screen, and the sheet they are drawn on. */
export class DiffusionPasses {
  readonly blur = pass(BLUR, {
    light: null,
    depth: null,
    texel: new Vector2(),
    direction: new Vector2(),
    range: new Vector2(),
    scale: 1,
    radius: 0,
    variance: new Vector3(),
  })
  /**
   * Without the SKIN define the shader reads just `beauty`, `film` and `exposure`.
   */
  readonly composite = pass(COMPOSITE, {
    beauty: null as Texture | null,
    film: null as Data3DTexture | null,
    exposure: 1,
    light: null,
    albedo: null,
    softLight: null,
    depth: null,
    texel: new Vector2(),
    unproject: new Matrix4(),
    strength: 0,
    aoStrength: 0,
    aoRadius: 0,
    scale: 1,
  })
  /**
   * Field order matters: the initializer reads `this.blur`, which has to exist by then.
   */
  private readonly sheet = new Mesh(new PlaneGeometry(2, 2), this.blur)
  private readonly scene = new Scene()
  private readonly camera = new OrthographicCamera()

  constructor() {
    // The vertex shader ignores the camera, so a culling test against it would mean nothing.
    this.sheet.frustumCulled = false
    this.scene.add(this.sheet)
  }

  /** Draws a step into the renderer's current target. */
  draw(renderer: WebGLRenderer, step: ShaderMaterial): void {
    this.sheet.material = step
    renderer.render(this.scene, this.camera)
  }

  dispose(): void {
    // Textures set as uniforms aren't freed with a material; they stay with whoever made them.
    this.blur.dispose()
    this.composite.dispose()
    this.sheet.geometry.dispose()
  }
}

/**
 * Values are wrapped, not cloned, so vectors and matrices can be changed in place between draws.
 * Without blending, a step overwrites its target, alpha included.
 */
function pass(fragmentShader: string, values: Record<string, unknown>): ShaderMaterial {
  return new ShaderMaterial({
    glslVersion: GLSL3,
    vertexShader: VERTEX,
    fragmentShader,
    uniforms: Object.fromEntries(Object.entries(values).map(([name, value]) => [name, { value }])),
    blending: NoBlending,
    depthTest: false,
    depthWrite: false,
    toneMapped: false,
  })
}
