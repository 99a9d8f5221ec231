import { isSpatialAction } from '../../src/companion/avatar-intent'
import type { CompanionAction } from '../../src/companion/companion-controls'
import { promptTags } from '../../src/looks/prompt-tags'
import { localExpressionForText } from '../../src/renderer/face/face-from-text'
import type { AskedOfPose } from '../poses/compose'
import type { HerWindow } from './her-window'
import type { Posing } from './posing'
import type { Heard, Wardrobe } from './wardrobe'

/** What asks her to sit. Her clip of it has her up again at its end, where a pose lasts. */
const SITS = /^(?:clip:)?sit\b/

/** Words that make a still pose of what is a move of hers as well. */
const POSES =
  /\b(?:pos(?:e|ing)|hold|freeze|pretend|like|as if|(?:leave|keep) (?:your|the) (?:arm|hand)s?)\b/i

/** What asks her to nod. She keeps a pose that she holds. */
const NODS = /^(?:clip:)?nod\b/

/** Changes to her pose that leave her still. */
const STILL: ReadonlySet<string> = new Set(['pose kept', 'pose left'])

/** A line that she was told. */
interface Told extends Heard {
  /** The move of hers that it is. A smile is none: she does it in her pose. */
  readonly action: string | null
  /** What it asks of her pose; null where it is a move, or she can't be posed. Asked once. */
  asked(): Promise<AskedOfPose | null>
}

/** Does what a line asks and answers in words; null for a line that asks nothing of its kind. */
type Reader = (told: Told) => string | null | undefined | Promise<string | null | undefined>

/** What she is told to do, in the panel of her moves or in words. */
export class Orders {
  constructor(
    private readonly her: HerWindow,
    private readonly posing: Posing | null,
    private readonly wardrobe: Wardrobe | null,
  ) {}

  /** The first that does something has the line. */
  private readonly readers: readonly Reader[] = [
    (told) => this.wardrobe?.keepOffered(told),
    (told) => (this.wardrobe?.asksForMine(told.line) ? this.strike(told) : null),
    (told) => this.changePose(told),
    (told) => this.wardrobe?.goBack(told),
    async (told) => this.wardrobe?.dress(told, (await told.asked())?.isOfClothes),
    (told) => (!told.action || SITS.test(told.action) ? this.strike(told) : null),
    async (told) => (told.action ? null : this.write((await told.asked())?.line ?? told.line)),
    // Whoever only tells her what is on wants her dressed for it: "we're going to the beach".
    async (told) => (told.action ? null : this.wardrobe?.dress(told, await isOccasion(told))),
    ({ action }) => action && this.act(action),
  ]

  /** Carries out what a line asks and answers it. Fails with a message for the user, and leaves her in her pose then. */
  async tell(line: string): Promise<string> {
    const told = this.read(line)
    for (const reader of this.readers) {
      const answer = await reader(told)
      if (answer) return answer
    }
    if ((await told.asked())?.isTalk) throw new Error('She listens.')
    const tries = this.posing?.posable ? '“raise your left arm” or “come closer”' : '“come closer”'
    throw new Error(`She can’t do that. Try ${tries}.`)
  }

  /** Carries out an action of her panel. */
  readonly act: CompanionAction = async (action, options) => {
    const { her, posing, wardrobe } = this
    const { walks } = her
    if (NODS.test(action) && her.nod()) return 'Nod'
    const pose = action === 'sit' && wardrobe && (await this.strike(wardrobe.hear(action)))
    if (pose) return pose
    // Staying is no move: she keeps her pose.
    if (action !== 'stay' && walks.moves(action)) {
      posing?.release()
      walks.facing = 0
    }
    return walks.act(action, options)
  }

  private read(line: string): Told {
    const { wardrobe } = this
    const { walks } = this.her
    const asked = walks.asked(line)
    const action = asked && walks.moves(asked) ? asked : null
    let answer: Promise<AskedOfPose | null> | null = null
    return {
      ...(wardrobe?.hear(line) ?? { line, plan: null }),
      action,
      asked: () => {
        answer ??= this.askedOfPose(line, action)
        return answer
      },
    }
  }

  private async askedOfPose(line: string, action: string | null): Promise<AskedOfPose | null> {
    const { posing, wardrobe } = this
    // "Freeze" and "come to me" would pass for poses.
    if (!posing?.posable || !wardrobe || (action !== null && isSpatialAction(action))) return null
    const asked = await wardrobe.askedOfPose(line, posing.posture, posing.last)
    const isMove = action !== null && !SITS.test(action) && !POSES.test(line)
    // Turned round she keeps her pose; any other move ends it.
    return isMove && !onlyTurns(asked) ? null : asked
  }

  /** A pose that is written for the line, or small changes to the one that she is in. */
  private async changePose(told: Told): Promise<string | null> {
    const asked = await told.asked()
    const { posing, wardrobe } = this
    if (!asked || !posing || !wardrobe) return null
    if (asked.isPose) return (await this.write(asked.line, asked.about)) ?? wardrobe.message
    if (!asked.changes) return null
    // Whoever is on the move stops for "hold it" or "relax", and has no pose to keep or to leave.
    if (this.her.walks.doing && asked.changes.every(({ what }) => STILL.has(what))) return this.act('stay')
    const answer = posing.change(asked.changes, asked.about)
    // Only turned round she is in the same pose still.
    if (!onlyTurns(asked)) wardrobe.leavePose()
    return answer
  }

  /** A pose that she has. */
  private async strike(heard: Heard): Promise<string | null> {
    return this.took(await this.wardrobe?.strike(heard), heard.line)
  }

  /** A pose that is made for her. */
  private async write(line: string, about = line): Promise<string | null> {
    return this.took(await this.wardrobe?.write(line), about)
  }

  private took(answer: string | null | undefined, about: string): string | null {
    if (!answer) return null
    this.her.walks.companion.command('')
    this.posing?.took(about)
    return answer
  }
}

/** "Run as fast as you can" is an order, and whoever has lost his dog wants no clothes for a walk with him. */
async function isOccasion({ line, asked }: Told): Promise<boolean> {
  const felt = localExpressionForText(line) ?? ''
  const isTold = (await asked())?.isTalk !== false && !/^(?:sad|concern|affection)$/.test(felt)
  return isTold && promptTags(line).tags.size > 0
}

const onlyTurns = ({ changes }: AskedOfPose): boolean =>
  changes?.every(({ what }) => what.endsWith('to the viewer')) === true
