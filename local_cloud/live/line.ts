import { createSocket, type Socket } from 'node:dgram'

interface Address {
  readonly address: string
  readonly port: number
}

/** The way between a camera and one viewer. All that they send each other runs through here, so that it can be cut. */
export class Line {
  isCut = false
  readonly #sockets: Socket[] = []

  /** Opens a door before the camera's own, and tells its port. */
  async openBefore(camera: Address): Promise<number> {
    let viewer: Address | undefined
    const [outside, inside] = [createSocket('udp4'), createSocket('udp4')]
    this.#sockets.push(outside, inside)
    outside.on('message', (packet, from) => {
      viewer = from
      if (!this.isCut) inside.send(packet, camera.port, camera.address)
    })
    inside.on('message', packet => {
      if (viewer && !this.isCut) outside.send(packet, viewer.port, viewer.address)
    })
    await Promise.all([outside, inside].map(socket => new Promise<void>(open => socket.bind(0, () => open()))))
    return outside.address().port
  }

  close(): void {
    for (const socket of this.#sockets.splice(0)) socket.close()
  }
}
