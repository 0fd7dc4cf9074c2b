import screenReader from '../../theme/screen_reader_only.module.css'

/** Invisible text that screen readers announce when it changes. */
export function ScreenReaderMessage({ text }: { readonly text: string }) {
  return (
    <p className={screenReader.only} role="status">
      {text}
    </p>
  )
}
