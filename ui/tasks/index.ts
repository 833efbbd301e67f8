// The exports for other areas. They create, read and cancel tasks through `pluginStore`.

export { type BatchForm, BatchTaskPanel, type BatchTaskPanelProps } from './batch/batch-task-panel'
export { confirmReplacing } from './kinds/transcript/replace-question'
export { MediaLinkBox } from './links/media-link-box'
export { TaskStore } from './queue/task-store'
