// The records that window and host share.
export type * from '../../bridge/records'
