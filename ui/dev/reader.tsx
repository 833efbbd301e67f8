// The screens of the PDF reader over an empty page, without a document: run `npx vite` and open /dev/reader.html. The address
// chooses what is shown: `?theme=dark&language=zh&side=outline&annotations&popup=selection`.
import { runInAction } from 'mobx'
import { observer } from 'mobx-react-lite'
import { createRoot } from 'react-dom/client'
import type { AnnotationRecord } from '../../base/pdf/types'
import { StoresProvider } from '../common/inject'
import type { LibraryFileRecord } from '../common/types'
import { KitProvider } from '../kit'
import { createState, createTools } from '../reader/core/initial-state'
import type { ReaderOptions, ReaderState, ReaderUICallbacks, SidebarView } from '../reader/core/reader'
import { ReaderUI } from '../reader/page/reader-ui'
import type { OutlineEntry } from '../reader/page/sidebar/outline-tree'
import { useThemeOf } from '../shell/start/theme-sync'
import { stores } from '../stores'

/**
 * Renders the reader's real interface on a state object that is filled by hand, with no document
 * behind it. The base state is written first, the popup named in the address is laid over it, and
 * from then on callbacks change the same `state` through `update`. Callbacks without an effect
 * here are only logged. The stores have to be loaded before the first render, hence the `await`
 * near the end.
 */
const query = new URLSearchParams(location.search)
/**
 * The sample annotations repeat this `fileId`, so the two must be changed together.
 */
const curFile: LibraryFileRecord = {
  fileId: 'ether',
  name: 'On the Relative Motion of the Earth and the Luminiferous Ether',
  title: 'On the Relative Motion of the Earth and the Luminiferous Ether',
  author: 'A. A. Michelson',
  path: '/ether/ether.pdf',
  classify: 'pdf',
  size: 1_482_301,
  mTime: '2024-11-21T09:12:00Z',
  tags: ['light', 'to cite'],
}

/**
 * Completes a record, so that a sample names only what differs. `fields` is spread last and wins
 * over the defaults. `sortIndex` is the id, which puts the samples in the order 'a' to 'e'.
 */
const annotation = (id: string, fields: Partial<AnnotationRecord>): AnnotationRecord => ({
  id,
  type: 'highlight',
  color: '#DAA520',
  sortIndex: id,
  pageLabel: '4',
  text: '',
  comment: '',
  position: { pageIndex: 3, rects: [[0, 0, 10, 10]] },
  tags: [],
  authorName: '',
  fileId: 'ether',
  dateCreated: '2024-11-21T10:00:00Z',
  dateModified: '2024-11-21T10:00:00Z',
  ...fields,
})

/**
 * Between them the samples cover highlight, underline and note, with and without tags and comment,
 * created on three different days. The last one has a thread of four comments, dated the 20th to
 * the 23rd, whose author is empty for the first and the third.
 */
const annotations = [
  annotation('a', {
    text: 'It may be remarked that the rays ba₁ and ca₁, do not now meet exactly in the same point a₁, though the difference is of the second order;',
    comment: 'Is this why Lorentz objected in 1886? Compare with his figure.',
    tags: ['light'],
  }),
  annotation('b', {
    color: '#228B22',
    text: 'Considering only the velocity of the earth in its orbit, this would be 2D×10⁻⁸.',
    tags: ['to cite', '精读'],
  }),
  annotation('c', {
    type: 'underline',
    color: '#4169E1',
    pageLabel: '5',
    dateCreated: '2024-11-20',
    text: 'the stone was floated on mercury, so that it could be turned with very little effort',
  }),
  annotation('d', {
    type: 'note',
    color: '#8A2BE2',
    pageLabel: '7',
    dateCreated: '2024-11-20',
    comment: 'Ask for a better scan of this table.',
  }),
  annotation('e', {
    color: '#C41E3A',
    pageLabel: '9',
    dateCreated: '2024-11-19',
    tags: ['to cite'],
    text: 'The actual displacement was certainly less than the twentieth part of this, and probably less than the fortieth part.',
    comments: ['Really?', 'See the table.', 'I did.', 'Then quote it.'].map((text, index) => ({
      id: String(index),
      text,
      dateCreated: `2024-11-2${index}`,
      authorName: index % 2 ? 'Ada' : '',
    })),
  }),
]
const copies = Number(query.get('copies') ?? 1) // For looking at long lists.

/**
 * Only 'The two paths compared' starts with the tested words, so exactly one entry is active. It
 * lies two levels down, and both entries above it are expanded so that it is in view.
 */
const entry = (title: string, items: OutlineEntry[] = [], expanded = false): OutlineEntry => ({
  title,
  location: { dest: title },
  items,
  expanded,
  active: title.startsWith('The two'),
})
const outline = [
  entry(
    'On the Relative Motion of the Earth and the Luminiferous Ether',
    [
      entry('Aberration and the undulatory theory'),
      entry(
        'Theory of the method',
        [entry('The two paths compared'), entry('Displacement to be expected')],
        true,
      ),
      entry('Description of the apparatus'),
      entry('Observations', [entry('Noon')]),
      entry('Conclusion'),
    ],
    true,
  ),
  entry('Supplement: other methods', [entry('Lighthouses')]),
]

/**
 * One set of tools is shared by the state, the interface and `onChangeTool`, which takes its
 * defaults from here.
 */
const tools = createTools()
/**
 * The cast lets a single field pass for the full options.
 */
const state = createState({ curFile } as ReaderOptions, tools)
/**
 * The one way in which this page's own code changes `state`. The action batches the assignments,
 * so observers react once to the whole change. `Object.assign` is shallow: a nested object is
 * replaced, and a caller that wants to keep its other fields must spread the old one.
 */
const update = (change: Partial<ReaderState>) => runInAction(() => Object.assign(state, change))

/**
 * Indexes run from 0 to 12 and labels from '1' to '13'. Index 3 is therefore page '4', as in the
 * defaults of the annotations and in the stats of the view.
 */
const pages = Array.from({ length: 13 }, (_, pageIndex) => pageIndex)
// With `?copies=3` the five samples become 15. The first copy keeps its ids, since `0 || ''` adds
// an empty string, and later ones get 'a1', 'a2' and so on, which keeps the ids unique. The
// selected 'b' thus exists as soon as there is one copy.
update({
  outline,
  scale: 1.25,
  pageLabels: pages.map((page) => String(page + 1)),
  thumbnails: pages.map((pageIndex) => ({ pageIndex, width: 180, height: 254 })),
  annotations: Array.from({ length: copies }, (_, copy) =>
    annotations.map((one) => ({ ...one, id: one.id + (copy || '') })),
  ).flat(),
  selectedAnnotationIDs: ['b'],
  sidebarOpen: !query.has('closed'),
  sidebarView: (query.get('side') ?? 'thumbnails') as SidebarView,
  annotationsViewOpen: query.has('annotations'),
  tool: tools.highlight,
  primaryViewStats: {
    pageIndex: 3,
    pageLabel: '4',
    pagesCount: 13,
    canZoomIn: true,
    canZoomOut: true,
    canZoomReset: true,
    canNavigateToNextPage: true,
    canNavigateToPreviousPage: true,
  },
})

const rect: [number, number, number, number] = [130, 300, 560, 340]
/**
 * Functions and not plain objects, because the find entry reads `state` when it is called. Each
 * returns only the fields that open its popup, ready for `update`.
 */
const popups: Record<string, () => Partial<ReaderState>> = {
  selection: () => ({
    primaryViewSelectionPopup: { rect, annotation: annotations[0] as AnnotationRecord },
  }),
  annotation: () => ({
    primaryViewAnnotationPopup: { rect, annotation: annotations[0] as AnnotationRecord },
  }),
  find: () => ({
    primaryViewFindState: {
      ...state.primaryViewFindState,
      popupOpen: true,
      active: true,
      query: 'ether',
      result: { index: 2, total: 12 },
    },
  }),
  password: () => ({ passwordPopup: { isWrong: true } }),
  failure: () => ({ failure: 'damaged' }),
  // Three groups: colours with one of them checked, a slider whose 2.3 lies between the steps 2
  // and 2.5, and a plain command. Only the slider reports anything, to the console.
  menu: () => ({
    contextMenu: {
      x: 500,
      y: 300,
      itemGroups: [
        [
          { label: 'sivu850', color: '#C41E3A', checked: true, onCommand() {} },
          { label: 'sivu851', color: '#F46D43', onCommand() {} },
        ],
        [{ slider: true, size: 2.3, steps: [1, 1.5, 2, 2.5, 3], onCommand: console.log }],
        [{ label: 'sivu18', onCommand() {} }],
      ],
    },
  }),
}
// Runs after the base state so that the popup's fields win. Without a `popup` parameter the lookup
// finds nothing and the update is empty.
update(popups[query.get('popup') ?? '']?.() ?? {})

/** Logs callbacks that have no effect on this page. */
const logCall =
  (name: string) =>
  (...args: unknown[]) =>
    console.info(name, ...args) as undefined

const callbacks: ReaderUICallbacks = {
  onSelectAnnotations: (selectedAnnotationIDs) => update({ selectedAnnotationIDs }),
  onAddAnnotation: logCall('add'),
  // Takes partial records and merges each into the annotation with the same id. Where there is no
  // change, undefined is spread, which adds nothing; a change with an unknown id has no effect.
  onUpdateAnnotations(changes) {
    const changed = (one: AnnotationRecord) => ({ ...one, ...changes.find(({ id }) => id === one.id) })
    update({ annotations: state.annotations.map(changed) as AnnotationRecord[] })
  },
  onDeleteAnnotations: (ids) =>
    update({ annotations: state.annotations.filter(({ id }) => !ids.includes(id)) }),
  // Merged, so changing one criterion keeps the others. The find state further down is replaced
  // whole instead.
  onChangeFilter: (filter) => update({ filter: { ...state.filter, ...filter } }),
  onSetDataTransferAnnotations: logCall('drag'),
  onZoomIn: logCall('zoom in'),
  onZoomOut: logCall('zoom out'),
  onZoomReset: logCall('reset zoom'),
  onZoom: (scale) => update({ scale }),
  onNavigate: logCall('go to'),
  onNavigateBack: logCall('back'),
  onNavigateToPreviousPage: logCall('previous page'),
  onNavigateToNextPage: logCall('next page'),
  onChangePageNumber: logCall('page'),
  onOpenLink: logCall('link'),
  // Starts from the defaults of the wanted tool, or of the current one if no type is given, and
  // lays the change over them. Of the tool in `state` only the type is used.
  onChangeTool: (tool) => update({ tool: { ...tools[tool.type ?? state.tool.type], ...tool } }),
  onChangeTextSelectionAnnotationMode: logCall('mode'),
  // Uses the same sample as `?popup=find`, so the popup comes up with the query 'ether' and a
  // total of 12.
  onToggleFind: () => update(popups.find?.() ?? {}),
  onChangeFindState: (primaryViewFindState) => update({ primaryViewFindState }),
  onFindNext: logCall('next match'),
  onFindPrevious: logCall('previous match'),
  onToggleSidebar: (sidebarOpen) => update({ sidebarOpen }),
  onChangeSidebarView: (sidebarView) => update({ sidebarView }),
  onResizeSidebar: (sidebarWidth) => update({ sidebarWidth }),
  onUpdateOutline: (changed) => update({ outline: changed }),
  onRenderThumbnails: logCall('thumbnails'),
  // The default is evaluated at each call: without an argument the view flips, with one it is set.
  onToggleAnnotationsView: (open = !state.annotationsViewOpen) => update({ annotationsViewOpen: open }),
  onResizeViewPopup: (viewPopupWidth) => update({ viewPopupWidth }),
  onCloseOverlayPopup: () => update({ primaryViewOverlayPopup: null }),
  onOpenTagsPopup: (tagsPopup) => update({ tagsPopup }),
  onCloseTagsPopup: () => update({ tagsPopup: null }),
  onOpenColorContextMenu: logCall('colour menu'),
  onOpenAnnotationContextMenu: logCall('annotation menu'),
  onOpenSelectorContextMenu: logCall('filter menu'),
  onOpenThumbnailContextMenu: logCall('thumbnail menu'),
  onCloseContextMenu: () => update({ contextMenu: null }),
  onEnterPassword: logCall('password'),
  onRetry: logCall('retry'),
  // Reports success at once and writes no file.
  onExportAnnotatedPdf: async () => ({ success: true }),
}

/**
 * As an observer it renders again when observable values that it read while rendering have
 * changed.
 */
const Screens = observer(() => {
  useThemeOf(stores.settingStore.settings.themeSource)
  return <ReaderUI type="pdf" state={state} tools={tools} curFile={curFile} {...callbacks} />
})

/**
 * Draws the empty page: a layer over the whole window with one sheet of 612 by 900 pixels.
 */
const Painted = () => (
  <div style={{ position: 'fixed', inset: 0, background: 'var(--desk)' }}>
    <div
      style={{
        width: 612,
        height: 900,
        margin: '56px auto',
        background: '#fffefb',
        boxShadow: 'var(--shadow-cover)',
      }}
    />
  </div>
)

// The two loads run side by side, and both must finish before the render below, which reads the
// theme from the settings. If one fails, the module stops here and nothing is drawn.
await Promise.all([stores.settingStore.initSetting(), stores.dataStore.initData()])
createRoot(document.getElementById('root') as HTMLElement).render(
  <KitProvider>
    <StoresProvider value={stores}>
      <Painted />
      <Screens />
    </StoresProvider>
  </KitProvider>,
)
