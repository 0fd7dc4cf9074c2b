import { X } from 'lucide-react'
import { type ReactNode, useState } from 'react'
import type { BuckScoreResultModel } from '../../../cloud/api_calls/buck_scoring'
import { commonTexts } from '../../../kernel/common_texts'
import { type DialogProps, Feedback } from '../../../kernel/feedback'
import { useDependency } from '../../../kernel/page_context'
import { useObservableValue } from '../../../kernel/state'
import { getTestIdAttributes } from '../../../kernel/test_attributes'
import type { GalleryItemModel } from '../../../models/gallery/gallery_item_model'
import text from '../../../theme/text.module.css'
import { DraggableSheetHeader } from '../../../widgets/frames/draggable_sheet_header'
import { FlexibleBottomSheet } from '../../../widgets/frames/flexible_bottom_sheet'
import { Menu, MenuItem } from '../../../widgets/frames/menu'
import { SheetTitle } from '../../../widgets/frames/sheet_title'
import { BuckScoreLoading, VerticalDots } from '../../../widgets/icons/assets/media_details'
import { Icon } from '../../../widgets/icons/icon'
import { Button, IconButton } from '../../../widgets/touch/button'
import styles from './buck_score.module.css'
import { confidencePercent, getBuckScoreConfidenceColor, splitIntoEighths } from './buck_score_rules'
import { buckScoreTexts as texts } from './buck_score_texts'
import type { BuckScoringBloc } from './buck_scoring_bloc'

interface Scored {
  readonly item: GalleryItemModel
  readonly bloc: BuckScoringBloc
}

/** Sheet with the details of a photo's buck score, which rates the antlers of the deer. */
export function BuckScoreSheet({ argument, close }: DialogProps<Scored>) {
  return (
    <FlexibleBottomSheet
      label={texts.title}
      header={isFullScreen => <DraggableSheetHeader isFullScreen={isFullScreen} />}
      pages={[{ initialSize: 1, content: () => <Score {...argument} /> }]}
      onClosed={close}
    />
  )
}

function Score({ item, bloc }: Scored) {
  const feedback = useDependency(Feedback)
  const state = useObservableValue(bloc.states).get(item.imageGuid)
  const [isBannerClosed, setIsBannerClosed] = useState(false)
  const result = state?.response?.result
  const isScoring = state?.phase === 'scoring'
  const canUpdate = bloc.canUpdate(item, state) && !isScoring
  const recalculate = () => void feedback.runIfConnected(() => void bloc.score(item, { isAnew: true }))
  return (
    <div className={styles.score} {...getTestIdAttributes('mediaDetails_buck_score_sheet')}>
      <div className={styles.head}>
        <SheetTitle title={texts.title} />
        <Confidence value={result?.confidence} />
        {canUpdate && isBannerClosed && (
          <Menu button={<IconButton icon={VerticalDots} aria-label={texts.menu} />}>
            <MenuItem label={texts.recalculateScore} onChoose={recalculate} />
          </Menu>
        )}
      </div>
      {canUpdate && !isBannerClosed && (
        <div className={`${styles.banner} ${text.bodyMedium}`}>
          <span>{texts.recalcBannerText}</span>
          <Button look="outlined" onClick={recalculate}>
            {texts.recalculate}
          </Button>
          <IconButton icon={X} aria-label={commonTexts.actionClose} onClick={() => setIsBannerClosed(true)} />
        </div>
      )}
      <Cards result={result} />
      <p className={`${styles.footnote} ${text.bodyMedium}`}>{texts.sheetFooter}</p>
      {isScoring && (
        <div className={`${styles.over} ${text.bodyLarge}`} role="status">
          <Icon of={BuckScoreLoading} size={20} className={styles.turning} />
          {texts.recalculating}
        </div>
      )}
    </div>
  )
}

function Confidence({ value }: { readonly value: number | undefined }) {
  const percent = confidencePercent(value)
  return (
    <span
      className={`${styles.confidence} ${text.labelLarge}`}
      // The color at half opacity.
      style={{ background: `${getBuckScoreConfidenceColor(percent)}80` }}
    >
      {texts.confident(percent)}
    </span>
  )
}

function Cards({ result }: { readonly result: BuckScoreResultModel | undefined }) {
  const { g_points_left, g_points_right, mass_left, mass_right } = result ?? {}
  return (
    <div className={styles.cards}>
      <Card label={texts.grossScore} isWide>
        <div className={styles.gross}>
          <span className={styles.large}>
            <Eighths inches={result?.gross_estimate} />
          </span>
          {result?.score_class && <span className={text.titleMedium}>{result.score_class}</span>}
        </div>
        <span className={text.bodyMedium}>
          {texts.netLabel} <Eighths inches={result?.net_estimate} />
        </span>
      </Card>
      <Card label={texts.insideSpread}>
        <Eighths inches={result?.inside_spread} />
      </Card>
      <Card label={texts.estAge}>
        {(result?.age_estimate ?? 0).toFixed(1)} {texts.yearsUnit}
      </Card>
      <Card label={texts.mainBeamLeft}>
        <Eighths inches={result?.main_beam_left} />
      </Card>
      <Card label={texts.mainBeamRight}>
        <Eighths inches={result?.main_beam_right} />
      </Card>
      <Measurements label={texts.gPoints} prefix="g" left={g_points_left} right={g_points_right} />
      <Measurements label={texts.massCircumferences} prefix="h" left={mass_left} right={mass_right} />
    </div>
  )
}

interface CardProps {
  readonly label: string
  readonly isWide?: boolean
  readonly children: ReactNode
}

function Card({ label, isWide = false, children }: CardProps) {
  return (
    <section className={`${styles.card} ${text.titleMedium}`} data-wide={isWide}>
      <h3 className={text.labelMedium}>{label}</h3>
      {children}
    </section>
  )
}

type Lengths = Readonly<Record<string, number | undefined>> | undefined

interface MeasurementsProps {
  readonly label: string
  readonly prefix: 'g' | 'h'
  readonly left: Lengths
  readonly right: Lengths
}

/** Shows four measurements for each antler, numbered from the skull to the tip. */
function Measurements({ label, prefix, left, right }: MeasurementsProps) {
  const sides = [
    { side: texts.left, lengths: left },
    { side: texts.right, lengths: right },
  ]
  return (
    <section className={`${styles.card} ${styles.measurements} ${text.bodyMedium}`} data-wide="true">
      <h3 className={text.labelMedium}>{label}</h3>
      {sides.map(({ side, lengths }) => (
        <div key={side}>
          <h4 className={text.bodyMedium}>{side}</h4>
          <dl>
            {[1, 2, 3, 4].map(number => (
              <div key={number}>
                <dt>{`${prefix.toUpperCase()}${number}`}</dt>
                <dd>
                  <Eighths inches={lengths?.[`${prefix}${number}`]} />
                </dd>
              </div>
            ))}
          </dl>
        </div>
      ))}
    </section>
  )
}

function Eighths({ inches }: { readonly inches: number | undefined }) {
  const { whole, eighths } = splitIntoEighths(inches)
  return (
    <span className={styles.inches}>
      {whole}
      {eighths > 0 && (
        <>
          {' '}
          <sup>{eighths}</sup>/<sub>8</sub>
        </>
      )}
    </span>
  )
}
