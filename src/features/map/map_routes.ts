import { route } from '../../kernel/route'

/** The tab with the map. Given a device, it opens with that one's card. */
export const mapRoute = route<{ readonly cameraId: string } | undefined>('/home/map', () => import('./map_page'), {
  enter: 'none',
})
