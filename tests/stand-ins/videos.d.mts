/**
 * Lets TypeScript code import the hostile text and the picture maker.
 */
export const HOSTILE: string
export function drawPicture(): Promise<Buffer>
