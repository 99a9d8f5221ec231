/*
 * Checks that textures hold on to their units from one material to the next. Calling what `card`
 * returns begins a material, and the `Ask` it yields hands out units until the next begins.
 */
import { Texture } from 'three'
import { expect, it } from 'vitest'
import { texturePlaces } from './texture-places'

type Ask = (texture: Texture | null) => number

/** A graphics card with so many units, and the function by which the library asks for one as it sets a material. */
function card(units: number): () => Ask {
  const textures = { allocateTextureUnit: () => 0 }
  const gl = { getParameter: () => units } as unknown as WebGL2RenderingContext
  return () => texturePlaces(textures, gl).allocateTextureUnit as Ask
}

it('keeps a texture where it is, whatever materials ask for in between', () => {
  const material = card(32)
  const [skin, cloth, room] = [new Texture(), new Texture(), new Texture()]
  // `map` also passes the index as the last place. Below 8 it matches nothing held, so textures
  // are found by id.
  const first = [skin, room].map(material())
  const second = [cloth, null, room].map(material())
  expect(second[2]).toBe(first[1])
  expect([skin, room].map(material())).toEqual(first)
  expect(new Set([...first, ...second]).size).toBe(4)
})

it('takes the unit of what was not needed for longest when all are taken, never one of the same material', () => {
  // Three places remain beyond the 8 mesh units: d evicts b, then e evicts c.
  const material = card(8 + 3)
  const [a, b, c, d, e] = Array.from({ length: 5 }, () => new Texture())
  const [, atB, atC] = [a, b, c].map(material())
  ;[a].map(material())
  const [atD, atE, again] = [d, e, d].map(material())
  expect([atD, atE, again]).toEqual([atB, atC, atB])
})
