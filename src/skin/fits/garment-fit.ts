import type { GarmentFit } from '../../renderer/slots'

/** What makes a character's clothes fit; null for one whose clothes do as they come. Only its own part is loaded. */
export function garmentFit(characterId: string | null): Promise<GarmentFit> | null {
  switch (characterId) {
    case 'sarah':
      return import('./sarah').then(({ sarahFit }) => sarahFit)
    case 'iselda':
      return import('./iselda').then(({ iseldaFit }) => iseldaFit)
    case 'ming-mei':
      return import('./ming-mei').then(({ mingMeiFit }) => mingMeiFit)
    case 'father':
      return import('./voza').then(({ vozaFit }) => vozaFit)
    default:
      return null
  }
}
