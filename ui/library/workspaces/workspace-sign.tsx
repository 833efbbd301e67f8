import { Icon } from '../../common/icon'
import { PageMark } from '../../kit'

/** A workspace's own icon, else the application's. */
export const WorkspaceSign = ({ icon }: { icon?: string }) =>
  icon ? <Icon icon={icon} size={16} /> : <PageMark size={16} />
