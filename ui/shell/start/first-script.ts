// Runs while the rest of the window's code is still on its way. What it imports comes in a file of its own: keep it small,
// and import nothing that other windows use, for they would run all of this.
import { prepareFrame, viewerPage } from '../../reader/core/view/hosting/viewer-frame'
import { startLink } from './start-link'

// The frame of a linked PDF loads meanwhile.
if (startLink?.route.startsWith('/sivu/pdf-reader/')) prepareFrame(viewerPage)

// What the stores ask for first is on its way when they come to ask.
globalThis.hostChannel.invokeAhead([
  'setting.getSetting',
  'workspace.getWorkspace',
  'workspace.getCurrentWorkspace',
  'workspace.getFolderData',
  'file.getData',
  'file.getNoteData',
  'file.getTrash',
  'file.getTags',
  'file.getMindMapData',
  'file.getArxivPapers',
  'file.getSummaryData',
  'file.getWikiData',
  'conversation.migrateLegacyChatList',
])

// The browser opens its storage when that is used first. The window would wait for it later, now it has time.
void localStorage.length
