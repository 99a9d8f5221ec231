import { expect, it } from 'vitest'
import { corrected } from './corrected'

it.each([
  ['can you wave no wait do like a salute', 'do like a salute'],
  ['do it again but like um no do a spin', 'do a spin'],
  ['sit down actually no lie down no just sit', 'sit'],
  ['nod your head, actually no shake it', 'shake your head'],
  ['roll over, no wait, beg', 'beg'],
  // The dress is still wanted, the chair never was, and whoever only says what is wrong names nothing else.
  ['put on a green dress, no wait, put on the black one', ''],
  ["there's no chair here, sit on the floor", ''],
  ['wave and actually smile too', ''],
  ['sit down. no, not like that', ''],
])('takes "%s" for "%s"', (line, meant) => expect(corrected(line)).toBe(meant || line))
