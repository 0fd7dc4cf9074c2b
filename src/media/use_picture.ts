import { useEffectEvent, useLayoutEffect, useState } from 'react'
import { filter, skip, take } from 'rxjs'
import { ConnectivityUseCase } from '../cloud/connectivity_use_case'
import { Disposables } from '../kernel/disposables'
import { AppFailure } from '../kernel/failure'
import { useInstance } from '../kernel/page_context'
import { cacheKey, isExpiredStatus } from './media_address'
import { NetworkImageLoader } from './network_image_loader'
import { ObjectUrls } from './object_urls'
import type { RequestPriority } from './request_priority'

export type Picture = { readonly retries: number } & (
  | { readonly status: 'loading' }
  /** `isFresh` when it wasn't there at once, so that it may fade in. */
  | {
      readonly status: 'shown'
      readonly url: string
      readonly isFresh: boolean
      /** For a view that can't draw it: the kept copy goes, and the picture is asked for again. */
      readonly onBroken: () => void
    }
  | { readonly status: 'failed'; readonly error?: string }
)

const mostRetries = 3
const retryAfterMs = 2000
const loading: Picture = { status: 'loading', retries: 0 }
const failed: Picture = { status: 'failed', retries: 0 }

/**
 * A picture's address to show, as long as the component is there. What fails is tried again a few times, and once more
 * when the phone is back online.
 */
export function usePicture(source: string, priority: RequestPriority, onImageExpired?: () => void): Picture {
  const loader = useInstance(NetworkImageLoader)
  const urls = useInstance(ObjectUrls)
  const connectivity = useInstance(ConnectivityUseCase)
  const [picture, setPicture] = useState(loading)
  const fetchNow = useEffectEvent((signal: AbortSignal) => loader.load(source, priority, signal))
  const tellExpired = useEffectEvent(() => onImageExpired?.())

  // Before the browser paints, so that a picture that was just there doesn't blink.
  useLayoutEffect(() => {
    if (!source.startsWith('http')) {
      const own = { status: 'shown', url: source, isFresh: false, onBroken: () => setPicture(failed) } as const
      setPicture(source ? { retries: 0, ...own } : failed)
      return
    }
    const key = cacheKey(source)
    const opened = new Disposables()
    const show = (url: string, retries: number, isFresh: boolean) => {
      opened.add(() => urls.release(key))
      const onBroken = () => {
        urls.forget(key)
        void loader.forget(source)
        setPicture({ status: 'failed', retries, error: 'broken' })
        if (retries < mostRetries) wait(retries)
      }
      setPicture({ status: 'shown', url, retries, isFresh, onBroken })
    }
    const load = async (retry: number) => {
      const abort = new AbortController()
      // With a reason of our own: the browser takes longer to make the usual one than to draw the picture.
      opened.add(() => abort.abort('no longer shown'))
      try {
        const blob = await fetchNow(abort.signal)
        if (abort.signal.aborted) return
        const url = await urls.add(key, blob)
        if (abort.signal.aborted) urls.release(key)
        else show(url, retry, true)
      } catch (error) {
        if (abort.signal.aborted) return
        const { kind, status } = AppFailure.from(error)
        setPicture({ status: 'failed', retries: retry, error: `${kind} ${status ?? ''}` })
        if (isExpiredStatus(status)) tellExpired()
        const isLineDead = kind === 'unreachable' || kind === 'timedOut'
        if (isLineDead && (!connectivity.isOnline || retry === mostRetries)) {
          // Without the present value: a host that can't be reached while others can must not make this a loop.
          const isBack = connectivity.online.pipe(skip(1), filter(Boolean), take(1))
          opened.add(isBack.subscribe(() => void load(0)))
        } else if (retry < mostRetries) wait(retry)
      }
    }
    const wait = (retry: number) => {
      const timer = setTimeout(() => void load(retry + 1), retryAfterMs)
      opened.add(() => clearTimeout(timer))
    }

    const known = urls.attach(key)
    if (known) show(known, 0, false)
    else {
      setPicture(loading)
      void load(0)
    }
    return () => opened.dispose()
  }, [source, loader, urls, connectivity])

  return picture
}
