import { flag } from '@quavella/qutils/codecs'
import { accountCalls } from '@quavella/qv_api_client/contract/account'
import type { SigninProvider } from '@quavella/qv_api_client/contract/fields'
import { ServiceApi } from '@quavella/qv_api_client/ServiceApi'

interface ProviderSignup {
  readonly type: SigninProvider
  readonly token: string
  readonly countryCode: string
  /** yyyy-MM-dd */
  readonly birthDate: string
  /** The password of the account that already has the provider's address. */
  readonly mergePassword?: string | undefined
}

/** The service's calls that lead into an account. */
export class AuthClient extends ServiceApi {
  /** The login is an address or a user name. */
  async login2(login: string, password: string): Promise<void> {
    await this.send(accountCalls.login, { email: login, password })
  }

  async tokenLogin2(type: SigninProvider, token: string): Promise<void> {
    await this.send(accountCalls.tokenLogin, { type, token })
  }

  /** Whether somebody has this address or user name. */
  async checkLoginAccountExists2(loginName: string): Promise<boolean> {
    return this.ask(accountCalls.loginAccountExists, { loginName }, flag, { idempotent: true })
  }

  async socialSignupAgeCheck1({ mergePassword, ...fields }: ProviderSignup): Promise<void> {
    await this.send(accountCalls.providerSignup, {
      ...fields,
      merge_password: mergePassword,
      email: null,
      edu: false,
      acceptTerms: false,
    })
  }
}
