// Two installations work in one library folder, as on a network drive.
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import type { NoteData } from '../../bridge/records'
import { startApp, startBeside } from '../app'
import { fixturePdf } from '../pdf-library'
import { storesOf } from '../window-stores'

async function writeNote(page: Page, text: string) {
  await page.getByRole('link', { name: 'Notes' }).click()
  await page.getByRole('button', { name: 'New Note' }).first().click()
  await page.getByLabel('Editor area, start typing to edit').pressSequentially(text)
}

test('each installation shows the changes of the other, and overwrites none of them', async () => {
  const here = await startApp({ documents: [fixturePdf('geometry'), fixturePdf('paper')] })
  const there = await startBeside(join(here.userData, 'Sivu.library'))
  const titles = () =>
    (here.readJson('Sivu.library/noteData.json') as NoteData[]).map(({ title }) => title).sort()

  await writeNote(here.page, 'Here')
  await expect.poll(titles).toEqual(['Here'])
  await writeNote(there.page, 'There')
  await expect.poll(titles).toEqual(['Here', 'There'])
  await here.page.getByText('There').first().waitFor()
  await there.page.getByText('Here').first().waitFor()

  const [ours, theirs] = [await storesOf(here.page), await storesOf(there.page)]
  await theirs.evaluate(async ({ dataStore }) => {
    const originalData = dataStore.getFileData('geometry')
    if (!originalData) throw new Error('The document is not listed')
    const entry = {
      id: 'geometry',
      name: '',
      classify: 'pdf' as const,
      cTime: 0,
      workspaceId: '',
      originalData,
    }
    await dataStore.deleteFile([entry])
  })
  await ours.evaluate(({ dataStore }) => dataStore.updateFileData({ isFavorate: true }, 'paper'))
  for (const stores of [ours, theirs]) {
    const documents = () =>
      stores.evaluate(({ dataStore }) =>
        dataStore.originFileData.map(({ fileId, isFavorate }) => [fileId, isFavorate]),
      )
    await expect.poll(documents).toEqual([['paper', true]])
  }
  expect(here.readJson('Sivu.library/file.json')).toHaveLength(1)
  expect(here.readJson('Sivu.library/trash.json')).toHaveLength(1)
})
