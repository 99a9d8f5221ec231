/*
 * Checks depth and surface queries against a synthetic tube whose answers follow from its 0.15 m
 * radius. Each case that needs a trunk builds a fresh model, two bones and samples, so moving
 * bones in one cannot disturb another. Expected depths are the radius less the distance from the
 * axis, plus any margin, times the model's scale.
 */
import { Bone, Group, Vector3 } from 'three'
import { describe, expect, it } from 'vitest'
import { type TorsoSample, TorsoShape } from './torso-shape'

/** A trunk as a tube 0.3 m wide from 0.9 to 1.4 m, the upper half carried by her chest. */
function trunk(without: (y: number) => boolean = () => false) {
  const model = new Group()
  const [hips, chest] = [new Bone(), new Bone()]
  chest.position.y = 1.15
  model.add(hips, chest)
  // The shape takes the bones' world matrices as their rest when it is built, so these must be
  // current first.
  model.updateMatrixWorld(true)
  const samples: TorsoSample[] = []
  for (let y = 0.9; y < 1.4; y += 0.005) {
    if (without(y)) continue
    // 48 points a ring reach all 24 sectors of a slice, so only the heights left out need filling
    // in.
    for (let k = 0; k < 48; k++) {
      const angle = (k / 48) * 2 * Math.PI
      const point = new Vector3(0.15 * Math.cos(angle), y, 0.15 * Math.sin(angle))
      samples.push({ point, bone: y < 1.15 ? hips : chest })
    }
  }
  return { model, chest, shape: new TorsoShape(model, () => samples) }
}

const out = new Vector3()

describe('the shape of her trunk', () => {
  it('tells how deep a point lies in her, and the way out', () => {
    const { shape } = trunk()
    expect(shape.depth(new Vector3(0.1, 1.1, 0), 0, out)).toBeCloseTo(0.05, 3)
    expect(out.distanceTo(new Vector3(1, 0, 0))).toBeLessThan(1e-6)
    expect(shape.depth(new Vector3(0.16, 1.1, 0))).toBe(0)
    // 0.15 + 0.02 - 0.16 leaves 0.01 m inside the thickened skin.
    expect(shape.depth(new Vector3(0.16, 1.1, 0), 0.02)).toBeCloseTo(0.01, 3)
    expect(shape.depth(new Vector3(0, 1.6, 0))).toBe(0)
  })

  it('has no gap where her skin belongs to other bones', () => {
    // Slices wholly within the gap get no samples and are blended from the nearest measured ones
    // below and above.
    const { shape } = trunk((y) => y > 1.05 && y < 1.2)
    expect(shape.depth(new Vector3(0, 1.12, 0.1))).toBeCloseTo(0.05, 2)
  })

  it('goes with the bones that carry it, and with the model, whatever its size', () => {
    const { model, chest, shape } = trunk()
    const point = new Vector3(0.1, 1.3, 0)
    const held = chest.worldToLocal(point.clone())
    chest.rotation.x = 0.7
    model.position.x = 3
    model.scale.setScalar(2)
    // `update` reads world matrices without refreshing them, so this has to come before it.
    model.updateMatrixWorld(true)
    shape.update()
    // 0.05 m deep at rest, doubled by the model's scale.
    expect(shape.depth(chest.localToWorld(held))).toBeCloseTo(0.1, 2)
  })

  it('finds where a line leaves her', () => {
    const { shape } = trunk()
    const { point, normal } = shape.surface(new Vector3(0, 1.2, 0.05), new Vector3(0, 0, 2))!
    expect(point.distanceTo(new Vector3(0, 1.2, 0.15))).toBeLessThan(0.001)
    expect(normal.z).toBeGreaterThan(0.999)
    expect(shape.surface(new Vector3(0, 1.2, 0.3), new Vector3(0, 0, 1))).toBeNull()
    // The line ends at z = 0.1, still inside the 0.15 m radius, so it never leaves her within
    // reach.
    expect(shape.surface(new Vector3(0, 1.2, 0), new Vector3(0, 0, 1), 0.1)).toBeNull()
  })

  it('is nowhere when next to nothing of her could be measured', () => {
    expect(new TorsoShape(new Group(), () => []).depth(new Vector3())).toBe(0)
  })
})
