// Earlier versions read every file that a record named, so they didn't note which ones the user had chosen. The first
// start of this version therefore takes over the files that the records of the user's own libraries name.
import { existsSync } from 'node:fs'
import { join } from 'node:path'
import { isRecord, textOf } from '../../../base/values'
import {
  appLogger,
  inside,
  loadUnlessDamaged,
  pathExists,
  readJson,
  readWorkspaceList,
  resolveUserDataPath,
  updateJson,
  writeJson,
} from '../../host'
import { readFileIndexIn, sideFileIn } from '../disk/files'
import { isLibraryThere } from '../disk/library-presence'
import { rememberOutsideFiles, voiceFolder } from '../disk/outside-files'
import { documentsInTrash } from '../sync/merge/trash-places'

/** Holds the libraries that are still to be taken over. Once the file exists, no library is added to it. */
const markPath = () => resolveUserDataPath('earlier-libraries.json')

/** A library on an unplugged drive is taken over at a later start. */
export async function takeOverEarlierFiles(): Promise<void> {
  if (!existsSync(markPath())) {
    // What somebody else may have written is not trusted, not even once.
    const own = readWorkspaceList().filter(({ isAdded }) => !isAdded)
    await rememberNamed(voiceFolder(), [join(voiceFolder(), 'manifest.json')])
    await writeJson(
      markPath(),
      own.map(({ path }) => path),
    )
  }
  for (const library of await readJson<string[]>(markPath(), [])) {
    if (!(await isLibraryThere(library))) continue
    try {
      await rememberNamed(
        library,
        ROOT_LISTS.map((name) => join(library, name)),
      )
      await rememberNamed(library, await documentChatsOf(library)) // These are many, and most files are known by now.
      await updateJson<string[]>(markPath(), [], (libraries) => libraries.filter((one) => one !== library))
    } catch (error) {
      appLogger.warn(`The files that the records of ${library} name were not taken over:`, error)
    }
  }
}

const ROOT_LISTS = [
  'conversations.json',
  'chatList.json',
  'batchTasks.json',
  'tts-tasks.json',
  'translate-tasks.json',
]

/** Translations of outside files are noted in tasks only, and those of documents lie in the library. */
async function documentChatsOf(library: string): Promise<string[]> {
  const trash = await loadUnlessDamaged<unknown>(join(library, 'trash.json'), [])
  const documents = [...(await readFileIndexIn(library)), ...documentsInTrash(trash)]
  return documents.flatMap(({ path }) => {
    const document = inside(library, textOf(path))
    return document ? sideFileIn(library, document, 'conversations.json') : []
  })
}

/** Files that are missing now may lie on an unplugged drive, so they count too. */
async function rememberNamed(folder: string, lists: string[]) {
  const named = new Set<string>()
  for (const list of lists) {
    for (const path of pathsIn(await loadUnlessDamaged<unknown>(list, undefined))) named.add(path)
  }
  const files: string[] = []
  // The paths of documents look like absolute ones, but are relative to the library. They are the most of all.
  for (const path of named) if (!(await pathExists(join(folder, path)))) files.push(path)
  await rememberOutsideFiles(files)
}

/** The fields that name files in chats, tasks, translations and voices. */
const PATH_FIELD = /path$|^(dual|single|refAudio)$/i

function* pathsIn(value: unknown, field = ''): Iterable<string> {
  if (typeof value === 'string') {
    if (PATH_FIELD.test(field)) yield value
  } else if (Array.isArray(value)) {
    for (const entry of value) yield* pathsIn(entry, field)
  } else if (isRecord(value)) {
    for (const [name, inner] of Object.entries(value)) yield* pathsIn(inner, name)
  }
}
