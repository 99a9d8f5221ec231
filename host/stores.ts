import { mkdir, readFile, rename, writeFile } from 'node:fs/promises'
import { join } from 'node:path'

type Item = { id: string } & Record<string, unknown>
type Call = Record<string, unknown>
type Reply = { ok: boolean } & Record<string, unknown>

interface Kept {
  looks: Record<string, Item[]>
  photos: Record<string, string[]>
  taste: Record<string, { liked: unknown[]; passed: unknown[] }>
  poses: Item[]
}

export interface Stores {
  /** Answers one call of the page; a call it can't do answers `ok` false with the reason. */
  answer(call: Call): Promise<Reply>
}

const SLUG = /^[a-z0-9_-]{1,40}$/
const PNG = 'data:image/png;base64,'
const TASTES = 60 // entries kept of each kind

/** The app's stores (looks, photos, taste, poses), kept in a folder across restarts. */
export async function openStores(folder: string): Promise<Stores> {
  const file = join(folder, 'stores.json')
  const kept = await readKept(file)
  let saving = Promise.resolve()

  const save = () => {
    // A save that failed, on a full disk, doesn't keep the next one from trying.
    saving = saving
      .catch(() => {})
      .then(async () => {
        await mkdir(folder, { recursive: true })
        await writeFile(`${file}.new`, JSON.stringify(kept))
        await rename(`${file}.new`, file)
      })
    return saving
  }

  const methods = new Map<string, (call: Call, slug: string) => Reply | Promise<Reply>>([
    ['looks-list', (_, slug) => ({ ok: true, value: newestFirst(kept.looks[slug]) })],
    [
      'looks-save',
      async (call, slug) => {
        const look: Item = { ...(call.look as object), id: crypto.randomUUID() }
        kept.looks[slug] = [...(kept.looks[slug] ?? []), look]
        await save()
        return { ok: true, value: look }
      },
    ],
    [
      'looks-remove',
      async (call, slug) => {
        const looks = kept.looks[slug] ?? []
        if (!looks.some(({ id }) => id === call.id)) return failed('That look is gone.')
        kept.looks[slug] = looks.filter(({ id }) => id !== call.id)
        await save()
        return { ok: true }
      },
    ],
    [
      'photos-save',
      async (call, slug) => {
        const png = String(call.png)
        if (!png.startsWith(PNG)) return failed('That is no picture.')
        const id = crypto.randomUUID()
        await mkdir(join(folder, 'photos'), { recursive: true })
        await writeFile(join(folder, 'photos', `${id}.png`), Buffer.from(png.slice(PNG.length), 'base64'))
        kept.photos[slug] = [...(kept.photos[slug] ?? []), id]
        await save()
        return { ok: true, value: { id } }
      },
    ],
    [
      'taste-get',
      (_, slug) => {
        const { liked, passed } = kept.taste[slug] ?? {}
        return { ok: true, value: { liked: newestFirst(liked), passed: newestFirst(passed) } }
      },
    ],
    [
      'taste-add',
      async (call, slug) => {
        kept.taste[slug] ??= { liked: [], passed: [] }
        const taste = kept.taste[slug]
        const kind = call.kind === 'passed' ? 'passed' : 'liked'
        taste[kind] = [...taste[kind], call.entry].slice(-TASTES)
        await save()
        return { ok: true }
      },
    ],
    ['poses-list', () => ({ ok: true, poses: newestFirst(kept.poses) })],
    [
      'poses-get',
      (call) => {
        const pose = kept.poses.find(({ id }) => id === call.id)
        return pose ? { ok: true, pose: given(pose, String(call.slug)) } : failed('That pose is gone.')
      },
    ],
    [
      'poses-save',
      async (call) => {
        const { slug, rig, angles, ...pose } = call.pose as Call
        const saved: Item = {
          ...pose,
          id: crypto.randomUUID(),
          solved: { [String(slug)]: { rig, angles } },
        }
        kept.poses.push(saved)
        await save()
        return { ok: true, saved, poses: newestFirst(kept.poses) }
      },
    ],
    [
      'poses-rename',
      async (call) => {
        const renamed = kept.poses.find(({ id }) => id === call.id)
        if (!renamed) return failed('That pose is gone.')
        renamed.name = call.name
        await save()
        return { ok: true, renamed, poses: newestFirst(kept.poses) }
      },
    ],
    [
      'poses-delete',
      async (call) => {
        kept.poses = kept.poses.filter(({ id }) => id !== call.id)
        await save()
        return { ok: true, poses: newestFirst(kept.poses) }
      },
    ],
    [
      'poses-solved',
      async ({ id, rig, angles }, slug) => {
        const pose = kept.poses.find((known) => known.id === id)
        if (!pose) return failed('That pose is gone.')
        pose.solved = { ...(pose.solved as object), [slug]: { rig, angles } }
        await save()
        return { ok: true }
      },
    ],
  ])

  return {
    async answer(call) {
      const method = methods.get(String(call.method))
      if (!method) return failed('The phone has no such store.')
      const slug = call.slug === undefined ? 'puppy' : String(call.slug)
      if (!SLUG.test(slug)) return failed('The phone has no such character.')
      return method(call, slug)
    },
  }
}

/** Entries are kept in the order in which they came. */
const newestFirst = <Entry>(entries: readonly Entry[] = []): readonly Entry[] => entries.toReversed()

/** A kept pose as the page reads it: in its solver's form, with what was solved for this character. */
function given({ spec, solve, solved, ...pose }: Item, slug: string): Item {
  return { ...pose, raw: spec, spec: solve ?? spec, solved: (solved as Call | undefined)?.[slug] }
}

function failed(error: string): Reply {
  return { ok: false, error }
}

async function readKept(file: string): Promise<Kept> {
  const empty: Kept = {
    looks: Object.create(null),
    photos: Object.create(null),
    taste: Object.create(null),
    poses: [],
  }
  try {
    const kept = JSON.parse(await readFile(file, 'utf8')) as Kept
    return {
      looks: Object.assign(empty.looks, kept.looks),
      photos: Object.assign(empty.photos, kept.photos),
      taste: Object.assign(empty.taste, kept.taste),
      poses: kept.poses ?? [],
    }
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code === 'ENOENT') return empty
    throw new Error(`The phone's stores can't be read (${file}): ${(error as Error).message}`)
  }
}
