import {
  prepareZXingModule,
  purgeZXingModule,
  type ReaderOptions,
  type ReadResult,
  readBarcodes,
} from 'zxing-wasm/reader'
import wasmUrl from 'zxing-wasm/reader/zxing_reader.wasm?url'

export type QrReaderRequest = VideoFrame | ImageData
/**
 * A message from the worker: `isReady` once the decoder is loaded, then one response to each request, with the texts of
 * the codes. The one in the middle of the picture comes first, since the user is pointing at it.
 */
export type QrReaderResponse = { readonly isReady: true } | { readonly texts: readonly string[] }

/**
 * Settings for the decoder. They alternate from frame to frame, because in twilight or glare, some settings find a code
 * that others miss.
 */
const attempts: readonly { readonly widthPx: number; readonly options: ReaderOptions }[] = [
  { widthPx: 600, options: {} },
  { widthPx: 720, options: { tryDenoise: true } },
]
/** Boxes and manuals have several codes, and the device's own isn't always found first. */
const commonOptions: ReaderOptions = { formats: ['QRCode'], tryRotate: false, maxNumberOfSymbols: 4 }

const respond = (message: QrReaderResponse) => postMessage(message)
const retryAfterMs = 3000
let frameCount = 0

let isReady = false

/** Loads the decoder. It has 300 kB, which may take a few attempts with a bad connection. */
async function prepare(): Promise<void> {
  try {
    // Load the WebAssembly file from the app's own files. By default, the decoder would load it from a public server.
    await prepareZXingModule({ overrides: { locateFile: () => wasmUrl }, fireImmediately: true })
    isReady = true
    respond({ isReady })
  } catch {
    purgeZXingModule()
    setTimeout(prepare, retryAfterMs)
  }
}
void prepare()

addEventListener('message', ({ data }: MessageEvent<QrReaderRequest>) => {
  read(data).then(
    texts => respond({ texts }),
    () => respond({ texts: [] }),
  )
})

async function read(request: QrReaderRequest): Promise<readonly string[]> {
  const { widthPx, options } = attempts[frameCount++ % attempts.length] ?? { widthPx: 600, options: {} }
  const image = request instanceof ImageData ? request : toImage(request, widthPx)
  if (!isReady || !image) return []
  const found = await readBarcodes(image, { ...commonOptions, ...options })
  const getDistanceFromCenter = ({ position: { topLeft, bottomRight } }: ReadResult) =>
    Math.hypot(topLeft.x + bottomRight.x - image.width, topLeft.y + bottomRight.y - image.height)
  return found
    .filter(({ isValid }) => isValid)
    .sort((one, other) => getDistanceFromCenter(one) - getDistanceFromCenter(other))
    .map(({ text }) => text)
}

function toImage(frame: VideoFrame, widthPx: number): ImageData | undefined {
  const scale = Math.min(1, widthPx / frame.displayWidth)
  const [width, height] = [Math.round(frame.displayWidth * scale), Math.round(frame.displayHeight * scale)]
  const context = new OffscreenCanvas(width, height).getContext('2d', { willReadFrequently: true })
  context?.drawImage(frame, 0, 0, width, height)
  // Release the frame. The camera only provides a few frames at a time, and stops until they are closed.
  frame.close()
  return context?.getImageData(0, 0, width, height)
}
