import type { Vec3 } from './vec3'

/** A body as a distance field: about how far a point lies outside it (metres, negative inside). */
export type Field = (x: number, y: number, z: number) => number

interface FormBase {
  /** Names the form: weights and paint find it by this. */
  readonly name: string
  /** How softly it grows out of the forms before it in its group, in metres; 0 leaves a crease. */
  readonly blend: number
  /** The joint that carries the flesh nearest to it. Without one it carries nothing. */
  readonly bone?: string
  /** Also make its mirror image; names and bones that end in ".l" get ".r". */
  readonly mirror?: boolean
  /** Take it away from the group instead of adding it. */
  readonly carve?: boolean
}

export interface Ellipsoid extends FormBase {
  readonly centre: Vec3
  readonly radii: Vec3
  /** Degrees about x, y and z, applied z first, then x, then y. */
  readonly turn?: Vec3
}

/** A rounded limb from one point to another, swelling evenly from the first radius to the second. */
export interface Capsule extends FormBase {
  readonly from: Vec3
  readonly to: Vec3
  readonly radii: readonly [number, number]
}

export type Form = Ellipsoid | Capsule

/** Forms that melt into each other first, and then as a whole into the groups before them. */
export interface FormGroup {
  readonly name: string
  /** How softly the whole group grows out of the body, in metres. */
  readonly join: number
  readonly mirror?: boolean
  readonly forms: readonly Form[]
}

export interface Sculpture {
  readonly field: Field
  /** The forms that carry flesh, mirror images included. */
  readonly forms: readonly Form[]
  /** Writes the distance to each of `forms` into `out`. */
  readonly formDistances: (x: number, y: number, z: number, out: Float64Array) => void
}

/**
 * Turns groups of forms into one flat function. A field is asked millions of times: without loops over
 * objects it answers about ten times as fast.
 */
export function sculpt(groups: readonly FormGroup[]): Sculpture {
  const carriers: Form[] = []
  let body = 'let all=9,d=9,g=9,u=0;'
  let distances = ''
  for (const group of groups.flatMap(withMirrorGroup)) {
    body += 'g=9;'
    for (const form of group.forms.flatMap(withMirrorForm)) {
      body += distanceCode(form, 'd') + blendCode('g', 'd', form.blend, form.carve ?? false)
      if (!form.bone || form.carve) continue
      distances += distanceCode(form, `out[${carriers.length}]`)
      carriers.push(form)
    }
    body += blendCode('all', 'g', group.join, false)
  }
  return {
    field: new Function('x', 'y', 'z', `${body}return all;`) as Field,
    forms: carriers,
    formDistances: new Function('x', 'y', 'z', 'out', distances) as Sculpture['formDistances'],
  }
}

/** The smaller of two distances, rounded where they meet within `blend` metres. */
export function smoothMin(a: number, b: number, blend: number): number {
  const h = Math.max(blend - Math.abs(a - b), 0) / blend
  return Math.min(a, b) - (h * h * h * blend) / 6
}

export const smoothMax = (a: number, b: number, blend: number): number => -smoothMin(-a, -b, blend)

/** The direction in which the field grows fastest: the surface's outward direction, not quite of unit length. */
export function gradient(field: Field, x: number, y: number, z: number, step = 2e-4): Vec3 {
  return [
    (field(x + step, y, z) - field(x - step, y, z)) / (2 * step),
    (field(x, y + step, z) - field(x, y - step, z)) / (2 * step),
    (field(x, y, z + step) - field(x, y, z - step)) / (2 * step),
  ]
}

/** How far a ray runs from inside the body until it leaves it, in metres; `reach` when it never does. */
export function rayToSurface(field: Field, from: Vec3, direction: Vec3, reach: number): number {
  const steps = 160
  const at = (t: number) =>
    field(from[0] + direction[0] * t, from[1] + direction[1] * t, from[2] + direction[2] * t)
  for (let i = 1; i <= steps; i++) {
    if (at((reach * i) / steps) <= 0) continue
    let inside = (reach * (i - 1)) / steps
    let outside = (reach * i) / steps
    for (let k = 0; k < 24; k++) {
      const middle = (inside + outside) / 2
      if (at(middle) > 0) outside = middle
      else inside = middle
    }
    return inside
  }
  return reach
}

function withMirrorGroup(group: FormGroup): FormGroup[] {
  if (!group.mirror) return [group]
  return [group, { ...group, forms: group.forms.map(mirrorForm) }]
}

const withMirrorForm = (form: Form): Form[] => (form.mirror ? [form, mirrorForm(form)] : [form])

function mirrorForm(form: Form): Form {
  const side = { name: otherSide(form.name), bone: form.bone && otherSide(form.bone), mirror: false }
  const flip = ([x, y, z]: Vec3): Vec3 => [-x, y, z]
  if ('from' in form) return { ...form, ...side, from: flip(form.from), to: flip(form.to) }
  const turn = form.turn && ([form.turn[0], -form.turn[1], -form.turn[2]] as const)
  return { ...form, ...side, centre: flip(form.centre), turn }
}

const otherSide = (name: string) => name.replace(/\.l$/, '.r')

function blendCode(sum: string, next: string, blend: number, carve: boolean): string {
  const k = blend || 1e-6
  const [difference, sharp] = carve
    ? [`${sum}+${next}`, `Math.max(${sum},-${next})+`]
    : [`${sum}-${next}`, `Math.min(${sum},${next})-`]
  return `u=Math.max(0,${num(k)}-Math.abs(${difference}))*${num(1 / k)};${sum}=${sharp}u*u*u*${num(k / 6)};`
}

function distanceCode(form: Form, target: string): string {
  return 'from' in form ? capsuleCode(form, target) : ellipsoidCode(form, target)
}

function ellipsoidCode({ centre, radii, turn }: Ellipsoid, target: string): string {
  const [x, y, z] = centre.map(num)
  const [rx, ry, rz] = radii.map((r) => num(1 / r))
  const local = turn ? turnCode(turn) : ''
  return (
    `{let X=x-${x},Y=y-${y},Z=z-${z};${local}` +
    `const a=X*${rx},b=Y*${ry},c=Z*${rz},e=a*${rx},f=b*${ry},h=c*${rz};` +
    'const k=Math.sqrt(a*a+b*b+c*c)+1e-9,l=Math.sqrt(e*e+f*f+h*h)+1e-9;' +
    `${target}=k<0.05?${num(-Math.min(...radii) * 0.97)}:k*(k-1)/l;}`
  )
}

/** From model space into the ellipsoid's own: the transpose of its rotation. */
function turnCode(turn: Vec3): string {
  const [a, b, c] = turn.map((degrees) => (degrees * Math.PI) / 180) as [number, number, number]
  const [ca, sa, cb, sb, cc, sc] = [
    Math.cos(a),
    Math.sin(a),
    Math.cos(b),
    Math.sin(b),
    Math.cos(c),
    Math.sin(c),
  ]
  const row = (p: number, q: number, r: number) => `${num(p)}*X+${num(q)}*Y+${num(r)}*Z`
  return (
    `const A=${row(cb * cc + sb * sa * sc, ca * sc, -sb * cc + cb * sa * sc)},` +
    `B=${row(-cb * sc + sb * sa * cc, ca * cc, sb * sc + cb * sa * cc)},` +
    `C=${row(sb * ca, -sa, cb * ca)};X=A;Y=B;Z=C;`
  )
}

function capsuleCode({ from, to, radii }: Capsule, target: string): string {
  const axis = to.map((v, i) => v - from[i])
  const lengthSquared = axis.reduce((sum, v) => sum + v * v, 0)
  const [x, y, z] = from.map(num)
  const [ax, ay, az] = axis.map(num)
  return (
    `{const X=x-${x},Y=y-${y},Z=z-${z};` +
    `let t=(X*${ax}+Y*${ay}+Z*${az})*${num(1 / lengthSquared)};t=t<0?0:t>1?1:t;` +
    `const e=X-t*${ax},f=Y-t*${ay},h=Z-t*${az};` +
    `${target}=Math.sqrt(e*e+f*f+h*h)-(${num(radii[0])}+t*t*(3-2*t)*${num(radii[1] - radii[0])});}`
  )
}

const num = (v: number): string => `(${Number(v.toPrecision(9))})`
