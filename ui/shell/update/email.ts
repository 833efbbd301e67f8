const MAX_LOCAL_CHARS = 64
const MAX_DOMAIN_CHARS = 255
const MAX_LABEL_CHARS = 63

const LOCAL_RUN = /^[\w`!#$%&'*+/=?^{|}~-]+$/
const LABEL = /^[a-z\d]([a-z\d-]*[a-z\d])?$/i
const LAST_LABEL = /^[a-z](-?[a-z\d])+$/i

/** Whether the text has the form of an e-mail address. */
export function validate(text: string): boolean {
  // A second @ puts an entry into `more`, even if nothing follows it.
  const [local = '', domain = '', ...more] = text.split('@')
  if (more.length || local.length > MAX_LOCAL_CHARS || domain.length > MAX_DOMAIN_CHARS) return false
  const labels = domain.split('.')
  return (
    local.split('.').every((run) => LOCAL_RUN.test(run)) &&
    labels.length > 1 &&
    labels.every((label) => label.length <= MAX_LABEL_CHARS && LABEL.test(label)) &&
    LAST_LABEL.test(labels.at(-1) ?? '')
  )
}
