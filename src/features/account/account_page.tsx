import { CircleUserRound, EllipsisVertical, Info, LogOut } from 'lucide-react'
import { CloudProvider } from '../../cloud/cloud_provider'
import { useStoredServerData } from '../../cloud/use_server_data'
import { AnalyticsUseCase } from '../../diagnostics/analytics_use_case'
import { Gatekeeper } from '../../diagnostics/feature_flags/gatekeeper'
import { AuthUseCase } from '../../domain/session/auth_use_case'
import { ProfileUseCase } from '../../domain/session/profile_use_case'
import { AppConfig } from '../../kernel/app_config'
import { commonTexts } from '../../kernel/common_texts'
import { type DialogProps, Feedback } from '../../kernel/feedback'
import { useDependency, useDependencyGetter, useRouter } from '../../kernel/page_context'
import { useObservableValue } from '../../kernel/state'
import { getTestIdAttributes } from '../../kernel/test_attributes'
import text from '../../theme/text.module.css'
import { type AccountMenuEntry, accountMenuOrder } from '../../widgets/frames/account_menu_entry'
import { ModeBanner } from '../../widgets/frames/demo_mode_banner'
import { DialogTextButton, PlainDialog } from '../../widgets/frames/dialog_frames'
import { Logo } from '../../widgets/frames/logo'
import { Menu, MenuItem } from '../../widgets/frames/menu'
import { PageFrame } from '../../widgets/frames/page_frame'
import { Icon } from '../../widgets/icons/icon'
import { logOutTexts } from '../../widgets/log_out/log_out_texts'
import { useLogOutQuestion } from '../../widgets/log_out/use_log_out_question'
import { LinkRow } from '../../widgets/setting_rows/link_row'
import { SettingRow } from '../../widgets/setting_rows/setting_row'
import { IconButton } from '../../widgets/touch/button'
import { softwareLicensesRoute } from '../terms/terms_routes'
import styles from './account_page.module.css'
import { accountDeletionRoute, personalInfoRoute } from './account_routes'
import { accountTexts as texts } from './account_texts'

const files = import.meta.glob<readonly AccountMenuEntry[]>('../*/account_menu_entries.ts', {
  eager: true,
  import: 'accountMenuEntries',
})
const entries = Object.values(files).flat()

const groups = accountMenuOrder.map(places => places.flatMap(place => entries.filter(entry => entry.place === place)))

/** The account tab: links to pages about the user, as opposed to their cameras. */
export default function AccountPage() {
  const auth = useDependency(AuthUseCase)
  const feedback = useDependency(Feedback)
  const analytics = useDependency(AnalyticsUseCase)
  const router = useRouter()
  const askToLogOut = useLogOutQuestion()
  const gatekeeper = useDependency(Gatekeeper)
  useObservableValue(gatekeeper.flags)
  const get = useDependencyGetter()
  const isOffered = (entry: AccountMenuEntry) => !entry.isOffered || entry.isOffered(gatekeeper, get)

  const showAbout = async () => {
    if (await feedback.dialog(AboutDialog, undefined)) void router.push(softwareLicensesRoute)
  }
  const logOut = async () => {
    analytics.track('Logout')
    const isSure = await askToLogOut()
    analytics.track(isSure ? 'Logout_Confirm' : 'Logout_Cancel')
    if (isSure) await feedback.whileLoading(auth.signOut())
  }

  return (
    <PageFrame title={texts.accountTitle} hasBack={false} banner={<ModeBanner />} actions={<MoreActions />}>
      <div className={styles.group}>
        <ProfileRow />
      </div>
      {groups.map(group => (
        <div key={group[0]?.place} className={styles.group}>
          {group.filter(isOffered).map(entry => (
            <Entry key={entry.place} entry={entry} />
          ))}
        </div>
      ))}
      <button
        type="button"
        className={styles.row}
        data-lines={2}
        onClick={() => void showAbout()}
        {...getTestIdAttributes('about_entry')}
      >
        <Icon of={Info} />
        <span>
          <span className={text.bodyLarge}>{texts.about}</span>
          <span className={`${styles.second} ${text.bodyMedium}`}>{AppConfig.versionLabel}</span>
        </span>
      </button>
      <button
        type="button"
        className={styles.row}
        onClick={() => void logOut()}
        {...getTestIdAttributes('accountLogOut')}
      >
        <Icon of={LogOut} />
        <span className={text.bodyLarge}>{logOutTexts.accountLogOut}</span>
      </button>
    </PageFrame>
  )
}

/** Shows the user's name and opens their personal information. */
function ProfileRow() {
  const profiles = useDependency(ProfileUseCase)
  const analytics = useDependency(AnalyticsUseCase)
  const router = useRouter()
  const { name = '', lastName = '', email } = useStoredServerData(profiles.request, profiles.profile).data ?? {}
  const open = () => {
    analytics.track('Personal Info')
    void router.push(personalInfoRoute)
  }
  return (
    <SettingRow
      lead={<Icon of={CircleUserRound} />}
      value={`${name} ${lastName}`.trim() || texts.accountPersonalInformation}
      name={email ?? texts.accountPersonalInformationHint}
      onOpen={open}
      testId="account_personal_info"
    />
  )
}

const useNoHint = () => undefined

function Entry({ entry }: { readonly entry: AccountMenuEntry }) {
  const { name, icon, event, testId, useNote = useNoHint, open } = entry
  const analytics = useDependency(AnalyticsUseCase)
  const get = useDependencyGetter()
  const choose = () => {
    if (event) analytics.track(event)
    open(get)
  }
  return <LinkRow icon={icon} name={name} hint={useNote()} onOpen={choose} testId={testId} />
}

/** Menu with rare and destructive actions. */
function MoreActions() {
  const analytics = useDependency(AnalyticsUseCase)
  const feedback = useDependency(Feedback)
  const cloud = useDependency(CloudProvider)
  const router = useRouter()
  const openDeletion = () => {
    analytics.track('Account Delete')
    // Demo mode doesn't mock the service that deletes accounts, so the page couldn't work.
    if (cloud.isDemoMode) feedback.showMessage(commonTexts.notSupportedInDemoModeError)
    else void router.push(accountDeletionRoute)
  }
  return (
    <Menu
      button={
        <IconButton icon={EllipsisVertical} aria-label={texts.moreActions} {...getTestIdAttributes('moreVertical')} />
      }
    >
      <MenuItem label={texts.deleteAccountTitle} tone="danger" onChoose={openDeletion} />
    </Menu>
  )
}

/** Shows version, region and copyright. Resolves to true if the user wants to see the licenses. */
function AboutDialog({ close }: DialogProps<void, boolean>) {
  const legal = texts.aboutApplicationLegalese(new Date().getFullYear())
  const region = AppConfig.userRegion.toUpperCase()
  return (
    <div className={styles.aboutDialog} {...getTestIdAttributes('about_dialog')}>
      <PlainDialog
        title={
          <span {...getTestIdAttributes('about_app_name', { value: texts.aboutAppName })}>{texts.aboutAppName}</span>
        }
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
            <p {...getTestIdAttributes('about_app_version', { value: AppConfig.versionLabel })}>
              {AppConfig.versionLabel}
            </p>
            <p {...getTestIdAttributes('about_region', { value: region })}>{region}</p>
            <p {...getTestIdAttributes('about_legal', { value: legal })}>{legal}</p>
          </div>
        </div>
      </PlainDialog>
    </div>
  )
}
