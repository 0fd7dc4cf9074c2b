import { ArrowLeft, Info } from 'lucide-react'
import { useState } from 'react'
import { useServerDataUpdates } from '../../../cloud/use_server_data'
import { Feedback } from '../../../kernel/feedback'
import { useDependency } from '../../../kernel/page_context'
import { useObservableValue } from '../../../kernel/state'
import { convertArgbToCssColor } from '../../../models/map_objects/argb_color'
import type { SoilDataModel } from '../../../models/map_objects/map_shape'
import text from '../../../theme/text.module.css'
import { NoticeDialog } from '../../../widgets/frames/confirmation_dialog'
import { SheetTitle } from '../../../widgets/frames/sheet_title'
import { SettingRow } from '../../../widgets/setting_rows/setting_row'
import { LoadableView } from '../../../widgets/states/loadable_view'
import { RowsSkeleton } from '../../../widgets/states/rows_skeleton'
import { Button, IconButton } from '../../../widgets/touch/button'
import { mapShapeTexts as texts } from './map_shape_texts'
import { LabeledValueRow } from './object_sheet'
import styles from './object_sheet.module.css'
import type { MapAreaSoilsBloc } from './soils_bloc'

const shareText = ({ area, percentArea }: SoilDataModel): string =>
  texts.acresWithPercent(area.toFixed(2), percentArea.toFixed(1))

interface SoilsViewProps {
  readonly bloc: MapAreaSoilsBloc
  readonly onBack: () => void
}

/**
 * Lists the types of soil within an area, or shows the details of the selected one. The map shows where each soil is.
 */
export function SoilsView({ bloc, onBack }: SoilsViewProps) {
  const feedback = useDependency(Feedback)
  useServerDataUpdates(bloc.soils)
  const { soils, chosen } = useObservableValue(bloc.state)
  const showDisclaimer = () =>
    feedback.dialog(NoticeDialog, { title: texts.disclaimerTitle, message: texts.disclaimerText })
  return (
    <>
      <header className={styles.title}>
        <IconButton icon={ArrowLeft} aria-label={chosen ? texts.backToSoils : texts.backToArea} onClick={onBack} />
        <div>
          <SheetTitle title={chosen?.muName ?? texts.soils} isName={chosen !== undefined} />
        </div>
        <IconButton icon={Info} aria-label={texts.aboutSoils} onClick={() => void showDisclaimer()} />
      </header>
      {chosen ? (
        <>
          <LabeledValueRow label={texts.area} value={shareText(chosen)} />
          <SoilPropertiesView soil={chosen} />
        </>
      ) : (
        <LoadableView
          value={soils}
          skeleton={<RowsSkeleton />}
          failed={texts.soilsFailed}
          onRetry={() => void bloc.soils.reload()}
        >
          {({ soils }) =>
            soils.length === 0 ? (
              <p className={text.bodyLarge}>{texts.noSoils}</p>
            ) : (
              <div className={styles.bleed}>
                {soils.map(soil => (
                  <SettingRow
                    key={soil.orderNumber}
                    name={soil.muName}
                    hint={shareText(soil)}
                    lead={<ColorSwatch color={soil.color} />}
                    onOpen={() => bloc.choose(soil)}
                  />
                ))}
              </div>
            )
          }
        </LoadableView>
      )}
    </>
  )
}

/** Button that saves the selected soil as a new area on the map. */
export function SaveSoilAreaButton({ bloc }: { readonly bloc: MapAreaSoilsBloc }) {
  const feedback = useDependency(Feedback)
  const chosen = useObservableValue(bloc.state, state => state.chosen)
  const [isSaving, setSaving] = useState(false)
  if (!chosen) return null
  const save = async () => {
    feedback.clearMessage()
    setSaving(true)
    try {
      await bloc.save(chosen)
      if (bloc.state.value.chosen === chosen) bloc.choose(undefined)
      feedback.showMessage(texts.soilSaved, { type: 'successful' })
    } catch (error) {
      feedback.showFailure(error, texts.notSaved.area)
    } finally {
      setSaving(false)
    }
  }
  return (
    <Button look="filled" isWorking={isSaving} onClick={() => void save()}>
      {texts.saveSoil}
    </Button>
  )
}

interface ColorSwatchProps {
  readonly color: string
  readonly kind?: 'line' | 'area'
}

export const ColorSwatch = ({ color, kind = 'area' }: ColorSwatchProps) => (
  <span
    className={styles.swatch}
    data-kind={kind}
    style={{ '--color': convertArgbToCssColor(color) }}
    aria-hidden="true"
  />
)

interface SoilPropertiesViewProps {
  readonly soil: SoilDataModel
  /** Whether to also show the name of the soil. Needed for saved areas, which the user may have renamed. */
  readonly isNamed?: boolean
}

/** The properties of a soil. */
export function SoilPropertiesView({ soil, isNamed = false }: SoilPropertiesViewProps) {
  const water = Number(soil.availableWaterStorage)
  const values = {
    soilDescription: isNamed ? soil.muName : '',
    drainageClassDom: soil.drainageClassDominantCondition,
    floodingFreq: soil.floodingFrequency,
    availableWaterStorage: soil.availableWaterStorage && Number.isFinite(water) ? water.toFixed(2) : '',
    bedrock: soil.bedrockDepth,
    waterTableDepthAprJun: soil.waterTableDepthAprJun,
    hydricClass: soil.hydricClassification,
    waterTableDepthAnn: soil.waterTableDepth,
    farmland: soil.farmlandClass,
    soilOrder: soil.soilOrder,
    drainageClassWet: soil.drainageClassWettestComponent,
  }
  return Object.entries(values).map(([key, value]) => (
    <LabeledValueRow key={key} label={texts.soil[key as keyof typeof values]} value={value} />
  ))
}
