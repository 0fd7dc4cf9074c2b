import { prepareZXingModule, type ReaderOptions, readBarcodes } from 'zxing-wasm/reader'
import wasmUrl from 'zxing-wasm/reader/zxing_reader.wasm?url'

export type QrQuestion = VideoFrame | ImageData
/** `isReady` once, and then an answer to each question. */
export type QrAnswer = { readonly isReady: true } | { readonly text: string | undefined }

/** They take turns: what one doesn't find in dusk or in glare, the next one may. */
const looks: readonly { readonly widthPx: number; readonly options: ReaderOptions }[] = [
  { widthPx: 600, options: {} },
  { widthPx: 720, options: { tryDenoise: true } },
]
const always: ReaderOptions = { formats: ['QRCode'], tryRotate: false, tryInvert: false, maxNumberOfSymbols: 1 }

const answer = (message: QrAnswer) => postMessage(message)
let turn = 0

// By default it would come from a public host.
const module = prepareZXingModule({ overrides: { locateFile: () => wasmUrl }, fireImmediately: true })
void module.then(() => answer({ isReady: true }))

addEventListener('message', async ({ data }: MessageEvent<QrQuestion>) => {
  const { widthPx, options } = looks[turn++ % looks.length] ?? { widthPx: 600, options: {} }
  const picture = data instanceof ImageData ? data : pictureOf(data, widthPx)
  const [found] = picture ? await readBarcodes(picture, { ...always, ...options }) : []
  answer({ text: found?.isValid ? found.text : undefined })
})

function pictureOf(frame: VideoFrame, widthPx: number): ImageData | undefined {
  const scale = Math.min(1, widthPx / frame.displayWidth)
  const [width, height] = [Math.round(frame.displayWidth * scale), Math.round(frame.displayHeight * scale)]
  const context = new OffscreenCanvas(width, height).getContext('2d', { willReadFrequently: true })
  context?.drawImage(frame, 0, 0, width, height)
  // A camera lends a few frames and waits for them.
  frame.close()
  return context?.getImageData(0, 0, width, height)
}
