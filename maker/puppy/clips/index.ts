import type { Clip } from '../../motion/library'
import * as dances from './dances'
import * as emotions from './emotions'
import * as gestures from './gestures'
import * as locomotion from './locomotion'
import * as resting from './resting'
import * as tricks from './tricks'

/** All her clips, in the order in which menus and the page list them. */
export const CLIPS: readonly Clip[] = [
  locomotion.WALKING,
  locomotion.RUNNING,
  gestures.WAVE,
  tricks.GIVE_PAW,
  dances.HAPPY_DANCE,
  tricks.CHASE_TAIL,
  emotions.HAPPY_JUMP,
  tricks.PLAY_BOW,
  tricks.ROLL_OVER,
  tricks.BEGGING,
  tricks.SHAKE_OFF,
  gestures.HEAD_TILT,
  resting.LOOK_AROUND,
  emotions.WAG_TAIL,
  gestures.PUZZLED,
  gestures.CHATTER,
  emotions.CHEER,
  dances.HIP_HOP,
  dances.HEADBANG,
  dances.BOOTY_SHAKE,
  dances.JAZZ_HANDS,
  dances.YMCA,
  dances.GANGNAM,
  dances.DISCO,
  dances.PENGUIN,
  gestures.BIG_HEART,
  gestures.NOD,
  gestures.SHAKE_HEAD,
  gestures.THANKS,
  emotions.ONE_PAW_UP,
  emotions.PAW_PUMP,
  gestures.SCRATCH,
  gestures.POINT,
  tricks.BACKFLIP,
  resting.SITTING,
  resting.LYING,
  resting.STANDING_UP,
  resting.NAP,
]
