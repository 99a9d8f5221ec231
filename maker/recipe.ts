/** A file of a character folder: its path inside the folder, and its bytes. */
export interface MadeFile {
  readonly path: string
  readonly bytes: Uint8Array
}

/** Tells how far a recipe has come; shown while the command runs. */
export type Progress = (step: string) => void

/**
 * One character, or one test fixture: a folder of files made from nothing but code.
 * Every part runs in a worker of its own, so that parts which need nothing of each other (a body, her clips)
 * are made at the same time. The same code gives the same bytes.
 */
export interface Recipe {
  /** The folder's name under the output folder. */
  readonly name: string
  readonly parts: readonly RecipePart[]
}

export interface RecipePart {
  readonly name: string
  /**
   * The module that makes this part, relative to `maker/`. It exports `make`, a `MakePart`.
   * What it imports, directly or not, decides when the part is out of date.
   */
  readonly module: string
  /** Which piece of its work is meant, where a module shares it out among several parts. */
  readonly piece?: string
  /** Parts listed before it whose files it reads: it waits for them, and is made anew when they are. */
  readonly after?: readonly string[]
}

/** Gives a file that an earlier part has made. */
export type Made = (path: string) => Promise<Uint8Array>

export type MakePart = (progress: Progress, made: Made, piece?: string) => Promise<readonly MadeFile[]>

/** Each takes as long as a body, and all wait for one encoder when they share a worker. */
const CLOTHS = ['top', 'pants', 'coat', 'dress']

/** Every character the command makes, in the order in which they are started: the longest first. */
export const RECIPES: readonly Recipe[] = [
  person('sarah'),
  {
    name: 'puppy',
    parts: [
      { name: 'body', module: 'puppy/body.ts' },
      { name: 'motions', module: 'puppy/motions.ts' },
    ],
  },
]

/** A person whose recipe is a folder like Sarah's. */
function person(name: string): Recipe {
  const cloths = CLOTHS.map((piece) => ({ name: `fabric-${piece}`, module: `${name}/fabrics.ts`, piece }))
  return {
    name,
    parts: [
      { name: 'body', module: `${name}/body.ts` },
      ...cloths,
      { name: 'motions', module: `${name}/motions.ts` },
      { name: 'colours', module: `${name}/pack/colours.ts` },
      { name: 'skin', module: `${name}/pack/skin.ts` },
      { name: 'smiles', module: `${name}/pack/facial-rig.ts`, after: ['body'] },
      {
        name: 'appearance',
        module: `${name}/pack/appearance.ts`,
        after: ['body', ...cloths.map((cloth) => cloth.name), 'colours', 'skin', 'smiles'],
      },
    ],
  }
}
