import { draw } from './draw'

/** Stands where an icon or a picture is still to be drawn, so that everybody sees it. */
export const NotDrawnYet = draw(
  'not-drawn-yet',
  'M3 7V5a2 2 0 0 1 2-2h2M17 3h2a2 2 0 0 1 2 2v2M21 17v2a2 2 0 0 1-2 2h-2M7 21H5a2 2 0 0 1-2-2v-2M9.5 9.5a2.5 2.5 0 1 1 3.5 2.3c-.7.3-1 .8-1 1.7M12 17h.01',
)
