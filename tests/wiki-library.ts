// Learning wikis as an earlier run of the application would have left them.
import { mkdirSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { sampleWiki } from '../ui/dev/sample-wiki'
import type { WikiRecord } from '../ui/wiki/record'
import { writeLibrary } from './pdf-library'

export const WIKI_FILE = 'Sivu.library/wiki-data/algebra.json'

/** Returns a wiki of about 3 MB, as large as it becomes in years. */
export const largeWiki = (): WikiRecord => sampleWiki({ questionCount: 1000, nodeCount: 500, noteCount: 183 })

/** `documentCount` adds documents to the list of the library, without their files. */
export function writeWiki(userData: string, wiki: WikiRecord, documentCount = 0) {
  writeLibrary(userData, [])
  const records = Array.from({ length: documentCount }, (_, index) => ({
    fileId: `document-${index}`,
    name: `Document ${index}`,
    path: `/pdf/${index}.pdf`,
    classify: 'pdf',
    workspaceId: 'bench',
    folderId: '',
    tags: [],
    cTime: index,
  }))
  writeFileSync(join(userData, 'Sivu.library/file.json'), JSON.stringify(records))
  mkdirSync(dirname(join(userData, WIKI_FILE)), { recursive: true })
  writeFileSync(join(userData, WIKI_FILE), JSON.stringify(wiki))
}
