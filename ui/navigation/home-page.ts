export const HOME_PARH = '/sivu' // spelled so by everybody who imports it

export const HOME_PAGE = `${HOME_PARH}/home`
