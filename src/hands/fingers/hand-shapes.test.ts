/*
 * Checks the shape arithmetic on plain angle records, with no rig or scene. Expected numbers are
 * worked out from the entries in `SHAPES`, so retuning a shape there can change them.
 */
import { describe, expect, it } from 'vitest'
import { addCurl, blendShapes, breathe, ensureCurl, SHAPES, shapeAngles } from './hand-shapes'

/**
 * `SHAPES` is frozen, while `ensureCurl` and `addCurl` write in place, so they need this writable
 * copy.
 */
const copy = (shape: Parameters<typeof blendShapes>[0]) => blendShapes(shape, shape, 0)

describe('hand shapes', () => {
  it('blend angle by angle, and take whole what only one of them has', () => {
    const bent = { index: { mcp: { flex: 10, twist: 8 } } }
    const half = blendShapes(bent, SHAPES.count2, 0.5)
    expect(half.index?.mcp).toEqual({ flex: 6, spread: 4, twist: 4 })
    expect(half.index?.pip?.flex).toBe(3)
    expect(blendShapes(bent, SHAPES.count2, 1).index?.mcp).toEqual({ flex: 2, spread: 8, twist: 0 })
  })

  it('are never all straight by accident, and stay as they are when only some fingers are', () => {
    expect(ensureCurl({}).pinky).toEqual({ mcp: { flex: 18 }, pip: { flex: 24 }, dip: { flex: 16 } })
    expect(ensureCurl(copy(SHAPES.count5)).index?.mcp).toEqual({ flex: 8, spread: 14 })
    // 9 + 8 = 17 is under the 18 that counts as bent, so pip rises to its least, 12.
    expect(ensureCurl({ index: { mcp: { flex: 9 }, pip: { flex: 8 } } }).index?.pip?.flex).toBe(12)
    for (const some of [SHAPES.count3, SHAPES.relaxed]) expect(ensureCurl(copy(some))).toEqual(some)
  })

  it('curl finger by finger', () => {
    const { index, middle } = addCurl(copy(SHAPES.relaxed), { index: 10 })
    // From 22, 30 and 20, the joints take shares 1, 0.8 and 0.55 of the 10 degrees.
    expect([index?.mcp?.flex, index?.pip?.flex, index?.dip?.flex]).toEqual([32, 38, 25.5])
    expect(middle).toEqual(SHAPES.relaxed.middle)
  })

  it('breathe a little and never drift', () => {
    expect(breathe(SHAPES.pinch, 7, 1.3, 0)).toEqual(SHAPES.pinch)
    const bends = Array.from({ length: 600 }, (_, i) => breathe(SHAPES.pinch, i / 2, 1.3).index!.mcp!.flex!)
    // The two sines weigh 0.6 + 0.4 = 1, so the bend stays within 2.2 of pinch's 38.
    expect(Math.min(...bends)).toBeGreaterThan(38 - 2.21)
    expect(Math.max(...bends)).toBeLessThan(38 + 2.21)
    expect(new Set(bends).size).toBeGreaterThan(500)
  })

  it('are found by name, and an unknown name is a relaxed hand', () => {
    expect(shapeAngles('thumbsUp').index?.mcp?.flex).toBe(80)
    // Names inherited from `Object.prototype` must not be found as shapes.
    for (const name of ['toString', 'constructor', undefined]) expect(shapeAngles(name)).toBe(SHAPES.relaxed)
  })
})
