/*
 * Times the pose solver without a browser. One problem, built on a body from the test rig, first
 * solves each pose of the library once, then lends its parts to a trial that counts how often a
 * single pose can be judged and how often it can merely be posed.
 */
import { zeroAngles } from '../src/poses/body/joint-angles'
import { PoseBody } from '../src/poses/body/pose-body'
import { PLAIN_STAGE, PoseResiduals } from '../src/poses/solve/pose-residuals'
import { PoseProblem } from '../src/poses/solve/pose-solve'
import { setup } from '../src/poses/solve/pose-task'
import { PosedBody } from '../src/poses/solve/posed-body'
import { POSE_LIBRARY, poseById } from '../src/poses/written/pose-library'
import { flatRig } from '../test/fixtures/anatomy'
import { type Measurement, median } from './measurement'

const COUNT_FOR = 1000 // ms

/** Fits every pose of the library to Sarah, and tries single poses as the solver does. */
export function measurePoses(): Measurement[] {
  const problem = new PoseProblem(new PoseBody(flatRig()))
  const times = POSE_LIBRARY.map(({ solve }) => {
    const from = performance.now()
    problem.solve(solve)
    return performance.now() - from
  })
  return [
    {
      label: 'fit a pose, against the hardest',
      value: median(times),
      against: Math.max(...times),
      unit: 'ms',
    },
    trials(problem),
  ]
}

/** How many poses a second the solver can judge, against only standing her in them. */
function trials({ body, volumes, scale }: PoseProblem): Measurement {
  const task = setup(poseById('arms-crossed')!.solve, volumes, scale)
  // Everything that a run needs is made once out here, so that the counting loop times the judging
  // and not this preparation.
  const residuals = new PoseResiduals(task, new PosedBody(volumes), scale)
  const terms = new Float64Array(residuals.count)
  const angles = zeroAngles()
  const pose = body.fk(angles)
  return {
    label: 'poses judged, against posed',
    value: perSecond(() => residuals.evaluate(task.prior, PLAIN_STAGE, terms)),
    against: perSecond(() => body.fk(angles, pose)),
    unit: '/s',
  }
}

function perSecond(run: () => void): number {
  let runs = 0
  const from = performance.now()
  while (performance.now() - from < COUNT_FOR) {
    // Runs go in batches of 100 so that reading the clock hardly weighs on short ones. The last
    // batch may end after the second is over, which is why the sum divides by the time that really
    // passed: 250,000 runs in 1250 ms are 200,000 a second.
    for (let i = 0; i < 100; i++) run()
    runs += 100
  }
  return (runs * 1000) / (performance.now() - from)
}
