import { expect, it, vi } from 'vitest'
import { type IncomingLink, incomingLinks, openDeepLinkFromMessage } from './incoming_links'

it('emits links that an open app receives, but not the one that it was opened with', () => {
  vi.useFakeTimers({ toFake: ['performance'] })
  let launch: (launch: { targetURL?: string }) => void = () => {}
  vi.stubGlobal('navigator', {})
  vi.stubGlobal('launchQueue', { setConsumer: (consumer: typeof launch) => (launch = consumer) })
  const links: IncomingLink[] = []
  const hearing = incomingLinks.subscribe(link => links.push(link))
  launch({ targetURL: 'https://app/open-app?id=1' })
  vi.advanceTimersByTime(5000)
  for (const targetURL of ['https://app/', 'https://app/open-app?id=2']) launch({ targetURL })
  launch({})
  openDeepLinkFromMessage('quarrowcam://gallery/7')
  expect(links.map(({ link }) => link)).toEqual(['https://app/open-app?id=2', 'quarrowcam://gallery/7'])
  hearing.unsubscribe()
  vi.useRealTimers()
})
