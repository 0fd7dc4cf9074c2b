/*
 * Holds the wording of the support chat. Some groups are looked up by a state instead of by a
 * fixed name: the page reads `error` with the error of the current status, so each error that can
 * occur there needs an entry under the same key.
 */
import { defineTexts } from '../../kernel/texts'

/**
 * The messages for handoverFailed and cancelHandoverFailed under `error` quote the labels of
 * talkToHuman and cancelHandover. Change these labels and the quotes together, or the user is told
 * to tap a button that doesn't exist.
 */
export const supportChatTexts = defineTexts({
  title: 'Chat support',
  botName: 'Assistant',
  you: 'You',
  conversation: 'Conversation',
  typing: 'Writing an answer',
  // The name is put in front as it is: 'Support' gives “Support is writing”.
  agentTyping: (name: string) => `${name} is writing`,

  inputPlaceholder: 'Write a message',
  send: 'Send',
  waits: 'Waiting to be sent',
  waitsKeepOpen: 'Not sent yet. Keep the app open.',

  connecting: 'Connecting…',
  offline: 'You’re offline. What you write is sent when you’re back.',
  error: {
    notAuthenticated: 'The chat isn’t working right now. Tap to try again.',
    authFailure: 'The chat isn’t working right now. Tap to try again.',
    connectionLost: 'No connection to Support. Tap to try again.',
    responseTimeout: 'No answer came. Ask again, or tap to check once more.',
    handoverFailed: 'Nobody could be reached. Tap “Talk to a person” again.',
    cancelHandoverFailed: 'We’re still looking. Tap “Stop looking” again.',
    openElsewhere: 'The chat was opened in another window. Tap to continue here.',
  },

  chip: {
    aiActive: 'You’re talking to the assistant',
    handoverPending: 'Looking for a person…',
    agentConnecting: 'Looking for a person…',
    agentActive: 'You’re talking to a person',
  },
  liveAgent: 'Support',
  talkToHuman: 'Talk to a person',
  cancelHandover: 'Stop looking',

  system: {
    connectingToAgent: 'Looking for someone who can help',
    agentJoined: 'A person has joined',
    agentSessionEnded: 'The person has left. The assistant takes over.',
    handoverTimeout: 'Nobody was free. Try again later.',
    handoverFailed: 'Nobody could be reached. Try again in a moment.',
    ticketCreated: 'We’ve noted your question. You’ll hear from us by email.',
    historyDivider: 'Earlier messages',
    newMessagesDivider: 'New messages',
  },

  goodAnswer: 'This helped',
  badAnswer: 'This didn’t help',
  ratingFailed: 'Your rating wasn’t sent. Try again.',
})
