import { prepareZXingModule, purgeZXingModule, type ReaderOptions, readBarcodes } from 'zxing-wasm/reader'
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
const againAfterMs = 3000
let turn = 0

let isReady = false

/** Three hundred kilobytes may take a few attempts where devices are hung. */
async function prepare(): Promise<void> {
  try {
    // By default it would come from a public host.
    await prepareZXingModule({ overrides: { locateFile: () => wasmUrl }, fireImmediately: true })
    isReady = true
    answer({ isReady })
  } catch {
    purgeZXingModule()
    setTimeout(prepare, againAfterMs)
  }
}
void prepare()

addEventListener('message', ({ data }: MessageEvent<QrQuestion>) => {
  read(data).then(
    text => answer({ text }),
    () => answer({ text: undefined }),
  )
})

async function read(question: QrQuestion): Promise<string | undefined> {
  const { widthPx, options } = looks[turn++ % looks.length] ?? { widthPx: 600, options: {} }
  const picture = question instanceof ImageData ? question : pictureOf(question, widthPx)
  if (!isReady || !picture) return undefined
  const [found] = await readBarcodes(picture, { ...always, ...options })
  return found?.isValid ? found.text : undefined
}

function pictureOf(frame: VideoFrame, widthPx: number): ImageData | undefined {
  const scale = Math.min(1, widthPx / frame.displayWidth)
  const [width, height] = [Math.round(frame.displayWidth * scale), Math.round(frame.displayHeight * scale)]
  const context = new OffscreenCanvas(width, height).getContext('2d', { willReadFrequently: true })
  context?.drawImage(frame, 0, 0, width, height)
  // A camera lends a few frames and waits for them.
  frame.close()
  return context?.getImageData(0, 0, width, height)
}
