import type { Page } from '@playwright/test'
import { encode } from 'uqr'

/** What the phone's camera sees from now on: a label with a code, in dusk. Before the app opens. */
export async function holdOver(page: Page, text: string): Promise<void> {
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

/** The user doesn't allow the camera, or there is none. */
export const refuseCamera = (page: Page, name: 'NotAllowedError' | 'NotFoundError') =>
  page.addInitScript(error => {
    navigator.mediaDevices.getUserMedia = async () => {
      throw new DOMException('', error)
    }
  }, name)
