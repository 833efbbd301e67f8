// Learning wikis as an earlier run of the application would have left them.
import { mkdirSync, mkdtempSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { inject } from 'vitest'
import { sampleWiki } from '../ui/dev/sample-wiki'
import type { WikiRecord } from '../ui/wiki/record'
import { writeLibrary } from './pdf-library'

export const WIKI_FILE = 'Sivu.library/wiki-data/algebra.json'

/** The user data of an application whose library holds the sample wiki, which has a page of every kind. */
export function userDataWithWiki(size: Parameters<typeof sampleWiki>[0]): string {
  const userData = mkdtempSync(join(inject('userDataFolders'), 'wiki-'))
  writeWiki(userData, sampleWiki(size))
  return userData
}

export function writeWiki(userData: string, wiki: WikiRecord) {
  writeLibrary(userData, [])
  mkdirSync(join(userData, WIKI_FILE, '..'), { recursive: true })
  writeFileSync(join(userData, WIKI_FILE), JSON.stringify(wiki))
}
