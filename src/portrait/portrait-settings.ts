/** Which film a character's picture is developed on. */
export type DisplayTransform = 'filmic' | 'agx'

/** A colour's three channels: red, green, blue. Linear unless said otherwise. */
export type Channels = readonly [red: number, green: number, blue: number]

/** How one character is photographed. Characters without one get neither the lamps nor the film. */
export interface PortraitCalibration {
  readonly displayTransform: DisplayTransform
  /** Height of the lamps' middle above the head bone, in the lamps' own unit, which grows with the model. */
  readonly headOffset: number
  readonly exposure: number
  readonly softExposure: number
  /** Strength of the surroundings in her hair. */
  readonly hairEnvironment: number
  readonly hairSpecular?: number
  /** Hair that lets light through instead of throwing it back as metal does. */
  readonly hairTransport?: number
  readonly keyColor: string
  readonly rim: number
  /** How far light spreads under her skin, in scene units for skin of full strength. */
  readonly diffusionRadius?: number
  /** How much creases darken, 0 to 1. */
  readonly aoStrength?: number
  /** How widely each channel spreads. */
  readonly channelVariance?: Channels
  /** What shines through where her skin is thin. */
  readonly skinTint?: Channels
}

const RED_FIRST: Channels = [2.25, 0.027777778, 0.006944444]

/** By whose portrait it is. */
export const portraitSettings: ReadonlyMap<string | undefined, PortraitCalibration> = new Map(
  Object.entries<PortraitCalibration>({
    zov: {
      displayTransform: 'filmic',
      headOffset: 0.10050046,
      exposure: 1.2,
      softExposure: 1.35,
      hairEnvironment: 0.14,
      keyColor: '#fff0e9',
      rim: 3,
      diffusionRadius: 0.16,
      channelVariance: RED_FIRST,
      skinTint: [0.42548996, 0.002338724, 0],
    },
    sarah: {
      displayTransform: 'filmic',
      headOffset: 0.10050046,
      exposure: 1.2,
      softExposure: 1.35,
      hairEnvironment: 0.05,
      hairSpecular: 0.06,
      hairTransport: 0.25,
      keyColor: '#fff0e9',
      rim: 2.5,
      diffusionRadius: 0.16,
      channelVariance: RED_FIRST,
      skinTint: [0.42548996, 0.004867622, 0],
    },
    iselda: {
      displayTransform: 'filmic',
      headOffset: 0.0921685,
      exposure: 1.5,
      softExposure: 1.65,
      hairEnvironment: 0.2,
      keyColor: '#fff4fc',
      rim: 4,
    },
    'ming-mei': {
      displayTransform: 'filmic',
      headOffset: 0.080164785,
      exposure: 1.5,
      softExposure: 1.65,
      hairEnvironment: 0.5,
      keyColor: '#fff4fc',
      rim: 4,
      diffusionRadius: 0.14,
    },
    father: {
      displayTransform: 'agx',
      headOffset: 0.080405,
      exposure: 1.05,
      softExposure: 1.2,
      hairEnvironment: 0.12,
      keyColor: '#fff0e9',
      rim: 2.5,
      diffusionRadius: 0.12,
    },
    hugh: {
      displayTransform: 'filmic',
      headOffset: 0.10050046,
      exposure: 1.2,
      softExposure: 1.35,
      hairEnvironment: 0.1,
      keyColor: '#fff0e9',
      rim: 2.5,
      diffusionRadius: 0.16,
      channelVariance: RED_FIRST,
    },
    seraphim: {
      displayTransform: 'agx',
      headOffset: 0.10050046,
      exposure: 1.2,
      softExposure: 1.32,
      hairEnvironment: 0.065,
      keyColor: '#ffe9e2',
      rim: 2.5,
      diffusionRadius: 0.15,
      aoStrength: 0.5,
      channelVariance: RED_FIRST,
    },
  }),
)
