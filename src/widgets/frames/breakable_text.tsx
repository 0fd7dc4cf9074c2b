import { Fragment, type ReactNode } from 'react'

/** Allows line breaks between the parts. Unlike a space, `<wbr>` isn't copied with the text. */
function withBreaks(parts: readonly string[]): ReactNode {
  return parts.map((part, at) => (
    // biome-ignore lint/suspicious/noArrayIndexKey: parts are identified by their index
    <Fragment key={at}>
      {at > 0 && <wbr />}
      {part}
    </Fragment>
  ))
}

export const allowLineBreaksInEmailAddresses = (text: string): ReactNode =>
  text.includes('@') ? withBreaks(text.split(/(?=@)/)) : text

/** A long number that may break after every fourth digit. */
export const allowLineBreaksInLongNumber = (digits: string): ReactNode => withBreaks(digits.match(/.{1,4}/g) ?? [])
