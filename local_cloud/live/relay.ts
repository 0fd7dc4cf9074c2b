import { createSocket, type Socket } from 'node:dgram'

interface Address {
  readonly address: string
  readonly port: number
}

/** Relays all packets between a camera and one viewer, so that tests can interrupt the connection. */
export class Relay {
  isCut = false
  readonly #sockets: Socket[] = []

  /** Opens a port that forwards the viewer's packets to the camera. Returns the port's number. */
  async openPortFor(camera: Address): Promise<number> {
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
