import { mkdir, rm } from 'node:fs/promises'
import { connect, createServer } from 'node:net'
import { join } from 'node:path'

/** Another phone keeps its things in the same folder: each would write over what the other saves. */
export class TakenFolder extends Error {}

/**
 * Takes a folder for as long as this process runs, however it ends. Rejects with `TakenFolder` when another one has it.
 * Gives a function that leaves it.
 */
export async function takeFolder(folder: string): Promise<() => Promise<void>> {
  // Somebody answers here only while they run. A note with their number would outlive them, and another may have it then.
  const door = join(folder, 'in-use')
  await mkdir(folder, { recursive: true })
  if (await isAnswered(door))
    throw new TakenFolder(`Another phone is running and keeps its things in ${folder}: end that one first.`)
  await rm(door, { force: true })
  const owner = createServer((caller) => caller.end()).unref()
  await new Promise<void>((resolve) => {
    // Where a folder can't hold such a door, nobody can be told apart.
    owner.once('error', () => resolve())
    owner.listen(door, resolve)
  })
  return () => new Promise((resolve) => owner.close(() => resolve()))
}

const isAnswered = (door: string): Promise<boolean> =>
  new Promise((resolve) => {
    const caller = connect(door, () => {
      caller.destroy()
      resolve(true)
    })
    caller.once('error', () => resolve(false))
  })
