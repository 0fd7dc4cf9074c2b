import { useEffectEvent, useLayoutEffect, useState } from 'react'
import { filter, merge, skip, take } from 'rxjs'
import { ConnectivityUseCase } from '../cloud/connectivity_use_case'
import { DisposableResources } from '../kernel/disposables'
import { AppFailure } from '../kernel/failure'
import { useDependency } from '../kernel/page_context'
import { ImageObjectUrlCache } from './image_object_url_cache'
import { cacheKey, isExpiredUrlStatusCode } from './media_host'
import { isRetriedByImageLoader, NetworkImageLoader } from './network_image_loader'
import type { RequestPriority } from './request_priority'

export type ImageLoadingState = { readonly retries: number } & (
  | { readonly status: 'loading' }
  /** `isFresh`: the image had to be loaded, so it fades in. */
  | {
      readonly status: 'shown'
      readonly url: string
      readonly isFresh: boolean
      /** Call this if the image can't be displayed: loads it again, and removes it from the cache if it's broken. */
      readonly onBroken: () => void
    }
  /** `isMissing`: the server doesn't have the image. */
  | { readonly status: 'failed'; readonly error?: string; readonly isMissing?: boolean }
)

const mostRetries = 3
const retryAfterMs = 2000
const loading: ImageLoadingState = { status: 'loading', retries: 0 }
const failed: ImageLoadingState = { status: 'failed', retries: 0 }

/**
 * Loads an image and returns its URL. Retries a few times after a failure, and again when the phone is back online or the
 * user has refreshed the list.
 */
export function useNetworkImage(
  source: string,
  priority: RequestPriority,
  onImageExpired?: () => void,
): ImageLoadingState {
  const loader = useDependency(NetworkImageLoader)
  const urls = useDependency(ImageObjectUrlCache)
  const connectivity = useDependency(ConnectivityUseCase)
  const [picture, setPicture] = useState(loading)
  const fetchNow = useEffectEvent((signal: AbortSignal) => loader.load(source, priority, signal))
  const reportExpired = useEffectEvent(() => onImageExpired?.())

  // A layout effect, so that a cached image is there before the first paint and doesn't flicker.
  useLayoutEffect(() => {
    if (!source.startsWith('http')) {
      const bundledImage = { status: 'shown', url: source, isFresh: false, onBroken: () => setPicture(failed) } as const
      setPicture(source ? { retries: 0, ...bundledImage } : failed)
      return
    }
    const key = cacheKey(source)
    const disposables = new DisposableResources()
    const show = (url: string, retries: number, isFresh: boolean) => {
      disposables.add(() => urls.release(key))
      const onBroken = () => {
        urls.forget(key)
        if (!isFresh) {
          // The image may be fine: an existing URL becomes invalid if the browser ends the worker that has created it.
          setPicture(loading)
          void load(0)
          return
        }
        void loader.forget(source)
        setPicture({ status: 'failed', retries, error: 'broken' })
        if (retries < mostRetries) wait(retries)
        else loadAgainLater(false)
      }
      setPicture({ status: 'shown', url, retries, isFresh, onBroken })
    }
    const load = async (retry: number) => {
      const abort = new AbortController()
      // Passing a reason avoids the default `DOMException`, which is slow to create.
      disposables.add(() => abort.abort('no longer shown'))
      try {
        const blob = await fetchNow(abort.signal)
        if (abort.signal.aborted) return
        const url = await urls.add(key, blob)
        if (abort.signal.aborted) urls.release(key)
        else show(url, retry, true)
      } catch (error) {
        if (abort.signal.aborted) return
        const failure = AppFailure.from(error)
        const { kind, status } = failure
        setPicture({ status: 'failed', retries: retry, error: `${kind} ${status ?? ''}`, isMissing: status === 404 })
        if (isExpiredUrlStatusCode(status)) reportExpired()
        const isConnectionLost = kind === 'unreachable' || kind === 'timedOut'
        // Loading the same empty file again is useless.
        const isWorthRetry = retry < mostRetries && kind !== 'unreadable' && !isRetriedByImageLoader(failure)
        if (isWorthRetry && (connectivity.isOnline || !isConnectionLost)) wait(retry)
        else loadAgainLater(isConnectionLost)
      }
    }
    const wait = (retry: number) => {
      const timer = setTimeout(() => void load(retry + 1), retryAfterMs)
      disposables.add(() => clearTimeout(timer))
    }

    const loadAgainLater = (isConnectionLost: boolean) => {
      // Skip the current value: if only the image host is unreachable, the phone counts as online, and this would retry
      // endlessly.
      const reconnected = connectivity.online.pipe(skip(1), filter(Boolean))
      const reasons = isConnectionLost ? merge(reconnected, loader.refreshes) : loader.refreshes
      disposables.add(reasons.pipe(take(1)).subscribe(() => void load(0)))
    }

    const existingUrl = urls.attach(key)
    if (existingUrl) show(existingUrl, 0, false)
    else {
      setPicture(loading)
      void load(0)
    }
    return () => disposables.dispose()
  }, [source, loader, urls, connectivity])

  return picture
}
