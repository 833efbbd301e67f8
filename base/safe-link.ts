/** Documents and pasted text may come from anybody: no link of theirs may start a program. */
export const isSafeLink = (url: string): boolean => /^(https?|ftp|mailto|tel):/i.test(url)
