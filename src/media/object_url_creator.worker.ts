/// <reference lib="webworker" />

export type ObjectUrlRequest =
  | { readonly kind: 'make'; readonly id: number; readonly picture: Blob }
  | { readonly kind: 'drop'; readonly url: string }

export interface ObjectUrlResponse {
  readonly id: number
  readonly url: string
}

// Only `make` is answered, with the request's id, by which the caller finds the waiting promise.
// The URLs belong to this worker and become invalid when it ends.
self.addEventListener('message', ({ data }: MessageEvent<ObjectUrlRequest>) => {
  if (data.kind === 'drop') return URL.revokeObjectURL(data.url)
  const response: ObjectUrlResponse = { id: data.id, url: URL.createObjectURL(data.picture) }
  self.postMessage(response)
})
