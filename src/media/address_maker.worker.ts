/// <reference lib="webworker" />

export type AddressMessage =
  | { readonly kind: 'make'; readonly id: number; readonly picture: Blob }
  | { readonly kind: 'drop'; readonly url: string }

export interface AddressAnswer {
  readonly id: number
  readonly url: string
}

self.addEventListener('message', ({ data }: MessageEvent<AddressMessage>) => {
  if (data.kind === 'drop') return URL.revokeObjectURL(data.url)
  const answer: AddressAnswer = { id: data.id, url: URL.createObjectURL(data.picture) }
  self.postMessage(answer)
})
