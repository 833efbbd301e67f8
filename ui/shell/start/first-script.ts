// Runs while the rest of the window's code is still loading. Its imports are bundled into a file of their own: keep it small,
// and import nothing that other windows use, or they would run all of this too.
import { prepareFrame, viewerPage } from '../../reader/core/view/hosting/viewer-frame'
import { startLink } from './start-link'

// When the application starts with a link to a PDF, the viewer's frame already loads.
if (startLink?.route.startsWith('/sivu/pdf-reader/')) prepareFrame(viewerPage)

// Sends the first requests of the stores ahead, so that the answers are on their way when the stores ask.
globalThis.hostChannel.invokeAhead([
  'setting.getSetting',
  'workspace.getWorkspace',
  'workspace.getCurrentWorkspace',
  'file.getLibraryIndex',
  'file.getNoteData',
  'file.getTags',
  'file.getMindMapData',
  'file.getArxivPapers',
  'file.getSummaryData',
  'file.getWikiData',
  'conversation.migrateLegacyChatList',
])

// The browser opens its storage on first use. Here it does so while the window waits anyway.
void localStorage.length
