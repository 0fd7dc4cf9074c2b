import { Images } from 'lucide-react'
import type { DialogProps } from '../../kernel/feedback'
import { totalOf } from '../../map_sdk/factories/heat_map_factory'
import { tagLook } from '../../models/gallery/animal_tag'
import text from '../../theme/text.module.css'
import { groupThousands } from '../../utils/text'
import { useDialogName } from '../../widgets/frames/dialog_name'
import { IconButton } from '../../widgets/touch/button'
import type { HeatMapDataModel } from './heat_map_data'
import styles from './heat_map_sheet.module.css'
import { mapTexts as texts } from './map_texts'

/** The cameras of a tapped point, the busiest first. Gives the one whose photos the user wants to see. */
export default function HeatMapSheet({
  argument: cameras,
  close,
}: DialogProps<readonly HeatMapDataModel[], HeatMapDataModel>) {
  useDialogName(texts.heatMap)
  return (
    <ul className={styles.cameras}>
      {cameras
        .toSorted((one, other) => totalOf(other) - totalOf(one))
        .map(camera => (
          <li key={camera.id} className={styles.camera}>
            <div>
              <h2 className={text.titleMedium}>{camera.name}</h2>
              <p className={text.bodyMedium}>{texts.detections(groupThousands(totalOf(camera)))}</p>
              {camera.tags.length > 0 && (
                <p className={text.bodyMedium}>
                  {camera.tags
                    .map(({ value, count }) => `${tagLook(value).label} ${groupThousands(count)}`)
                    .join(' · ')}
                </p>
              )}
            </div>
            <IconButton icon={Images} aria-label={texts.openPhotos(camera.name)} onClick={() => close(camera)} />
          </li>
        ))}
    </ul>
  )
}
