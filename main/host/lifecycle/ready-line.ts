/** Printed when the main window can be used. Older versions wait for exactly this line when they install an update. */
export const READY_LINE = 'Sivu is ready'
