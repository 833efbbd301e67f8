// Fills the library in memory, for looking at pages: `?documents=10000&folders=300`.
import type { Classify } from '../common/types'
import { TagColorKeys } from '../library/tags/tag-colors'
import type { FakeLibrary } from './fake-library'

/**
 * Makes folders, tags and documents for one workspace by arithmetic on their index, so equal
 * amounts give the same library apart from its times. Names and kinds come from short lists in
 * rotation, with long, blank and non-Latin names among them. Folder ids are made first because the
 * documents point to them.
 */
const titles = [
  'On the Relative Motion of the Earth and the Luminiferous Ether',
  'Middlemarch: A Study of Provincial Life',
  '浮生六记',
  'Line Length and Regressive Saccades in Screen Reading',
  '红楼梦（脂砚斋重评石头记）',
  'Sketch of the Analytical Engine, with Notes by the Translator upon the Memoir',
  'Walden; or, Life in the Woods',
  '徒然草',
  'Donaudampfschifffahrtselektrizitätenhauptbetriebswerkbauunterbeamtengesellschaft',
]
const kinds: Classify[] = ['pdf', 'epub', 'epub', 'pdf', 'epub', 'pdf', 'document', 'link', 'md', 'media']
const tags = ['light', 'to cite', '精读', 'experiment', 'read', 'chapter 2', 'letters', 'method', 'geometry']
const folderNames = ['Thesis – Reading on Screens, second draft', 'Optics', '古典文学', 'Natural History', '']

const HOUR_MS = 3_600_000

/** Every fourth document is in no folder, and every fourth folder is inside another one. */
export function fill(library: FakeLibrary, workspaceId: string, documentCount: number, folderCount: number) {
  const now = Date.now()
  const folderIds = Array.from({ length: folderCount }, (_, index) => `folder-${index}`)
  // Folder 3 lies in folder 2 and folder 7 in folder 6. Such a parent is itself at the top, so
  // there are at most two levels.
  library.shelf(workspaceId).folders = folderIds.map((folderId, index) => ({
    folderId,
    name: numbered(folderNames, index),
    worspacePath: '',
    workspaceId,
    pid: index % 4 === 3 ? `folder-${index - 1}` : '',
    level: index % 4 === 3 ? 1 : 0,
    cTime: now,
    ...(index % 11 === 1 && { icon: 'lucide:leaf', isFavorate: true, favorateTime: now - index }),
  }))
  library.shelf(workspaceId).tags = tags.map((text, index) => ({
    uuid: text,
    text,
    color: TagColorKeys[index]?.value,
    cTime: now,
  }))
  // With 300 folders, document 1 goes to folder 7 and document 43 to folder 1, as 43 × 7 is 301.
  // Without folders the divisor becomes 1, the lookup finds nothing and the id stays empty. The
  // two tag rules give document 1 'to cite' and 'letters'.
  library.addFiles(
    workspaceId,
    ...Array.from({ length: documentCount }, (_, index) => ({
      fileId: `document-${index}`,
      name: numbered(titles, index),
      cTime: now - index * HOUR_MS,
      classify: kinds[index % kinds.length],
      tags: tags.filter((_, place) => (index + place) % 7 === 0 || (index * place) % 11 === 1),
      folderId: index % 4 ? (folderIds[(index * 7) % (folderCount || 1)] ?? '') : '',
      ...(index % 50 === 2 && { isFavorate: true, favorateTime: now - index }),
    })),
  )
}

/**
 * Numbers start with the second round: of nine titles, index 8 is plain and index 9 is the first
 * title followed by 9.
 */
const numbered = (names: string[], index: number) => {
  const name = names[index % names.length] ?? ''
  return index < names.length ? name : `${name} ${index}`
}
