/*
 * Changes one thing at a time in a scene's lights and collects the revision after each, so that
 * equal numbers betray a missed change or two scenes taken for one.
 */
import { Color, Matrix4, Vector3 } from 'three'
import { expect, it } from 'vitest'
import { lightsRevision } from './sent-lights'

/**
 * Lists that stay empty, but must be there, since `lightsRevision` reads the length of each.
 */
const NONE = ['sun', 'sunShadow', 'directionalShadow', 'point', 'pointShadow', 'spot', 'spotShadow', 'hemi']

const scene = () => ({
  ...Object.fromEntries(NONE.map((list) => [list, [] as object[]])),
  ambient: [0, 0, 0],
  directional: [{ direction: new Vector3(0, 1, 0), color: new Color(1, 1, 1) }],
  directionalShadowMatrix: [new Matrix4()],
  rectArea: [] as object[],
})

it('tells of every change to a light, and keeps scenes apart', () => {
  const [here, there] = [scene(), scene()]
  const told = [lightsRevision(here)]
  const changes = [
    () => here.directional[0].direction.set(1, 0, 0),
    () => here.directional[0].color.setRGB(1, 1, 0.5),
    () => here.ambient.fill(0.1),
    () => here.directionalShadowMatrix[0].makeTranslation(0, 0, 1),
    () => here.rectArea.push({ halfWidth: new Vector3() }),
    () => here.rectArea.pop(),
  ]
  for (const change of changes) {
    change()
    told.push(lightsRevision(here))
    // Asked again with nothing changed, it must give the same number.
    expect(lightsRevision(here)).toBe(told.at(-1))
  }
  told.push(lightsRevision(there))
  expect(new Set(told).size).toBe(told.length)
  // The other scene was told last, so this one's number is second from the end.
  expect(lightsRevision(here)).toBe(told.at(-2))
})
