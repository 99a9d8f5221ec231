import { part } from '../../renderer/patience'
import type { GarmentFit } from '../../renderer/slots'
import { sarahFit } from './sarah'

const iselda = part(() => import('./iselda'))
const mingMei = part(() => import('./ming-mei'))
const voza = part(() => import('./voza'))

/**
 * What makes someone's clothes fit; null for clothes that do as they come. Each loads only its own part,
 * and Sarah's, which is small, comes with the page: she would wait for it after her model.
 */
export function garmentFit(clothes: string | undefined): Promise<GarmentFit> | null {
  switch (clothes) {
    case 'sarah':
      return Promise.resolve(sarahFit)
    case 'iselda':
      return iselda().then(({ iseldaFit }) => iseldaFit)
    case 'ming-mei':
      return mingMei().then(({ mingMeiFit }) => mingMeiFit)
    case 'father':
      return voza().then(({ vozaFit }) => vozaFit)
    default:
      return null
  }
}
