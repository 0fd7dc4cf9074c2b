import { renderToStaticMarkup } from 'react-dom/server'
import { expect, it } from 'vitest'
import { MarkdownView } from './markdown_view'

const render = (text: string) => renderToStaticMarkup(<MarkdownView text={text} />)

it('renders Markdown', () => {
  const html = render('## Try this\n\n1. Turn it **off** &amp; wait\n2. *Then* `on`\n\n| a | b |\n| - | - |\n| c | d |')
  for (const part of ['<h2>Try this</h2>', '<li>Turn it <strong>off</strong> &amp; wait</li>', '<td>d</td>']) {
    expect(html).toContain(part)
  }
})

it.each([
  '<img src=x onerror=alert(1)>',
  '<script>alert(1)</script>',
  '[a](javascript:alert(1)) [b](https://x.example) <https://y.example>',
  '![a picture](https://x.example/a.png)',
  '<iframe src="https://x.example"></iframe>\n\n<style>* { display: none }</style>',
])('renders no images, links, scripts, frames or styles: %s', text => {
  expect(render(text)).not.toMatch(/<(img|script|iframe|style|a)\b/)
})

it('shows extremely nested text and huge tables as plain text', () => {
  const nested = '> '.repeat(5000)
  expect(render(`${nested}help`)).toContain('help')
  const columns = '| a '.repeat(2000)
  expect(render(`${columns}|\n${'| - '.repeat(2000)}|\n${columns}|`)).not.toContain('<td>')
})
