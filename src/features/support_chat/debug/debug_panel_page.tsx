import { Copy } from 'lucide-react'
import { useEffect, useState } from 'react'
import { useAsyncData } from '../../../cloud/use_async_data'
import { TokenStorageUseCase } from '../../../domain/session/token_storage_use_case'
import { ChatProxySettings } from '../../../domain/support_chat/chat_proxy_settings'
import {
  ChatSessionDbProvider,
  chatSessionLifetimeMsPreference,
  millisecondsPerDay,
  SupportChatDbProvider,
} from '../../../domain/support_chat/chat_stores'
import { SupportChatUseCase } from '../../../domain/support_chat/support_chat_use_case'
import { Feedback } from '../../../kernel/feedback'
import { useDependency, useRouter } from '../../../kernel/page_context'
import { useObservableValue } from '../../../kernel/state'
import { useStoredPreference } from '../../../storage/preference_store'
import text from '../../../theme/text.module.css'
import { formatEpochMilliseconds } from '../../../utils/date_formats'
import { TextField } from '../../../widgets/fields/text_field'
import { PageFrame } from '../../../widgets/frames/page_frame'
import { PageTabs } from '../../../widgets/frames/page_tabs'
import { LinkRow } from '../../../widgets/setting_rows/link_row'
import { LoadableView } from '../../../widgets/states/loadable_view'
import { Button, IconButton } from '../../../widgets/touch/button'
import { chatComponentPreviews } from './chat_component_previews'
import styles from './debug.module.css'
import { formatLogTime, formatShortDuration, shortenId } from './debug_formats'
import { chatComponentPreviewRoute } from './debug_routes'
import { chatDebugTexts as texts } from './debug_texts'

type Tab = keyof typeof texts.tabs

/** Debug panel for developers: the chat's components, stored data, socket traffic and network settings. */
export default function DebugPanelPage() {
  const [tab, setTab] = useState<Tab>('kit')
  const content = { kit: <KitTab />, data: <DataTab />, socket: <SocketTab />, network: <NetworkTab /> }
  const tabs = (Object.keys(content) as Tab[]).map(key => ({ key, title: texts.tabs[key], content: content[key] }))
  return (
    <PageFrame title={texts.panel} content="fills">
      <PageTabs tabs={tabs} shown={tab} onShow={setTab} />
    </PageFrame>
  )
}

function KitTab() {
  const router = useRouter()
  return chatComponentPreviews.map(({ name, description }) => (
    <LinkRow
      key={name}
      name={description}
      value={name}
      onOpen={() => void router.push(chatComponentPreviewRoute, name)}
    />
  ))
}

function DataTab() {
  const chat = useDependency(SupportChatUseCase)
  const sessionStore = useDependency(ChatSessionDbProvider)
  const messageStore = useDependency(SupportChatDbProvider)
  const [lifetimeMs] = useStoredPreference(chatSessionLifetimeMsPreference)
  const [storedData, load] = useAsyncData(async () => {
    const [sessions, messages] = await Promise.all([sessionStore.getAll(), messageStore.getMessages()])
    return { sessions, messages: messages.reverse() }
  })
  const reload = () => void load()
  const after = (work: Promise<void>) => void work.then(reload)

  return (
    <div className={styles.tab}>
      <div className={styles.buttons}>
        <Button look="outlined" onClick={() => after(chat.loadHistory())}>
          {texts.loadHistory}
        </Button>
        <Button look="outlined" tone="danger" onClick={() => after(chat.startNewSession())}>
          {texts.newSession}
        </Button>
        <Button look="outlined" onClick={reload}>
          {texts.refresh}
        </Button>
      </div>
      <LoadableView value={storedData} skeleton={null} failed={texts.failed} onRetry={reload}>
        {({ sessions, messages }) => (
          <>
            <h2 className={text.titleMedium}>{texts.sessions(sessions.length)}</h2>
            {sessions.length === 0 && <p className={styles.quiet}>{texts.noSessions}</p>}
            {sessions.map(({ id, userId, lastActivityAtMs }) => (
              <div key={id} className={styles.entry}>
                {texts.session(id, userId)}
                <span>{texts.lastActivity(formatEpochMilliseconds(lastActivityAtMs))}</span>
                <span>{Date.now() - lastActivityAtMs > lifetimeMs ? texts.expired : texts.active}</span>
              </div>
            ))}
            <h2 className={text.titleMedium}>{texts.messages(messages.length)}</h2>
            {messages.length === 0 && <p className={styles.quiet}>{texts.noMessages}</p>}
            {messages.map(({ id, text: words, sender, timestampMs, sessionId }) => (
              <div key={id} className={styles.entry}>
                {words.length > 80 ? `${words.slice(0, 80)}…` : words || texts.empty}
                <span className={`${styles.quiet} ${text.bodySmall}`}>
                  {texts.message(sender, formatEpochMilliseconds(timestampMs), shortenId(sessionId))} {shortenId(id)}
                </span>
              </div>
            ))}
          </>
        )}
      </LoadableView>
    </div>
  )
}

function SocketTab() {
  const { eventLog } = useDependency(SupportChatUseCase)
  const log = useObservableValue(eventLog.entries)
  return (
    <div className={styles.tab}>
      <Button look="outlined" disabled={log.length === 0} onClick={() => eventLog.clear()}>
        {texts.clearLog}
      </Button>
      {log.length === 0 && <p className={styles.quiet}>{texts.noEvents}</p>}
      {log.map(({ direction, eventType, atMs, summary, payload }, at) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: the log only grows at its end
        <details key={at} className={styles.entry}>
          <summary>
            {texts[direction]} <code>{eventType}</code> {summary}{' '}
            <span className={`${styles.quiet} ${text.bodySmall}`}>{formatLogTime(atMs)}</span>
          </summary>
          <pre className={styles.payload}>{payload}</pre>
        </details>
      ))}
    </div>
  )
}

function NetworkTab() {
  const tokens = useDependency(TokenStorageUseCase)
  const feedback = useDependency(Feedback)
  const { currentSession } = useDependency(SupportChatUseCase)
  const [token, setToken] = useState<string>()
  const [lifetimeMs, setLifetimeMs] = useStoredPreference(chatSessionLifetimeMsPreference)
  const [typed, setTyped] = useState(lifetimeMs === millisecondsPerDay ? '' : String(lifetimeMs))
  useEffect(() => {
    void tokens.read('accessToken').then(setToken)
  }, [tokens])
  const newLifetimeMs = /^\s*\d+\s*$/.test(typed) ? Number(typed) : 0
  const set = (ms: number, message: string) => {
    setLifetimeMs(ms)
    feedback.showMessage(message, { staticText: true })
  }
  return (
    <div className={styles.tab}>
      <CopyableField label={texts.sessionId} value={currentSession?.id} />
      <CopyableField label={texts.token} value={token} isMasked />
      <ProxyFields />
      <p>{lifetimeMs === millisecondsPerDay ? texts.lifetimeDefault : texts.lifetimeActive(lifetimeMs)}</p>
      <TextField
        label={texts.lifetime}
        value={typed}
        inputMode="numeric"
        help={newLifetimeMs > 0 ? texts.lifetimeHintOf(formatShortDuration(newLifetimeMs)) : texts.lifetimeHint}
        onValue={setTyped}
      />
      <div className={styles.buttons}>
        <Button look="filled" onClick={() => newLifetimeMs > 0 && set(newLifetimeMs, texts.lifetimeSet(newLifetimeMs))}>
          {texts.apply}
        </Button>
        <Button
          look="outlined"
          disabled={lifetimeMs === millisecondsPerDay}
          onClick={() => {
            setTyped('')
            set(millisecondsPerDay, texts.lifetimeReset)
          }}
        >
          {texts.reset}
        </Button>
      </div>
      <p className={`${styles.quiet} ${text.bodySmall}`}>{texts.lifetimeNote}</p>
    </div>
  )
}

/** The settings of the proxy. Not shown in a plain browser, where a page can't set a proxy. */
function ProxyFields() {
  const proxy = useDependency(ChatProxySettings)
  const feedback = useDependency(Feedback)
  const active = useObservableValue(proxy.address)
  const [typed, setTyped] = useState(active)
  const [isOffered, setIsOffered] = useState(false)
  useEffect(() => {
    void proxy.apply().then(setIsOffered)
  }, [proxy])
  if (!isOffered) return null
  const set = (address: string) => {
    void proxy.set(address)
    setTyped(address)
    feedback.showMessage(address ? texts.proxySet(address) : texts.proxyCleared, { staticText: true })
  }
  return (
    <>
      <p>{texts.proxyActive(active)}</p>
      <TextField
        label={texts.proxy}
        placeholder={texts.proxyPlaceholder}
        value={typed}
        inputMode="url"
        help={texts.proxyHint}
        onValue={setTyped}
      />
      <div className={styles.buttons}>
        <Button look="filled" onClick={() => typed.trim() && set(typed.trim())}>
          {texts.apply}
        </Button>
        <Button look="outlined" disabled={!active} onClick={() => set('')}>
          {texts.clear}
        </Button>
      </div>
      <p className={`${styles.quiet} ${text.bodySmall}`}>{texts.proxyNote}</p>
    </>
  )
}

interface CopyableFieldProps {
  readonly label: string
  readonly value: string | undefined
  readonly isMasked?: boolean
}

function CopyableField({ label, value, isMasked = false }: CopyableFieldProps) {
  const feedback = useDependency(Feedback)
  const copy = async () => {
    await navigator.clipboard.writeText(value ?? '')
    feedback.showMessage(texts.copied(label), { staticText: true })
  }
  return (
    <TextField
      label={label}
      value={value ?? texts.none}
      type={isMasked && value ? 'password' : 'text'}
      autoComplete="off"
      readOnly
      hasHelp={false}
      onValue={() => {}}
      end={<IconButton icon={Copy} aria-label={texts.copy(label)} disabled={!value} onClick={() => void copy()} />}
    />
  )
}
