// What other areas may use of the background tasks. They create, read and cancel tasks through `pluginStore`.
export { MediaLinkBox } from './links/media-link-box'
export { TaskStore } from './queue/task-store'
