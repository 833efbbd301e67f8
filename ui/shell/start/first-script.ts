// Runs while the rest of the window's code is still on its way. What it imports comes in a file of its own: keep it small.
import { prepareFrame, viewerPage } from '../../reader/core/view/hosting/viewer-frame'
import { startLink } from './start-link'

// The frame of a linked PDF loads meanwhile.
if (startLink?.route.startsWith('/sivu/pdf-reader/')) prepareFrame(viewerPage)
