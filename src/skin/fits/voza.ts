/*
 * Runs his fitting steps on one mesh in turn, most of which return early for meshes they don't
 * concern.
 */
import type { GarmentFit } from '../../renderer/slots'
import { nameOf } from '../../skeleton/frames'
import { coverVozaSkin } from './voza-coverage'
import { slopeVozaShoulders } from './voza-shoulders'
import { fitVozaSneakers } from './voza-sneakers'
import { colorVozaSweater } from './voza-sweater'

export const vozaFit: GarmentFit = {
  fitGarment(mesh) {
    slopeVozaShoulders(mesh)
    // A geometry that streams in is coloured like the one before it.
    const { vozaSweaterColors: colours } = mesh.userData
    if (colours) colorVozaSweater(mesh, colours.color, colours.shirt)
    if (/^(Canvas_shoes|Base_Body)$/.test(nameOf(mesh))) fitVozaSneakers(mesh)
    // Comes last because it picks skin by height, from positions that the earlier steps may have
    // moved.
    coverVozaSkin(mesh)
  },
  paintSweater: colorVozaSweater,
}
