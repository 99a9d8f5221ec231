import type { Color, Euler, Material, MeshPhysicalMaterial, Vector2 } from 'three'
import type { SurfaceKind } from './surface-kind'

/** What the portrait changes of a material, and puts back before it changes it anew. */
const restoredKeys = [
  'roughness',
  'metalness',
  'specularIntensity',
  'envMap',
  'envMapIntensity',
  'ior',
  'aoMap',
  'aoMapIntensity',
  'alphaTest',
  'shadowSide',
  'opacity',
  'transmission',
  'transparent',
  'depthWrite',
  'blending',
  'blendSrc',
  'blendDst',
  'blendSrcAlpha',
  'blendDstAlpha',
  'forceSinglePass',
  'vertexColors',
  'alphaToCoverage',
  'premultipliedAlpha',
] as const satisfies readonly (keyof MeshPhysicalMaterial)[]

/** The values of a material that the portrait may tune. */
export type SurfaceValues = Partial<Pick<MeshPhysicalMaterial, (typeof restoredKeys)[number]>>

/** A material as it was before any style. */
export interface SurfaceBaseline {
  readonly kind: SurfaceKind
  readonly values: SurfaceValues
  readonly color?: Color
  readonly normalScale?: Vector2
  readonly envMapRotation?: Euler
}

export function readBaseline(material: Material, kind: SurfaceKind): SurfaceBaseline {
  const { color, normalScale, envMapRotation } = material as MeshPhysicalMaterial
  const source = material as unknown as Record<string, unknown>
  // Some are accessors of its class, and a simple material lacks some.
  const values = restoredKeys.filter((key) => source[key] !== undefined).map((key) => [key, source[key]])
  return {
    kind,
    values: Object.fromEntries(values),
    color: color?.clone(),
    normalScale: normalScale?.clone(),
    envMapRotation: envMapRotation?.clone(),
  }
}

export function restore(material: Material, baseline: SurfaceBaseline): void {
  const { color, normalScale, envMapRotation } = material as MeshPhysicalMaterial
  Object.assign(material, baseline.values)
  if (baseline.color) color.copy(baseline.color)
  if (baseline.normalScale) normalScale.copy(baseline.normalScale)
  if (baseline.envMapRotation) envMapRotation.copy(baseline.envMapRotation)
}
