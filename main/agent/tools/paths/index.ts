export { isFileIn, statOf } from './files'
export {
  isFolderInUse,
  isReservedPath,
  PathEscapeError,
  type PathScope,
  readablePath,
  requirePlainName,
  writablePath,
} from './path-rule'
export { findPathEscape, resolvePayloadPaths, ruleOf } from './payload-paths'
