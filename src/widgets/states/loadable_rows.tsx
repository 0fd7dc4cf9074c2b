import type { ComponentProps, ReactNode } from 'react'
import type { Loadable } from '../../kernel/state'
import type { IconShape } from '../icons/icon'
import { LoadableView } from './loadable_view'
import { RowsSkeleton } from './rows_skeleton'
import { PlaceholderWidget } from './state_views'

interface LoadableRowsProps<T> {
  readonly value: Loadable<readonly T[]>
  /** What didn’t load, in a few words: "Your groups didn’t load". */
  readonly failed: string
  /** What the rows are about, where there are none to show it. */
  readonly image: IconShape
  readonly onRetry: () => void
  readonly empty: Pick<ComponentProps<typeof PlaceholderWidget>, 'title' | 'message' | 'action'>
  /** Stands over the rows, also while there are none: a search, a field for a new one. */
  readonly head?: (all: readonly T[]) => ReactNode
  readonly children: (all: readonly T[]) => ReactNode
}

/** The rows of a page: on their way, there, none yet, or not loaded. Without a signal, known to be none is still none. */
export function LoadableRows<T>(props: LoadableRowsProps<T>) {
  const { value, failed, image, onRetry, empty, head, children } = props
  return (
    <LoadableView value={value} skeleton={<RowsSkeleton />} failed={failed} failedIcon={image} onRetry={onRetry}>
      {all => (
        <>
          {head?.(all)}
          {all.length === 0 ? <PlaceholderWidget image={image} {...empty} ignoreConnectivity /> : children(all)}
        </>
      )}
    </LoadableView>
  )
}
