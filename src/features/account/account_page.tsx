import { Info, ListTree, Receipt, Trash2 } from 'lucide-react'
import { AnalyticsUseCase } from '../../diagnostics/analytics_use_case'
import { Gatekeeper } from '../../diagnostics/gatekeeper'
import { AuthUseCase } from '../../domain/session/auth_use_case'
import { AppConfig } from '../../kernel/app_config'
import { commonTexts } from '../../kernel/common_texts'
import { type DialogProps, Feedback } from '../../kernel/feedback'
import { marked } from '../../kernel/labels'
import { useInstance, useRouter } from '../../kernel/page_context'
import { useValue } from '../../kernel/state'
import text from '../../theme/text.module.css'
import { DialogTextButton, PlainDialog } from '../../widgets/frames/dialog_frames'
import { Logo } from '../../widgets/frames/logo'
import { ModeBanner } from '../../widgets/frames/mode_banner'
import { PageFrame } from '../../widgets/frames/page_frame'
import { QuestionDialog } from '../../widgets/frames/question_dialog'
import { Icon } from '../../widgets/icons/icon'
import { LinkRow } from '../../widgets/setting_rows/link_row'
import { Button } from '../../widgets/touch/button'
import { trashRoute } from '../gallery/gallery_routes'
import { myGroupsRoute } from '../groups/groups_routes'
import { plansRoute } from '../plans/plans_routes'
import { softwareLicensesRoute } from '../terms/terms_routes'
import styles from './account_page.module.css'
import { accountTexts as texts } from './account_texts'

/** The way to everything that concerns the user rather than the cameras. */
export default function AccountPage() {
  const auth = useInstance(AuthUseCase)
  const feedback = useInstance(Feedback)
  const analytics = useInstance(AnalyticsUseCase)

  const router = useRouter()
  const gatekeeper = useInstance(Gatekeeper)
  const hasTrash = useValue(gatekeeper.told, () => gatekeeper.isOn('deletedMedia'))

  const openPlans = () => {
    analytics.track('Profile_Plan')
    void router.push(plansRoute)
  }
  const openGroups = () => {
    analytics.track('Profile_My Group')
    void router.push(myGroupsRoute)
  }
  const openAbout = async () => {
    if (await feedback.dialog(AboutDialog, undefined)) void router.push(softwareLicensesRoute)
  }
  const logOut = async () => {
    analytics.track('Logout')
    const isSure = await feedback.dialog(QuestionDialog, {
      title: texts.accountLogOutQuestion,
      message: texts.accountLogOutDialog,
      action: texts.accountLogOut,
    })
    analytics.track(isSure ? 'Logout_Confirm' : 'Logout_Cancel')
    if (isSure) await feedback.whileLoading(auth.signOut())
  }

  return (
    <PageFrame title={texts.accountTitle} hasBack={false} banner={<ModeBanner />}>
      <LinkRow icon={Receipt} name={texts.accountPlans} onOpen={openPlans} testId="account_plans" />
      <LinkRow icon={ListTree} name={texts.myGroupsTitle} onOpen={openGroups} testId="account_my_groups" />
      {hasTrash && (
        <LinkRow
          icon={Trash2}
          name={texts.galleryMenuDeletedMedia}
          onOpen={() => void router.push(trashRoute, { from: 'account' })}
          testId="account_deleted_media"
        />
      )}
      <button type="button" className={styles.row} onClick={() => void openAbout()} {...marked('about_entry')}>
        <Icon of={Info} />
        <span>
          <span className={text.bodyLarge}>{texts.about}</span>
          <span className={`${styles.second} ${text.bodyMedium}`}>{AppConfig.versionLabel}</span>
        </span>
      </button>
      <Button className={styles.logOut} onClick={() => void logOut()} {...marked('accountLogOut')}>
        {texts.accountLogOut}
      </Button>
    </PageFrame>
  )
}

/** Gives whether the licenses are wanted. */
function AboutDialog({ close }: DialogProps<void, boolean>) {
  const legal = texts.aboutApplicationLegalese(new Date().getFullYear())
  const region = AppConfig.userRegion.toUpperCase()
  return (
    <div className={styles.aboutDialog} {...marked('about_dialog')}>
      <PlainDialog
        title={<span {...marked('about_app_name', { value: texts.aboutAppName })}>{texts.aboutAppName}</span>}
        actions={
          <>
            <DialogTextButton label={texts.aboutLicenses} onPressed={() => close(true)} />
            <DialogTextButton label={commonTexts.actionClose} onPressed={() => close()} />
          </>
        }
      >
        <div className={styles.about}>
          <Logo size={64} />
          <div className={text.bodyMedium}>
            <p {...marked('about_app_version', { value: AppConfig.versionLabel })}>{AppConfig.versionLabel}</p>
            <p {...marked('about_region', { value: region })}>{region}</p>
            <p {...marked('about_legal', { value: legal })}>{legal}</p>
          </div>
        </div>
      </PlainDialog>
    </div>
  )
}
