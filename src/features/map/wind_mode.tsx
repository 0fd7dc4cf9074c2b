import { useEffect } from 'react'
import { useInstance } from '../../kernel/page_context'
import type { MapController } from '../../map_sdk/map_controller'
import { MapWindBloc } from './map_wind_bloc'
import { WindRose } from './wind_rose'
import { WindSheet } from './wind_sheet'

interface WindModeProps {
  readonly map: MapController
  readonly onClose: () => void
}

/** The rose over the middle of the map, which can be moved below it, and the hours at its foot. */
export function WindMode({ map, onClose }: WindModeProps) {
  const bloc = useInstance(MapWindBloc)
  useEffect(() => {
    const following = bloc.follow(map.view.cameraState)
    return () => following.dispose()
  }, [bloc, map])
  return (
    <>
      <WindRose map={map} />
      <WindSheet onClose={onClose} />
    </>
  )
}
