/*
 * Checks how a link is picked from a command line and split into a route and parameters, and when
 * DeepLinks hands it over. Before pageLoaded a link waits; afterwards it goes straight to the
 * navigate callback.
 */
import { expect, test, vi } from 'vitest'
import { appLogger } from '../diagnostics/logger'
import { DeepLinks, findLink, parseDeepLink } from './deep-link'

// Only the first "=" separates name from value, so "x=1=2" gives x the value "1=2". The lone "%"
// in the last row can't be decoded and stays as written.
test.each([
  ['sivu://', '/', {}],
  ['sivu://#/sivu/home/f1?workspaceId=w&folderId=f1', '/sivu/home/f1', { workspaceId: 'w', folderId: 'f1' }],
  ['sivu://#/sivu/reader/a?title=A%20b&x=1=2', '/sivu/pdf-reader/a', { title: 'A b', x: '1=2' }],
  ['sivu://#/?content=100%&flag', '/', { content: '100%', flag: '' }],
])('%s leads to %s with %j', (link, route, params) => expect(parseDeepLink(link)).toEqual({ route, params }))

test('the link is found among the arguments of a start', () => {
  expect(findLink(['node', 'index.js', 'sivu://#/a', 'sivu://#/b'])).toBe('sivu://#/a')
  expect(findLink(['node', 'index.js'])).toBeUndefined()
})

test('the link that has started the program is in the log', () => {
  const log = vi.spyOn(appLogger, 'info').mockReturnValue()
  const links = new DeepLinks()
  links.open('sivu://#/first')
  expect(links.takePending()).toEqual({ route: '/first', params: {} })
  expect(log).toHaveBeenCalledWith('openUrl', { route: '/first', params: {} })
})

test('a link that comes early is opened once the page has loaded, and not again after a reload', () => {
  const links = new DeepLinks()
  const navigate = vi.fn()
  links.open('sivu://#/first')
  // Only one link can wait, so this one replaces "/first".
  links.open('sivu://#/second')
  links.pageLoaded(navigate)
  links.pageLoaded(navigate)
  links.open('sivu://#/third')
  expect(navigate.mock.calls.map(([{ route }]) => route)).toEqual(['/second', '/third'])
})
