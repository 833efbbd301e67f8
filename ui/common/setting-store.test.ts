// @vitest-environment jsdom
import dayjs from 'dayjs'
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { fakeHost } from '../dev/fake-host'
import { eventBus } from './events'
import { SettingStore } from './setting-store'
import { storeMessage } from './texts'
import type { SettingsRecord } from './types'

/**
 * The fake host reads this variable at each request, so a test can assign another record before
 * `initSetting`.
 */
let stored: SettingsRecord
/**
 * Settles only the latest `changeSetting` request, since each new one overwrites it.
 */
let answerChange: () => void
let requests: ReturnType<typeof fakeHost>['requests']
let messages: ReturnType<typeof fakeHost>['messages']
let store: SettingStore

beforeEach(() => {
  stored = {
    language: 'en',
    qaRetrieval: { enabled: false, embedding: {}, rerank: { enabled: true, topN: 6 } },
  }
  // `changeSetting` stays open until `answerChange` is called, which lets a test push settings in
  // between. The `true` from `changeTheme` is the host's answer that dark colours apply.
  const fake = fakeHost({
    'setting.getSetting': () => stored,
    'setting.changeLanguage': () => undefined,
    'setting.changeSetting': () => new Promise((resolve) => (answerChange = () => resolve(stored))),
    'setting.changeTheme': () => true,
    'setting.changeTray': () => undefined,
  })
  requests = fake.requests
  messages = fake.messages
  store = new SettingStore(fake.host, fake.hostChannel)
})

/**
 * Calls the handler directly and returns its promise, so that awaiting it also covers the switch
 * of language.
 */
const push = (settings: SettingsRecord) => store.handleMessage({ type: 'setting:change', ipcData: settings })

// The columns are the stored language, the normalized one, the text for Cancel, the date locale
// and the `lang` of the page. `fr` is kept as it is and causes no request, although texts and
// dates fall back to English.
test.each([
  ['zh-CN', 'zh', '取消', 'zh', 'zh-Hans'],
  [undefined, 'en', 'Cancel', 'en', 'en'],
  ['ko', 'en', 'Cancel', 'en', 'en'],
  ['zh_tw', 'zh_tw', '取消', 'zh-tw', 'zh-Hant'],
  ['fr', 'fr', 'Cancel', 'en', 'en'],
])('a stored language %s starts as %s', async (language, normalized, cancel, dates, page) => {
  // The locale of dayjs is global and would carry over from the previous row.
  dayjs.locale('en')
  stored = { language }
  await store.initSetting()
  expect(store.settings.language).toBe(normalized)
  // The first request is `getSetting`. A second follows only if normalizing changed the value, as
  // from `zh-CN` to `zh`.
  expect(requests.slice(1)).toEqual(language === normalized ? [] : [['setting.changeLanguage', normalized]])
  expect(storeMessage('sivu17', '取消')).toBe(cancel)
  expect([dayjs.locale(), document.documentElement.lang]).toEqual([dates, page])
  expect(store.supportLangs.map((one) => one.value).sort()).toEqual(['en', 'ja', 'zh', 'zh_tw'])
  expect(messages).toEqual([])
})

test('a value that equals the stored one is not sent; another one changes the copy at once', async () => {
  await store.initSetting()
  const before = store.settings
  // The clone is another object with the same content, so this passes only with a comparison by
  // structure.
  store.updateSetting('qaRetrieval', structuredClone(stored.qaRetrieval))
  // The same object must remain, since a replaced record would notify observers.
  expect(store.settings).toBe(before)
  expect([requests.length, messages.length]).toEqual([1, 0])

  store.updateSetting('chatAgentID', 'tutor')
  expect(store.settings.chatAgentID).toBe('tutor')
  // The host hasn't answered this request, yet the copy and the message to the other window are
  // already up to date.
  expect(requests.at(-1)).toEqual(['setting.changeSetting', 'chatAgentID', 'tutor'])
  expect(messages).toEqual([['send-to-translate-window', { type: 'update-settings', data: store.settings }]])
})

test('a push replaces the record, but not what is still on its way to the host', async () => {
  await store.initSetting()
  store.updateSetting('authorName', 'a')
  store.updateSetting('authorName', 'ab')
  // The pushed `a` is older than the unconfirmed `ab`, which is laid over it. The rest comes from
  // the push alone: `qaRetrieval` is gone, and `zh-Hant` becomes `zh_tw`.
  await push({ language: 'zh-Hant', authorName: 'a', tray: { enabled: true } })
  expect(store.settings).toEqual({ language: 'zh_tw', authorName: 'ab', tray: { enabled: true } })
  answerChange()
  // The confirmation takes effect some microtasks after the answer, so the push is repeated until
  // the host's value wins.
  await vi.waitFor(async () => {
    await push({ language: 'en', authorName: 'host' })
    expect(store.settings.authorName).toBe('host')
  })
  await store.handleMessage({ type: 'download-file-done', ipcData: { authorName: 'no' } })
  expect(store.settings.authorName).toBe('host')
})

test('a setting that could not be stored is reported', async () => {
  vi.spyOn(console, 'error').mockReturnValue()
  const reported = vi.fn()
  eventBus.on('setting:not-stored', reported)
  // The event bus is shared, so a listener left behind would also hear later tests.
  onTestFinished(() => eventBus.off('setting:not-stored', reported))
  const fullDisk = fakeHost({ 'setting.changeSetting': () => Promise.reject(new Error('The disk is full')) })
  store = new SettingStore(fullDisk.host, fullDisk.hostChannel)
  store.updateSetting('authorName', 'a')
  await vi.waitFor(() => expect(reported).toHaveBeenCalledOnce())
  // A failed request doesn't roll the copy back.
  expect(store.settings.authorName).toBe('a')
})

test('a push that left before the language had arrived does not take it back', async () => {
  await store.initSetting()
  // Not awaited yet, so `ja` is still unconfirmed when the push with `en` comes in.
  const changed = store.changeLanguage('ja')
  await push({ language: 'en', authorName: 'a' })
  expect(storeMessage('sivu17', '取消')).toBe('キャンセル')
  await changed
  // Once the host has confirmed `ja`, a push may change the language again.
  await push({ language: 'zh' })
  expect([store.settings.language, storeMessage('sivu17', '取消')]).toEqual(['zh', '取消'])
})

test('pushes are followed between the two calls of the root', () => {
  const message = { type: 'setting:change', ipcData: { language: 'en', authorName: 'heard' } }
  eventBus.emit('renderer:message', message)
  expect(store.settings.authorName).toBeUndefined()
  store.handleChangeSettingMessage()
  eventBus.emit('renderer:message', message)
  // No wait is needed, because the handler replaces the record before its first `await`.
  expect(store.settings.authorName).toBe('heard')
  store.removeChangeSettingHandler()
  eventBus.emit('renderer:message', { type: 'setting:change', ipcData: { language: 'en' } })
  // This push has no `authorName` and would have removed it if the store were still listening.
  expect(store.settings.authorName).toBe('heard')
})

test('theme, tray and language have requests of their own', async () => {
  await store.initSetting()
  await store.changeTheme('dark')
  // The tray changes the copy synchronously and returns no promise to wait for.
  store.changeTray(false)
  expect(store.settings).toMatchObject({
    themeSource: 'dark',
    shouldUseDarkColors: true,
    tray: { enabled: false },
  })
  // The one message comes from the theme; a change of the tray isn't sent to the translate window.
  expect(messages).toHaveLength(1)
  await store.changeLanguage('ja')
  expect(messages).toHaveLength(2)
  expect(requests.slice(1)).toEqual([
    ['setting.changeTheme', 'dark'],
    ['setting.changeTray', { enabled: false }],
    ['setting.changeLanguage', 'ja'],
  ])
})
