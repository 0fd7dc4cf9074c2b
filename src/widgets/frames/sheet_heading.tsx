import text from '../../theme/text.module.css'

interface SheetHeadingProps {
  readonly title: string
  /** What people have named stays as they typed it. */
  readonly isName?: boolean | undefined
}

/** What a sheet is called. Like a page's title it is written in capitals, and heard as it is. */
export function SheetHeading({ title, isName }: SheetHeadingProps) {
  return (
    <h2 className={text.titleLarge} aria-label={title}>
      {isName ? title : <span className={text.capitals}>{title}</span>}
    </h2>
  )
}
