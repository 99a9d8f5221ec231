import type { Voice } from './speech'

export type Language = 'english' | 'spanish' | 'chinese' | 'italian' | 'catalan' | 'czech' | 'finnish'

interface Teacher {
  readonly voice: Voice
  readonly language: Language
  /** How often the net hears its sentences, each time in another room and from another throat. */
  readonly times: number
}

const recorded = (
  engine: 'flite' | 'festival',
  name: string,
  language: Language,
  times: number,
): Teacher => ({
  voice: { engine, name, language },
  language,
  times,
})
const built = (name: string, speed: number, pitch: number, language: Language, times = 1): Teacher => ({
  voice: { engine: 'espeak', name, speed, pitch },
  language,
  times,
})

/**
 * Who teaches the net. The bench reads her in flite's "rms", which must stay unknown to it. People's own recordings have
 * no times of their sounds: taught with times that the net itself had found, it missed a tenth more of his p, b and m.
 */
export const TEACHERS: readonly Teacher[] = [
  // Made from recordings of people.
  recorded('flite', 'slt', 'english', 4),
  recorded('flite', 'awb', 'english', 4),
  recorded('flite', 'kal16', 'english', 3),
  recorded('festival', 'cmu_us_slt_arctic_hts', 'english', 2),
  recorded('festival', 'ked_diphone', 'english', 3),
  recorded('festival', 'lp_diphone', 'italian', 2),
  recorded('festival', 'pc_diphone', 'italian', 2),
  recorded('festival', 'upc_ca_ona_hts', 'catalan', 3),
  recorded('festival', 'czech_dita', 'czech', 3),
  recorded('festival', 'czech_krb', 'czech', 3),
  recorded('festival', 'czech_machac', 'czech', 3),
  recorded('festival', 'czech_ph', 'czech', 3),
  recorded('festival', 'suo_fi_lj_diphone', 'finnish', 3),
  recorded('festival', 'hy_fi_mv_diphone', 'finnish', 3),
  // Built from formants, in many timbres.
  built('en+f4', 155, 62, 'english', 2),
  built('en-us', 175, 50, 'english'),
  built('en-us+f2', 200, 55, 'english'),
  built('en-us+f3', 150, 60, 'english'),
  built('en-us+m3', 170, 45, 'english'),
  built('en-us+m7', 220, 40, 'english'),
  built('en-gb+f5', 230, 65, 'english'),
  built('en-us+Annie', 165, 50, 'english'),
  built('en+f3', 250, 60, 'english', 2),
  built('en-us+f4', 80, 55, 'english', 2),
  built('en-gb+Alicia', 180, 50, 'english'),
  built('es+f4', 155, 62, 'spanish', 2),
  built('es-419+f3', 180, 55, 'spanish', 2),
  built('es+m3', 170, 45, 'spanish'),
  built('es-419', 200, 50, 'spanish'),
  built('es+f2', 240, 60, 'spanish', 2),
  built('cmn-latn-pinyin+f4', 155, 62, 'chinese', 2),
  built('cmn-latn-pinyin+f2', 180, 55, 'chinese', 2),
  built('cmn-latn-pinyin+m3', 170, 45, 'chinese'),
  built('cmn-latn-pinyin+f3', 220, 60, 'chinese', 2),
  built('it+f3', 170, 55, 'italian'),
  built('ca+f2', 170, 55, 'catalan'),
]
