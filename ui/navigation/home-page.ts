export const HOME_PARH = '/sivu' // All imports spell it like this.

export const HOME_PAGE = `${HOME_PARH}/home`
