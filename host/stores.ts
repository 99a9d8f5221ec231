import { copyFile, mkdir, readFile, rename, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { isRecord } from '../src/skeleton/record'
import { isId, isList, isNames, soundFields, type Test } from '../src/skeleton/sound-fields'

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

  const methods = new Map<string, (call: Call, slug: string) => Reply | null | Promise<Reply | null>>([
    ['looks-list', (_, slug) => ({ ok: true, value: newestFirst(kept.looks[slug]) })],
    [
      'looks-save',
      async (call, slug) => {
        if (!isRecord(call.look)) return null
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
        if (!isRecord(call.pose)) return null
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

const isItems: Test = (value) =>
  Array.isArray(value) && value.every((item: unknown) => isRecord(item) && isId(item.id))
const isTaste: Test = (value) => isRecord(value) && isList(value.liked) && isList(value.passed)
const bySlug =
  (test: Test): Test =>
  (value) =>
    isRecord(value) && Object.values(value).every(test)

const SOUND = { looks: bySlug(isItems), photos: bySlug(isNames), taste: bySlug(isTaste), poses: isItems }

/** What was kept, without the parts that make no sense. The file is then kept aside as it was. */
async function readKept(file: string): Promise<Kept> {
  const text = await readFile(file, 'utf8').catch((error: NodeJS.ErrnoException) => {
    if (error.code === 'ENOENT') return '{}'
    throw error
  })
  const damaged: string[] = []
  const { looks, photos, taste, poses } = soundFields(parsed(text), SOUND, '', (part) => damaged.push(part))
  if (damaged.length > 0) {
    const aside = file.replace(/(?=\.json$)/, `-damaged-${Date.now()}`)
    await copyFile(file, aside)
    console.error(
      `The phone can't read what it kept (${damaged}) and goes on without. It is all still in ${aside}`,
    )
  }
  return {
    looks: Object.assign(Object.create(null), looks),
    photos: Object.assign(Object.create(null), photos),
    taste: Object.assign(Object.create(null), taste),
    poses: poses ?? [],
  }
}

/** Text that is no record stands for one whose every part is damaged. */
function parsed(text: string): Partial<Kept> {
  try {
    const kept: unknown = JSON.parse(text)
    if (isRecord(kept)) return kept
  } catch {
    // Cut off in the middle, most likely.
  }
  return Object.fromEntries(Object.keys(SOUND).map((part) => [part, null]))
}
