import { ArrowLeft } from 'lucide-react'
import type { ReactNode } from 'react'
import { commonTexts } from '../../kernel/common_texts'
import { useRouter } from '../../kernel/page_context'
import text from '../../theme/text.module.css'
import { IconButton } from '../touch/button'
import styles from './app_bar.module.css'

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
        <IconButton icon={ArrowLeft} aria-label={commonTexts.actionBack} onClick={() => void router.maybePop()} />
      )}
      <h1 className={`${styles.title} ${text.titleLarge}`}>{title}</h1>
      {children}
    </header>
  )
}
