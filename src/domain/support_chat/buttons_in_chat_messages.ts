import * as z from 'zod/mini'
import { defineServerEnum } from '../../models/json_schemas'
import { defineServerEnumFromList } from './define_server_enum_from_list'

export const ChatButtonType = defineServerEnum({
  button: 'button',
  quickReply: 'quick_reply',
  troubleshootingSteps: 'troubleshooting_steps',
  resolutionCheck: 'resolution_check',
  unknown: 'unknown',
})

const UiElementStyle = defineServerEnumFromList('primary', 'secondary', 'danger', 'disabled', 'unknown')

/** A control below an answer. When it's tapped, its value is sent as the user's next message. */
export type UiElementModel = z.infer<typeof UiElementModel>

export const UiElementModel = z.object({
  type: ChatButtonType.or('unknown'),
  label: z.string(),
  value: z.string(),
  style: UiElementStyle.optionalOr('unknown'),
})
