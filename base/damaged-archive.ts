/** Only the message of an error crosses the bridge, so the window recognises this one by its text. */
export const DAMAGED_ARCHIVE = 'The archive is damaged, or locked with a password'
