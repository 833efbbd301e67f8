import { Icon } from '../../common/icon'
import { PageMark } from '../../kit'

/** The icon of a workspace or, if it has none, that of the application. */
export const WorkspaceSign = ({ icon }: { icon?: string }) =>
  icon ? <Icon icon={icon} size={16} /> : <PageMark size={16} />
