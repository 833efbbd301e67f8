/*
 * Shows the recording's page for the file that OpenedDocument passes to its child function.
 */
import { OpenedDocument } from '../../navigation'
import { MediaPage } from './media-page'

export const MediaReader = () => (
  <OpenedDocument containerPrefix="media-view-">{(file) => <MediaPage file={file} />}</OpenedDocument>
)
