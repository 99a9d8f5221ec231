import type { Avatar3D } from '../../renderer/avatar3d'
import type { RestConfig } from './resting-stance'

/** Whose arms rest. */
export type RestHost = Pick<Avatar3D, 'handLayer' | 'options' | 'traits' | 'clearance'>

const configs = new WeakMap<RestHost, RestConfig>()

/** What her arms rest against now: the same object until she wears something else. Null where she can't be measured. */
export function restConfig(avatar: RestHost): RestConfig | null {
  const { handLayer } = avatar
  const hull = handLayer?.restSurface?.hull
  if (!hull) return null
  const known = configs.get(avatar)
  const envelope = avatar.clearance?.hipEnvelope ?? null
  if (known && known.hull === hull && known.envelope === envelope) return known
  const { hands } = handLayer!
  const config = {
    hull,
    envelope,
    hands,
    radii: handLayer!.restSurface!.radii(hands),
    shape: handLayer!.restShape,
  }
  configs.set(avatar, config)
  return config
}
