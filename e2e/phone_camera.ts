import type { Page } from '@playwright/test'
import { encode } from 'uqr'

/** Makes the phone's camera show labels with QR codes side by side, at dusk. Call this before the app opens. */
export async function showCode(page: Page, ...texts: readonly string[]): Promise<void> {
  const matrices = texts.map(text => encode(text).data)
  await page.addInitScript(codes => {
    navigator.mediaDevices.getUserMedia = async () => {
      const canvas = Object.assign(document.createElement('canvas'), { width: 1280, height: 720 })
      const context = canvas.getContext('2d') as CanvasRenderingContext2D
      const draw = () => {
        const module = 11
        context.fillStyle = '#222'
        context.fillRect(0, 0, 1280, 720)
        codes.forEach((code, index) => {
          const left = 640 + (index - codes.length / 2) * 400
          context.fillStyle = '#777'
          context.fillRect(left, 160, 400, 400)
          context.fillStyle = '#333'
          code.forEach((row, y) => {
            row.forEach((isDark, x) => {
              if (isDark) context.fillRect(left + 40 + x * module, 200 + y * module, module, module)
            })
          })
        })
      }
      draw()
      setInterval(draw, 100)
      return canvas.captureStream(15)
    }
  }, matrices)
}

/** Simulates that the user denies access to the camera, or that there is none. */
export const refuseCamera = (page: Page, name: 'NotAllowedError' | 'NotFoundError') =>
  page.addInitScript(error => {
    navigator.mediaDevices.getUserMedia = async () => {
      throw new DOMException('', error)
    }
  }, name)
