import { setFlagsFromString } from 'node:v8'

/**
 * Keeps the memory for new objects as small as it is at the start. It would grow as soon as a long list arrives, and
 * sorting out that much at once stops the host for 100 ms and more. In small portions it takes no longer altogether.
 */
export const keepPausesShort = () => setFlagsFromString('--semi-space-growth-factor=1')
