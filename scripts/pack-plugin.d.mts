/**
 * Resolves to the absolute path of the archive, named after the manifest's id and version.
 */
export function packPlugin(
  folder: string,
  outputFolder?: string,
  options?: { level?: number },
): Promise<string>
