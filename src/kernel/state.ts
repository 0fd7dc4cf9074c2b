import { useCallback, useRef, useSyncExternalStore } from 'react'
import type { BehaviorSubject } from 'rxjs'
import type { AppFailure } from './failure'

/** Read-only view of a `BehaviorSubject`: the current value and its changes. */
export type ObservableValue<T> = Pick<BehaviorSubject<T>, 'value' | 'subscribe' | 'pipe'>

/** Data that is loaded asynchronously. A reload, also a failed one, keeps the previous data. */
export type Loadable<T> =
  | { readonly status: 'loading'; readonly data?: T }
  | { readonly status: 'ready'; readonly data: T }
  | { readonly status: 'failed'; readonly error: AppFailure; readonly data?: T }

/** How a load has ended. */
export type LoadResult<T> = Exclude<Loadable<T>, { readonly status: 'loading' }>

export const createLoadingState = <T>(previous?: Loadable<T>): Loadable<T> => ({
  status: 'loading',
  data: previous?.data,
})
export const createLoadedState = <T>(data: T): LoadResult<T> => ({ status: 'ready', data })
export const createLoadFailedState = <T>(error: AppFailure, previous?: Loadable<T>): LoadResult<T> => ({
  status: 'failed',
  error,
  data: previous?.data,
})

/** Combines the state of a request with the list that it updates, which is stored elsewhere. */
export function withStoredData<T>(request: Loadable<unknown>, data: T | undefined): Loadable<T> {
  const stored: Loadable<T> = { status: 'loading', data }
  if (request.status === 'failed') return createLoadFailedState(request.error, stored)
  return request.status === 'ready' && data !== undefined ? { status: 'ready', data } : stored
}

/** Returns the value, or the part that `select` returns, and renders the component again when that changes. */
export function useObservableValue<T>(source: ObservableValue<T>): T
export function useObservableValue<T, S>(source: ObservableValue<T>, select: (value: T) => S): S
export function useObservableValue<T, S>(source: ObservableValue<T>, select?: (value: T) => S): T | S {
  const last = useRef<{ value: T; select: (value: T) => S; slice: S }>(undefined)
  const subscribe = useCallback(
    (changed: () => void) => {
      const subscription = source.subscribe(changed)
      return () => subscription.unsubscribe()
    },
    [source],
  )
  return useSyncExternalStore(subscribe, () => {
    const value = source.value
    if (!select) return value
    const previous = last.current
    if (previous && Object.is(previous.value, value) && previous.select === select) return previous.slice
    const selected = select(value)
    const slice = previous && isShallowEqual(previous.slice, selected) ? previous.slice : selected
    last.current = { value, select, slice }
    return slice
  })
}

/** Whether two values are identical, or arrays or plain objects with identical members. */
export function isShallowEqual(a: unknown, b: unknown): boolean {
  if (Object.is(a, b)) return true
  if (typeof a !== 'object' || typeof b !== 'object' || a === null || b === null) return false
  // Compare only the properties of arrays and plain objects. Two different dates or maps would look equal, because
  // their content isn't in properties.
  const kind = Object.getPrototypeOf(a)
  if (kind !== Object.getPrototypeOf(b) || (kind !== Object.prototype && kind !== Array.prototype)) return false
  const left = Object.entries(a)
  const right = b as Record<string, unknown>
  return (
    left.length === Object.keys(b).length && left.every(([key, value]) => key in right && Object.is(value, right[key]))
  )
}
