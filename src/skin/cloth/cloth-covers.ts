/** Which of someone's garments hide the skin that pokes through them, and where. Metres, in her rest pose. */
export interface ClothCover {
  /**
   * Source names of the meshes, from the outermost in: the outermost that is worn hides what is under it. With each,
   * how far before the cloth something still counts as poking through.
   */
  readonly garments: ReadonlyMap<string, number>
  /** Source names of what is sewn into them and is only ever seen from below: more of it is hidden. */
  readonly linings?: readonly string[]
  /** Names of the materials that must not show through them: also trousers under a coat. */
  readonly hidden: readonly string[]
  /** And of tall shoes, all the way down: they may lie on a skirt, so only what just pokes through it is hidden. */
  readonly shoes?: readonly string[]
  /** Farther from her middle nothing is hidden: her arms and hands may be in front of anything. */
  readonly halfWidth: number
  readonly from: number
  readonly to: number
}

/** A hand may rest on a stiff coat and stay; a skirt gives way to her thighs. */
const WOOL = 0.025
const SKIRT = 0.035
/** As she sits it sinks so far between her thighs and her belly. With more, scraps of its sides show through her thighs. */
const BRIEF = 0.015

/** By whose clothes they are. */
export const CLOTH_COVERS: ReadonlyMap<string | undefined, ClothCover> = new Map([
  [
    'hugh',
    {
      garments: new Map([['Coat', WOOL]]),
      hidden: ['Jeans', 'Jeans Seams', 'Skin'],
      halfWidth: 0.24,
      from: 0.8,
      to: 1.48,
    },
  ],
  [
    'sarah',
    {
      garments: new Map([
        ['Fem-A_Top_Ac_ChnCt', WOOL],
        ['Fem-A_Whl_Ac_VDress', SKIRT],
        ['Fem-A_Bot_Ac_BknBrzl_1', BRIEF],
      ]),
      linings: ['Fem-A_Whl_Ac_VDress_Shorts'],
      hidden: ['Top_Sara01A_M.001', 'Bot_Ac_BknBrzl', 'Whl_Ac_VDress', 'Bot_Ac_ChnPnts', 'Top_Ac_Tshtt'],
      shoes: ['Fot_Ac_Chnhl'],
      halfWidth: 0.25,
      // Down to the hems: seated, her thighs and knees press against the skirt all along.
      from: 0.3,
      to: 1.13,
    },
  ],
  [
    'iselda',
    {
      garments: new Map([
        ['Short Skirt', SKIRT],
        ['Long Skirt', SKIRT],
      ]),
      hidden: ['skin'],
      halfWidth: 0.25,
      from: 0.5,
      to: 1.09,
    },
  ],
])

/** How far before a skirt its lining is hidden: as she squats, the skirt sinks into her lap that deep between the shorts' legs. Metres. */
export const LINING_DEPTH = 0.15

/** How far before a skirt a boot's shaft is hidden. Metres. */
export const SHOE_DEPTH = 0.012

/** A brief that lies on her skin like paint is hidden by a dress, but only as far as it can poke through. Metres. */
export const UNDERLAYER_DEPTH = 0.008
