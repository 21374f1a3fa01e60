import type { AppSettings } from '@quavella/qv_api_client/contract/appServices'

/** What a sign-in provider said of a visitor. */
export interface ProviderCredential {
  readonly provider: string
  readonly token: string
  readonly userReference?: string | undefined
}

/** What screens take besides their address. A screen that is not listed takes nothing. */
export interface RouteExtras {
  '/signup_email': { readonly email: string }
  '/signup_social': { readonly loginToken: ProviderCredential; readonly title: string }
  '/signup_social_merge': {
    readonly loginToken: ProviderCredential
    /** yyyy-MM-dd */
    readonly birthDate: string
    readonly countryCode: string
  }
  /** A path of the service's web site. A page with a title has an app bar. */
  '/quavella_web': { readonly path: string; readonly title?: string }
  '/folder': { readonly folderId: number }
  '/studio': { readonly projectId: string }
  '/external_web_view': { readonly page: keyof AppSettings['surveys'] }
  '/unexpected_error': { readonly error: unknown }
}

/** The second argument that goes with an address: needed where the screen takes something. */
export type ExtraFor<Address extends string> = string extends Address
  ? [extra?: object | undefined]
  : Address extends keyof RouteExtras
    ? [extra: RouteExtras[Address]]
    : []
