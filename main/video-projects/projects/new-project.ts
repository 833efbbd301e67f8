// Creates the folder of a project, and the files that the video tool expects in it.
import { rm, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { ensureFolder, hostSettings } from '../../host'
import { buildCompositionHtml, type CompositionRequest } from '../composition/composition-page'
import { copyVendorFiles } from '../composition/vendor-files'
import type { Storyboard } from '../storyboard/storyboard'
import { projectsRoot } from './project-folder'

export interface NewProject {
  name: string
  path: string
  assetsPath: string
}

/** Creates a project's folder and passes it to `fill`. If that fails, the folder is deleted. */
export async function createProject<Result>(
  name: string,
  fill: (project: NewProject) => Promise<Result>,
): Promise<Result> {
  // The name has to be new: after a failure this whole folder is deleted, with anything that was
  // in it before. `withTime` in `project-name.ts` picks a name that no existing folder has.
  const path = join(projectsRoot(), name)
  try {
    await initHyperframesProject(path)
    // The `await` keeps a rejection of `fill` inside the `try`. With a plain `return` the folder
    // would stay behind.
    return await fill({ name, path, assetsPath: join(path, 'assets') })
  } catch (error) {
    // `force` accepts a folder that was never created, so the caller gets the first error and not
    // one about the deletion.
    await rm(path, { recursive: true, force: true })
    throw error
  }
}

async function initHyperframesProject(path: string) {
  // The folders come first, because the config is written into their parent. `requireProject`
  // later recognizes a project by that config file.
  await Promise.all(['assets', 'compositions'].map((folder) => ensureFolder(join(path, folder))))
  const { videoProjectSchemaUrl, videoComponentRegistryUrl } = hostSettings()
  await writeFile(
    join(path, 'hyperframes.json'),
    toJson({
      $schema: videoProjectSchemaUrl,
      registry: videoComponentRegistryUrl,
      paths: { blocks: 'compositions', components: 'compositions/components', assets: 'assets' },
    }),
  )
}

interface ProjectContent {
  /** The contents by file name. Objects are written as JSON. */
  files: Record<string, object | string>
  /**
   * Has to be the final storyboard, with the changes for pictures and narration, because
   * `index.html` is built from it as well.
   */
  storyboard: Storyboard
  composition: CompositionRequest
}

export async function writeProject(
  { name, path }: NewProject,
  { files, storyboard, composition }: ProjectContent,
): Promise<void> {
  const useWindow = 'Use the Sivu Hyperframes window'
  // Later keys win: an entry in `files` would replace `package.json`, but can't replace the
  // storyboard or the page.
  const all = {
    'package.json': {
      name,
      private: true,
      type: 'module',
      sivuManaged: true,
      scripts: { dev: useWindow, check: useWindow, render: useWindow },
      dependencies: {},
    },
    ...files,
    'storyboard.json': storyboard,
    'index.html': buildCompositionHtml(composition, storyboard),
  }
  // No file needs another one to exist, so they are written side by side. One failure rejects the
  // whole call, and `createProject` then deletes the folder.
  await Promise.all([
    copyVendorFiles(path, composition.templateId),
    ...Object.entries(all).map(([file, content]) =>
      writeFile(join(path, file), typeof content === 'string' ? content : toJson(content)),
    ),
  ])
}

const toJson = (value: object) => JSON.stringify(value, null, 2)

/** Returns the paths for the reply. The video only exists after the first render. */
export const projectPaths = ({ name, path }: NewProject, briefFile: string) => ({
  name,
  projectPath: path,
  previewPath: join(path, 'index.html'),
  outputPath: join(path, 'output.mp4'),
  readmePath: join(path, 'README.md'),
  briefPath: join(path, briefFile),
  storyboardPath: join(path, 'storyboard.json'),
})

export const RENDER_SECTION = `## Render

Use the Sivu Hyperframes window to run Check and Render. The app uses its bundled Node runtime and managed Hyperframes CLI runtime.
`
