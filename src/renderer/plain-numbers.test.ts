/*
 * Asks V8 whether a matrix still keeps its elements as raw doubles once the two bare imports have
 * run.
 */
import { setFlagsFromString } from 'node:v8'
import { Matrix4 } from 'three'
import { expect, it } from 'vitest'
import './late-layers'
import './load-sequence'

it('leaves the numbers of matrices plain: a single frozen list of them makes objects of all', () => {
  setFlagsFromString('--allow-natives-syntax')
  // Built from a string because the % call parses only after the flag is set.
  const isPlain = new Function('list', 'return %HasDoubleElements(list)')
  expect(isPlain(new Matrix4().makeRotationX(1).elements)).toBe(true)
})
