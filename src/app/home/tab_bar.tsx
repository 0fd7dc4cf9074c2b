import { useRef } from 'react'
import { AnalyticsUseCase } from '../../diagnostics/analytics_use_case'
import { useDependency } from '../../kernel/page_context'
import { getTestIdAttributes } from '../../kernel/test_attributes'
import text from '../../theme/text.module.css'
import type { TabBarItem } from '../../widgets/frames/tab_bar_item'
import { DotWidget } from '../../widgets/icons/dot_widget'
import { Icon } from '../../widgets/icons/icon'
import styles from './home_page.module.css'

interface TabBarProps {
  readonly tabs: readonly TabBarItem[]
  readonly path: string | undefined
  readonly onChosen: (tab: TabBarItem) => void
}

export function TabBar({ tabs, path, onChosen }: TabBarProps) {
  const analytics = useDependency(AnalyticsUseCase)
  const choose = (tab: TabBarItem) => {
    if (tab.event) analytics.track(tab.event)
    onChosen(tab)
  }
  return (
    <nav className={styles.bar}>
      {tabs.map(tab => (
        <Choice key={tab.path} tab={tab} isOpen={tab.path === path} onChosen={() => choose(tab)} />
      ))}
    </nav>
  )
}

interface ChoiceProps {
  readonly tab: TabBarItem
  readonly isOpen: boolean
  readonly onChosen: () => void
}

const useNoDot = () => undefined

function Choice({ tab, isOpen, onChosen }: ChoiceProps) {
  const { useDot = useNoDot, icon, label, testId, Hint } = tab
  const dotLabel = useDot(isOpen)
  const button = useRef<HTMLButtonElement>(null)
  return (
    <>
      <button
        ref={button}
        type="button"
        className={`${styles.choice} ${text.labelSmall}`}
        aria-current={isOpen ? 'page' : undefined}
        onClick={onChosen}
        {...getTestIdAttributes(testId)}
      >
        <DotWidget isShown={dotLabel !== undefined} label={dotLabel ?? ''}>
          <Icon of={icon} />
        </DotWidget>
        {label}
      </button>
      {isOpen && Hint && <Hint control={button} />}
    </>
  )
}
