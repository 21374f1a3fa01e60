/** Markup that may stand in a page as it is. Only `html` makes it. */
export class Html {
  readonly text: string

  constructor(text: string) {
    this.text = text
  }
}

type Part = Html | string | number | undefined | false | readonly Part[]

const signs: Readonly<Record<string, string>> = { '&': '&amp;', '<': '&lt;', '"': '&quot;', "'": '&#39;' }

function write(part: Part): string {
  if (part instanceof Html) return part.text
  if (typeof part === 'object') return part.map(write).join('')
  return part === undefined || part === false
    ? ''
    : String(part).replace(/[&<"']/g, (sign) => signs[sign] ?? '')
}

/** Markup with values in it, which stay texts whatever they hold: html`<p title="${title}">${text}</p>`. */
export const html = (markup: TemplateStringsArray, ...parts: readonly Part[]): Html =>
  new Html(String.raw({ raw: markup }, ...parts.map(write)))
