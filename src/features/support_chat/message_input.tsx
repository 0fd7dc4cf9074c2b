import { SendHorizontal } from 'lucide-react'
import { supportChatDraftPreference } from '../../domain/support_chat/unsent_messages'
import { getTestIdAttributes } from '../../kernel/test_attributes'
import { useStoredPreference } from '../../storage/preference_store'
import { Icon } from '../../widgets/icons/icon'
import styles from './message_input.module.css'
import { supportChatTexts as texts } from './support_chat_texts'

/** Maximum length of a message: more than anybody types, but not too much for a slow connection or an old phone. */
const maxCharacters = 4000

interface MessageInputProps {
  /** Disables the send button while the user waits for an answer. The keyboard's "Send" key still works. */
  readonly isLocked: boolean
  /** Sends the text. Resolves to whether the message was accepted. If not, the text is put back into the field. */
  readonly onSend: (text: string) => Promise<boolean>
  /**
   * Called when the field gets or loses the focus. On a phone, the keyboard then opens or closes, so the page has
   * less or more space.
   */
  readonly onTyping: (isTyping: boolean) => void
}

/** The input field and the send button. The keyboard stays open after sending. */
export function MessageInput({ isLocked, onSend, onTyping }: MessageInputProps) {
  const [words, setWords] = useStoredPreference(supportChatDraftPreference)
  const isDisabled = isLocked || words.trim() === ''
  const send = async () => {
    const text = words.trim()
    if (text === '') return
    setWords('')
    if (!(await onSend(text))) setWords(text)
  }
  return (
    <form
      className={styles.bar}
      onSubmit={event => {
        event.preventDefault()
        void send()
      }}
    >
      <input
        className={styles.field}
        value={words}
        placeholder={texts.inputPlaceholder}
        aria-label={texts.inputPlaceholder}
        maxLength={maxCharacters}
        enterKeyHint="send"
        autoComplete="off"
        onFocus={() => onTyping(true)}
        onBlur={() => onTyping(false)}
        onChange={event => setWords(event.target.value)}
        {...getTestIdAttributes('supportChat_input')}
      />
      <button
        type="button"
        className={styles.send}
        aria-label={texts.send}
        aria-disabled={isDisabled}
        // If the button took the focus, the keyboard would close.
        onMouseDown={event => event.preventDefault()}
        onClick={() => !isDisabled && void send()}
        {...getTestIdAttributes('supportChat_send')}
      >
        <Icon of={SendHorizontal} size={20} />
      </button>
    </form>
  )
}
