// Everything that the window can ask for, by the area that answers. A new feature adds its group here.
import {
  appInfoRequests,
  dialogRequests,
  hostedModelRequests,
  proxyRequests,
  type RequestGroup,
  settingRequests,
  staticServerRequests,
  windowRequests,
} from './host'
import { libraryRequests, workspaceRequests } from './library'

export const requestGroups: readonly RequestGroup[] = [
  windowRequests,
  staticServerRequests,
  dialogRequests,
  settingRequests,
  proxyRequests,
  hostedModelRequests,
  appInfoRequests,
  libraryRequests,
  workspaceRequests,
]
