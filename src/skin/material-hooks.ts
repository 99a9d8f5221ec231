import { type IUniform, type Material, ShaderChunk, type WebGLProgramParametersWithUniforms } from 'three'

/** A text of the library's shader, and what stands in its place: as a rule the text itself and more. */
export type ShaderEdit = readonly [anchor: string, text: string]

/** One change to a material's shader. All of it is made or, where the shader has no place for it, nothing. */
export interface MaterialHook {
  /** As the warning names it, such as "Skin". */
  readonly name: string
  /** Equal keys must mean equal edits: materials whose keys agree share one compiled program. */
  readonly key: string
  /** Shared objects: a changed value shows in the next frame without compiling anything. */
  readonly uniforms?: Readonly<Record<string, IUniform>>
  readonly vertex?: readonly ShaderEdit[]
  readonly fragment?: readonly ShaderEdit[]
  /** Texts that the library's own shader code must hold for the edits to compile. */
  readonly needs?: readonly string[]
}

interface HookedMaterial {
  /** As it came, before any hook. */
  readonly compile: Material['onBeforeCompile']
  readonly key: string
  /** A layer keeps its place while its hook is off, so that a look that returns finds its program again. */
  readonly hooks: Map<string, MaterialHook | null>
  readonly uniforms: Record<string, IUniform>
}

/** Texts that the library's code was found to hold: every material asks for the same ones. */
const found = new Set<string>()
const hooked = new WeakMap<Material, HookedMaterial>()
const warned = new Set<string>()

/**
 * Puts a layer's hook on a material in place of the one that layer had, or takes it off.
 * Hooks run in the order in which their layers first came, after whatever the material brought
 * along. Nothing else in this system touches `onBeforeCompile`.
 */
export function setHook(material: Material, layer: string, hook: MaterialHook | null): void {
  const { hooks, uniforms } = hooked.get(material) ?? adopt(material)
  if (hooks.get(layer)?.key === hook?.key) return
  hooks.set(layer, hook)
  Object.assign(uniforms, hook?.uniforms)
  material.needsUpdate = true
}

/**
 * Has a copy, drawn for a pass of its own, compile all that its source compiles and then one hook more.
 * It has to be told to compile anew whenever the source does.
 */
export function followHooks(copy: Material, source: Material, hook: MaterialHook): void {
  copy.onBeforeCompile = (shader, renderer) => {
    source.onBeforeCompile(shader, renderer)
    edit(shader, hook)
  }
  copy.customProgramCacheKey = () => `${source.customProgramCacheKey()}|${hook.key}`
}

/** A copy that compiles what its source did before a layer came. From then on each has hooks of its own. */
export function copyBefore(layer: string, source: Material): Material {
  const copy = source.clone()
  const { compile, key, hooks } = hooked.get(source) ?? adopt(source)
  copy.onBeforeCompile = compile
  copy.customProgramCacheKey = () => key
  for (const [earlier, hook] of hooks) {
    if (earlier === layer) break
    setHook(copy, earlier, hook)
  }
  return copy
}

function adopt(material: Material): HookedMaterial {
  const compile = material.onBeforeCompile
  // As text and now: by default it is the text of the current hook, which is about to change.
  const key = material.customProgramCacheKey()
  const own: HookedMaterial = { compile, key, hooks: new Map(), uniforms: {} }
  material.onBeforeCompile = (shader, renderer) => {
    compile.call(material, shader, renderer)
    // Uniforms of hooks that are off too: the library keeps only those of its newest program,
    // and an older one that returns would find its own frozen.
    Object.assign(shader.uniforms, own.uniforms)
    for (const hook of own.hooks.values()) if (hook) edit(shader, hook)
  }
  material.customProgramCacheKey = () =>
    [key, ...[...own.hooks.values()].flatMap((hook) => hook?.key ?? [])].join('|')
  hooked.set(material, own)
  return own
}

function edit(shader: WebGLProgramParametersWithUniforms, hook: MaterialHook): void {
  const { vertex = [], fragment = [], needs = [] } = hook
  const fits =
    vertex.every(([anchor]) => shader.vertexShader.includes(anchor)) &&
    fragment.every(([anchor]) => shader.fragmentShader.includes(anchor)) &&
    needs.every(isThere)
  if (!fits) {
    if (!warned.has(hook.key)) console.warn(`${hook.name} shader does not match the installed renderer`)
    warned.add(hook.key)
    return
  }
  for (const [anchor, text] of vertex) shader.vertexShader = replaced(shader.vertexShader, anchor, text)
  for (const [anchor, text] of fragment) shader.fragmentShader = replaced(shader.fragmentShader, anchor, text)
}

function isThere(text: string): boolean {
  if (!found.has(text) && Object.values(ShaderChunk).some((chunk) => chunk.includes(text))) found.add(text)
  return found.has(text)
}

// Through a function, because a plain replacement reads "$" as a command.
const replaced = (source: string, anchor: string, text: string) => source.replace(anchor, () => text)
