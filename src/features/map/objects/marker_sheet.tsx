import { Copy, Share2 } from 'lucide-react'
import { useServerData } from '../../../cloud/use_server_data'
import { AnalyticsUseCase } from '../../../diagnostics/analytics_use_case'
import { Feedback } from '../../../kernel/feedback'
import { useDependency, useRouter } from '../../../kernel/page_context'
import { convertArgbToCssColor } from '../../../models/map_objects/argb_color'
import { getMarkerCoordinates, type MarkerModel } from '../../../models/map_objects/marker_model'
import { markerTypeColors, parseMarkerKind } from '../../../models/map_objects/marker_types'
import text from '../../../theme/text.module.css'
import { formatMapObjectDateTime } from '../../../utils/date_formats'
import { Button, IconButton } from '../../../widgets/touch/button'
import { openExternalLink } from '../../../widgets/touch/open_external_link'
import { MapObjectEditorBloc, type MapObjectEditorState } from './map_object_editor_bloc'
import { createMarkerPhotoFromServerImage, getTimeWithoutSeconds, getVisibleMarkerFormFields } from './marker_draft'
import { trackMarkerAnalyticsEvent } from './marker_events'
import { MarkerPhotoList } from './marker_photo_list'
import { markerPhotosRoute } from './marker_photos_route'
import { MarkerWeather } from './marker_weather'
import { MoreMarkerDetailsSection } from './more_marker_details_section'
import { LabeledValueRow, MapObjectLoadErrorMessage, MapObjectSheetFrame, MapObjectSheetTitle } from './object_sheet'
import styles from './object_sheet.module.css'
import { getMarkerDateFieldLabel, getMarkerKindName, mapObjectTexts as texts } from './objects_texts'
import { formatCoordinates, useCopyCoordinates } from './use_copy_coordinates'
import { useSaveSharedMapObjectCopy } from './use_save_shared_map_object_copy'
import { useShareMapObject } from './use_share_map_object'
import { WeatherStationMarkerDetails } from './weather_station_marker_details'

type OpenMarker = Extract<MapObjectEditorState, { kind: 'marker' }>

export const getDrivingDirectionsUrl = ({ lat, lon }: { readonly lat: number; readonly lon: number }): string =>
  `https://www.google.com/maps/dir/?api=1&destination=${lat},${lon}&travelmode=driving`

/** Shows the details of a marker, with buttons to edit it, share it and get directions. */
export function MarkerSheet({ opened }: { readonly opened: OpenMarker }) {
  const { object, shared } = opened
  const details = useServerData(opened.details)
  const marker = details.data ?? object
  const editor = useDependency(MapObjectEditorBloc)
  const analytics = useDependency(AnalyticsUseCase)
  const router = useRouter()
  const copy = useCopyCoordinates()
  const share = useShareMapObject()
  const feedback = useDependency(Feedback)
  const saveCopy = useSaveSharedMapObjectCopy()
  const { type, subtype } = parseMarkerKind(marker.category)
  const { advancedInfo: info } = marker
  const fields = getVisibleMarkerFormFields({ type, subtype })
  const observedAt = getTimeWithoutSeconds(info?.observedDate)
  const track = (event: string) => trackMarkerAnalyticsEvent(analytics, event, marker)
  const photos = (info?.imageInfo ?? []).map(createMarkerPhotoFromServerImage).filter(({ url }) => url !== '')
  // Shows only the values that this kind of marker can have. For example, a harvest that was changed into a sighting
  // still has measurements, but they aren't shown.
  const measurements = fields.hasQuantity ? info?.quantity : fields.hasMeasurements ? measurementsOf(marker) : undefined
  const { weaponUsed = 'none' } = info ?? {}
  const weapon = fields.hasWeapon && weaponUsed !== 'none' ? texts.weapons[weaponUsed] : undefined
  const hasDetails = details.data !== undefined
  // Whether to show the section with measurements, weapon and weather. The weather is only known once the details are
  // loaded. Until then, the section is shown if this kind of marker can have weather.
  const hasMore = hasDetails ? Boolean(measurements || weapon || marker.weatherInfo) : fields.hasWeather

  const edit = () => {
    track('Map Marker_View_Edit')
    if (shared) void saveCopy({ ownerId: shared.ownerId, marker }, shared.isDuplicate)
    else editor.editMarker(marker)
  }
  const addPhotos = (files: readonly File[]) => {
    track('Map Marker_View_Edit')
    editor.editMarker(marker, files)
  }
  const openPhoto = async (index: number) => {
    track('Map Marker_View_Photos')
    track('Map Marker_View_Photos_Full View')
    await router.push(markerPhotosRoute, { images: photos.flatMap(({ image }) => image ?? []), index })
    track('Map Marker_View_Photos_Full View_Back')
  }
  return (
    <MapObjectSheetFrame
      label={marker.name}
      onClose={() => editor.close()}
      footer={
        <>
          <Button look="filled" disabled={!hasDetails} onClick={edit}>
            {shared ? texts.save : texts.edit}
          </Button>
          <Button
            onClick={() => {
              track('Map Marker_View_Directions')
              void openExternalLink(feedback, getDrivingDirectionsUrl(getMarkerCoordinates(marker)))
            }}
          >
            {texts.directions}
          </Button>
        </>
      }
    >
      {isFullScreen => (
        <>
          <MapObjectSheetTitle
            title={marker.name}
            isName
            kind={
              <span style={{ color: convertArgbToCssColor(markerTypeColors[type]) }}>
                {[texts.types[type], getMarkerKindName(subtype)].join(' · ')}
              </span>
            }
          >
            {!shared && (
              <IconButton
                icon={Share2}
                aria-label={texts.share}
                onClick={() => {
                  track('Map Marker_View_Share')
                  void share(marker.markerId, marker.name)
                }}
              />
            )}
          </MapObjectSheetTitle>
          <MapObjectLoadErrorMessage details={details} />
          <LabeledValueRow label={texts.coordinates} value={formatCoordinates(getMarkerCoordinates(marker))}>
            <IconButton
              icon={Copy}
              aria-label={texts.copyCoordinates}
              onClick={() => {
                track('Map Marker_View_Copy Coordinates')
                void copy(getMarkerCoordinates(marker))
              }}
            />
          </LabeledValueRow>
          <LabeledValueRow label={type === 'stands' ? texts.notes : texts.story} value={info?.story} />
          {type !== 'weather' && observedAt && (
            <LabeledValueRow
              label={getMarkerDateFieldLabel(type)}
              value={formatMapObjectDateTime(Temporal.PlainDateTime.from(observedAt))}
            />
          )}
          {fields.hasPhotos && hasDetails && (photos.length > 0 || !shared) && (
            <section className={styles.section}>
              <h3 className={text.titleMedium}>{texts.photos(photos.length)}</h3>
              <MarkerPhotoList
                photos={photos}
                onOpen={index => void openPhoto(index)}
                onAdd={shared ? undefined : addPhotos}
              />
            </section>
          )}
          {fields.hasPhotos && hasMore && (
            <MoreMarkerDetailsSection
              isFullScreen={isFullScreen}
              isDisabled={!hasDetails}
              onOpen={() => track('Map Marker_View_Advance')}
            >
              <LabeledValueRow label={fields.hasQuantity ? texts.quantity : texts.measurements} value={measurements} />
              <LabeledValueRow label={texts.weapon} value={weapon} />
              {marker.weatherInfo && <MarkerWeather weather={marker.weatherInfo} observedAt={observedAt} />}
            </MoreMarkerDetailsSection>
          )}
          {type === 'weather' && <WeatherStationMarkerDetails marker={marker} isShared={shared !== undefined} />}
        </>
      )}
    </MapObjectSheetFrame>
  )
}

function measurementsOf({ advancedInfo: info }: MarkerModel): string {
  const age = info?.estimatedAge === undefined ? [] : [texts.ageOf(info.estimatedAge)]
  const weight = info?.weight === undefined ? [] : [texts.weightOf(info.weight)]
  return [...age, ...weight].join(', ')
}
