// Makes videos from websites and questions. The code is loaded with the first request, because most users never need
// it.
import type { RequestGroup } from '../host'
import { setDesktop } from './desktop'

/**
 * Stores the context before it returns the handlers, because code behind them reaches the window
 * through `hyperframesDesktop`, which throws while none is set. The handlers pass their arguments
 * on as they come, and `./requests` brings them into shape.
 */
export const registerHyperframesHandlers: RequestGroup = (context) => {
  setDesktop(context)
  // The module system caches the import, so later requests get the same instance and share its
  // state.
  const requests = () => import('./requests')
  return {
    'hyperframes-runtime:get-status': async () => (await requests()).getRuntimeStatus(),
    'hyperframes-runtime:install': async () => (await requests()).installRuntime(),
    'hyperframes:create-website-video-project': async (project) =>
      (await requests()).createWebsiteVideo(project),
    'hyperframes:create-knowledge-brief-project': async (project) =>
      (await requests()).createKnowledgeBrief(project),
    'hyperframes:run-project-command': async (command) => (await requests()).runProjectCommand(command),
    'hyperframes:open-preview': async (projectPath) => (await requests()).openPreview(projectPath),
    'hyperframes:open-project-path': async (path) => (await requests()).openProjectPath(path),
    'hyperframes:cancel-task': async (taskId) => (await requests()).cancelTask(taskId),
  }
}
