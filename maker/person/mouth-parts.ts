import { mix, smoothstep } from '../forms/curve'
import { mix3, scale, type Vec3 } from '../forms/vec3'
import type { FaceShapes } from './face-shapes'
import { type HeadPart, Sheets } from './head-part'

/** One row of teeth, from the middle outwards; head millimetres. */
interface TeethRow {
  readonly upper: boolean
  readonly widths: readonly number[]
  readonly heights: readonly number[]
  /** The dental arch: half width, depth, and its front. */
  readonly arch: readonly [half: number, deep: number, front: number]
  /** Height of the biting edge. */
  readonly edge: number
}

export interface MouthParts {
  readonly upper: TeethRow
  readonly lower: TeethRow
  /**
   * The tongue's middle and half size, and how far its tip is raised behind the upper teeth. Offsets go straight: from
   * any lower it would come out through the lower lip, not over it.
   */
  readonly tongue: { readonly centre: Vec3; readonly radii: Vec3; readonly raised: number }
}

/**
 * A tooth from its biting edge to its root, which the gum hides and which is left open: how far up it (shares of its
 * height), how wide, and how far its front and back stand out from the arch (millimetres). As a box it is seen from the side.
 */
const TOOTH = [
  { up: 0, wide: 0.86, front: 0.9, back: 0.9 },
  { up: 0.1, wide: 0.98, front: 1.8, back: -0.2 },
  { up: 0.45, wide: 1, front: 2.6, back: -1.8 },
  { up: 1, wide: 0.92, front: 2.3, back: -3 },
] as const
const TOOTH_AROUND = 8
/** What the back of the mouth fades into; linear light. */
const DEPTH: Vec3 = [0.06, 0.011, 0.01]
/** Teeth from behind: from the side and below, the far ones show past the near ones. Red or dark, they are blocks. */
const BACKS: Vec3 = [0.46, 0.34, 0.285]
/** How far a biting edge fades into the mouth: as her lips barely part no more than that shows, as a dashed line of white. */
const EDGE_SHADE = 0.75
/**
 * Where a tooth touches the next it is in shade, and its biting edge rounded off by so many millimetres: from the side a
 * row is one white block otherwise. Less so in front, and in the corners of a laugh, where they would go grey; these two
 * are shares of the arch's half width.
 */
const GAPS = {
  shade: [0.26, 0.17, 0.14] as Vec3,
  round: 0.6,
  front: 0.1,
  beside: [0.15, 0.45],
  corner: [0.85, 0.6],
} as const
const TOOTH_WHITE: Vec3 = [1, 0.95, 0.87]
/** The side ones, in what light comes through her cheeks: only darker, they would be grey. */
const CHEEK_WHITE: Vec3 = [0.72, 0.54, 0.5]
const TONGUE_TIP: Vec3 = [0.54, 0.135, 0.145]
const GUMS: Vec3 = [0.5, 0.14, 0.13]
/** The gums' ends, in the shade of her cheeks. */
const CHEEK: Vec3 = [0.36, 0.09, 0.085]
const GUM = { along: 12, around: 6 }
const TONGUE = { around: 24, along: 14 }

/** Teeth, gums and tongue as one part: it opens with the jaw, and the tongue comes out. */
export function mouthParts(parts: MouthParts, shapes: FaceShapes): HeadPart {
  const sheets = new Sheets()
  teeth(sheets, parts.upper)
  gum(sheets, parts.upper)
  const upperEnd = sheets.points.length
  teeth(sheets, parts.lower)
  gum(sheets, parts.lower)
  const lowerEnd = sheets.points.length
  tongue(sheets, parts.tongue)
  const points = Float64Array.from(sheets.points)
  const moved = shapes.withJaw(points, ([, , z]) => towardsTip(parts.tongue, z))
  // The upper teeth don't hang from the jaw, and the lower ones don't follow the tongue.
  const upper = shapes.withTeeth(points.subarray(0, upperEnd))
  const lower = shapes.withJaw(points.subarray(upperEnd, lowerEnd))
  for (const [name, offsets] of moved) {
    offsets.set(upper.get(name) ?? new Float64Array(upperEnd))
    offsets.set(lower.get(name)!, upperEnd)
  }
  return { mesh: sheets.mesh, colours: sheets.colours, shapes: moved }
}

function teeth(sheets: Sheets, { upper, widths, heights, arch, edge }: TeethRow): void {
  // The cheeks leave the lower ones in the dark much sooner.
  const [lit, dark] = upper ? [0.62, 1.1] : [0.35, 0.95]
  const backs = scale(BACKS, upper ? 1 : 0.6)
  let turn = 0
  widths.forEach((width, i) => {
    const start = turn
    for (let gone = 0; gone < width; turn += 0.004)
      gone += Math.hypot(...difference(onArch(arch, turn + 0.004), onArch(arch, turn)))
    const middle = (start + turn) / 2
    const height = heights[i]!
    for (const side of [1, -1]) {
      for (const { up, wide, front, back } of TOOTH)
        for (let k = 0; k < TOOTH_AROUND; k++) {
          const lon = (2 * Math.PI * k) / TOOTH_AROUND
          const x = squared(Math.cos(lon), 0.4) * width * 0.56 * wide
          const z = mix(back, front, 0.5 + 0.5 * squared(Math.sin(lon), 0.5))
          // Bent along the arch: as straight blocks they would stand in steps from the side.
          const at = middle + (x / width) * (turn - start)
          const [px, pz] = onArch(arch, at)
          const [tx, tz] = alongArch(arch, at)
          const out = px - tz * z
          const beside = smoothstep(...GAPS.beside, out / arch[0]) * smoothstep(...GAPS.corner, out / arch[0])
          const gap = Math.min(1, 2 * Math.cos(lon) ** 2) * mix(GAPS.front, 1, beside)
          const high = up * height + GAPS.round * (1 - up) * gap
          sheets.points.push(side * out, edge + (upper ? high : -high) + rise(px, upper), pz + tx * z)
          // Lips and cheeks throw no shadow on them: without this they are a white bar.
          const light = mix(0.98, 0.4, smoothstep(0.05, 0.95, up)) * (upper ? 1 : 0.42)
          const white = mix3(TOOTH_WHITE, CHEEK_WHITE, smoothstep(0.3, 0.85, out / arch[0]))
          const deep = Math.max(smoothstep(lit, dark, out / arch[0]), up ? 0 : EDGE_SHADE)
          const face = mix3(scale(mix3(white, GAPS.shade, gap), light), DEPTH, deep)
          sheets.colours.push(...mix3(face, backs, smoothstep(0.3, -0.6, Math.sin(lon))))
        }
      sheets.sheet(TOOTH.length, TOOTH_AROUND, { closed: true, flip: side > 0 === upper })
    }
  })
}

function gum(sheets: Sheets, { upper, widths, arch, edge }: TeethRow): void {
  const end = widths.reduce((sum, width) => sum + width, 0) / 28
  for (let i = 0; i <= GUM.along; i++) {
    const turn = mix(-end, end, i / GUM.along)
    const [x, z] = onArch(arch, turn)
    const [tx, tz] = alongArch(arch, turn)
    for (let k = 0; k < GUM.around; k++) {
      const round = (k / GUM.around) * 2 * Math.PI
      // It thins out over the last tooth and takes on the cheeks' red: in a laugh it would end as a pink block, and a
      // dark end leaves a black wedge in each corner.
      const behind = smoothstep(0.88, 1.02, Math.abs(x) / arch[0])
      const out = Math.cos(round) * 2.6 * (1 - behind) - 0.6
      const y = edge + (upper ? 11.6 : -10.5) + 4.5 * mix(1, 0.2, behind) * Math.sin(round) + rise(x, upper)
      sheets.points.push(x - tz * out, y, z + tx * out)
      sheets.colours.push(...mix3(GUMS, CHEEK, smoothstep(0.5, 0.9, Math.abs(x) / arch[0])))
    }
  }
  sheets.sheet(GUM.along + 1, GUM.around, { closed: true, flip: true })
}

/** How much of the tongue's own way a place on it goes, 0..1. */
const towardsTip = ({ centre, radii }: MouthParts['tongue'], z: number) =>
  smoothstep(centre[2] - 24, centre[2] + radii[2], z)

function tongue(sheets: Sheets, shape: MouthParts['tongue']): void {
  const { centre, radii, raised } = shape
  for (let j = 0; j <= TONGUE.along; j++)
    for (let k = 0; k < TONGUE.around; k++) {
      // Closest at the tip: a first ring farther back would end it in a straight edge.
      const lat = Math.PI * (j / TONGUE.along) ** 1.7
      const lon = (2 * Math.PI * k) / TONGUE.around
      const ahead = Math.cos(lat)
      // Broad to the tip: it lies along the teeth, and is seen from the side.
      const wide = squared(Math.sin(lat), 0.5)
      const x = wide * squared(Math.cos(lon), 0.8) * radii[0]
      // Thin at the tip, or she would put out a sausage.
      const thick = mix(0.5, 1, smoothstep(1, -0.1, ahead))
      let y = wide * squared(Math.sin(lon), 0.8) * radii[1] * thick
      if (y > 0) y -= 1 * Math.exp((-x * x) / 16) * smoothstep(1, 0.2, Math.abs(ahead))
      const z = centre[2] + radii[2] * ahead
      sheets.points.push(centre[0] + x, centre[1] + y + raised * towardsTip(shape, z) ** 2, z)
      // Its sides lie in the shade of the teeth.
      const shaded = Math.max(
        smoothstep(0.85, 0.1, ahead),
        0.75 * smoothstep(0.3, 1.05, Math.abs(x) / radii[0]) * smoothstep(1, 0.1, ahead),
      )
      sheets.colours.push(...mix3(TONGUE_TIP, DEPTH, shaded))
    }
  sheets.sheet(TONGUE.along + 1, TONGUE.around, { closed: true, flip: true })
}

/** Rows of teeth curve up to the sides, as the lower lip does in a smile; the lower one less, or it would look out. */
const rise = (x: number, upper: boolean) => (upper ? 0.0085 : 0.0014) * x * x

function onArch([half, deep, front]: TeethRow['arch'], turn: number): [number, number] {
  return [half * Math.sin(turn), front - deep * (1 - Math.cos(turn))]
}

/** The arch's direction at a place, of length 1. */
function alongArch(arch: TeethRow['arch'], turn: number): [number, number] {
  const [x, z] = difference(onArch(arch, turn + 0.01), onArch(arch, turn - 0.01))
  const size = Math.hypot(x, z)
  return [x / size, z / size]
}

const difference = (a: [number, number], b: [number, number]): [number, number] => [a[0] - b[0], a[1] - b[1]]

/** Rounds a box: the smaller the power, the squarer. */
const squared = (v: number, power: number) => Math.sign(v) * Math.abs(v) ** power
