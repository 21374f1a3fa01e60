import { assetPath } from './assets.ts'
import { type Html, html } from './html.ts'
import type { Content, PageScript } from './showing.ts'

/** The whole document around a body. */
export const drawDocument = (
  title: string,
  body: Html,
  script?: PageScript,
  language = 'en',
): Html => html`<html lang="${language}">
<head>
<meta charset="utf-8">
<title>${title}</title>
<meta name="viewport" content="width=device-width, initial-scale=1, viewport-fit=cover">
<meta name="text-scale" content="scale">
<meta name="theme-color" content="#f2f2f4" media="(prefers-color-scheme: light)">
<meta name="theme-color" content="#16161b" media="(prefers-color-scheme: dark)">
<link rel="icon" href="/app/icons/icon.svg" type="image/svg+xml">
<script src="${assetPath('theme.js')}"></script>
<script src="${assetPath('text.js')}"></script>
<link rel="stylesheet" href="${assetPath('site.css')}">
${script && html`<script src="${assetPath(`${script}.js`)}" defer></script>`}
</head>
${body}
</html>
`

/** A page without the website around it. */
export const drawWindow = ({ title, body, script, language }: Content): Html =>
  drawDocument(title, html`<body class="window"><main>${body}</main></body>`, script, language)
