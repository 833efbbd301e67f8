/*
 * Sends pushes through a fake host and checks what the router emits on the event bus and which
 * request ids it remembers as chats.
 */
import { afterEach, expect, test } from 'vitest'
import { customEvents, eventBus } from '../common/events'
import { fakeHost } from '../dev/fake-host'
import { PushRouter } from './push-router'

/**
 * Shared by all tests because the listener is registered once, so it is emptied after each test.
 */
const heard: string[] = []
const hear = ({ message }: { message: string }) => heard.push(message)
eventBus.on(customEvents.updateChat, hear)
afterEach(() => heard.splice(0))

/**
 * By default no conversation is stored, so an id is known only if a push has brought it.
 */
function route(hasConversation = (_: string) => false) {
  const { host, push } = fakeHost()
  const router = new PushRouter(host, hasConversation)
  const say = (message: string, chatId = 'chat', scene = 'global_chat') =>
    push('renderer-message', {
      type: 'chat:progress',
      data: { chatId, scene, message, fullMessage: message },
    })
  return { router, say }
}

test('pieces reach those who listen; an error that a service writes into its text does not', () => {
  const { say } = route()
  for (const message of ['Hello', '\n\nError: overloaded', 'Error: a word like others']) say(message)
  expect(heard).toEqual(['Hello', 'Error: a word like others'])
})

test('requests of chats are known by their ids, translations are not', () => {
  const { router, say } = route((chatId) => chatId === 'stored')
  say('', 'translation', 'translation')
  // These are 501 ids for a limit of 500, so the last one pushes out 'chat 0', while 'stored' is
  // known without any push.
  for (let index = 0; index <= 500; index++) say('', `chat ${index}`)
  const ids = ['translation', 'chat 0', 'chat 1', 'chat 500', 'stored']
  expect(ids.filter(router.isChatSignal)).toEqual(['chat 1', 'chat 500', 'stored'])
})
