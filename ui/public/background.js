// The host opens windows through this worker, and gives it this function to say that it has started.
globalThis.tellHost?.('started')
