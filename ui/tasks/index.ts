// What other areas may use of the background tasks. They create, read and cancel tasks through `pluginStore`.
export { TaskStore } from './queue/task-store'
