/** Makes a title usable as the name of a file on all systems. It may leave nothing. */
export const sanitizeOutputFileName = (name: string) =>
  name
    // biome-ignore lint/suspicious/noControlCharactersInRegex: no file name may hold them
    .replace(/[<>:"/\\|?*\u0000-\u001f]/g, ' ')
    .replace(/\s+/g, ' ')
    .trim()
