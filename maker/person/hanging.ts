/*
 * Replaces the changes of the trailing chains' joints with ones taken from where `settled` brings
 * them to rest; the other joints keep the change the pose gave them.
 */
import { Matrix4, Quaternion, Vector3 } from 'three'
import { type MatrixRows, matrix } from '../../src/options/frames'
import type { Figure } from '../motion/puppet'
import { settled } from '../motion/trail'
import { rows } from './posing'

type Deltas = Readonly<Record<string, MatrixRows>>

/** A pose, given as changes of rest matrices, in which what trails behind her hangs as it comes to rest. */
export function hanging(figure: Omit<Figure, 'limbs'>, deltas: Deltas): Deltas {
  const { joints, chains } = figure.puppet
  const changes = joints.map(({ name }) => matrix(deltas[name]!))
  const still = settled(figure, {
    at: changes.map((change, i) => figure.rest[i]!.clone().applyMatrix4(change)),
    turn: changes.map((change) => new Quaternion().setFromRotationMatrix(change)),
    swell: [],
    standing: {},
  })
  const hung = Object.values(chains).flatMap((chain) =>
    chain.joints.map((name) => {
      const i = figure.find(name)
      // A change turns about the model's origin, so the turned rest place is subtracted from the
      // settled one: rest (0, 1, 0) turned to (-1, 0, 0) and settled at (0, 1, 0) needs a shift of
      // (1, 1, 0).
      const from = new Vector3().copy(figure.rest[i]!).applyQuaternion(still.turn[i]!)
      const change = new Matrix4().makeRotationFromQuaternion(still.turn[i]!)
      return [name, rows(change.setPosition(still.at[i]!.clone().sub(from)))]
    }),
  )
  return { ...deltas, ...Object.fromEntries(hung) }
}
