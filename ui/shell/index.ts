// What other areas may use of the shell. The frame itself is not here: it draws the areas, and would close a circle.
export { findRouteByAbsolutePath, HOME_PAGE } from './routes/lookup'
export { HOME_PARH } from './routes/table'
export { translateTabTitle } from './tabs/titles'
