/*
 * Keeps the page's looks, photos, taste and poses in one object in memory, and writes that object
 * to a single JSON file after a change. Opening reads and checks the file once; from then on calls
 * are answered from memory. Each call is matched to a handler by its method name, and its slug is
 * checked first. Handlers that change something alter the shared object, then wait for the save
 * before they reply. Pictures lie in files of their own, with just their ids in the JSON.
 */
import { copyFile, mkdir, readFile, rename, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { isRecord } from '../src/skeleton/record'
import { isId, isText, type Test } from '../src/skeleton/sound-fields'

type Item = { id: string } & Record<string, unknown>
type Call = Record<string, unknown>
type Reply = { ok: boolean } & Record<string, unknown>

/**
 * Looks, photos and taste are split by character slug. Poses are one list for all characters, and
 * each pose holds its solutions by slug.
 */
interface Kept {
  looks: Record<string, Item[]>
  photos: Record<string, string[]>
  taste: Record<string, { liked: unknown[]; passed: unknown[] }>
  poses: Item[]
}

export interface Stores {
  /** Answers one call of the page; a call it can't do answers `ok` false with the reason, a malformed one null. */
  answer(call: Call): Promise<Reply | null>
}

const SLUG = /^[a-z0-9_-]{1,40}$/
const PNG = 'data:image/png;base64,'
const TASTES = 60 // entries kept of each kind

/** The app's stores (looks, photos, taste, poses), kept in a folder across restarts. */
export async function openStores(folder: string): Promise<Stores> {
  const file = join(folder, 'stores.json')
  const kept = await readKept(file)
  // The end of a chain of writes. Each save starts after the one before has settled, so two never
  // write the same `.new` file at once.
  let saving = Promise.resolve()

  const save = () => {
    // A save that failed, on a full disk, doesn't keep the next one from trying.
    saving = saving
      .catch(() => {})
      .then(async () => {
        await mkdir(folder, { recursive: true })
        // The object becomes text when this save's turn comes, so it also holds changes made while
        // it waited.
        await writeFile(`${file}.new`, JSON.stringify(kept))
        // The rename puts the finished file in place of the old one. A process that ends during
        // the write leaves the old file whole.
        await rename(`${file}.new`, file)
      })
    return saving
  }

  const methods = new Map<string, (call: Call, slug: string) => Reply | null | Promise<Reply | null>>([
    ['looks-list', (_, slug) => ({ ok: true, value: newestFirst(kept.looks[slug]) })],
    [
      'looks-save',
      async (call, slug) => {
        if (!isRecord(call.look)) return null
        // The new id comes after the spread, so it replaces one that the page may have sent.
        const look: Item = { ...call.look, id: crypto.randomUUID() }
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
        // The picture is written before its id is listed: if this fails, no id is left that points
        // to nothing.
        await writeFile(join(folder, 'photos', `${id}.png`), Buffer.from(png.slice(PNG.length), 'base64'))
        kept.photos[slug] = [...(kept.photos[slug] ?? []), id]
        await save()
        return { ok: true, value: { id } }
      },
    ],
    ['photos-list', (_, slug) => ({ ok: true, value: newestFirst(kept.photos[slug]) })],
    [
      'taste-get',
      (_, slug) => {
        // A character without any taste yet gives undefined for both, which `newestFirst` turns
        // into empty lists.
        const { liked, passed } = kept.taste[slug] ?? {}
        return { ok: true, value: { liked: newestFirst(liked), passed: newestFirst(passed) } }
      },
    ],
    [
      'taste-add',
      async (call, slug) => {
        kept.taste[slug] ??= { liked: [], passed: [] }
        const taste = kept.taste[slug]
        // Whatever isn't "passed" counts as liked, a missing kind too.
        const kind = call.kind === 'passed' ? 'passed' : 'liked'
        // The end of the list is the newest: with 60 kept, one more drops the oldest.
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
        if (!isRecord(call.pose)) return null
        // The pose arrives with one character's solution laid flat in it. That is filed under the
        // pose's own slug, so that `poses-solved` can put those of other characters beside it.
        const { slug, rig, angles, ...pose } = call.pose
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
        // An id that isn't there changes nothing and still answers `ok`, unlike renaming.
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
        // Replaces an earlier solution for this character and keeps those of the others.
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
      // Calls about poses may come without a slug; the default lets them pass the check below.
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
  // `raw` is the spec as it was saved, and `spec` is the solver's form where there is one.
  // `solved` is undefined for a character that has no solution yet.
  return { ...pose, raw: spec, spec: solve ?? spec, solved: (solved as Call | undefined)?.[slug] }
}

function failed(error: string): Reply {
  return { ok: false, error }
}

/** Gives what is sound of a kept value, and tells when that isn't all of it. */
type Reader<Value> = (value: unknown, damaged: () => void) => Value

/**
 * Of three entries with one that fails the test, the other two are kept and damage is reported. A
 * value that is no list gives an empty one, also as damage.
 */
const listOf =
  <Entry>(test: Test): Reader<Entry[]> =>
  (value, damaged) => {
    const entries: unknown[] = Array.isArray(value) ? value : []
    const sound = entries.filter(test)
    if (!Array.isArray(value) || sound.length < entries.length) damaged()
    return sound as Entry[]
  }

const bySlug =
  <Value>(read: Reader<Value>): Reader<Record<string, Value>> =>
  (value, damaged) => {
    if (!isRecord(value)) damaged()
    // Without a prototype, a slug such as "constructor" finds nothing inherited, so the handlers'
    // fallbacks for a new character work.
    const sound: Record<string, Value> = Object.create(null)
    for (const [slug, its] of Object.entries(isRecord(value) ? value : {})) sound[slug] = read(its, damaged)
    return sound
  }

const items = listOf<Item>((item) => isRecord(item) && isId(item.id))
/**
 * Entries of taste may be anything, so only a value that is no list counts as damaged.
 */
const tastes = listOf<unknown>(() => true)
const taste: Reader<Kept['taste'][string]> = (value, damaged) => {
  const { liked, passed } = isRecord(value) ? value : {}
  return { liked: tastes(liked, damaged), passed: tastes(passed, damaged) }
}

/** What was kept, without the entries that make no sense. The file is then kept aside as it was. */
async function readKept(file: string): Promise<Kept> {
  // Only a file that doesn't exist means a fresh start. Any other failure stops the opening, or
  // the next save would replace stores that merely couldn't be read.
  const text = await readFile(file, 'utf8').catch((error: NodeJS.ErrnoException) => {
    if (error.code === 'ENOENT') return '{}'
    throw error
  })
  const stored = parsed(text)
  const damaged = new Set<string>()
  // A part that is undefined was never kept and starts empty without a report. Null is damage,
  // which is why `parsed` gives null for each part of an unreadable text.
  const part = <Value>(name: keyof Kept, read: Reader<Value>, none: unknown): Value =>
    read(stored[name] === undefined ? none : stored[name], () => damaged.add(name))
  const kept: Kept = {
    looks: part('looks', bySlug(items), {}),
    photos: part('photos', bySlug(listOf<string>(isText)), {}),
    taste: part('taste', bySlug(taste), {}),
    poses: part('poses', items, []),
  }
  if (damaged.size > 0) {
    const aside = file.replace(/(?=\.json$)/, `-damaged-${Date.now()}`)
    // Copied before the stores are handed out, so no save can have replaced the file yet.
    // "stores.json" becomes "stores-damaged-" with the time in milliseconds, then ".json".
    await copyFile(file, aside)
    console.error(
      `The phone can't read all that it kept (${[...damaged]}) and goes on with the rest. It is all still in ${aside}`,
    )
  }
  return kept
}

/** Text that is no record stands for one whose every part is damaged. */
function parsed(text: string): Record<string, unknown> {
  try {
    const kept: unknown = JSON.parse(text)
    if (isRecord(kept)) return kept
  } catch {
    // Cut off in the middle, most likely.
  }
  return Object.fromEntries(['looks', 'photos', 'taste', 'poses'].map((part) => [part, null]))
}
