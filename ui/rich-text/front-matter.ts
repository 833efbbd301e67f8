/** Matches the properties that many programs keep at the top of a file. Markdown would read them as a heading. */
export const FRONT_MATTER = /^---\r?\n(?=[\w-]+:)[\s\S]*?\n---[ \t]*(?:\r?\n|$)/
