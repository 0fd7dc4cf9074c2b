import { Check } from 'lucide-react'
import type { ReactNode } from 'react'
import type { ChatHandoverState } from '../../../cloud/api_calls/support_chat'
import { type ChatMessageModel, SystemMessageKey } from '../../../domain/support_chat/chat_message'
import { Button } from '../../../widgets/touch/button'
import { ChatSystemMessage, HandoverActionBar, HandoverStateChip, QuickReplyChips } from '../chat_parts'
import { MessageBubble } from '../message_bubble'
import {
  AgentTypingIndicator,
  type CheckItemStatus,
  CheckingProgress,
  ErrorFound,
  ResolutionCheck,
  SupportRating,
  TroubleshootingSteps,
  WarningBlock,
} from '../troubleshooting/troubleshooting'

interface Preview {
  readonly name: string
  readonly description: string
  /** Called each time the preview is opened, since some cases show the current time. */
  readonly cases: () => Readonly<Record<string, ReactNode>>
}

const doNothing = () => {}
const doNothingAsync = async () => {}

const inBubble = (content: ReactNode, sender: ChatMessageModel['sender'] = 'support') => (
  <MessageBubble message={{ text: '', sender, timestampMs: Date.now() }}>{content}</MessageBubble>
)

const bubble = (sender: ChatMessageModel['sender'], text: string, more: Partial<ChatMessageModel> = {}) => (
  <MessageBubble message={{ text, sender, timestampMs: Date.now(), ...more }} />
)

const longText =
  'My camera has sent no photos since last night. The lamp blinks twice when I open it, the batteries are new, and the card is half empty.'
const source = { title: 'Power', source_file: 'guide.pdf', page_number: 12, excerpt: 'Use fresh batteries.' }
const sources = [source, { title: 'Signal' }, { title: 'Memory cards' }] as ChatMessageModel['sources'] & object

const chips = (...labels: readonly string[]) => {
  const items = labels.map(label => ({ label, value: label }))
  return <QuickReplyChips items={items} onSelected={doNothing} />
}
const devices = ['Creek', 'North Gate', 'Old Oak'] as const

const restart = [
  { title: 'Turn Camera Off', description: 'Move the switch to OFF.' },
  { title: 'Wait 30 Seconds', description: 'The lamp goes out.' },
  { title: 'Turn Camera On', description: 'Move the switch to ON.' },
]
const eraseWarning = 'This erases the SD card. Photos that were not uploaded are lost.'

const actionBar = (state: ChatHandoverState) => (
  <HandoverActionBar state={state} onTalkToHuman={doNothingAsync} onCancel={doNothingAsync} />
)

const checks = (...statuses: readonly CheckItemStatus[]) => {
  const labels = ['SIM Status', 'camera firmware', 'billing status', 'signal', 'SD card', 'batteries']
  return <CheckingProgress items={statuses.map((status, at) => ({ label: `Checking ${labels[at]}`, status }))} />
}

const simFailure = {
  heading: 'SIM Connection Failure',
  description: 'The SIM card could not connect to the network.',
  primaryLabel: 'Troubleshoot SIM',
  secondaryLabel: 'Contact Support',
}

/** The chat's components in all their states, including those that never occur in a conversation. */
export const chatComponentPreviews: readonly Preview[] = [
  {
    name: 'ChatButtons',
    description: 'Primary (elevated) and secondary (outlined) action buttons',
    cases: () => ({
      'Primary — enabled': <Button look="filled">Confirm</Button>,
      'Primary — disabled': (
        <Button look="filled" disabled>
          Confirm
        </Button>
      ),
      'Secondary — enabled': <Button look="outlined">Cancel</Button>,
      'Secondary — disabled': (
        <Button look="outlined" disabled>
          Cancel
        </Button>
      ),
      'Secondary with icon — enabled': (
        <Button look="outlined" icon={Check}>
          I’ve done this, continue
        </Button>
      ),
      'Both together': (
        <>
          <Button look="filled">Troubleshoot SIM</Button>
          <Button look="outlined">Contact Support</Button>
        </>
      ),
    }),
  },
  {
    name: 'MessageBubble',
    description: 'Text message bubble (user, support, agent, system)',
    cases: () => ({
      'User — short text': bubble('user', 'Hello!'),
      'User — long text': bubble('user', longText),
      'Support — short text': bubble('support', 'Sure, I can help!'),
      'Support — long text': bubble('support', `${longText}\n\n1. Turn it **off**\n2. Wait`),
      'Support — streaming (empty)': bubble('support', '', { isStreaming: true }),
      'Support — streaming (with text)': bubble('support', 'Let me look that up for you…', { isStreaming: true }),
      'Support — 1 source (full)': bubble('support', 'Use fresh batteries.', { sources: sources.slice(0, 1) }),
      'Support — multiple sources': bubble('support', 'It is the signal.', { sources }),
      'Support — source with title only': bubble('support', 'It is the card.', { sources: sources.slice(2) }),
      'Agent — short text (no name)': bubble('agent', 'Hello! I am your live agent.'),
      'Agent — with agentName': bubble('agent', 'Hello!', { agentName: 'Dana' }),
      'System — historyDivider (horizontal rule)': bubble('system', '', { systemKey: 'historyDivider' }),
      'System — agentJoined (pill notification)': bubble('system', '', { systemKey: 'agentJoined' }),
      'System — ticketCreated (pill notification)': bubble('system', '', { systemKey: 'ticketCreated' }),
      'contentWidgets: [MessageBubbleText]': inBubble('Any content'),
      'contentWidgets: [MessageBubbleText, WarningBlock]': inBubble(
        <>
          Read this first
          <WarningBlock text="This action cannot be undone." />
        </>,
      ),
    }),
  },
  {
    name: 'ChatDividerRow',
    description: 'Horizontal-rule dividers and system event pill notifications',
    cases: () =>
      Object.fromEntries(
        SystemMessageKey.members.map(key => [
          `system — ${key} (${key.endsWith('Divider') ? 'horizontal rule' : 'pill'})`,
          <ChatSystemMessage key={key} systemKey={key} />,
        ]),
      ),
  },
  {
    name: 'HandoverStateChip',
    description: 'Animated status banner — pending / connecting / agent active',
    cases: () => ({
      'aiActive — hidden (no banner)': <HandoverStateChip state="aiActive" />,
      'handoverPending — amber + spinner': <HandoverStateChip state="handoverPending" />,
      'agentConnecting — amber + spinner': <HandoverStateChip state="agentConnecting" />,
      'agentActive — green + person icon': <HandoverStateChip state="agentActive" />,
      'completed — hidden (no banner)': <HandoverStateChip state="completed" />,
    }),
  },
  {
    name: 'AgentTypingIndicator',
    description: 'Animated three-dot bubble shown while agent is typing',
    cases: () => ({
      'Visible — agentName provided': <AgentTypingIndicator agentName="Dana" />,
      'Visible — long agent name': <AgentTypingIndicator agentName="Support Agent — Level 2" />,
      'Hidden — agentName is null': <AgentTypingIndicator agentName={undefined} />,
    }),
  },
  {
    name: 'HandoverActionBar',
    description: '"Talk to a human" / "Cancel" action bar above message input',
    cases: () => ({
      'aiActive — "Talk to a human" primary button': actionBar('aiActive'),
      'handoverPending — "Cancel" outlined button': actionBar('handoverPending'),
      'agentConnecting — "Cancel" outlined button': actionBar('agentConnecting'),
      'agentActive — hidden': actionBar('agentActive'),
      'completed — hidden': actionBar('completed'),
    }),
  },
  {
    name: 'QuickReplyChips',
    description: 'Selectable chip options for quick replies',
    cases: () => ({
      'Single chip': chips('Creek'),
      'Few chips (device selection)': chips(...devices),
      'Many chips (issue types)': chips(
        'No photos',
        'No signal',
        'Battery drains',
        'Dark photos',
        'Card error',
        'I am not sure',
      ),
      'Long chip labels': chips('Camera is not connecting to the network', 'Live view is unavailable or freezing'),
      'Inside MessageBubble (User)': inBubble(
        <QuickReplyChips items={devices.map(label => ({ label, value: label }))} />,
        'user',
      ),
    }),
  },
  {
    name: 'WarningBlock',
    description: 'Inline warning card with icon and description',
    cases: () => ({
      'Short text': <WarningBlock text="This action cannot be undone." />,
      'Long text (multi-line)': <WarningBlock text={eraseWarning} />,
      'Very long — full reset warning': (
        <WarningBlock text="This resets the camera to how it left the factory. All settings are lost. It has to be set up anew afterwards." />
      ),
      'Inside MessageBubble (Support)': inBubble(<WarningBlock text="This erases the SD card." />),
    }),
  },
  {
    name: 'TroubleshootingSteps',
    description: 'Numbered steps with optional warning and confirm action',
    cases: () => ({
      'No warning, few steps, with confirm button': (
        <TroubleshootingSteps description="Restart the camera." steps={restart} onDone={doNothing} />
      ),
      'With warning, many steps, with confirm button': (
        <TroubleshootingSteps
          description="Format the card."
          warning={eraseWarning}
          steps={restart}
          onDone={doNothing}
        />
      ),
      'Without confirm button (completed state)': (
        <TroubleshootingSteps description="You have done this." steps={restart.slice(0, 2)} />
      ),
      'Single step, no warning': (
        <TroubleshootingSteps
          description="One thing to try."
          steps={[{ title: 'Clean Contacts', description: 'Use a dry cloth.' }]}
          onDone={doNothing}
        />
      ),
      'Inside MessageBubble (Support)': inBubble(
        <TroubleshootingSteps
          description="Format the card."
          warning={eraseWarning}
          steps={restart.slice(0, 2)}
          onDone={doNothing}
        />,
      ),
    }),
  },
  {
    name: 'CheckingProgress',
    description: 'Progress list for diagnostic checks',
    cases: () => ({
      'All pending': checks('pending', 'pending', 'pending'),
      'Mixed — first done, second loading, third pending': checks('done', 'loading', 'pending'),
      'All done': checks('done', 'done', 'done'),
      'Many items — mixed states': checks('done', 'done', 'done', 'loading', 'pending', 'pending'),
      'Inside MessageBubble (Support)': inBubble(checks('done', 'loading', 'pending')),
    }),
  },
  {
    name: 'ErrorFound',
    description: 'Error result with action buttons',
    cases: () => ({
      'SIM connection failure': <ErrorFound {...simFailure} onPrimary={doNothing} onSecondary={doNothing} />,
      'Firmware update required': (
        <ErrorFound
          heading="Firmware Update Required"
          description="This camera needs newer firmware."
          primaryLabel="Update Firmware"
          secondaryLabel="Remind Me Later"
          onPrimary={doNothing}
          onSecondary={doNothing}
        />
      ),
      'Billing issue': (
        <ErrorFound
          heading="Subscription Expired"
          description="This camera has no plan."
          primaryLabel="Renew Subscription"
          secondaryLabel="Contact Support"
          onPrimary={doNothing}
          onSecondary={doNothing}
        />
      ),
      'Short description, no callbacks (display only)': (
        <ErrorFound
          heading="Unknown Error"
          description="An unexpected error occurred."
          primaryLabel="Retry"
          secondaryLabel="Contact Support"
        />
      ),
      'Inside MessageBubble (Support)': inBubble(
        <ErrorFound {...simFailure} onPrimary={doNothing} onSecondary={doNothing} />,
      ),
    }),
  },
  {
    name: 'ResolutionCheck',
    description: '"Did this fix your issue?" with yes/no actions',
    cases: () => ({
      'With callbacks (interactive)': <ResolutionCheck onYes={doNothing} onNo={doNothing} />,
      'Without callbacks (display only)': <ResolutionCheck />,
      'Inside MessageBubble (Support)': inBubble(<ResolutionCheck onYes={doNothing} onNo={doNothing} />),
    }),
  },
  {
    name: 'SupportRating',
    description: 'Emoji rating row with follow-up actions',
    cases: () => ({
      'With all callbacks (interactive)': (
        <SupportRating onRated={doNothing} onContinue={doNothing} onExit={doNothing} />
      ),
      'Without callbacks (display only)': <SupportRating />,
      'Inside MessageBubble (Support)': inBubble(
        <SupportRating onRated={doNothing} onContinue={doNothing} onExit={doNothing} />,
      ),
    }),
  },
]
