import { useState } from 'react'
import type { PageProps } from '../../../kernel/route'
import text from '../../../theme/text.module.css'
import { PageFrame } from '../../../widgets/frames/page_frame'
import { chatComponentPreviews } from './chat_component_previews'
import styles from './debug.module.css'

/** Shows one of the chat's components in all its states. */
export default function ChatComponentPreviewPage({ argument: name }: PageProps<string>) {
  const [cases] = useState(() => chatComponentPreviews.find(preview => preview.name === name)?.cases() ?? {})
  return (
    <PageFrame title={name} isName>
      {Object.entries(cases).map(([label, view]) => (
        <div key={label} className={styles.case}>
          <span className={`${styles.quiet} ${text.bodySmall}`}>{label}</span>
          {view}
        </div>
      ))}
    </PageFrame>
  )
}
