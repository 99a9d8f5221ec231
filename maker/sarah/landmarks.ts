/*
 * Fixes the body's joints as points and works the arm and hand out from the shoulder. The elbow
 * follows from the shoulder and the wrist from the elbow, and the wrist carries the frame that
 * places all finger points. A change to the shoulder, an arm direction or a length therefore moves
 * everything further along the arm, while trunk and leg points stand alone.
 */
import { add, type Vec3 } from '../forms/vec3'
import { type Finger, fingerPoints, fromHand, handFrame } from '../person/hand-joints'
import type { Landmarks } from '../person/skeleton'

/** Arms rest in an A, 40° from hanging; the forearm goes on a little steeper and forward. */
const ARM: Vec3 = [0.6428, -0.766, -0.0207]
/**
 * About one unit long, like the arm's direction, so that the lengths below are true distances.
 */
const FOREARM: Vec3 = [0.5822, -0.8013, 0.1585]
const UPPER_ARM_LENGTH = 0.29
const FOREARM_LENGTH = 0.28

const SHOULDER: Vec3 = [0.167, 1.384, -0.018]
/**
 * From x 0.167, 0.29 along the arm adds 0.186, so the elbow lies at about [0.353, 1.162, -0.024].
 */
const ELBOW = add(SHOULDER, ARM, UPPER_ARM_LENGTH)
const WRIST = add(ELBOW, FOREARM, FOREARM_LENGTH)

export const HAND = handFrame(WRIST, [0.56, -0.8013, 0.2], [-0.1, 0, 1])

/**
 * Each finger has three bones and so three lengths and three curls, but four radii, one for each
 * end of a bone. Spread and roll fall steadily from index to pinky and change sign on the way, so
 * neighbours fan apart.
 */
export const FINGERS: readonly Finger[] = [
  {
    name: 'index',
    knuckle: [88, 2.5, 25],
    lengths: [39, 23, 19],
    spread: 6.5,
    curl: [9, 12, 7],
    radii: [9, 8.2, 7.5, 6.6],
    roll: 7,
  },
  {
    name: 'middle',
    knuckle: [92, 4, 8],
    lengths: [43, 26, 20],
    spread: 1,
    curl: [11, 14, 8],
    radii: [9.2, 8.4, 7.6, 6.7],
    roll: -3,
  },
  {
    name: 'ring',
    knuckle: [88.5, 2.5, -9],
    lengths: [39, 24, 20],
    spread: -3.5,
    curl: [13, 15, 8],
    radii: [8.8, 8, 7.3, 6.4],
    roll: -11,
  },
  {
    name: 'pinky',
    knuckle: [80, -0.5, -24.5],
    lengths: [31, 18, 17],
    spread: -9,
    curl: [15, 16, 9],
    radii: [7.9, 7, 6.5, 5.8],
    roll: -19,
  },
]

/** The thumb's joints in the hand's frame, from the wrist bones to the tip, and its radii there. */
export const THUMB = {
  points: [
    [20, -7, 22],
    [50, -13, 42],
    [76, -17, 53],
    [99, -22, 57],
  ] as readonly Vec3[],
  radii: [12.5, 10.2, 9.2, 7.6],
}

/** Where Sarah's joints are. Higher shoulders would leave her no neck. */
export const LANDMARKS: Landmarks = {
  trunk: [
    [0, 0.96, -0.012],
    [0, 1.02, -0.02],
    [0, 1.085, -0.018],
    [0, 1.155, -0.016],
    [0, 1.225, -0.022],
    [0, 1.3, -0.032],
    [0, 1.412, -0.034],
    [0, 1.447, -0.024],
    [0, 1.482, -0.012],
    [0, 1.7, -0.012],
  ],
  clavicle: [0.025, 1.392, -0.004],
  shoulder: SHOULDER,
  elbow: ELBOW,
  wrist: WRIST,
  hip: [0.09, 0.94, 0],
  knee: [0.075, 0.508, 0.01],
  ankle: [0.065, 0.072, -0.012],
  ball: [0.073, 0.016, 0.1],
  toe: [0.075, 0.012, 0.16],
  eye: [0.038, 1.567, 0.067],
  fingers: [
    { name: 'thumb', points: THUMB.points.map((point) => fromHand(HAND, point)), roll: 42 },
    ...FINGERS.map((finger) => ({
      name: finger.name,
      points: fingerPoints(finger).map((point) => fromHand(HAND, point)),
      roll: finger.roll,
    })),
  ],
}
