import { useEffect } from 'react'
import { marked } from '../../kernel/labels'
import { LaunchScreen } from '../../platform/launch_screen'
import text from '../../theme/text.module.css'
import { Logo, WordMark } from '../../widgets/logo'
import styles from './launch_page.module.css'
import { signInTexts as texts } from './sign_in_texts'

/** Where everyone stands who isn't signed in. */
export default function LaunchPage() {
  useEffect(() => LaunchScreen.release(), [])
  return (
    <main className={styles.page}>
      <div className={styles.above} />
      <div {...marked('initialScreen_logo')}>
        <Logo size={120} />
      </div>
      <div {...marked('deviceList_logo')}>
        <WordMark />
      </div>
      <p className={`${styles.hint} ${text.bodyLarge}`}>{texts.launchHint}</p>
      <div className={styles.below} />
    </main>
  )
}
