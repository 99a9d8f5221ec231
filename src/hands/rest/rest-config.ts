import type { Avatar3D } from '../../renderer/avatar3d'
import type { Frames } from '../../skeleton/frames'
import type { HandModel } from '../fingers/hand-anatomy'
import { emptyShape, type ShapeAngles } from '../fingers/hand-shapes'
import { measureJoint } from '../fingers/joint-angles'
import { REST_SHAPE } from '../fingers/resting-hand'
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
  const { hands, primary } = handLayer!
  const config = {
    hull,
    envelope,
    hands,
    radii: handLayer!.restSurface!.radii(hands),
    shape: naturalShape(avatar, primary) ?? REST_SHAPE,
  }
  configs.set(avatar, config)
  return config
}

/** Fingers that hang as her artist has them in Natural, on either hand as on the first. */
function naturalShape({ traits, options }: RestHost, [hand]: readonly HandModel[]): ShapeAngles | null {
  if (!traits.ownRestingFingers || !options || !hand) return null
  const shape = emptyShape()
  const idle: Frames = options.idle
  for (const joint of hand.joints) {
    const i = options.bones.findIndex(({ node }) => node === joint.node)
    if (i >= 0) measureJoint(joint, shape[joint.finger]![joint.kind]!, idle[i].q)
  }
  return shape
}
