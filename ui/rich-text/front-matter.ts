/** Properties that many programs keep at the top of a file, which Markdown itself would take for a heading. */
export const FRONT_MATTER = /^---\r?\n(?=[\w-]+:)[\s\S]*?\n---[ \t]*(?:\r?\n|$)/
