import { mdiArrowLeft } from '@mdi/js'
import IconButton from '@mui/material/IconButton'
import type { ReactNode } from 'react'
import { commonTexts } from '../kernel/common_texts'
import { useRouter } from '../kernel/page_context'
import text from '../theme/text.module.css'
import styles from './app_bar.module.css'
import { Icon } from './icon'

interface AppBarProps {
  readonly title: ReactNode
  /** Pages that can be left have an arrow; `false` takes it away. */
  readonly hasBack?: boolean
  readonly children?: ReactNode
}

/** The top of a page: the way back, its title, and its actions as children. */
export function AppBar({ title, hasBack = true, children }: AppBarProps) {
  const router = useRouter()
  return (
    <header className={styles.bar}>
      {hasBack && (
        <IconButton aria-label={commonTexts.actionBack} onClick={() => void router.maybePop()}>
          <Icon path={mdiArrowLeft} />
        </IconButton>
      )}
      <h1 className={`${styles.title} ${text.titleLarge}`}>{title}</h1>
      {children}
    </header>
  )
}
