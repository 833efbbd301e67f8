export { mediaExportRequests } from './requests'
