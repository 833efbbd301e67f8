// What the other areas of the host use of the AI services.
export * from './services'
