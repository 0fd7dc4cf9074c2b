import { reportError } from '../../kernel/error_reporting'
import { loadMapStyleDocument } from '../engine/base_style'
import { TileOverlayFactory } from './tile_overlay_factory'
import { createOverlayFromMapStyle } from './vector_overlay'

/**
 * An overlay with a fixed URL, such as lidar or contour lines. The URL either leads to a map style, or is a template
 * for the URLs of the tiles.
 */
export class CommonOverlaysFactory extends TileOverlayFactory {
  #loading = new AbortController()

  setShown(isShown: boolean): void {
    this.#loading.abort()
    const { url, name = 'common_overlay' } = this.feature
    if (!isShown || !url) this.hide()
    else if (/\{(z|TileMatrix)\}/.test(url)) this.showTiles(name, url)
    else void this.#showStyle(name, url)
  }

  async #showStyle(name: string, url: string): Promise<void> {
    this.#loading = new AbortController()
    const { signal } = this.#loading
    const { visible_layers, hidden_layers, order = 1 } = this.feature.properties ?? {}
    try {
      const document = await loadMapStyleDocument(url, this.view.services, signal)
      const parts = createOverlayFromMapStyle(name, document, { visible_layers, hidden_layers })
      if (!signal.aborted) this.show(name, { level: 'vector overlay', order, ...parts })
    } catch (error) {
      if (!signal.aborted) reportError(`map overlay ${name}`, error)
    }
  }

  override dispose(): void {
    this.#loading.abort()
    super.dispose()
  }
}
