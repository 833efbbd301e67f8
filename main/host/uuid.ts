import { randomUUID } from 'node:crypto'

/** For tasks, files and records: 36 characters, never the same twice. */
export const createUuid = (): string => randomUUID()
