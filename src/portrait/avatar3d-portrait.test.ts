/*
 * Checks the portrait studio in numbers, without a graphics card: the display curves and table,
 * the folding of fill lights, and how AvatarPortrait answers changes of style and quality. The
 * helper portrait() builds real materials and lamps round a plain object in place of the renderer.
 * Each test that needs one builds its own, drives it through configure, quality or load, and reads
 * the outcome from materials, rig and shadow map.
 */
import {
  BufferGeometry,
  type Color,
  DirectionalLight,
  Group,
  HemisphereLight,
  Mesh,
  MeshPhysicalMaterial,
  Scene,
  Vector3,
} from 'three'
import { expect, it } from 'vitest'
import type { Avatar3DAppearance } from '../options/avatar3d-appearance'
import type { Avatar3D } from '../renderer/avatar3d'
import { noRig } from '../renderer/rig/rig'
import { AvatarPortrait } from './avatar3d-portrait'
import { displayTable } from './bake-display'
import { FILMIC_CURVE, filmicDisplay, LOG2_DOMAIN, TABLE_SIDE } from './display-curve'
import { foldFills } from './fill-light'

/**
 * The inverse of lightAt in the table's maker: 0 at the darkest light of the domain, 1 at the
 * brightest, evenly spaced in stops.
 */
const place = (light: number) => (Math.log2(light) - LOG2_DOMAIN[0]) / (LOG2_DOMAIN[1] - LOG2_DOMAIN[0])

it('develops a grey card to the middle of the screen, on either film', () => {
  // A precision of -0.5 allows about 1.58 either way, half of 10 to the power 0.5.
  expect(255 * filmicDisplay(place(0.18))).toBeCloseTo(128, -0.5)
  expect(FILMIC_CURVE).toHaveLength(9)
  const side = TABLE_SIDE.agx
  const table = new Uint16Array(displayTable('agx').buffer)
  // 129³ texels of four half floats, two bytes each.
  expect(table.byteLength).toBe(17_173_512)
  const middle = Math.round(place(0.18) * (side - 1))
  // Red runs fastest, then green, then blue, so the grey texel lies at middle + middle · side +
  // middle · side², times four channels.
  const [red, green, blue] = table.subarray(4 * middle * (1 + side + side * side))
  // One half, as a half float, and no colour.
  for (const channel of [red, green, blue]) expect(Math.abs(channel - 0x3800)).toBeLessThan(0x40)
})

/** What a light of the sky throws on a surface that faces this way. */
function thrown({ position, color, groundColor, intensity }: HemisphereLight, normal: Vector3): Color {
  const share = 0.5 + 0.5 * normal.dot(position.clone().normalize())
  return groundColor.clone().lerp(color, share).multiplyScalar(intensity)
}

it('folds a sky into the soft light that stands in for it, unchanged, and lamps so that they keep their side', () => {
  const lights = new Group()
  const sky = new HemisphereLight('#ffe0c0', '#405070', 0.7)
  const soft = new HemisphereLight()
  // The first lamp must add nothing to the fold, or the soft light would outshine the sky it is
  // compared with.
  lights.add(new DirectionalLight(), sky, soft)
  foldFills(lights, soft)
  for (const normal of [new Vector3(0, 1, 0), new Vector3(0, -1, 0), new Vector3(1, 0, 0)]) {
    const [before, now] = [thrown(sky, normal), thrown(soft, normal)]
    for (const channel of ['r', 'g', 'b'] as const) expect(now[channel]).toBeCloseTo(before[channel], 5)
  }
  const lamp = new DirectionalLight('#ffffff', 1)
  lamp.position.set(5, 0, 0)
  lights.remove(sky).add(lamp)
  // Folds into the same light again: the exact 0 on the far side below shows that nothing of the
  // removed sky is left in it.
  foldFills(lights, soft)
  expect(thrown(soft, new Vector3(1, 0, 0)).r).toBeGreaterThan(0.7)
  expect(thrown(soft, new Vector3(-1, 0, 0)).r).toBe(0)
})

/** A head of one mesh for each surface, and what a portrait asks of the rest of her. */
function portrait(whose: string) {
  const kinds = ['skin', 'hair', 'iris', 'cornea', 'lash', undefined]
  const materials = kinds.map((kind) => {
    // Both values differ from three's default of 1, so a reset to defaults can't pass for a return
    // to the loaded look.
    const material = new MeshPhysicalMaterial({ roughness: 0.42, specularIntensity: 0.9 })
    if (kind) material.userData.avatarPortrait = kind
    return material
  })
  const model = new Group()
  for (const material of materials) model.add(new Mesh(new BufferGeometry(), material))
  const lights = new Group()
  for (let i = 0; i < 4; i++) lights.add(new DirectionalLight())
  lights.add(new HemisphereLight())
  const shadowMap = { enabled: false }
  const renderer = { shadowMap, toneMapping: 0, toneMappingExposure: 1, extensions: { has: () => true } }
  const { bones } = noRig()
  // The casts below silence the compiler, so a field that the portrait newly reads has to be added
  // here by hand. A missing one reads as undefined: without `disposed`, takeMaps goes on as for a
  // living avatar.
  const avatar = {
    traits: { portrait: whose },
    model,
    renderer,
    bones,
    renderProfile: {},
    scene: new Scene(),
  }
  const appearance = { materials: new Map(materials.map((material) => [material, {}])), lights }
  return {
    of: new AvatarPortrait(avatar as unknown as Avatar3D, appearance as unknown as Avatar3DAppearance),
    materials,
    shadowMap,
    /** All that decides how her surfaces look. */
    look: () =>
      materials.map((material) => {
        // toJSON says nothing of shader code patched in at compile time; the program's cache key
        // can show it.
        const { uuid: _, ...values } = material.toJSON()
        return [values, material.customProgramCacheKey(), material.blending, material.depthWrite]
      }),
  }
}

it.each(['sarah', 'nobody'])('leaves nothing of one style in the next (%s)', (id) => {
  const { of, look, materials } = portrait(id)
  of.configure('classic')
  const loaded = look()
  expect(materials[0].specularIntensity).toBe(0.9)
  of.configure('studio')
  const studio = look()
  expect(studio).not.toEqual(loaded)
  of.configure('soft', 'quality')
  // Without a profile, quality falls back to 'balanced', the same as for the first studio look, so
  // the two can be compared.
  of.configure('studio')
  expect(look()).toEqual(studio)
  of.configure('classic')
  expect(look()).toEqual(loaded)
})

it('lights by plain lamps and without shadows where the phone is weak', () => {
  const { of, shadowMap } = portrait('sarah')
  const shown = () => [of.rig!.area.visible, of.rig!.fast.visible, shadowMap.enabled]
  of.configure('studio', 'minimal')
  expect(shown()).toEqual([false, true, false])
  of.quality('balanced')
  // The tables for soft lamps aren't here: plain ones stand in.
  expect(shown()).toEqual([false, true, true])
  // Even the best profile shows no lamps of the rig here: classic makes the portrait inactive,
  // which hides the rig but keeps it.
  of.configure('classic', 'quality')
  expect(shown()).toEqual([false, false, false])
})

it('fetches the maps of her skin when the quality rises while her film is still coming', async () => {
  const { of } = portrait('nobody')
  of.quality('eco')
  const asked: string[] = []
  const coming = of.load({ portrait: { skinAO: 'ao.png' } }, (file) => {
    asked.push(file)
    // Never settles, so the await below also proves that load doesn't wait for maps fetched late.
    return new Promise(() => {})
  })
  // Load is still suspended and hasn't set fetchMaps, so this call fetches nothing. The request
  // comes when load resumes and takeMaps runs quality again with the risen profile.
  of.quality('balanced')
  await coming
  expect(asked).toEqual(['ao.png'])
})

it('dims its lamps and lights her edge for a dark stage, and has them back as they were', () => {
  const { of } = portrait('sarah')
  of.configure('studio', 'minimal')
  const lamps = () => of.rig!.fast.children.slice(0, 3).map((lamp) => (lamp as DirectionalLight).intensity)
  const bright = lamps()
  of.rig!.suit(true)
  const [key, fill, rim] = lamps()
  expect([key < 0.6 * bright[0], fill < 0.6 * bright[1], rim > 3 * bright[2]]).toEqual([true, true, true])
  of.rig!.suit(false)
  // Exact equality: scaling back by division could leave rounding errors behind.
  expect(lamps()).toEqual(bright)
})
