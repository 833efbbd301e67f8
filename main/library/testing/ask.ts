// Lets tests call the library's requests by their names, like the window.
import type { RequestAnswer, RequestName, SentArgs } from '../../../bridge/requests'
import type { Handler, Handlers } from '../../host'
import { fileRequests } from '../disk/file-requests'
import { outsideFileRequests } from '../disk/outside-files'
import { conversationRequests } from '../records/conversations'
import { folderRequests } from '../records/folders'
import { libraryIndexRequests } from '../records/library-index'
import { listRequests } from '../records/lists'
import { noteRequests } from '../records/notes'
import { sideFileRequests } from '../records/side-files'
import { trashRequests } from '../records/trash'
import { wikiRequests } from '../records/wikis'
import { workspaceListRequests } from '../workspaces/workspaces'

/**
 * When two groups define the same name, the later spread silently replaces the earlier handler, so
 * a name has to be unique across all groups.
 */
const handlers: Handlers = {
  ...conversationRequests,
  ...fileRequests,
  ...folderRequests,
  ...libraryIndexRequests,
  ...listRequests,
  ...noteRequests,
  ...outsideFileRequests,
  ...sideFileRequests,
  ...trashRequests,
  ...wikiRequests,
  ...workspaceListRequests,
}

export async function ask<Name extends RequestName>(
  name: Name,
  ...args: SentArgs<Name>
): Promise<RequestAnswer<Name>> {
  // The cast ties the handler to the arguments and answer of this one `Name`, and admits undefined
  // for a name that no group defines.
  const handler = handlers[name] as Handler<Name> | undefined
  if (!handler) throw new Error(`No handler answers "${name}"`)
  // Because the function is async, a handler that throws at once also gives a rejected promise,
  // and a plain result arrives as a promise.
  return handler(...args)
}
