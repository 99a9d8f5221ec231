/*
 * Checks how far out her arms hang in changing clothes, through the report and the frames that
 * `wear` gives back. The tests put on one garment after another on the same figure, so they also
 * show that nothing of an earlier garment stays in a later result.
 */
import { BufferGeometry } from 'three'
import { expect, it } from 'vitest'
import { cloth, dressed } from '../../test/fixtures/clothes'

it('hangs her arms as close as her clothes let them', () => {
  const { options, trousers, skirt, wear } = dressed()
  const first = wear(trousers)
  const wide = wear(skirt)
  for (const { left, right } of [first, wide]) {
    expect(left).toMatchObject({ cleared: true })
    expect(right.open).toBeCloseTo(left.open, 1)
    // Held out by her rig's rest, they come in until they are just clear.
    expect(left.open).toBeLessThan(left.was)
    expect(left.clearance).toBeGreaterThanOrEqual(0)
    expect(left.clearance).toBeLessThan(0.001)
  }
  expect(wide.left.open).toBeGreaterThan(first.left.open + 3)
  const again = wear(trousers)
  // Exact equality: the skirt worn in between leaves no trace in the angle.
  expect(again.left.open).toBe(first.left.open)
  expect(again.frames.map(({ m }) => m.elements)).toEqual(first.frames.map(({ m }) => m.elements))
  // The very same list, not an equal one, as `stance` hands out its stored result while clothes
  // and Natural stay the same.
  expect(options.natural()).toBe(again.frames)
})

it('makes room for a skirt whose geometry arrives after it was put on', () => {
  const { skirt, wear } = dressed()
  const { geometry } = skirt
  const { left } = wear(skirt)
  // The mesh remains the same object and just its geometry is swapped, so a result remembered by
  // mesh alone would fail here.
  skirt.geometry = new BufferGeometry()
  const bare = wear(skirt)
  expect(bare.left.open).toBeLessThan(left.open)
  skirt.geometry = geometry
  expect(wear(skirt).left.open).toBe(left.open)
})

it('opens them no farther than a person would for the widest of skirts', () => {
  const { skirt, wear } = dressed()
  skirt.geometry = cloth(0.2, 0.6)
  const { left } = wear(skirt)
  expect(left).toMatchObject({ open: 30, cleared: false })
})
