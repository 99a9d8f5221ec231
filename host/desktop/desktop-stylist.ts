import { Stylist, type StylistOptions } from '../../src/body/stylist'

type Given = Pick<
  StylistOptions,
  'looks' | 'poses' | 'getAvatar' | 'catalogue' | 'savedLooks' | 'wearPreset' | 'say'
>

const LOOK_SHOWN = 900 // ms before she is in the next one of a show

/** Who dresses her as lines ask. On the desktop her poses are put on by others, and nobody takes photos. */
export const desktopStylist = (given: Given): Stylist =>
  new Stylist({
    ...given,
    decide: async () => null,
    getUp() {},
    saveWorn: async () => null,
    face: () => false,
    askedFace: () => false,
    makesFace: () => false,
    relax() {},
    async accent() {},
    flourish: () => sleep(LOOK_SHOWN),
    snapshot: async () => null,
    savePhoto: async () => null,
    taste: { recent: () => ({ liked: [], passed: [] }), add() {} },
    context: () => ({ conversation: [], music: '' }),
    level: () => 'companion',
    now: () => performance.now(),
    clock: () => new Date(),
    sleep,
  })

const sleep = (ms: number): Promise<void> => new Promise((wake) => setTimeout(wake, ms))
