import { type ComponentType, useEffect, useState } from 'react'

interface Part<Props> {
  readonly load: () => Promise<{ readonly default: ComponentType<Props> }>
  View?: ComponentType<Props>
}

/** A component whose code loads when it is first shown. Unlike React's `lazy`, it tries again after a failed load. */
export function createLazyComponent<Props extends object>(load: Part<Props>['load']): ComponentType<Props> {
  const part: Part<Props> = { load }
  return props => <PartView part={part} props={props} />
}

function PartView<Props extends object>({ part, props }: { readonly part: Part<Props>; readonly props: Props }) {
  const [{ View, error }, setState] = useState<{ View?: ComponentType<Props> | undefined; error?: unknown }>({
    View: part.View,
  })
  useEffect(() => {
    if (part.View) return
    part.load().then(
      module => {
        part.View = module.default
        setState({ View: module.default })
      },
      error => setState({ error }),
    )
  }, [part])
  if (error) throw error
  return View ? <View {...props} /> : null
}
