import type { ClipOf } from '../../motion/library'
import type { Act } from '../../person/acting/act'
import { HIP_HOP } from './dance'
import * as floor from './floor'
import * as gaits from './gaits'
import * as greetings from './greetings'
import * as joys from './joys'
import { NAP } from './nap'
import * as standing from './standing'
import * as talking from './talking'
import * as answers from './talking-answers'
import * as lively from './talking-lively'
import * as tricks from './tricks'
import * as turns from './turns'

/** All her clips, in the order in which menus and the page list them. */
export const CLIPS: readonly ClipOf<Act>[] = [
  gaits.WALKING,
  gaits.WALK,
  gaits.RUNNING,
  greetings.WAVE,
  greetings.NOD,
  greetings.SHAKE_HEAD,
  answers.LISTENING,
  greetings.BOW,
  greetings.CLAP,
  joys.HAPPY_JUMP,
  joys.FIST_PUMP,
  standing.LOOK_AROUND,
  joys.HEART,
  greetings.KISS,
  tricks.VICTORY_CHEER,
  tricks.CONFUSED,
  HIP_HOP,
  tricks.JOYFUL_SWAY,
  tricks.BACKFLIP,
  turns.KICK,
  turns.LOOK_BACK,
  turns.TURN_ROUND,
  floor.SITTING,
  NAP,
  talking.BOTH_HANDS,
  talking.RIGHT_HAND,
  talking.LEFT_HAND,
  talking.CHAT,
  talking.ON_HIP,
  lively.PASSION,
  lively.MOVING,
  lively.ANGRY,
  lively.PROCLAIM,
  answers.AGREE,
  answers.FINGER_WAG,
  answers.SHRUG,
]
