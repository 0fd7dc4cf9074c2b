import { SendHorizontal } from 'lucide-react'
import { chatDraft } from '../../domain/support_chat/left_over_messages'
import { marked } from '../../kernel/labels'
import { useChoice } from '../../storage/choices'
import { Icon } from '../../widgets/icons/icon'
import styles from './message_input.module.css'
import { supportChatTexts as texts } from './support_chat_texts'

/** More than anybody types, and no more than the line and the phone can bear. */
const mostLetters = 4000

interface MessageInputProps {
  /** While an answer is on its way. The keyboard's own key sends all the same. */
  readonly isLocked: boolean
  /** Gives whether it was taken: else it's still in the field. */
  readonly onSend: (text: string) => Promise<boolean>
  /** Whether the field has the focus, and with it a phone's keyboard. */
  readonly onTyping: (isTyping: boolean) => void
}

/** Where the user writes. The keyboard stays open after a message, for the next one. */
export function MessageInput({ isLocked, onSend, onTyping }: MessageInputProps) {
  const [words, setWords] = useChoice(chatDraft)
  const isOff = isLocked || words.trim() === ''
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
        maxLength={mostLetters}
        enterKeyHint="send"
        autoComplete="off"
        onFocus={() => onTyping(true)}
        onBlur={() => onTyping(false)}
        onChange={event => setWords(event.target.value)}
        {...marked('supportChat_input')}
      />
      <button
        type="button"
        className={styles.send}
        aria-label={texts.send}
        aria-disabled={isOff}
        // To take the focus would close the keyboard.
        onMouseDown={event => event.preventDefault()}
        onClick={() => !isOff && void send()}
        {...marked('supportChat_send')}
      >
        <Icon of={SendHorizontal} size={20} />
      </button>
    </form>
  )
}
