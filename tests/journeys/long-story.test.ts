// A reader's first week with nearly all features, then a sync to a second computer, a restore and a kill. Every step uses the
// screens, with the real engines, agent process and WebDAV server. The AI service, arXiv and the websites are stand-ins.
import { execFileSync } from 'node:child_process'
import { existsSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { expect, onTestFinished, test } from 'vitest'
import { startServer } from '../../main/library/sync/testing/servers'
import { startApp } from '../app'
import {
  chapterOf,
  clickText,
  expectOnPage,
  goToEntry,
  startTranslation as translateBook,
} from '../books/book-steps'
import { makeBook } from '../books/make-book'
import { filesHolding } from '../files-holding'
import { highlightLine } from '../highlight-line'
import { button, createWiki, generate, openPage, RUN } from '../learning-wiki'
import { recordOutsideAddresses } from '../outside-addresses'
import { openHistory, shownPages, startTranslation } from '../pdf-translating'
import { startFileServer } from '../plugins/file-server'
import { newFolder } from '../plugins/plugin-page'
import { descendantsOf, isRunning } from '../processes'
import type { RunningApp } from '../running-app'
import { startAiService } from '../stand-ins/ai-service'
import { startArxiv } from '../stand-ins/arxiv'
import { enterService } from '../steps/ai-services'
import { backUpEverything, openBackupPage, restore } from '../steps/backup'
import { timeOf, transcribe, transcriptOf } from '../steps/media'
import { showTasks } from '../steps/tasks'
import { enterAddress, viewOf } from '../steps/web-pages'
import { setUpSync, syncByButton } from '../sync-screens'
import { writeWordFile } from '../word-file'

/** Engines and the agent start a process for each job, on a machine that may be busy. */
const JOB = { timeout: 200_000 }
/**
 * The limit for the whole test. A single job may take up to 200 seconds within these 900.
 */
const STORY = { timeout: 900_000 }

/**
 * A recognisable text that is entered as the key of the AI service. The end of the story searches
 * the output and the folders for it, so it must not occur there for another reason.
 */
const KEY = 'sk-whale-0451'
/** The browser downloads the dictionary of its spell checker from there when the user first types. */
const DICTIONARY_HOST = 'redirector.gvt1.com'
/**
 * The AI service is told to answer with this sentence, which is then kept as a note and looked for
 * again in the conversation.
 */
const ANSWER = 'Readers return to one word in eight.'
const MARKED_LINE = 'This was observed by Miller'
/**
 * Part of the line that becomes a quote in the notes. The same text later finds the note and then
 * its place in the paper.
 */
const QUOTED_LINE = 'costs attention. Experienced'
/**
 * This line travels far: from the book into a note, from the note into speech, and from the speech
 * into a transcript.
 */
const BOOK_LINE = 'The fog comes in from the sea.'
const FILM_LINE = 'People come here to read books.'
/**
 * The paper, the two imported files, the saved web page, the spoken note, the film and the
 * summary. A step that adds a document changes this number.
 */
const DOCUMENT_COUNT = 7

test(
  'all work of a week is there on a second computer, after a restore and after a kill',
  STORY,
  async () => {
    // The steps below depend on their order. Many work on the document that the step before left
    // open, and the later ones use notes, transcripts and files made earlier.
    const { ai, site, server, outside, folder, start } = await prepare()
    const first = await start(['Keeper.epub', 'Orchard.docx'])
    const { page } = first
    // The story needs both models: one that answers, and one of the category for embeddings.
    await enterService(page, {
      name: 'Atlas',
      key: KEY,
      url: ai.url,
      models: [{ name: 'chinese' }, { name: 'bow', category: 'Embedding' }],
    })
    await page.keyboard.press('Escape')

    // Fetching leaves the list of papers open; marking opens the paper, and the steps up to
    // keeping the answer stay in it.
    await fetchPaper(page)
    await markPaper(page)
    await translatePaper(page)
    await convertPaper(page)
    await ask(page, `What is it about? ${ai.play({ text: ANSWER })}`, ANSWER)
    await keepAnswer(page)
    await importFiles(page)
    await quoteBook(page)
    await readWordFile(page)
    await savePage(page, site.url)
    // Leaves the new recording open, which the next two steps transcribe and export. The text
    // comes from the note that was made by quoting the book.
    await speakNote(page)
    await transcribeOpenRecording(page)
    await exportSubtitles(page, join(folder, 'note.srt'))
    // As with the spoken note, the film stays open for the transcription, the quote and the export
    // that follow.
    await downloadFilm(page, `${site.url}/film.html`)
    await transcribeOpenRecording(page)
    await quoteFilm(page)
    await burnSubtitles(page, join(folder, 'film.mp4'))
    await letAgentSummarise(page, ai.play)
    await practise(page)
    await syncDuringTranslation(page, ai.hold, server.url)
    await expectWholeStory(page)

    // This installation is given neither files nor a data folder, so what it shows afterwards must
    // have come from the server.
    const second = await start([])
    await setUpSync(second.page, server.url)
    await syncByButton(second.page)
    await expectWholeStory(second.page)
    await end(second)

    await backUp(page)
    // The documents are deleted from the trash as well, so the restore has to bring them back from
    // the backup folder.
    await deleteDocuments(page)
    await restoreBackup(page)
    // The list is taken before the kill, because the children of a dead process can no longer be
    // found through it.
    const processes = descendantsOf(Number(first.host.pid))
    first.host.kill('SIGKILL')
    await first.ended
    await expect.poll(() => processes.filter(isRunning)).toEqual([])

    // Starts on the folder that the killed run left behind, without a chance to tidy up.
    const again = await start([], first.userData)
    await expectWholeStory(again.page)
    await end(again)
    expect([first, second, again].map(({ output }) => output).join()).not.toContain(KEY)
    const folders = [first.userData, second.userData, server.files, join(folder, 'backup')]
    // The result lists the files that hold the key, so a failure names them.
    expect(folders.flatMap((one) => filesHolding(KEY, one))).toEqual([])
    // The servers of this test are reached on the local machine. Apart from the dictionary of the
    // browser, no outside address may have been contacted.
    expect(outside.addresses().filter((address) => !address.includes(DICTIONARY_HOST))).toEqual([])
  },
)

/** Starts the servers and writes the files of the reader. The returned `start` starts an installation. */
async function prepare() {
  const folder = newFolder()
  const path = (name: string) => join(folder, name)
  // Both folders must exist beforehand: files are written into the first one below, and the second
  // is chosen in dialogs.
  for (const name of ['site', 'backup']) mkdirSync(path(name))
  // The line to be quoted stands in the second chapter under an id, so the story has to turn to it
  // and can check that it got back there.
  writeFileSync(
    path('Keeper.epub'),
    await makeBook({ chapters: ['<p>The keeper climbs the steps.</p>', `<p id="fog">${BOOK_LINE}</p>`] }),
  )
  await writeWordFile(path('Orchard.docx'))
  writeFilm(path('site/film.mp4'))
  writeFileSync(path('site/film.html'), '<title>Reading room</title><video src="film.mp4"></video>')
  writeFileSync(
    path('site/index.html'),
    '<!doctype html><title>Tides</title><article><h1>Tides</h1><p>The sea falls for six hours.</p></article>',
  )
  const [ai, arxiv, site, server, outside] = await Promise.all([
    startAiService(),
    startArxiv(),
    startFileServer(path('site')),
    startServer('rclone'),
    recordOutsideAddresses(path('connections')),
  ])
  // The callbacks run when the test ends, also after a failure, so no server outlives it.
  onTestFinished(async () => {
    for (const one of [ai, arxiv, site, outside]) one.stop()
    await server.stop()
  })
  // The dialog answers stand in the order in which the story opens the dialogs: import, subtitles,
  // video, backup and restore. An installation that imports nothing gets an empty first answer.
  // Without a data folder as second argument, none is passed on.
  const start = (imported: string[], userData?: string) =>
    startApp({
      userData,
      builtinPlugins: 'real',
      env: { ...outside.env, SIVU_ARXIV_URL: arxiv.url },
      dialogs: [imported.map(path), path('note.srt'), path('film.mp4'), path('backup'), path('backup')],
    })
  return { ai, site, server, outside, folder, start }
}

/**
 * Makes a film of five seconds whose sound is a spoken sentence. The speech is synthesised first,
 * into a file beside the film, and then joined with a test picture.
 */
function writeFilm(path: string) {
  const speech = `${path}.wav`
  execFileSync('flite', ['-voice', 'slt', '-t', FILM_LINE, '-o', speech])
  const picture = ['-f', 'lavfi', '-i', 'testsrc2=s=320x180:r=10:d=5']
  // The delay of 1500 milliseconds puts the first words at 1.5 seconds. Following the quote from
  // the film must therefore lead to a time above 1, which a film left at its beginning would not
  // show.
  const sound = ['-i', speech, '-af', 'adelay=1500:all=1']
  execFileSync('ffmpeg', ['-v', 'error', ...picture, ...sound, '-pix_fmt', 'yuv420p', path])
}

/** A wide document hides the sidebar, and the first tab shows it again. */
async function visit(page: Page, name: string | RegExp) {
  await page.getByRole('tab').first().click()
  await page.getByRole('link', { name }).click()
}

/**
 * Takes the first tab beforehand for the same reason as visit: the tree of documents is in the
 * sidebar.
 */
async function openDocument(page: Page, name: string) {
  await page.getByRole('tab').first().click()
  await page.getByRole('treeitem', { name }).click()
}

/** While the reading mode changes, the old pages are still in front of the new ones. */
const paperText = (page: Page, text: string) =>
  page.frameLocator('.primary > iframe:not([inert])').getByText(text).first()
/**
 * The search stays within the main area, since the sidebar beside a document has an editor of the
 * same name.
 */
const noteText = (page: Page) => page.getByRole('main').getByRole('textbox', { name: /^Editor area/ })

async function fetchPaper(page: Page) {
  await visit(page, 'Arxiv')
  const row = page.getByRole('row', { name: 'Paper 1:' })
  await row.getByRole('button', { name: 'Download' }).click()
  await page.getByRole('dialog', { name: 'Download' }).getByRole('treeitem').click()
  // The button changes its name once the paper is there, which is the sign that the download has
  // ended.
  await row.getByRole('button', { name: 'Download Again' }).waitFor()
}

async function markPaper(page: Page) {
  await openDocument(page, 'Paper 1')
  await highlightLine(paperText(page, MARKED_LINE))
  // Three clicks select the text around the phrase, and the selection brings up the popup with the
  // button for notes.
  await paperText(page, QUOTED_LINE).click({ clickCount: 3 })
  await page.locator('.selection-popup').getByRole('button', { name: 'Notes' }).click()
  // The quote appears in the note with a button that begins with a dash and the name of its
  // source. Waiting for it ensures that the note has been made.
  await page.getByRole('button', { name: /^—— Paper 1/ }).waitFor()
}

async function translatePaper(page: Page) {
  await startTranslation(page)
  // The translation is done by a real engine, so the state of the view is polled with the long
  // limit instead of the usual one.
  await expect.poll(() => shownPages(page), JOB).toMatchObject({ mode: 'bilingual', pagesCount: 6 })
}

async function convertPaper(page: Page) {
  // Without the exact match, any button whose name merely contains these words would fit too, such
  // as the one in the dialog.
  await page.getByRole('button', { name: 'to Markdown', exact: true }).click()
  await page.getByRole('dialog').getByRole('button', { name: 'Convert to Markdown' }).click()
  await page.locator('#ai-sidebar .markdown-block').first().waitFor(JOB)
}

/**
 * Asks about the document that is open. The question can carry a script for the AI service, which
 * decides what comes back.
 */
async function ask(page: Page, question: string, answer: string) {
  await page.getByRole('tab', { name: 'Conversation' }).click()
  const field = page.getByRole('textbox', { name: 'Enter your question...' })
  await field.fill(question)
  await field.press('Enter')
  await page.getByRole('log').getByText(answer, { exact: true }).waitFor(JOB)
  // The text of the answer can be there before the run has ended. The Send button must be
  // available before the next step begins.
  await page.getByRole('button', { name: 'Send' }).waitFor(JOB)
}

async function keepAnswer(page: Page) {
  await page.getByRole('button', { name: 'Add to notes' }).click()
  // The answer has to show up in the editor of the sidebar, not only in the conversation, where it
  // stands already.
  await page
    .locator('#ai-sidebar')
    .getByRole('textbox', { name: /^Editor area/ })
    .getByText(ANSWER)
    .waitFor()
}

async function importFiles(page: Page) {
  await visit(page, 'Home')
  await page.getByRole('button', { name: 'New', exact: true }).click()
  await page.getByRole('menuitem', { name: 'Import File' }).click()
  await page.getByRole('article').filter({ hasText: 'Orchard' }).waitFor()
}

async function quoteBook(page: Page) {
  await openDocument(page, 'Keeper')
  // The line with the id is in the second chapter, so that chapter must be shown before the
  // clicks.
  await goToEntry(page, 'Chapter 2')
  await clickText(page, chapterOf(page).locator('#fog'), 3)
  await page.locator('.selection-popup').getByRole('button', { name: 'Notes' }).click()
  await page.getByRole('button', { name: /^—— Keeper/ }).waitFor()
}

async function readWordFile(page: Page) {
  await openDocument(page, 'Orchard')
  await page.frameLocator('iframe[title^="Orchard"]').getByText('Apples did well.').waitFor()
}

async function savePage(page: Page, address: string) {
  await visit(page, 'Home')
  await page.getByRole('button', { name: 'Open Web Page' }).click()
  await enterAddress(page, `${address}/`)
  // Waiting for the heading makes sure that the page has loaded before it is added; otherwise an
  // empty page could be saved.
  await viewOf(page).getByRole('heading', { name: 'Tides' }).waitFor()
  await button(page, 'Add to Sivu').click()
  await button(page, 'Save').click()
  await page.getByText('Page saved').waitFor(JOB)
}

async function speakNote(page: Page) {
  await visit(page, 'Notes')
  // The click puts the focus into the note. Without it, Control+a would not select the text of the
  // editor.
  await noteText(page).getByText(BOOK_LINE).click()
  await page.keyboard.press('Control+a')
  await page.keyboard.press('Control+c')
  await visit(page, 'Home')
  await page.getByRole('button', { name: 'Text-to-Speech' }).click()
  await page.getByRole('textbox', { name: 'Text to read aloud' }).click()
  // The text goes through the clipboard, as it would for a reader, so copying from a note and
  // pasting into the field are tested along the way.
  await page.keyboard.press('Control+v')
  await page.getByRole('textbox', { name: 'File Name' }).fill('Spoken note')
  await page.getByRole('button', { name: 'Generate' }).click()
  await showTasks(page, 'Completed')
  // The click waits with the long limit for the finished entry in the list of tasks, and opens the
  // recording for the steps that follow.
  await page.getByRole('article', { name: 'Spoken note' }).click(JOB)
}

/**
 * Expects a recording or a film in the open tab. The first line can appear while the rest is still
 * being worked on, so the button must be back as well before the transcript counts as finished.
 */
async function transcribeOpenRecording(page: Page) {
  await transcribe(page)
  await transcriptOf(page).getByRole('listitem').first().waitFor(JOB)
  await button(page, 'Transcription').waitFor(JOB)
}

/**
 * Returns a locator without waiting for the dialog; the first click of the caller does that.
 */
async function openExports(page: Page) {
  await page.getByRole('tab', { name: 'Subtitles' }).click()
  await button(page, 'Export').click()
  return page.getByRole('dialog', { name: 'Export' })
}

async function exportSubtitles(page: Page, target: string) {
  const dialog = await openExports(page)
  await dialog.getByRole('button', { name: 'Export Subtitles' }).click()
  // Until the file exists, the value is false, which does not match and makes the poll try again;
  // reading a missing file would throw. The pattern leaves the words between "fog" and "sea" open,
  // as speech recognition may vary.
  await expect.poll(() => existsSync(target) && readFileSync(target, 'utf8')).toMatch(/fog .*sea/)
  // Closes the dialog, which would otherwise lie over the page in the next step.
  await page.keyboard.press('Escape')
}

async function downloadFilm(page: Page, link: string) {
  await visit(page, 'Home')
  // The link leads to a web page, not to the film itself. The title of that page becomes the name
  // under which the download is found below.
  await page.getByRole('textbox', { name: 'Parse Links' }).fill(link)
  await button(page, 'Parse').click()
  await showTasks(page, 'Completed')
  await page.getByRole('article', { name: 'Reading room' }).click(JOB)
}

async function quoteFilm(page: Page) {
  const cue = transcriptOf(page).getByRole('listitem').first()
  // The pointer is moved onto the line first, as a user would do to get at its buttons.
  await cue.hover()
  await cue.getByRole('button', { name: 'Add to notes' }).click()
  await page.getByRole('button', { name: /^—— Reading room/ }).waitFor()
}

async function burnSubtitles(page: Page, target: string) {
  const dialog = await openExports(page)
  await dialog.getByRole('button', { name: 'Export Video' }).click()
  // The target is in the folder of the reader, apart from the film of the same name that the site
  // serves, so its existence shows that the export wrote it.
  await expect.poll(() => existsSync(target), JOB).toBe(true)
  await page.keyboard.press('Escape')
}

async function letAgentSummarise(page: Page, play: Awaited<ReturnType<typeof startAiService>>['play']) {
  const summary = { fileName: 'Summary.md', content: '# Orchard\n\nApples did **well**.' }
  // The script makes the model call the tool that creates a document and then answer with a text.
  // The returned string goes into the question, which is how the service learns what to play. The
  // bold word lets the later check tell rendered Markdown from plain text.
  const script = play({ tools: [['mcp__sivu_docs__doc_create', summary]] }, { text: 'Here it is.' })
  await openDocument(page, 'Orchard')
  await ask(page, `Write a summary. ${script}`, 'Here it is.')
}

async function practise(page: Page) {
  await page.getByRole('tab').first().click()
  // One of the sources is the transcript of the spoken note, so the recording must have been
  // transcribed before.
  await createWiki(page, 'Paper 1', 'Spoken note 已转录')
  await generate(page)
  await openPage(page, '分数 · 配套练习')
  // The same answer is looked for on the exercise page when the whole story is checked, on both
  // computers.
  await page.getByRole('textbox', { name: '学生作答：训练 1' }).fill('5/6')
  await button(page, '提交评审').click()
  await page.getByText('已评审 1 道题，正确 1 道。').last().waitFor(RUN)
}

/**
 * Tests a sync while a translation is under way. The service is held before the translation
 * starts, so it stays at 0% during the first sync. After the release it must still finish, and the
 * second sync follows its end.
 */
async function syncDuringTranslation(page: Page, hold: () => () => void, url: string) {
  await openDocument(page, 'Keeper')
  const release = hold()
  await translateBook(page)
  await button(page, 'Cancel (0%)').waitFor()
  await page.getByRole('tab').first().click()
  await setUpSync(page, url)
  await syncByButton(page)
  release()
  await page.getByText('Translation successful').waitFor(JOB)
  await syncByButton(page)
}

async function backUp(page: Page) {
  const dialog = await backUpEverything(page)
  await dialog.getByText('Backup succeeded').waitFor(JOB)
}

async function deleteDocuments(page: Page) {
  // The dialog of the backup is still open from the step before and would cover the page.
  await page.keyboard.press('Escape')
  await visit(page, 'Home')
  await page.getByRole('button', { name: 'View All' }).click()
  // The same steps run twice: deleting in the list moves the documents to the trash, and deleting
  // there asks for confirmation, which the click after the loop gives.
  for (const place of ['list', 'trash']) {
    if (place === 'trash') await visit(page, 'Trash')
    // Waiting for the full count keeps "Select all" from acting on a list that is still being
    // filled. In the trash it also shows that all seven have arrived.
    await page.getByText(`Count ${DOCUMENT_COUNT}`).waitFor()
    await page.getByRole('checkbox', { name: 'Select all' }).click()
    await page.getByRole('toolbar').getByRole('button', { name: 'Delete' }).click()
  }
  await page.getByRole('dialog').getByRole('button', { name: 'Delete' }).click()
  await page.getByText('Count 0').waitFor()
}

async function restoreBackup(page: Page) {
  const dialog = await openBackupPage(page)
  await dialog.getByRole('button', { name: 'Select Restore Folder' }).click()
  // The restore loads the page anew. The wait is set up before the restore begins, since a load
  // that happened earlier would be missed.
  await Promise.all([page.waitForEvent('load'), restore(page)])
  await page.getByRole('treeitem', { name: 'Summary' }).waitFor()
}

/** Opens every document, follows every quote, and checks translations, answers, notes and practice. */
async function expectWholeStory(page: Page) {
  // This check runs on the first computer, on the second, and after the kill. It only opens and
  // reads things, so it can be repeated on the same data.
  await openDocument(page, 'Paper 1')
  // Opens the stored translation from the history, so nothing is translated again. The text
  // awaited next exists only in the translated pages.
  await (await openHistory(page)).getByRole('button', { name: 'View' }).click()
  await paperText(page, '图书馆').waitFor()
  await button(page, 'Show side panel').click() // Two pages leave no room for it.
  await page.getByRole('tab', { name: 'MD File' }).click()
  await page.locator('#ai-sidebar .markdown-block').first().waitFor()
  await page.getByRole('tab', { name: 'Conversation' }).click()
  await page.getByRole('log').getByText(ANSWER, { exact: true }).waitFor()

  await readWordFile(page)
  // The conversation shown belongs to the open document, so this answer is looked for beside the
  // Word file and the earlier one beside the paper.
  await page.getByRole('log').getByText('Here it is.').waitFor()
  await openDocument(page, 'Tides')
  await viewOf(page).getByRole('heading', { name: 'Tides' }).waitFor()
  await openDocument(page, 'Spoken note')
  // Text locators ignore case by default, so it does not matter whether the recogniser writes a
  // capital letter.
  await transcriptOf(page).getByText('the fog comes in from the sea').waitFor()
  await openDocument(page, 'Summary')
  await page.getByRole('main').locator('strong', { hasText: 'well' }).waitFor()
  await followQuotes(page)

  await visit(page, 'Wiki')
  await openPage(page, '分数 · 配套练习')
  await page.getByText('5/6').first().waitFor()
}

async function followQuotes(page: Page) {
  // Finds the note by a piece of its quote, then clicks the button with the source, which must
  // open the document at the quoted place.
  const follow = async (name: string) => {
    await visit(page, 'Notes')
    await page.getByRole('navigation', { name: 'Notes' }).getByText(name).click()
    await page.getByRole('main').getByRole('button', { name: /^——/ }).click()
  }
  await follow(QUOTED_LINE)
  await paperText(page, QUOTED_LINE).waitFor()
  await follow(BOOK_LINE)
  // The book has to be open at the second chapter with this line in view; opening it at the
  // beginning is not enough.
  await expectOnPage(chapterOf(page).locator('#fog'))
  await follow('people come here')
  await expect.poll(() => timeOf(page)).toBeGreaterThan(1)
}

/**
 * Stops the application in the regular way and checks that its processes end with it. They are
 * collected first, while the host can still be asked for them.
 */
async function end(app: RunningApp) {
  const processes = descendantsOf(Number(app.host.pid))
  await app.stop()
  await expect.poll(() => processes.filter(isRunning)).toEqual([])
}
