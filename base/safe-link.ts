/** Refuses links that could start a program, because documents and pasted texts can come from anyone. */
export const isSafeLink = (url: string): boolean => /^(https?|ftp|mailto|tel):/i.test(url)
