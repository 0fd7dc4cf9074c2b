import { Tabs } from '@base-ui/react/tabs'
import type { ReactNode } from 'react'
import text from '../../theme/text.module.css'
import styles from './page_tabs.module.css'

interface PageTab<Key extends string> {
  readonly key: Key
  readonly title: string
  readonly content: ReactNode
}

interface PageTabsProps<Key extends string> {
  /** The tabs. Only the first one keeps its state while another tab is shown. */
  readonly tabs: readonly PageTab<Key>[]
  readonly shown: Key
  readonly onShow: (key: Key) => void
}

/** Tabs within a page. Each scrolls on its own. */
export function PageTabs<Key extends string>({ tabs, shown, onShow }: PageTabsProps<Key>) {
  return (
    <Tabs.Root className={styles.tabs} value={shown} onValueChange={onShow}>
      <Tabs.List className={styles.list}>
        {tabs.map(({ key, title }) => (
          <Tabs.Tab key={key} className={`${styles.tab} ${text.titleSmall}`} value={key}>
            {title}
          </Tabs.Tab>
        ))}
      </Tabs.List>
      {tabs.map(({ key, content }, index) => (
        <Tabs.Panel key={key} className={styles.panel} value={key} keepMounted={index === 0}>
          {content}
        </Tabs.Panel>
      ))}
    </Tabs.Root>
  )
}
