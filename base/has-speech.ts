/** Returns false for a text such as "* * *", in which a voice would find nothing to read. */
export const hasSpeech = (text: string): boolean => /[\p{L}\p{N}]/u.test(text)
