import { expect, test } from 'vitest'
import type { WebdavProfile } from '../../common/types'
import { tidyProfile, withoutProfile, withProfile } from './profiles'

const profile = (id: string, isDefault = false): WebdavProfile => ({
  id,
  name: id,
  url: '',
  username: '',
  password: '',
  isDefault,
})

test('exactly one connection is the default', () => {
  const first = withProfile([], profile('a'))
  expect(first).toEqual([profile('a', true)])
  const both = withProfile(withProfile(first, profile('b')), profile('b', true))
  expect(both).toEqual([profile('a'), profile('b', true)])
  expect(withoutProfile(both, profile('b'))).toEqual(first)
})

test('a login inside the address moves into its fields, and the server names a connection without a name', () => {
  const tidy = tidyProfile({ ...profile('a'), name: ' ', url: ' https://ann:secret@dav.example/books ' })
  expect(tidy).toMatchObject({
    name: 'dav.example',
    url: 'https://dav.example/books',
    username: 'ann',
    password: 'secret',
  })
})
