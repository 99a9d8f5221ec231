import type { MenuCatalogue } from '../../src/stage/menus'

/** The figures of poses that have her head far lower than it is as she stands. */
const LOW: ReadonlySet<string> = new Set(['sit', 'lie', 'bow'])

/** Whether she sits, kneels or lies. `taken` is the pose of the library that she was last told to take. */
export function isLow({ poses, current, studio }: MenuCatalogue, taken: string): boolean {
  const { holding = false, current: kept = '', library = [], mine = [] } = studio.poses ?? {}
  const pose = holding ? kept || taken : current.pose
  return LOW.has([...poses, ...library, ...mine].find(({ id }) => id === pose)?.glyph ?? '')
}

/** The pose of the library that a line of hers tells of by its name; undefined when there is none. */
export const poseToldIn = (line: string, { studio }: MenuCatalogue): string | undefined =>
  studio.poses?.library.find(({ name }) => line.toLowerCase().includes(name.toLowerCase()))?.id
