// The views of the application, each with the steps that open it while the interface is English.
import type { Locator, Page } from 'playwright-core'

/**
 * `takeTour` closes all dialogs, calls `open` and then has `lookAround` check the view in one
 * language after another. `unfold` runs once, after the window has shrunk and before the languages
 * of that size, so whatever it shows has to survive a change of language.
 */
export interface Stop {
  /**
   * The key under which `takeTour` collects faults, so it has to be unique within one tour: a
   * second stop of the same name would replace the faults of the first.
   */
  name: string
  /** Opens the view from any other one. No dialog is open then. */
  open(page: Page): Promise<unknown>
  /** Shows again what the smallest window has hidden. It has to work in every language. */
  unfold?(page: Page): Promise<unknown>
}

type Place = Page | Locator

/**
 * Hidden matches are dropped before `first()` picks one, so an invisible element that comes
 * earlier in the page is never clicked. `exact` applies only to strings; a regular expression
 * decides by itself how much of the name has to match.
 */
const button = (place: Place, name: string | RegExp) =>
  place.getByRole('button', { name, exact: true }).filter({ visible: true }).first()
const text = (place: Place, words: string | RegExp) =>
  place.getByText(words, { exact: true }).filter({ visible: true }).first()
/**
 * The last one in document order, looked up anew at each use.
 */
const openDialog = (page: Page) => page.getByRole('dialog').last()

/** Closes all dialogs and menus, the last one first. */
export async function closeAll(page: Page) {
  // A locator, not a list: each `count()` in the loop queries the page again.
  const open = page.locator('[role="dialog"], [role="menu"]').filter({ visible: true })
  while (await open.count()) {
    // The element itself is kept, because a locator for the last dialog would point to the one
    // below as soon as this one is gone. With a menu over a dialog, the first round waits for the
    // menu to disappear and the second for the dialog. Without the wait, one that is still fading
    // out would be counted again and get a second Escape.
    const last = (await open.elementHandles()).at(-1) // unless it has gone by itself
    await page.keyboard.press('Escape')
    await last?.waitForElementState('hidden')
  }
}

/**
 * As a string, `name` matches any part of a link's name, in upper or lower case, but exactly one
 * link may match. `shown` has to be a text of the page that opens, since its appearance is the
 * only sign of arrival.
 */
async function openMenuPage(page: Page, name: string | RegExp, shown: string | RegExp) {
  await page.getByRole('link', { name }).click()
  await text(page, shown).waitFor()
}

/**
 * A selected tab doesn't mean that the content has loaded, so callers can pass an element of the
 * content as `shown`. Without it, as for the audio file, the selected tab is enough. Many elements
 * may match, such as the spans of a PDF page; the first one counts.
 */
async function openDocument(page: Page, name: string, shown?: Locator) {
  await page.locator('#main-siderbar').getByText(name, { exact: true }).first().click()
  await page.getByRole('tab', { name, selected: true }).waitFor()
  await shown?.first().waitFor()
}

const openPdf = (page: Page) =>
  openDocument(
    page,
    'On Ether',
    page.frameLocator('.split-view[data-shown] iframe').locator('.textLayer span'),
  )
const openVideo = (page: Page) =>
  openDocument(
    page,
    'Michelson at Home',
    page.getByRole('region', { name: 'Transcript' }).getByRole('listitem'),
  )

/**
 * Only the frame marked as shown is meant, so that other web pages which are still open don't
 * match.
 */
const webPage = (page: Page) => page.frameLocator('[id^="link-view-"][data-shown] iframe')
const openWebPage = (page: Page) => openDocument(page, 'Whales', webPage(page).getByText('They sing'))

async function openSpeech(page: Page) {
  await openMenuPage(page, 'Home', 'View All')
  await button(page, /^Text-to-Speech/).click()
  await page.getByRole('textbox', { name: 'Text to read aloud' }).waitFor()
}

/** There is a stop for each route, and more where a page has different views. */
export const pageStops: Stop[] = [
  { name: 'Home', open: (page) => openMenuPage(page, 'Home', 'Sightings') },
  {
    name: 'A folder',
    open: (page) => page.getByRole('treeitem', { name: 'Optics of slow light' }).first().click(),
  },
  {
    name: 'An empty chat',
    async open(page) {
      await openMenuPage(page, 'Chat', 'What are fringes for')
      // The existing conversations have to be listed first. The button awaited below belongs to
      // the empty chat and shows that the change is done.
      await button(page, 'New Conversation').click()
      await button(page, 'Manage Questions').waitFor()
    },
  },
  {
    name: 'Chat',
    async open(page) {
      await openMenuPage(page, 'Chat', 'What are fringes for')
      await button(page, /^What are fringes for/).click()
      await page.getByText('things matter').first().waitFor()
    },
  },
  { name: 'Notes', open: (page) => openMenuPage(page, 'Notes', 'The plate turns with the Earth.') },
  {
    name: 'Wiki',
    async open(page) {
      await page.getByRole('link', { name: 'Wiki' }).click()
      // The wiki declares its own language, so its toolbar has a Chinese name even while the
      // interface is English.
      await page.getByRole('toolbar', { name: '页面操作' }).waitFor()
    },
  },
  ...['In Progress', 'Completed', 'Failed'].map((tab) => ({
    name: `Tasks: ${tab}`,
    async open(page: Page) {
      await page.getByRole('link', { name: /^Tasks/ }).click()
      // Only the beginning has to match: "Failed" becomes /^Failed/, which also accepts a name
      // that goes on after the word.
      await page.getByRole('tab', { name: new RegExp(`^${tab}`) }).click()
      // Each of the three tabs has to list at least one entry, or this wait runs out. For tasks in
      // progress this relies on the service whose models never finish.
      await page.getByRole('article').first().waitFor()
    },
  })),
  { name: 'Trash', open: (page) => openMenuPage(page, 'Trash', 'Old Almanac') },
  { name: 'arXiv', open: (page) => openMenuPage(page, 'Arxiv', /^Paper 1:/) },
  { name: 'Speech', open: openSpeech },
  {
    name: 'A Word file',
    open: (page) =>
      openDocument(page, 'Sightings', page.frameLocator('iframe[title^="Sightings"]').getByText('Humpback')),
  },
  {
    name: 'A web page',
    open: openWebPage,
  },
  {
    name: 'A book',
    open: (page) =>
      openDocument(
        page,
        'Ninety-one Steps',
        page.frameLocator('[id^="epub-view-"][data-shown] iframe').getByText('A0'),
      ),
  },
  { name: 'A text file', open: (page) => openDocument(page, 'Reading List', page.getByText('Three books')) },
  { name: 'A video', open: openVideo },
  { name: 'Audio', open: (page) => openDocument(page, 'Radio Essay') },
  { name: 'A video without a transcript', open: (page) => openDocument(page, 'Silent Film') },
  { name: 'A PDF', open: openPdf },
]

const sidePanel = (page: Page) => page.locator('#ai-sidebar')

/**
 * Finds the button by its icon and the panel by ids, never by words, because the interface may be
 * in any language when this runs.
 */
async function unfoldSidePanel(page: Page) {
  await page.locator('header button:has(.lucide-panel-right)').click()
  await sidePanel(page).locator('#sidebarToggle').waitFor()
}

export const paneStops: Stop[] = [
  ...['Conversation', 'Translation History', 'Notes', 'MD File'].map((name) => ({
    name: `PDF with ${name}`,
    async open(page: Page) {
      await openPdf(page)
      // The search is limited to the side panel because open documents have tabs too.
      await sidePanel(page).getByRole('tab', { name }).click()
    },
    unfold: unfoldSidePanel,
  })),
  ...['Configuration', 'List', 'Paragraph'].map((name) => ({
    name: `Subtitles: ${name}`,
    async open(page: Page) {
      await openVideo(page)
      await sidePanel(page).getByRole('tab', { name: 'Subtitles' }).click()
      await text(sidePanel(page), name).click()
    },
    unfold: unfoldSidePanel,
  })),
]

/**
 * Returns the dialog so that callers search only in it and not in the page behind it.
 */
async function openSettings(page: Page, name: string): Promise<Locator> {
  await button(page, 'Settings').click()
  const settings = page.getByRole('dialog', { name: 'Settings' })
  // Only the navigation is searched, so a button of the same name in the page's content can't be
  // hit.
  await settings.getByRole('navigation').getByRole('button', { name, exact: true }).click()
  return settings
}

/** The pages, each with its buttons that open another view or a dialog. */
const settingPages: Record<string, string[]> = {
  General: [],
  Plugins: [],
  LLMs: ['Document Retrieval Enhancement', 'Add Custom Service'],
  Prompts: ['New Prompt'],
  Skills: [],
  'Data Sync': ['Add Connection'],
  'Data Backup': [],
  'Workspace List': ['New Workspace'],
  Proxy: [],
}

const PLUGINS = [
  ...['PDF to Markdown', 'PDF translation', 'Speech recognition', 'Voices of this computer'],
  ...['Voices of your AI service', 'Qwen3-TTS on your server', 'Media download (yt-dlp)'],
]

/**
 * Each page gives one stop, and one more for each of its buttons: LLMs gives "Settings: LLMs",
 * "Settings: Document Retrieval Enhancement" and "Settings: Add Custom Service". Every stop opens
 * the settings from the start, so none depends on the one before.
 */
export const settingStops: Stop[] = [
  ...Object.entries(settingPages).flatMap(([name, views]) => [
    { name: `Settings: ${name}`, open: (page: Page) => openSettings(page, name) },
    ...views.map((view) => ({
      name: `Settings: ${view}`,
      open: async (page: Page) => button(await openSettings(page, name), view).click(),
    })),
  ]),
  {
    name: 'Settings: a new proxy',
    async open(page) {
      const settings = await openSettings(page, 'Proxy')
      // The button for adding is used only after this choice. These two steps are why the proxy
      // has a stop of its own and no button in `settingPages`.
      await settings.getByRole('radio', { name: 'Use Custom Proxy' }).click()
      await button(settings, 'Add').click()
    },
  },
  ...PLUGINS.map((title) => ({
    name: `Plugin: ${title}`,
    async open(page: Page) {
      const settings = await openSettings(page, 'Plugins')
      await settings.getByRole('article', { name: title, exact: true }).getByRole('button').first().click()
      // The list shows plugins as articles. The plugin's own view is open once no article is left
      // in the dialog.
      await settings.getByRole('article').first().waitFor({ state: 'detached' })
    },
  })),
]

async function openWorkspaceDialog(page: Page, entry: string) {
  await button(page, 'Bench').click()
  await page.getByRole('menuitem', { name: entry }).click()
}

async function openBatchDialog(page: Page, kind: string) {
  await openMenuPage(page, 'Home', 'View All')
  await button(page, /^Batch Processing/).click()
  // Searched in the dialog only, since the page behind it may contain the same words.
  await text(openDialog(page), kind).click()
}

/**
 * Uses roles without names, so it works in every language and can serve `unfold` as well as
 * `open`.
 */
async function openDocumentMenu(page: Page) {
  await page.getByRole('article').first().click({ button: 'right' })
  await page.getByRole('menu').waitFor()
}

export const dialogStops: Stop[] = [
  ...['Translate', 'to Markdown', 'Transcription'].map((kind) => ({
    name: `Batch: ${kind}`,
    open: (page: Page) => openBatchDialog(page, kind),
  })),
  { name: 'Create a workspace', open: (page) => openWorkspaceDialog(page, 'Create Workspace') },
  { name: 'Manage workspaces', open: (page) => openWorkspaceDialog(page, 'Manage') },
  {
    name: 'A folder and its settings',
    async open(page) {
      await page.getByRole('treeitem', { name: 'Novels for the train' }).click({ button: 'right' })
      await page.getByRole('menuitem', { name: 'Folder Settings' }).click()
    },
  },
  {
    name: 'The menu of a document',
    async open(page) {
      // Waiting for a document's title ensures that there is an article to click.
      await openMenuPage(page, 'Home', 'Sightings')
      await openDocumentMenu(page)
    },
    // A menu doesn't move when the window becomes smaller, so it is opened again.
    async unfold(page) {
      // The old menu has to be gone first, or the wait for a menu would be met by it at once.
      // `closeAll` needs no words either.
      await closeAll(page)
      await openDocumentMenu(page)
    },
  },
  {
    name: 'Recommended questions',
    async open(page) {
      await openMenuPage(page, 'Chat', 'What are fringes for')
      await button(page, 'New Conversation').click()
      // The click itself waits for the button, which appears with the empty chat.
      await button(page, 'Manage Questions').click()
    },
  },
  {
    name: 'Prompts for the chat',
    async open(page) {
      await openMenuPage(page, 'Chat', 'What are fringes for')
      await button(page, 'Select Prompt').click()
    },
  },
  {
    name: 'A mind map',
    async open(page) {
      await openMenuPage(page, 'Chat', 'What are fringes for')
      // The mind map is part of this conversation, so its button exists only after the
      // conversation is open.
      await button(page, /^What are fringes for/).click()
      await button(page, 'View Fullscreen').click()
    },
  },
  ...['Translate', 'to Markdown'].map((name) => ({
    name: `PDF: ${name}`,
    async open(page: Page) {
      await openPdf(page)
      // Limited to the bar at the top, so that buttons of the same name elsewhere are left alone.
      await page.locator('.top-bar').getByRole('button', { name, exact: true }).click()
    },
  })),
  {
    name: 'Exporting subtitles',
    async open(page) {
      await openVideo(page)
      await sidePanel(page).getByRole('tab', { name: 'Subtitles' }).click()
      // The export button is looked for in this view of the subtitles, so the view is chosen
      // first.
      await text(sidePanel(page), 'Configuration').click()
      await button(sidePanel(page), 'Export').click()
    },
  },
  {
    name: 'Saving a web page',
    async open(page) {
      await openWebPage(page)
      // The link is inside the frame of the web page, while the button for adding belongs to the
      // application around it.
      await webPage(page).getByRole('link', { name: 'Calls' }).click()
      await button(page, 'Add to Sivu').click()
    },
  },
  {
    name: 'Voices to choose from',
    async open(page) {
      await openSpeech(page)
      await button(page, /^Voice/).click()
    },
  },
  // The home page keeps this view, so it comes last.
  {
    name: 'All documents',
    async open(page) {
      await openMenuPage(page, 'Home', 'View All')
      // The button is still there from the wait above, so the text awaited next has to be one that
      // only the full list shows.
      await button(page, 'View All').click()
      await text(page, 'Last Read').waitFor()
    },
  },
]
