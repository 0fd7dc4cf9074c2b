import { Lexer, type MarkedToken, type Token, type Tokens } from 'marked'
import { memo, type ReactNode, useMemo } from 'react'
import { ErrorBoundary } from '../../kernel/error_boundary'
import styles from './markdown_view.module.css'

const maxDepth = 10
const maxTableCells = 400

/**
 * Renders untrusted Markdown. It's parsed and rendered with a fixed set of elements, without links, images or HTML, so
 * it can't run or load anything. Extremely nested text and huge tables stay plain text.
 */
export function MarkdownView({ text }: { readonly text: string }) {
  const blocks = useMemo(() => lex(text), [text])
  return (
    <div className={styles.text}>
      <ErrorBoundary where="a chat message" failed={() => <p>{text}</p>}>
        {blocks?.map((block, at) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: an answer only grows at its end
          <Block key={at} block={block} />
        )) ?? <p>{text}</p>}
      </ErrorBoundary>
    </div>
  )
}

function lex(text: string): readonly Token[] | undefined {
  try {
    return new Lexer().lex(text)
  } catch {
    return undefined
  }
}

/** Memoized, since only the last block changes while an answer is streamed. */
const Block = memo(
  ({ block }: { readonly block: Token }) => drawToken(block, 0),
  (previous, next) => previous.block.raw === next.block.raw && previous.block.type === next.block.type,
)

function draw(tokens: readonly Token[] | undefined, depth: number): ReactNode {
  // biome-ignore lint/suspicious/noArrayIndexKey: the whole block is rendered again when it changes
  return tokens?.map((token, at) => <Inner key={at} token={token} depth={depth} />)
}

const Inner = ({ token, depth }: { readonly token: Token; readonly depth: number }) => drawToken(token, depth)

function drawToken(generic: Token, depth: number): ReactNode {
  const token = generic as MarkedToken
  if (depth > maxDepth) return token.raw
  const inner = () => draw('tokens' in token ? token.tokens : undefined, depth + 1)
  switch (token.type) {
    case 'space':
    case 'def':
      return null
    case 'paragraph':
      return <p>{inner()}</p>
    case 'heading':
      return <h2>{inner()}</h2>
    case 'strong':
      return <strong>{inner()}</strong>
    case 'em':
      return <em>{inner()}</em>
    case 'del':
      return <del>{inner()}</del>
    case 'br':
      return <br />
    case 'hr':
      return <hr />
    case 'blockquote':
      return <blockquote>{inner()}</blockquote>
    case 'codespan':
      return <code>{token.text}</code>
    case 'code':
      return <pre>{token.text}</pre>
    case 'checkbox':
      return token.checked ? '☑ ' : '☐ '
    case 'list':
      return <List list={token} depth={depth + 1} />
    case 'table':
      return <Table table={token} depth={depth + 1} />
    // Links are shown as plain text, images as their alternative text.
    case 'link':
      return inner()
    case 'image':
      return plain(token.text)
    case 'html':
      return /^<br\s*\/?>$/i.test(token.text.trim()) ? <br /> : token.text
    case 'text':
      return 'tokens' in token && token.tokens ? inner() : plain(token.text)
    default:
      return plain(token.text)
  }
}

function List({ list, depth }: { readonly list: Tokens.List; readonly depth: number }) {
  // biome-ignore lint/suspicious/noArrayIndexKey: the whole block is rendered again when it changes
  const items = list.items.map((item, at) => <li key={at}>{draw(item.tokens, depth)}</li>)
  return list.ordered ? <ol start={list.start === '' ? 1 : list.start}>{items}</ol> : <ul>{items}</ul>
}

function Table({ table, depth }: { readonly table: Tokens.Table; readonly depth: number }) {
  if (table.header.length * (table.rows.length + 1) > maxTableCells) return <pre>{table.raw}</pre>
  const cells = (row: readonly Tokens.TableCell[], Cell: 'th' | 'td') =>
    // biome-ignore lint/suspicious/noArrayIndexKey: the whole block is rendered again when it changes
    row.map((cell, at) => <Cell key={at}>{draw(cell.tokens, depth)}</Cell>)
  return (
    <div className={styles.table}>
      <table>
        <thead>
          <tr>{cells(table.header, 'th')}</tr>
        </thead>
        <tbody>
          {table.rows.map((row, at) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: the whole block is rendered again when it changes
            <tr key={at}>{cells(row, 'td')}</tr>
          ))}
        </tbody>
      </table>
    </div>
  )
}

const entities: Readonly<Record<string, string>> = { amp: '&', lt: '<', gt: '>', quot: '"', '#39': "'", nbsp: '\u00a0' }

const plain = (text: string) => text.replace(/&(\w+|#39);/g, (whole, name) => entities[name] ?? whole)
