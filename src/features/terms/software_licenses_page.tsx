import * as z from 'zod/mini'
import { fetchWithIdleTimeout } from '../../cloud/idle_timeout_fetch'
import { useAsyncData } from '../../cloud/use_async_data'
import { defineTexts } from '../../kernel/texts'
import text from '../../theme/text.module.css'
import { PageFrame } from '../../widgets/frames/page_frame'
import { LoadableView } from '../../widgets/states/loadable_view'
import { RowsSkeleton } from '../../widgets/states/rows_skeleton'
import { mapMarkerIconCredits } from './map_marker_icon_credits'
import styles from './software_licenses_page.module.css'

const texts = defineTexts({
  licensesTitle: 'Licenses',
  licensesFailed: 'The licenses didn’t load',
})

const Licenses = z.array(
  z.object({
    name: z.string(),
    version: z.string(),
    identifier: z.optional(z.nullable(z.string())),
    text: z.optional(z.nullable(z.string())),
  }),
)

const loadLicenses = () =>
  fetchWithIdleTimeout('/licenses.json', {}, async response => Licenses.parse(await response.json()), {
    about: 'The licenses',
    isReadOnly: true,
  })

/** Lists the licenses of the software and drawings that the app contains. */
export default function SoftwareLicensesPage() {
  const [licenses, load] = useAsyncData(loadLicenses, { freshForMs: Number.POSITIVE_INFINITY })
  return (
    <PageFrame title={texts.licensesTitle}>
      <LoadableView
        value={licenses}
        skeleton={<RowsSkeleton />}
        failed={texts.licensesFailed}
        onRetry={() => void load()}
      >
        {all =>
          [mapMarkerIconCredits, ...all].map(({ name, version, identifier, text: terms }) => (
            <details key={`${name} ${version}`}>
              <summary className={styles.row}>
                <span className={text.bodyLarge}>{name}</span>
                <span className={`${styles.second} ${text.bodyMedium}`}>{identifier ?? version}</span>
              </summary>
              <p className={`${styles.text} ${text.bodyMedium}`}>{terms ?? identifier}</p>
            </details>
          ))
        }
      </LoadableView>
    </PageFrame>
  )
}
