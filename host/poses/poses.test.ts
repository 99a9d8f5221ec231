/*
 * Sends request sentences through `compose` and checks the angles, touches, support and name of
 * the pose that comes back. A pose that she is in already goes along as `current`, so many tests
 * write one pose first and lay the next line over it. Lines that may be small steps go to
 * `askedOfPose` first, and its `changes` or its reworded `line` must then reach `compose` with the
 * same `current`. Angles are in degrees and mostly checked by loose bounds or against another pose
 * of the same test, so that poses can be tuned without breaking what is meant here.
 */
import { expect, it } from 'vitest'
import { askedOfPose, asksForPose, compose, type PoseWish } from './compose'

/**
 * Throws the error of a refused wish, so that a test fails with the reason and not on a missing
 * field. Tests of a refusal itself call `compose` directly.
 */
async function writes(prompt: string, more: Partial<PoseWish> = {}) {
  const composed = await compose({ prompt, ...more })
  if (!composed.ok) throw new Error(composed.error)
  return composed.raw
}

// Near neighbours stand side by side on purpose. Without its frame "be an eagle" leaves "eagle",
// the bird, while "do the eagle pose" leaves "eagle pose", the yoga one; likewise a plain
// ballerina and one with her arms over her head are two different poses.
it.each([
  ['pose like a ballerina', 'Arabesque'],
  ['could you do the splits?', 'The splits'],
  ['pretend you’re shooting an arrow', 'Archer'],
  ['archer drawing a bow', 'Archer'],
  ['stand like a ballerina with your arms over your head', 'Ballerina on her toes'],
  ['act like you just won the lottery', 'Victory'],
  ['stand like Superman with fists on your hips', 'Power pose'],
  ['lean against the wall', 'Wall lean'],
  ['warrior one', 'Warrior one'],
  ['be shy, like someone just paid you a compliment', 'Shy'],
  ['bow like a butler', 'A bow'],
  ['pose like the thinker statue', 'The Thinker'],
  ['a greek statue', 'Greek statue'],
  ['do the warrior one yoga pose', 'Warrior one'],
  ['stand like a sulky teenager', 'Annoyed'],
  ['do the eagle pose', 'Eagle pose'],
  ['be an eagle', 'Bird'],
  ['vampire pose', 'Vampire'],
  ['take a boxer’s stance', 'Boxer'],
  ['thinking', 'Thinking'],
  ['mermaid', 'Mermaid'],
])('knows "%s" by name', async (words, name) => {
  expect((await writes(words)).name).toBe(name)
})

it('lifts her head again for another face than the sad one', async () => {
  const current = await writes('look sad')
  // Her head has to hang first, or the last check would pass without anything having been lifted.
  expect(current.head?.nod).toBeGreaterThan(20)
  expect(await writes('look angry', { current })).toMatchObject({ face: 'angry' })
  // A head that isn't told of counts as upright, hence the zero.
  expect((await writes('look angry', { current })).head?.nod ?? 0).toBeLessThan(15)
})

it.each(['bite your lip', 'wink at me'])(
  'takes "%s" for a face, and moves nothing else of her',
  async (line) => {
    // Both ways of moving her are ruled out: `isPose` for a pose to be written, `changes` for a
    // small step.
    expect(await askedOfPose(line, { stands: true })).toMatchObject({ isPose: false, changes: undefined })
  },
)

it('says so when it knows no such pose', async () => {
  // The refusal has to be the same for an unknown thing to be, for a request that is no pose, and
  // for a limb that is only talked about.
  for (const words of ['be a spreadsheet', 'stand like a lamp post', 'make me a sandwich', 'my arm hurts'])
    expect(await compose({ prompt: words })).toEqual({ ok: false, error: 'I don’t know that pose.' })
})

it('means her own left and right, for every limb and for what it touches', async () => {
  const sides = ['left', 'right'] as const
  for (const side of sides) {
    const other = side === 'left' ? 'right' : 'left'
    // Turns and tilts are positive towards her left. Multiplied by this, one bound serves for both
    // sides: a head turned by -40 to the right counts as 40.
    const way = side === 'left' ? 1 : -1
    const knee = await writes(`raise your ${side} knee and stretch both arms out to the sides`)
    expect(knee[side]?.hip?.flexion).toBeGreaterThan(70)
    expect(knee[other]?.hip?.flexion).toBeLessThan(10)
    // Arms told as a pair stay level when the knee changes sides: mirroring swaps the two sides
    // but negates only angles of her body, back and head.
    expect([knee.left?.shoulder?.raise, knee.right?.shoulder?.raise]).toEqual([90, 90])
    const arms = await writes(`${side} hand on your hip, ${other} arm straight up`)
    // The whole list is compared, so the raised arm must not bring a touch of its own.
    expect(arms.contacts).toEqual([{ part: `${side}_hand`, on: `${side}_hip` }])
    expect(arms[other]?.shoulder?.raise).toBeGreaterThan(150)
    // Hand and knee are on different sides here. One pattern finds the side of the limb and
    // another that of the place, so "left hand on your right knee" mustn't move the hand to the
    // right.
    const across = await writes(`sit on a chair with your ${side} hand on your ${other} knee`)
    expect(across.contacts).toContainEqual({ part: `${side}_hand`, on: `${other}_knee` })
    const head = await writes(`kneel on your ${side} knee and look to the ${side}`)
    // The look goes to the same side as the knee that she kneels on, and the foot of that leg is
    // on its toes.
    expect(head.head!.turn! * way).toBeGreaterThan(30)
    expect(head[side]?.foot).toBe('toes')
    // The leg that is named bears her, so it is the other one that has to be lifted. Taking the
    // named side for the one that does something would turn the pose round.
    const leg = await writes(`stand on your ${side} leg with your arms crossed`)
    expect(leg[other]?.foot).toBe('off')
    const dancer = await writes(`stand on your ${side} leg and hold your ${other} foot behind you`)
    expect(dancer[other]?.foot).toBe('off')
    const lying = await writes(`lie on your ${side} side and prop your head on your hand`)
    // Lying on her side is a tilt of nearly 90, positive on her left.
    expect(lying.body!.tilt! * way).toBeGreaterThan(80)
    // Naming one knee must not cost her a hand: "hands" keeps both, and only the place changes
    // sides. For the right knee, a touch written on `left_knee` becomes one on `right_knee`, so
    // that knee is in the list twice.
    const both = await writes(`sit on a chair with your hands on your ${side} knee`)
    expect(both.contacts?.map(({ on }) => on)).toEqual([`${side}_knee`, `${side}_knee`])
  }
})

it('turns her face to the hand that she is told to look at, wherever it is', async () => {
  const arms = 'right arm straight out to the side, left arm straight up'
  const { head: aside } = await writes(`${arms}, look at your right hand`)
  // Negative is to her right. The arm is level, so her face hardly nods, whereas for the raised
  // left hand below it turns left and goes up, which is a negative nod.
  expect(aside!.turn).toBeLessThan(-55)
  expect(Math.abs(aside!.nod!)).toBeLessThan(25)
  const { head: up } = await writes(`${arms}, look at your left hand`)
  expect(up!.turn).toBeGreaterThan(20)
  expect(up!.nod).toBeLessThan(-25)
})

it('crosses her legs knee over knee however she sat before, with both hands on the upper one', async () => {
  // Upright, propped on her elbows, and leaning without them: with elbows on her knees, the arms
  // and the lean of the pose before have to go, since crossed legs leave no room for them.
  for (const before of [
    'sit on a chair',
    'sit on a chair with your elbows on your knees',
    'lean forward on a chair',
  ]) {
    const crossed = await writes('cross your legs', { current: await writes(before) })
    expect(crossed).toMatchObject({ support: 'sit_chair', left: { foot: 'off' } })
    // A touch of knee on knee is also what `legsOver` goes by to tell that legs are crossed, so
    // later parts depend on it.
    expect(crossed.contacts).toContainEqual({ part: 'left_knee', on: 'right_knee', gap_cm: 15 })
    // The right leg is the lower one. A hand still on its thigh would be left over from the pose
    // before.
    expect(crossed.contacts?.filter(({ on }) => on === 'right_thigh')).toEqual([])
    // Her hips fold no farther: she slid off her chair.
    expect(crossed.body?.lean).toBeLessThan(10)
  }
})

it('turns hands over where they lie, and bends one leg alone', async () => {
  const current = await writes('sit cross-legged on the floor')
  const { contacts } = await writes('hands on your knees, palms up', { current })
  // Palms up changes which part of the hand touches, not where it lies. The name still contains
  // "hand", so the touch goes on counting as one of her arm.
  expect(contacts).toContainEqual({ part: 'left_back_of_hand', on: 'left_knee' })
  // Arms round one knee bend that leg alone: `inPlace` takes a leg from the other part only if a
  // touch is on its side, and the left leg keeps what it was told.
  const { left, right } = await writes(
    'sit on the floor with your left leg stretched out, arms round your right knee',
  )
  expect(left!.knee).toBeLessThan(10)
  expect(right!.knee).toBeGreaterThan(100)
})

// A look up is told for her upright, so the bend is taken off it, and what her neck can't do goes
// to her back. With a lean of 30 and a straight back, a nod of -20 would become -50: her head
// stops at -45 and her back takes the other -5.
it('looks up at the viewer from a bend with her head upright', async () => {
  const { body, head } = await writes('bend forward, hands on your knees, and look up at me')
  expect(body!.lean).toBeGreaterThan(20)
  expect(head!.nod).toBeLessThan(-25)
  expect(Math.abs(head!.tilt!)).toBeLessThan(20)
})

it('lowers her chin in a pose that goes by a name', async () => {
  // What is said of her head is laid over that of the named pose, which otherwise stays as it is.
  expect((await writes('sit on the floor hugging your knees, chin down')).head!.nod).toBeGreaterThan(20)
})

it('covers her eyes with as many hands as she is told', async () => {
  const covering = async (words: string) => (await writes(words)).contacts?.map(({ part }) => part)
  // "Eyes" is among the words that call for both hands, so a side that is named for the hand has
  // to be asked for first.
  expect(await covering('cover your eyes with your left hand')).toEqual(['left_hand'])
  for (const words of ['cover your eyes with both hands', 'hands over your eyes'])
    expect(await covering(words)).toEqual(['left_hand', 'right_hand'])
})

it('lays what is described over the pose that is named', async () => {
  // The named pose by itself is the measure: the added hands may change neither hip, and the two
  // touches are theirs.
  const named = await writes('be a flamingo')
  const { left, right, contacts } = await writes('be a flamingo with your hands on your hips')
  expect([left?.hip, right?.hip]).toEqual([named.left?.hip, named.right?.hip])
  expect(contacts).toHaveLength(2)
})

it('leaves a hand and a foot where they are put when an elbow or a knee is spoken of', async () => {
  const hands = await writes('both hands behind your head')
  // Left comes before right, as `toEqual` minds the order of a list.
  const behind = ['left_hand', 'right_hand'].map((part) => ({ part, on: 'back_of_head' }))
  // Said in one breath or as a second step, it has to come to the same. `into` keeps an arm whose
  // hand is held somewhere, and only turns its shoulder out to the larger `dir` of the two.
  const told = await writes('both hands behind your head, elbows out')
  const after = await writes('elbows out', { current: hands })
  expect([told.contacts, after.contacts]).toEqual([behind, behind])
  // "Knee bent" goes to the leg that is up. That one takes the larger of its own bend and the told
  // one, and the standing leg gets nothing, so its knee stays straight.
  const { left, right } = await writes('lift your right leg in front of you, knee bent')
  expect(right).toMatchObject({ hip: { flexion: 62 }, knee: 58, foot: 'off' })
  expect(left?.knee).toBeLessThan(10)
})

it('takes a number for a part of the name, and "with your left" for a hand', async () => {
  const { left, right } = await writes('warrior two')
  expect([left?.knee, right?.knee]).toEqual([80, 0])
  // The last piece names a side but no limb, and still has to reach the hand. A raise of 0 hangs,
  // 90 is level and 180 is straight up, so 86 points to the side and 176 goes up.
  const arms = await writes('raise your right arm straight up and point to the side with your left')
  expect([arms.left?.hand, arms.left?.shoulder?.raise, arms.right?.shoulder?.raise]).toEqual([
    'point',
    86,
    176,
  ])
})

it('bends her down to where her hands are to go, but not on a chair', async () => {
  const hands = 'put your hands on your knees'
  // Standing, she can't reach her knees without a bend. On a chair they are near already, and the
  // same bend would carry her off her seat.
  expect((await writes(hands)).body?.lean).toBeGreaterThan(20)
  expect((await writes(hands, { current: await writes('take a seat') })).body?.lean).toBeLessThan(10)
})

it('changes the pose that she is in, unless she is to get up or down for it', async () => {
  const current = await writes('do a karate kick')
  const { left, right } = await writes('now raise your left arm straight up', { current })
  // An arm that is told of leaves her legs and the other arm exactly as they were, even in the
  // middle of a kick.
  expect(left?.hip).toEqual(current.left?.hip)
  expect([left?.shoulder?.raise, right?.shoulder]).toEqual([176, current.right?.shoulder])
  const seat = await writes('take a seat')
  const signs = await writes('thumbs up', { current: seat })
  expect([signs.support, signs.left?.hip]).toEqual(['sit_chair', seat.left?.hip])
  // Standing is what a pose without a `support` means, so getting up shows as `undefined` and not
  // as 'stand'.
  expect((await writes('stand like a scarecrow', { current: seat })).support).toBeUndefined()
  // Sitting down is another support than before, so nothing of the kick may be left in her legs.
  const seated = await writes('sit on the floor, arms forward', { current })
  expect(seated.left?.hip).not.toEqual(current.left?.hip)
})

it('takes a pose by its name on its own legs, whatever she was in before', async () => {
  // Each leaves something that could leak into the next pose: hands that bear her, spread or
  // lifted legs, a deep bend, or a seat.
  const befores = [
    'do a handstand',
    'star jump',
    'do a karate kick',
    'touch your toes',
    'run',
    'sit like the thinker',
  ]
  const names = ['play air guitar', 'Statue of Liberty', 'be a zombie', 'forward fold', 'singer']
  for (const before of befores) {
    const current = await writes(before)
    // Equal to the pose written from nothing, so not one angle or touch of the pose before may
    // remain.
    for (const name of names) expect(await writes(name, { current })).toEqual(await writes(name))
  }
})

it('gives a sign of her hands where she rests, and else on her feet', async () => {
  const after = async (before: string, line: string) => writes(line, { current: await writes(before) })
  // These three can be held while her hands do something else, so the seat, the lifted foot and
  // the spread legs stay.
  expect(await after('sit on a chair', 'thumbs up')).toMatchObject({ support: 'sit_chair' })
  expect((await after('stand on one leg', 'salute')).right?.foot).toBe('off')
  expect((await after('legs wide apart', 'arms crossed')).left?.hip?.abduction).toBeGreaterThan(20)
  // These four are given up altogether for a sign: the outcome has to equal the sign alone,
  // without a trace of the kick or the bend.
  for (const before of ['do a handstand', 'star jump', 'do a karate kick', 'touch your toes'])
    for (const sign of ['thumbs up', 'hands on your hips'])
      expect(await after(before, sign)).toEqual(await writes(sign))
  // Without her hands nothing holds her up there, and she was only bent down for them.
  for (const before of ['do a handstand', 'touch your toes'])
    expect((await after(before, 'stretch your arms out')).body?.lean ?? 0).toBe(0)
})

it('changes only what is named of the pose that she is in, and what bears her bears her still', async () => {
  const salute = await writes('salute')
  const touched = await writes('put your left hand on your shoulder', { current: salute })
  // Her saluting arm is compared as a whole with its leg, as the words speak of the left hand
  // alone.
  expect(touched.right).toEqual(salute.right)
  const leaning = await writes('lean forward with your hands on your knees', { current: salute })
  // The right hand can't salute and lie on a knee at once: its old touch has to go, not stand
  // beside the new one.
  expect(leaning.contacts?.map(({ part }) => part)).toEqual(['left_hand', 'right_hand'])
  const seat = await writes('sit on the floor')
  const back = await writes('lean back on your hands', { current: seat })
  // As far as she leans back her hips open: her heels stay down.
  const inSpace = ({ body, left }: typeof seat) => left!.hip!.flexion! - body!.lean!
  // Hip less lean is where her thigh points in the room. Going from a lean of 0 to -25 takes 25
  // off the hip as well: 92 becomes 67, and 67 + 25 is 92 again.
  expect([back.support, inSpace(back)]).toEqual(['sit_floor', inSpace(seat)])
  // Her hands add touches of their own, so the ones that she had need only be among them.
  expect(back.contacts).toEqual(expect.arrayContaining([...seat.contacts!]))
})

it('does it as one does where she sits or kneels already', async () => {
  // Lays each line over the outcome of the one before. The first one has no `current` and is
  // written from nothing.
  const after = async (...lines: readonly string[]) => {
    let current: PoseWish['current']
    for (const line of lines) current = await writes(line, { current })
    return current!
  }
  // The same words mean two things: on the floor both knees fold, on a chair one leg goes over the
  // other and its foot is off.
  const crossed = await after('sit on the floor', 'cross your legs')
  expect(Math.min(crossed.left!.knee!, crossed.right!.knee!)).toBeGreaterThan(80)
  expect((await after('sit on a chair', 'cross your legs')).left?.foot).toBe('off')
  const birdDog = await after('get on all fours', 'lift your right leg back')
  // On all fours only the lifted leg may change. If the other took over what a standing leg does,
  // its knee would straighten and nothing would bear her there.
  expect([birdDog.left?.knee, birdDog.right?.foot]).toEqual([90, 'off'])
  expect(birdDog.contacts).toContainEqual({ part: 'left_knee', on: 'floor' })
  // Hands on her thighs must not undo the kneeling: the knees stay folded far beyond a right
  // angle.
  expect((await after('kneel', 'put your hands on your thighs')).left?.knee).toBeGreaterThan(140)
  expect((await after('kneel', 'hands in your lap')).support).toBe('kneel')
})

it('takes a small step from the pose that she is in', async () => {
  const current = await writes('stand like a superhero')
  // Asks as a conversation would: the line is judged against the pose that she is in, and the
  // `changes` found there are passed on. Written without them, it would be taken for a pose and
  // not for a step.
  const told = async (line: string) => {
    const { isPose, changes } = await askedOfPose(line, { stands: true, current, isWritten: true })
    expect(isPose).toBe(true)
    return writes(line, { current, changes })
  }
  const lower = await told('lower, bend your knees more')
  expect(lower.left!.knee).toBeGreaterThan(current.left!.knee! + 30)
  // Bending her knees moves her as a whole, so the hands stay where they touch her and the arm
  // keeps its angles.
  expect([lower.contacts, lower.left?.shoulder]).toEqual([current.contacts, current.left?.shoulder])
  const { head, left, contacts } = await told('chin up a little')
  // A smaller nod is a higher chin.
  expect(head!.nod).toBeLessThan(current.head!.nod!)
  expect([left, contacts]).toEqual([current.left, current.contacts])
})

it('sinks into the bent knee of a lunge, and leaves the other leg straight', async () => {
  const current = await writes('warrior two')
  const { changes } = await askedOfPose('sink lower', { stands: true, current, isWritten: true })
  const { left, right } = await writes('sink lower', { current, changes })
  // Warrior two bends this knee by 80, so it has to come to more than 95, while the straight leg
  // stays at exactly 0.
  expect(left!.knee).toBeGreaterThan(current.left!.knee! + 15)
  expect(right!.knee).toBe(0)
})

it('puts down the foot that is up, whichever it is', async () => {
  for (const side of ['left', 'right']) {
    const current = await writes(`stand on your ${side} leg`)
    // The line names no side. Only the pose tells which foot is up, which is why both ways round
    // are tried. The lean that went with the lifted leg has to go too.
    const line = 'put your foot down'
    const { changes } = await askedOfPose(line, { stands: true, current, isWritten: true })
    const { left, right, body } = await writes(line, { current, changes })
    expect([left?.foot, right?.foot, body?.lean ?? 0]).toEqual([undefined, undefined, 0])
  }
})

it('tells the front and the back of a lunge', async () => {
  const current = await writes('warrior two')
  // In front is the leg whose hip is bent more, here the left one. So "back" means her right arm,
  // which goes up from level, and the left one stays at 90.
  const { left, right } = await writes('raise your back arm', { current })
  expect([left?.shoulder?.raise, right?.shoulder?.raise]).toEqual([90, 176])
})

it('lifts one leg where she is on her hands and feet, and stays there', async () => {
  const current = await writes('do the downward dog')
  // "One leg" without a side is her right one. The body and the left hip are compared as a whole,
  // since standing up for it would change both.
  const { body, left, right } = await writes('lift one leg', { current })
  expect([body, left?.hip]).toEqual([current.body, current.left?.hip])
  expect(right?.foot).toBe('off')
})

it('moves the one arm that is told in a pose that she is in, though there is a pose of that name', async () => {
  const current = await writes('stand like a superhero')
  const { left, contacts } = await writes('one fist in the air', { current })
  // One fist is the right one. Only that hand leaves her hip; taking the known pose of that name
  // would have replaced the left arm and her legs too.
  expect([left, contacts]).toEqual([current.left, [{ part: 'left_hand', on: 'left_hip' }]])
})

it('turns the pose that she is in round, and takes one hand away from it', async () => {
  const tree = await writes('do the tree pose')
  // "Now swap" means something only after the line before it, given as the third argument. What is
  // written is the `line` that comes back, not the words that were said.
  const { line } = await askedOfPose('now swap', { stands: true, current: tree }, 'do the tree pose')
  const other = await writes(line, { current: tree })
  expect([other.left?.hip, other.right?.hip]).toEqual([tree.right?.hip, tree.left?.hip])
  const current = await writes('hands on your hips')
  // Here "the right one" and "it" are the hand on her hip, so its touch goes and the left hand
  // keeps its own.
  const { left, contacts } = await writes('take the right one off and point at me with it', { current })
  expect([left?.shoulder, contacts]).toEqual([
    current.left?.shoulder,
    [{ part: 'left_hand', on: 'left_hip' }],
  ])
})

it('folds her legs on a seat whatever they do there', async () => {
  const { left, right } = await writes('sit on a chair with your ankles crossed')
  // Words about her ankles tell nothing of a seat. On a chair `fitted` gives a told hip at least
  // 92 plus her lean where no other part is written for the seat: one of 10 becomes 92 when she
  // sits upright.
  expect(Math.min(left!.hip!.flexion!, right!.hip!.flexion!)).toBeGreaterThan(80)
})

it('goes by the name that is surer where a line describes it as well', async () => {
  const two = await writes('warrior two')
  // The words after the name describe nothing more, and must neither change the legs nor lead to
  // another pose.
  expect((await writes('warrior two, the yoga one')).left).toEqual(two.left)
  expect((await writes('pose like a goalkeeper waiting for a penalty')).name).toBe('Goalkeeper')
})

it('writes a pose anew for what her body can’t do of it', async () => {
  const previous = await writes('do a karate kick')
  const problems = [
    'the right hand could not reach the chin (off by 9 cm)',
    'the left foot goes 3 cm into the right shin',
    'she would fall over: her weight is 4 cm outside her feet',
  ].join('; ')
  // The kick has no such touch of its own, so it is put into the previous pose for the first
  // problem to speak of.
  const touch = { part: 'right_hand', on: 'chin' }
  const revise = { previous: { ...previous, contacts: [touch] }, problems }
  // The prompt is empty, as the previous pose and its problems say all there is. Each problem has
  // its own answer: feet farther apart for the shin, less tilt for the balance, and no touch for
  // the hand that couldn't reach.
  const { left, body, contacts } = await writes('', { revise })
  expect(left?.hip?.abduction).toBeGreaterThan(previous.left!.hip!.abduction!)
  expect(Math.abs(body!.tilt!)).toBeLessThan(Math.abs(previous.body!.tilt!))
  expect(contacts).toEqual([])
})

it('tells a whole pose from a small change to the one she is in', async () => {
  const standing = { stands: true }
  const asked = ['be a flamingo', 'squat with one arm forward', 'raise your left arm a little', 'look up']
  expect(await Promise.all(asked.map((words) => asksForPose(words, standing)))).toEqual([
    true,
    true,
    false,
    false,
  ])
  // Nobody wrote down how she sits: only small steps know.
  expect(await asksForPose('salute me like a soldier', { stands: false })).toBe(false)
})

// Each row gives the line, then what moves and which way, then side and amount. Directions go by
// her body: her right hand moving left comes "in". A complaint turns round, so "too high up" asks
// for down.
it.each([
  ['move your left arm up a little', 'hand up', 'left little'],
  ['move your right hand to the left a bit', 'hand in', 'right little'],
  ['your left hand is a bit too high up', 'hand down', 'left little'],
  ['chin up a touch, love', 'head up', 'both little'],
  ['straighten your right arm', 'arm straight', 'right some'],
  ['tilt your head to the right', 'head tilted right', 'both some'],
  ['knees further apart', 'foot out', 'both some'],
  ['move your left elbow up a bit', 'hand up', 'left little'],
  ['lower your right leg a bit', 'foot flat', 'right little'],
  ['arch your back', 'torso up', 'both some'],
  ['bend your knees a bit', 'hips down', 'both little'],
  ['turn around', 'back to the viewer', 'both some'],
  ['hold it like that', 'pose kept', 'both some'],
])('takes "%s" for a small change', async (line, what, how) => {
  const { changes } = await askedOfPose(line, { stands: true })
  expect(changes?.map(({ side, amount, ...rest }) => [rest.what, `${side} ${amount}`])).toEqual([[what, how]])
})

// The second line makes sense only after the first. It comes out as a small step with side and
// amount, as a line with its "it" or "other one" spelled out, or as nothing at all. After "wave"
// no side is known, hence "one".
it.each([
  ['raise your left arm', 'a bit higher', 'hand up left little'],
  ['raise your left arm', 'a lot more', 'hand up left lot'],
  ['raise your left arm', 'not that high', 'hand down left some'],
  ['turn your head left', 'less', 'head right both some'],
  ['bend your knees', 'lower', 'hips down both some'],
  ['both arms out', 'left arm higher', 'hand up left some'],
  ['left arm higher', 'the other arm higher', 'hand up right some'],
  ['your right arm higher', 'lower it a bit', 'hand down right little'],
  ['wave', 'lower it a bit', 'hand down one little'],
  ['raise your left arm', 'the other one too', 'raise your right arm'],
  ['raise your left arm', 'put it down', 'put your left arm down'],
  ['raise your left arm', 'lower it and raise the other one', 'lower your left arm and raise your right arm'],
  ['lean to the left', 'now to the right', 'torso tilted right both some'],
  ['raise your right knee', 'hold that knee', 'hold your right knee'],
  ['raise your left arm', 'tell me more', undefined],
])('after "%s" takes "%s" for "%s"', async (last, line, meant) => {
  const { isPose, changes, ...asked } = await askedOfPose(line, { stands: true }, last)
  // For a line that is neither, there are no `changes` to join, so this is `undefined`, as the
  // last row expects.
  expect(
    isPose ? asked.line : changes?.map(({ what, side, amount }) => `${what} ${side} ${amount}`).join(),
  ).toBe(meant)
})

it('leaves clothes, moves and talk to others', async () => {
  const lines = [
    'shorter hair',
    'put on a red dress',
    'come closer',
    'i like your hair',
    'my back hurts today',
    'put your left foot behind your head',
    'touch your nose with your elbow',
  ]
  const asked = await Promise.all(lines.map((line) => askedOfPose(line, { stands: true })))
  // Compares the lines that were taken for a pose or a step with none, so a failure shows them.
  expect(asked.filter(({ isPose, changes }) => isPose || changes)).toEqual([])
})

// Each check looks at the piece that is most easily lost, or at a limb that must stay out of it:
// the right elbow while the left one bends. An arm's `dir` counts outwards from its own side, so
// with both arms to the left it is positive for the left arm and negative for the right one, which
// goes across her.
it.each([
  // Its parts are known wherever they begin and end, and whatever else the words are.
  ['stretch your right arm as high as you can and look up at it', ({ head }) => head!.nod! < -25],
  ['stand like a boxer with your guard up', ({ name }) => name === 'Boxer'],
  ['do a ballet plié', ({ name }) => name === 'Plié'],
  ['point up with your left hand and look where you’re pointing', ({ head }) => head!.turn! > 10],
  [
    'left hand on your chest, and wiggle the toes of your right foot',
    ({ reply }) => reply.includes('“wiggle the toes of your right foot”'),
  ],
  ['reach for the top shelf with your right arm', ({ right }) => right!.shoulder!.raise! > 150],
  [
    'feet wide apart, then touch your toes',
    ({ left, body }) => left!.hip!.abduction! > 20 && body!.lean! > 60,
  ],
  ['raise your left arm and bend the elbow', ({ right }) => right!.elbow! < 30],
  ['legs apart, bend your left knee', ({ left, right }) => left!.knee! > 60 && right!.knee! < 10],
  ['both arms out to the left', ({ left, right }) => left!.shoulder!.dir! > 0 && right!.shoulder!.dir! < 0],
  ['with your back to me look over your left shoulder', ({ body }) => body!.turn! < -90],
  ['squat and touch the floor with your fingertips', ({ contacts }) => contacts![0].part === 'left_finger'],
] satisfies [string, (pose: Awaited<ReturnType<typeof writes>>) => boolean][])(
  'hears all of "%s"',
  async (words, isHeard) => {
    expect(isHeard(await writes(words))).toBe(true)
  },
)

it('turns to the other side by how she is turned, and sinks lower into a lunge', async () => {
  const current = await writes('warrior two')
  const side = async (line: string, held = current) => {
    const asked = await askedOfPose(line, { stands: true, current: held, isWritten: true }, 'warrior two')
    return writes(asked.line, { current: held, changes: asked.changes })
  }
  // "The other side" goes by how her head is turned now, so it must clearly be to the left before
  // a turn to the right proves anything.
  expect(current.head!.turn).toBeGreaterThan(30)
  const turned = await side('turn your head to the other side')
  expect(turned.head!.turn).toBeLessThan(-30)
  const lower = await side('sink lower', turned)
  // Sinking starts from the turned pose and must not turn her head back.
  expect(lower.head!.turn).toBeLessThan(-30)
  expect(lower.left!.knee).toBeGreaterThan(current.left!.knee! + 15)
  const leaning = await writes('lean to the left')
  // A positive `side` of her back leans left, so the other way is negative.
  expect((await side('lean the other way', leaning)).spine!.side).toBeLessThan(-15)
})

it('props her up on her elbows in front of her, or behind her where she lies on her back', async () => {
  const prone = await writes('lie on your stomach and prop yourself up on your elbows')
  expect(prone.contacts).toContainEqual({ part: 'left_elbow', on: 'floor' })
  // A `dir` of 0 is forward, 90 out to the side and 180 behind, so her elbows are in front of her
  // here.
  expect(Math.abs(prone.left!.shoulder!.dir!)).toBeLessThan(30)
  const current = await writes('lie on your back')
  const reclined = await writes('prop yourself up on your elbows', { current })
  // Lying on her back is a negative lean. Propped up she still leans back, and mustn't be turned
  // over onto her stomach.
  expect(reclined.body!.lean).toBeLessThan(-20)
})

// The columns after the line are the sides of the elbow and of the knee. They come in either order
// in the words, and once without any verb.
it.each([
  ['lift your left knee up high and touch it with your right elbow', 'right', 'left'],
  ['touch your right knee with your left elbow', 'left', 'right'],
  ['right elbow to left knee', 'right', 'left'],
])('brings elbow and knee together for "%s"', async (line, elbow, knee) => {
  const pose = await writes(line)
  expect(pose.contacts).toContainEqual({ part: `${elbow}_elbow`, on: `${knee}_knee` })
  // The knee has to come up to the elbow: a touch without a deeply bent hip would be out of reach.
  expect(pose[knee as 'left' | 'right']?.hip?.flexion).toBeGreaterThan(90)
})

it('turns for a small bend to be seen, from a pose or from none', async () => {
  const line = 'bend forward a little'
  expect(await askedOfPose(line, { stands: true })).toMatchObject({ isPose: true })
  const current = await writes('left hand on your hip, right arm straight up')
  const { changes } = await askedOfPose(line, { stands: true, current, isWritten: true })
  // Once written from nothing, once as a step from a pose with both arms busy; she has to turn in
  // both.
  for (const bent of [await writes(line), await writes(line, { current, changes })]) {
    expect(bent.body?.turn).toBeGreaterThan(25)
    // The bend may be in her hips or in her back, so the two are added up.
    expect(bent.body!.lean! + (bent.spine?.bend ?? 0)).toBeGreaterThan(15)
  }
})

it('squats to look at something there, and is none of it', async () => {
  const { name, support, head } = await writes('crouch down and look at a tiny beetle on the ground')
  // The name is the request itself, cut short, which shows that no known pose was taken for it.
  expect([name, support]).toEqual(['Crouch down and look at a tiny beetle on', 'crouch'])
  // A positive nod looks down, to where the beetle is.
  expect(head!.nod).toBeGreaterThan(10)
})

it('forgets what she bent or looked for once that is over', async () => {
  const bent = await writes('touch your toes')
  // Standing up ends what her hands were bent down for, so both the lean and the touches have to
  // be gone.
  const up = await writes('stand up', { current: bent })
  expect([up.body?.lean ?? 0, up.contacts]).toEqual([0, []])
  const kick = await writes('do a karate kick')
  expect((await writes('stand up straight', { current: kick })).left?.foot).toBeUndefined()
  const gazing = await writes('raise your right hand and look up at it')
  // A look at a hand ends when the hand drops: `gazing` forgets it once raise and elbow are both
  // under 30. Otherwise she would go on staring up at nothing.
  const { head } = await writes('drop your arm', { current: gazing })
  expect([head?.turn ?? 0, head?.nod ?? 0]).toEqual([0, 0])
})
