// The files of one conversion. Their folder may also contain files of the user, so nothing else in it is changed.
import { readdir, readFile, rm } from 'node:fs/promises'
import { join } from 'node:path'
import { difference } from 'es-toolkit'
import type { Job } from '../common/jobs'
import { makeFolder, placeOutputs } from '../common/output-files'

export const FILE_NAMES = {
  markdown: 'full.md',
  content: 'content-list.json',
  layout: 'layout.json',
  images: 'images',
}

/** A list that other converters write. It is removed, since the reading view would prefer it to ours. */
const PER_PAGE_LIST = 'content_list_v2.json'
const OWN_PICTURE = /(?<="images\/)[0-9a-f]{64}\.(?:png|jpg)(?=")/g

/** Moves a finished conversion to `target`. If that fails, an earlier result there stays intact. */
export async function placeResult(job: Job, finished: string, target: string) {
  const imagePath = join(target, FILE_NAMES.images)
  const contentPath = join(target, FILE_NAMES.content)
  for (const folder of [target, imagePath]) await makeFolder(folder)
  const [pictures, present] = [await readdir(join(finished, FILE_NAMES.images)), await readdir(imagePath)]
  const earlierPictures = (await readFile(contentPath, 'utf8').catch(() => '')).match(OWN_PICTURE) ?? []
  const names = [
    ...difference(pictures, present).map((name) => join(FILE_NAMES.images, name)),
    FILE_NAMES.layout,
    FILE_NAMES.content,
    FILE_NAMES.markdown,
  ]
  await placeOutputs(
    job,
    names.map((name) => [join(finished, name), join(target, name)]),
  )
  await rm(join(target, PER_PAGE_LIST), { force: true })
  for (const name of difference(earlierPictures, pictures)) await rm(join(imagePath, name), { force: true })
  const mdPath = join(target, FILE_NAMES.markdown)
  return { path: mdPath, mdPath, imagePath, layoutPath: join(target, FILE_NAMES.layout), contentPath }
}
