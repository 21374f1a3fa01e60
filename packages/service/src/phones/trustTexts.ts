/*
 * Holds the words of the page on which a phone learns to trust the studio, in English and Swedish,
 * and picks one set by the `Accept-Language` header. Both sets fill the same interface, so the
 * page is drawn without knowing which it got. The steps are `Html` because the first in each list
 * contains the link to the certificate.
 */
import { type Html, html } from '../pages/html.ts'

/**
 * Route and links share this path. The Android steps also name the file in plain words, in both
 * languages, and have to change with it.
 */
export const certificateFile = '/quavella-studio.crt'

/**
 * Takes the words from the caller, since the link stands at a different place in each language's
 * sentence.
 */
const loadCertificate = (words: string) => html`<a href="${certificateFile}">${words}</a>`

export interface TrustTexts {
  readonly language: string
  readonly title: string
  readonly purpose: string
  /**
   * A sentence, not a flag: it is in the page from the start, but hidden.
   */
  readonly isDone: string
  readonly steps: string
  /**
   * Drawn as a numbered list, so the order counts: the file has to be loaded before the later
   * steps can find it.
   */
  readonly apple: readonly Html[]
  readonly android: readonly Html[]
  readonly open: string
  readonly warning: string
}

/**
 * Also the answer to a header with neither language, or to none at all.
 */
const en: TrustTexts = {
  language: 'en',
  title: 'Quavella Studio on this phone',
  purpose:
    'Three steps, once, and the phone trusts this studio. The app then may use the microphone, gets a place on the home screen, and goes on when the connection breaks.',
  isDone: 'This phone trusts the studio.',
  steps: 'How a phone learns to trust the studio',
  apple: [
    html`In Safari, ${loadCertificate('load the certificate')} and tap “Allow”.`,
    html`Open the Settings, tap “Profile Downloaded” and then “Install”.`,
    html`In the Settings under General, About, Certificate Trust Settings, switch “Quavella Studio” on.`,
  ],
  android: [
    html`In Chrome, ${loadCertificate('load the certificate')}.`,
    html`Open the Settings, search for “CA certificate”, tap it and then “Install anyway”.`,
    html`Choose the file “quavella-studio.crt”.`,
  ],
  open: 'Open the studio',
  warning:
    'Take these steps only in a network that you trust. The certificate counts for this studio and for no website. Without it, the browser warns of the studio, and keeps some things from it.',
}

/**
 * Chosen when `sv` comes before any `en` in the header: "de,sv;q=0.8,en;q=0.7" gives Swedish,
 * "en-GB,sv" English.
 */
const sv: TrustTexts = {
  language: 'sv',
  title: 'Quavella Studio på den här telefonen',
  purpose:
    'Tre steg, en enda gång, så litar telefonen på den här studion. Appen får då använda mikrofonen, får en plats på hemskärmen och fortsätter när anslutningen bryts.',
  isDone: 'Den här telefonen litar på studion.',
  steps: 'Så lär sig en telefon att lita på studion',
  apple: [
    html`${loadCertificate('Ladda certifikatet')} i Safari och tryck på ”Tillåt”.`,
    html`Öppna Inställningar, tryck på den hämtade profilen högst upp och sedan på ”Installera”.`,
    html`Gå i Inställningar till Allmänt och Om. Längst ner, bland de betrodda certifikaten, slår du på ”Quavella Studio”.`,
  ],
  android: [
    html`${loadCertificate('Ladda certifikatet')} i Chrome.`,
    html`Öppna Inställningar, sök efter ”CA-certifikat”, tryck på det och sedan på ”Installera ändå”.`,
    html`Välj filen ”quavella-studio.crt”.`,
  ],
  open: 'Öppna studion',
  warning:
    'Följ de här stegen bara i ett nätverk som du litar på. Certifikatet gäller för den här studion och inte för någon webbplats. Utan det varnar webbläsaren för studion och undanhåller den en del.',
}

/** In the first of a phone's languages that the app is offered in, as the header `Accept-Language` tells them. */
export const trustTextsFor = (languages = ''): TrustTexts =>
  /\b(en|sv)\b/.exec(languages)?.[0] === 'sv' ? sv : en
