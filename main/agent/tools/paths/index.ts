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
export { isFileIn, reallyLiesIn, realPathOf, statOf } from './real-path'
