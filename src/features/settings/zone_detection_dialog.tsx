import { useEffect, useState } from 'react'
import { allDetectionZoneCellNumbers } from '../../domain/devices/settings/settings_validation'
import type { DialogProps } from '../../kernel/feedback'
import { MockableImageWidget } from '../../media/mockable_image_widget'
import text from '../../theme/text.module.css'
import { EditorDialog } from '../../widgets/frames/editor_dialog'
import type { SettingEditorExtraPanel } from '../../widgets/setting_rows/editable_setting_row'
import { Button } from '../../widgets/touch/button'
import { settingsTexts as texts } from './settings_texts'
import styles from './zones.module.css'

/**
 * For each direction in which the camera detects motion: the numbers of the cells that are turned on. The cells
 * divide the photo into 16 parts. Cell 1 is at the top left, cell 16 at the bottom right.
 */
export type EnabledDetectionCellsByZone = readonly (readonly number[])[]

interface ZoneDetection {
  readonly value: EnabledDetectionCellsByZone
  readonly pictures: Promise<readonly string[]>
  readonly panel: SettingEditorExtraPanel<EnabledDetectionCellsByZone> | undefined
  /** Called when the user resets the detection areas for one of the camera's directions, which turns them all on. */
  readonly onReset: (zone: number) => void
}

const columns = 4
const priority = { group: 'mediaDetails', order: 0 } as const

/**
 * Lets the user choose the parts of the photo in which the camera looks for animals. Shows the latest photo of each
 * direction.
 */
export function ZoneDetectionDialog({ argument, close }: DialogProps<ZoneDetection, EnabledDetectionCellsByZone>) {
  const { value, pictures: loadingPictures, panel, onReset } = argument
  const [zones, setZones] = useState(value)
  const [shown, setShown] = useState(0)
  const [isLastCell, setIsLastCell] = useState(false)
  const [pictures, setPictures] = useState<readonly string[]>([])
  useEffect(() => void loadingPictures.then(setPictures), [loadingPictures])
  const cells = zones[shown] ?? []

  const set = (changed: readonly number[]) => {
    setIsLastCell(changed.length === 0)
    if (changed.length > 0) setZones(zones.with(shown, changed))
  }
  const toggle = (cell: number) =>
    set(cells.includes(cell) ? cells.filter(each => each !== cell) : [...cells, cell].toSorted((a, b) => a - b))
  const reset = () => {
    set(allDetectionZoneCellNumbers)
    onReset(shown)
  }
  const show = (zone: number) => {
    setIsLastCell(false)
    setShown(zone)
  }
  return (
    <EditorDialog title={texts.detectionZones} onCancel={() => close()} onSave={() => close(zones)}>
      {texts.zoneDetectionHint}
      <div className={styles.picture}>
        <Picture source={pictures[shown]} />
        <div className={styles.cells}>
          {allDetectionZoneCellNumbers.map(cell => (
            <button
              key={cell}
              type="button"
              aria-pressed={cells.includes(cell)}
              aria-label={texts.cell(Math.ceil(cell / columns), ((cell - 1) % columns) + 1)}
              onClick={() => toggle(cell)}
            />
          ))}
        </div>
      </div>
      <div className={`${styles.foot} ${text.bodyMedium}`}>
        <span className={isLastCell ? styles.warning : undefined} role="status">
          {isLastCell ? texts.lastCell : texts.cells(cells.length)}
        </span>
        <Button disabled={cells.length === allDetectionZoneCellNumbers.length} onClick={reset}>
          {texts.watchAll}
        </Button>
      </div>
      {zones.length > 1 && (
        <div className={styles.tiles}>
          {zones.map((each, zone) => (
            <button
              // biome-ignore lint/suspicious/noArrayIndexKey: directions are identified by their index
              key={zone}
              type="button"
              className={text.bodySmall}
              aria-pressed={zone === shown}
              aria-label={`${texts.zone(zone + 1)}, ${texts.cells(each.length)}`}
              onClick={() => show(zone)}
            >
              <span className={styles.thumb}>
                <Picture source={pictures[zone]} />
              </span>
              {zone + 1}
            </button>
          ))}
        </div>
      )}
      {panel?.view(zones)}
    </EditorDialog>
  )
}

/**
 * The latest photo. If there is none, this stays empty, and the user can still choose where the camera looks for
 * animals.
 */
function Picture({ source }: { readonly source: string | undefined }) {
  return (
    <span>
      {source && <MockableImageWidget key={source} source={source} alt="" priority={priority} failed={<span />} />}
    </span>
  )
}
