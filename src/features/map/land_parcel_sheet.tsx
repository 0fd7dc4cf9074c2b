import { ArrowLeft, ChevronRight } from 'lucide-react'
import { useState } from 'react'
import { useAsyncData } from '../../cloud/use_async_data'
import { type DialogProps, Feedback } from '../../kernel/feedback'
import { useDependency } from '../../kernel/page_context'
import type { LocationCoordinates } from '../../models/location_coordinates'
import text from '../../theme/text.module.css'
import { addThousandsSeparators } from '../../utils/text'
import { useDialogAccessibleName } from '../../widgets/frames/dialog_accessible_name'
import { Icon } from '../../widgets/icons/icon'
import { LoadableView } from '../../widgets/states/loadable_view'
import { ShaderProgressWidget } from '../../widgets/states/placeholders_and_shimmering_skeletons'
import { IconButton } from '../../widgets/touch/button'
import { openExternalLink } from '../../widgets/touch/open_external_link'
import type { LandParcelDetails } from './land_parcel_details'
import styles from './land_parcel_sheet.module.css'
import { mapTexts as texts } from './map_texts'

interface LandArgument {
  readonly title: string
  /** The tapped point. */
  readonly point: LocationCoordinates
  readonly load: () => Promise<readonly LandParcelDetails[]>
}

/** Shows the details of a tapped piece of land. If several overlap there, the user chooses one from a list. */
export default function LandParcelSheet({ argument: { title, point, load } }: DialogProps<LandArgument>) {
  useDialogAccessibleName(title)
  const [lands, reload] = useAsyncData(load, { freshForMs: Number.POSITIVE_INFINITY })
  const [chosen, choose] = useState<LandParcelDetails>()

  return (
    <div className={styles.sheet}>
      <LoadableView
        value={lands}
        skeleton={<Skeleton />}
        failed={texts.mapPrivateLandsConnectionError}
        onRetry={() => void reload()}
      >
        {found => {
          const land = chosen ?? (found.length === 1 ? found[0] : undefined)
          if (land) return <Land title={title} point={point} land={land} onBack={chosen && (() => choose(undefined))} />
          if (found.length === 0) return <p className={text.bodyLarge}>{texts.mapNothingFoundAtThatLocation}</p>
          return found.map((each, index) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: several may have the same name, and their order stays
            <button key={index} type="button" className={styles.choice} onClick={() => choose(each)}>
              <span className={styles.color} style={{ background: each.color }} />
              <span className={styles.name}>
                <span className={text.bodyLarge}>{each.name}</span>
                {each.acres !== undefined && (
                  <span className={text.bodyMedium}>{texts.acres(addThousandsSeparators(Math.round(each.acres)))}</span>
                )}
              </span>
              <Icon of={ChevronRight} />
            </button>
          ))
        }}
      </LoadableView>
    </div>
  )
}

interface LandProps extends Pick<LandArgument, 'title' | 'point'> {
  readonly land: LandParcelDetails
  readonly onBack: (() => void) | undefined
}

function Land({ title, point, land, onBack }: LandProps) {
  return (
    <>
      <header className={styles.header}>
        {onBack && <IconButton icon={ArrowLeft} aria-label={texts.backToLands} onClick={onBack} />}
        <div>
          <p className={text.bodyMedium}>{title}</p>
          <h2 className={text.titleMedium}>{land.name}</h2>
          <p className={text.bodyMedium}>{`${point.lat.toFixed(6)}, ${point.lon.toFixed(6)}`}</p>
        </div>
      </header>
      <dl className={styles.lines}>
        {land.lines.map(({ label, value }, index) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: the service may use a label twice
          <div key={index}>
            <dt className={text.bodyMedium}>{label}</dt>
            <dd className={text.bodyLarge}>{isWebPage(value) ? <PageLink address={value} /> : value}</dd>
          </div>
        ))}
      </dl>
    </>
  )
}

/** Whether a value is a link, such as to the land's rules. Other kinds of URLs from the service are never opened. */
const isWebPage = (value: string): boolean => /^https?:\/\//i.test(value) && URL.canParse(value)

function PageLink({ address }: { readonly address: string }) {
  const feedback = useDependency(Feedback)
  return (
    <a
      className={styles.link}
      href={address}
      onClick={event => {
        event.preventDefault()
        void openExternalLink(feedback, address)
      }}
    >
      {address}
    </a>
  )
}

const blocks = [1, 2, 3]

const Skeleton = () => (
  <ShaderProgressWidget>
    {blocks.map(block => (
      <div key={block} className={styles.block} />
    ))}
  </ShaderProgressWidget>
)
