// Copies the packages that the composition page loads into each project, so that the page needs no network.
import { copyFile } from 'node:fs/promises'
import { basename, dirname, join, sep } from 'node:path'
import { ensureFolder, resolveLibrary } from '../../host'
import { fontFiles } from './faces'
import type { TemplateId } from './templates'

const ANIMATION_LIBRARY = 'gsap/dist/gsap.min.js'

export const vendorAddress = (file: string) => `assets/vendor/${basename(file)}`
export const animationLibraryAddress = vendorAddress(ANIMATION_LIBRARY)

export async function copyVendorFiles(project: string, template: TemplateId): Promise<void> {
  const files = [ANIMATION_LIBRARY, ...fontFiles(template)]
  await ensureFolder(dirname(join(project, animationLibraryAddress)))
  await Promise.all(files.map((file) => copyFile(packageFile(file), join(project, vendorAddress(file)))))
}

/** `file` begins with the package's name. */
function packageFile(file: string): string {
  const name = file.split('/').slice(0, file.startsWith('@') ? 2 : 1)
  return join(resolveLibrary(name.join('/')), file.slice(name.join('/').length).replaceAll('/', sep))
}
