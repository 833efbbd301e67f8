/** Makes a title usable as a file name on all systems. The result can be empty. */
export const sanitizeOutputFileName = (name: string) =>
  name
    // biome-ignore lint/suspicious/noControlCharactersInRegex: no file name may hold them
    .replace(/[<>:"/\\|?*\u0000-\u001f]/g, ' ')
    .replace(/\s+/g, ' ')
    .trim()
