import { unlessSilent } from '../../renderer/patience'
import type { GarmentFit } from '../../renderer/slots'
import { sarahFit } from './sarah'

/**
 * What makes someone's clothes fit; null for clothes that do as they come. Each loads only its own part,
 * and Sarah's, which is small, comes with the page: she would wait for it after her model.
 */
export function garmentFit(clothes: string | undefined): Promise<GarmentFit> | null {
  switch (clothes) {
    case 'sarah':
      return Promise.resolve(sarahFit)
    case 'iselda':
      return unlessSilent(import('./iselda')).then(({ iseldaFit }) => iseldaFit)
    case 'ming-mei':
      return unlessSilent(import('./ming-mei')).then(({ mingMeiFit }) => mingMeiFit)
    case 'father':
      return unlessSilent(import('./voza')).then(({ vozaFit }) => vozaFit)
    default:
      return null
  }
}
