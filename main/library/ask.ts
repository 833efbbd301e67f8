// For tests: asks the library as a page does, by the name of the request.
import type { RequestAnswer, RequestName, SentArgs } from '../../bridge/requests'
import type { Handler, Handlers } from '../host'
import { conversationRequests } from './conversations'
import { fileRequests } from './file-requests'
import { folderRequests } from './folders'
import { listRequests } from './lists'
import { noteRequests } from './notes'
import { sideFileRequests } from './side-files'
import { trashRequests } from './trash'
import { wikiRequests } from './wikis'
import { workspaceListRequests } from './workspaces'

/**
 * If two groups had a request of the same name, the later one would win.
 */
const handlers: Handlers = {
  ...conversationRequests,
  ...fileRequests,
  ...folderRequests,
  ...listRequests,
  ...noteRequests,
  ...sideFileRequests,
  ...trashRequests,
  ...wikiRequests,
  ...workspaceListRequests,
}

/**
 * Being async, it turns an error that a handler throws at once into a rejection, so tests can
 * await both kinds alike.
 */
export async function ask<Name extends RequestName>(
  name: Name,
  ...args: SentArgs<Name>
): Promise<RequestAnswer<Name>> {
  // The cast ties the handler to the arguments of this one name, and admits that the library may
  // not answer it.
  const handler = handlers[name] as Handler<Name> | undefined
  if (!handler) throw new Error(`No handler answers "${name}"`)
  return handler(...args)
}
