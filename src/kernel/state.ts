import { useCallback, useRef, useSyncExternalStore } from 'react'
import type { BehaviorSubject } from 'rxjs'
import type { AppFailure } from './failure'

/** A subject as its owner shows it to others: the present value and its changes, but no way to publish. */
export type Value<T> = Pick<BehaviorSubject<T>, 'value' | 'subscribe' | 'pipe'>

/** Data that takes time to come. A failed or repeated load keeps what was there before. */
export type Loadable<T> =
  | { readonly status: 'loading'; readonly data?: T }
  | { readonly status: 'ready'; readonly data: T }
  | { readonly status: 'failed'; readonly error: AppFailure; readonly data?: T }

export const loading = <T>(former?: Loadable<T>): Loadable<T> => ({ status: 'loading', data: former?.data })
export const ready = <T>(data: T): Loadable<T> => ({ status: 'ready', data })
export const failed = <T>(error: AppFailure, former?: Loadable<T>): Loadable<T> => ({
  status: 'failed',
  error,
  data: former?.data,
})

/** Reads a value in a component, or the slice of it that the component shows, and renders again when that changes. */
export function useValue<T>(source: Value<T>): T
export function useValue<T, S>(source: Value<T>, select: (value: T) => S): S
export function useValue<T, S>(source: Value<T>, select?: (value: T) => S): T | S {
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
    const known = last.current
    if (known && Object.is(known.value, value) && known.select === select) return known.slice
    const fresh = select(value)
    const slice = known && isShallowEqual(known.slice, fresh) ? known.slice : fresh
    last.current = { value, select, slice }
    return slice
  })
}

/** Same value, or lists and plain records whose members are the same. */
export function isShallowEqual(a: unknown, b: unknown): boolean {
  if (Object.is(a, b)) return true
  if (typeof a !== 'object' || typeof b !== 'object' || a === null || b === null) return false
  // Others, such as dates and maps, keep their values where nobody can list them.
  const kind = Object.getPrototypeOf(a)
  if (kind !== Object.getPrototypeOf(b) || (kind !== Object.prototype && kind !== Array.prototype)) return false
  const left = Object.entries(a)
  const right = b as Record<string, unknown>
  return (
    left.length === Object.keys(b).length && left.every(([key, value]) => key in right && Object.is(value, right[key]))
  )
}
