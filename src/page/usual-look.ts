import type { Avatar3DOptions } from '../options/avatar3d-options'
import { request } from '../renderer/patience'
import { isRecord } from '../skeleton/record'
import type { ProposedLook } from './address'

/** The body pose of somebody who has no usual one. */
export const STANDING = 'Ps007.stand'

/** The look a character usually wears, from the app's defaults; an empty look when it has none for her. */
export async function usualLook(slug: string, ask: typeof fetch = request): Promise<ProposedLook> {
  try {
    const response = await ask('/default-appearance.json')
    const looks: unknown = response.ok ? await response.json() : {}
    const look = isRecord(looks) && Object.hasOwn(looks, slug) ? looks[slug] : {}
    if (!isRecord(look)) return {}
    const { followCursor: _, ...usual } = look
    return usual
  } catch {
    return {}
  }
}

/**
 * A look she can rest in. Without its prop a grip makes no sense: she goes back to her
 * usual body pose, or to standing when that is a grip as well.
 */
export function restingLook(
  { props }: Pick<Avatar3DOptions, 'props'>,
  look: ProposedLook,
  usualBody: unknown,
): ProposedLook {
  const isGrip = (body: unknown) => !!body && props.some((prop) => prop.pose === body)
  if (!isGrip(look.body) || props.some(({ id }) => id === look.prop)) return look
  const body = usualBody && !isGrip(usualBody) ? usualBody : STANDING
  return { ...look, body, hands: '', leftHand: '', rightHand: '' }
}
