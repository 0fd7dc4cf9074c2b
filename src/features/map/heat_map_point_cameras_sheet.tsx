import { ChevronLeft, Images } from 'lucide-react'
import { useState } from 'react'
import { AnalyticsUseCase } from '../../diagnostics/analytics_use_case'
import type { DialogProps } from '../../kernel/feedback'
import { useBackHandler, useDependency } from '../../kernel/page_context'
import { countCameraPhotosOnHeatMap } from '../../map_sdk/drawing/heat_map_factory'
import { getTagLabelAndColors } from '../../models/gallery/recognized_animals_and_boxes'
import text from '../../theme/text.module.css'
import { addThousandsSeparators } from '../../utils/text'
import { useDialogAccessibleName } from '../../widgets/frames/dialog_accessible_name'
import { Tracker } from '../../widgets/icons/assets/tracker'
import { Button, IconButton } from '../../widgets/touch/button'
import type { HeatMapDataModel } from './heat_map_data'
import styles from './heat_map_point_cameras_sheet.module.css'
import { mapTexts as texts } from './map_texts'

interface HeatMapSheetArgument {
  /** The cameras to list, starting with the one that has the most photos. */
  readonly cameras: readonly HeatMapDataModel[]
  /** Moves the map to the given cameras. Called when the user chooses one of them or returns to the list of all. */
  readonly onShown: (cameras: readonly HeatMapDataModel[]) => void
}

/** The user's choice in the sheet: which page to open, and for which cameras. */
interface HeatMapChoice {
  readonly to: 'photos' | 'tracker'
  readonly cameras: readonly HeatMapDataModel[]
}

/** Lists the cameras at a tapped point of the heat map, with buttons to their photos and to charts of photo counts. */
export default function HeatMapPointCamerasSheet({
  argument: { cameras, onShown },
  close,
}: DialogProps<HeatMapSheetArgument, HeatMapChoice>) {
  const [shown, setShown] = useState(cameras)
  const analytics = useDependency(AnalyticsUseCase)
  useDialogAccessibleName(texts.heatMap)
  const show = (chosen: readonly HeatMapDataModel[]) => {
    setShown(chosen)
    onShown(chosen)
  }
  const choose = (camera: HeatMapDataModel) => {
    analytics.track('Heat Map_Camera Group_Detail_Camera Name', { 'Camera Model': camera.modelName })
    show([camera])
  }
  const hasBack = shown.length < cameras.length
  const backToAll = () => show(cameras)
  useBackHandler(hasBack, backToAll)
  return (
    <>
      {hasBack && (
        <Button icon={ChevronLeft} className={styles.back ?? ''} onClick={backToAll}>
          {texts.backToCameras}
        </Button>
      )}
      {shown.length > 1 && (
        <header className={styles.header}>
          <h2 className={text.titleLarge}>{texts.camerasHere(shown.length)}</h2>
          <p className={text.bodyMedium}>{texts.detections(addThousandsSeparators(shown.reduce(addPhotos, 0)))}</p>
        </header>
      )}
      <ul className={styles.cameras}>
        {shown.map(camera => (
          <li key={camera.id} className={styles.camera}>
            {shown.length > 1 ? (
              <button type="button" className={styles.about} onClick={() => choose(camera)}>
                <CameraInfo camera={camera} />
              </button>
            ) : (
              <div className={styles.about}>
                <CameraInfo camera={camera} />
              </div>
            )}
            <IconButton
              icon={Tracker}
              aria-label={texts.openTracker(camera.name)}
              onClick={() => close({ to: 'tracker', cameras: [camera] })}
            />
            <IconButton
              icon={Images}
              aria-label={texts.openPhotos(camera.name)}
              onClick={() => close({ to: 'photos', cameras: [camera] })}
            />
          </li>
        ))}
      </ul>
      {shown.length > 1 && (
        <Button icon={Tracker} className={styles.all ?? ''} onClick={() => close({ to: 'tracker', cameras: shown })}>
          {texts.trackAll}
        </Button>
      )}
    </>
  )
}

const addPhotos = (sum: number, camera: HeatMapDataModel) => sum + countCameraPhotosOnHeatMap(camera)

function CameraInfo({ camera }: { readonly camera: HeatMapDataModel }) {
  const tags = camera.tags.map(
    ({ value, count }) => `${getTagLabelAndColors(value).label} ${addThousandsSeparators(count)}`,
  )
  return (
    <>
      <span className={text.titleMedium}>{camera.name}</span>
      <span className={text.bodyMedium}>
        {texts.detections(addThousandsSeparators(countCameraPhotosOnHeatMap(camera)))}
      </span>
      {tags.length > 0 && <span className={text.bodyMedium}>{tags.join(' · ')}</span>}
    </>
  )
}
