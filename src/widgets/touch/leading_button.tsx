import { ArrowLeft } from 'lucide-react'
import { commonTexts } from '../../kernel/common_texts'
import { IconButton } from './button'

/** The way back at the start of a sheet's title. It takes the colour of the text around it. */
export function LeadingButton({ onPressed }: { readonly onPressed: () => void }) {
  return <IconButton icon={ArrowLeft} aria-label={commonTexts.actionBack} onClick={onPressed} />
}
