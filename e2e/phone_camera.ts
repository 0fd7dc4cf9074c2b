import type { Page } from '@playwright/test'
import { encode } from 'uqr'

/** Makes the phone's camera show a label with a QR code, at dusk. Call this before the app opens. */
export async function showCode(page: Page, text: string): Promise<void> {
  await page.addInitScript(code => {
    navigator.mediaDevices.getUserMedia = async () => {
      const canvas = Object.assign(document.createElement('canvas'), { width: 1280, height: 720 })
      const context = canvas.getContext('2d') as CanvasRenderingContext2D
      const draw = () => {
        const module = 11
        context.fillStyle = '#222'
        context.fillRect(0, 0, 1280, 720)
        context.fillStyle = '#777'
        context.fillRect(440, 160, 400, 400)
        context.fillStyle = '#333'
        code.forEach((row, y) => {
          row.forEach((isDark, x) => {
            if (isDark) context.fillRect(480 + x * module, 200 + y * module, module, module)
          })
        })
      }
      draw()
      setInterval(draw, 100)
      return canvas.captureStream(15)
    }
  }, encode(text).data)
}

/** Simulates that the user denies access to the camera, or that there is none. */
export const refuseCamera = (page: Page, name: 'NotAllowedError' | 'NotFoundError') =>
  page.addInitScript(error => {
    navigator.mediaDevices.getUserMedia = async () => {
      throw new DOMException('', error)
    }
  }, name)
