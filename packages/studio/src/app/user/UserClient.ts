import { ApiException } from '@quavella/qapirequest/ApiException'
import {
  type Codecs,
  flag,
  list,
  type MembersOf,
  optional,
  type ReadBy,
  record,
  text,
} from '@quavella/qutils/codecs'
import {
  accountCalls,
  type Country,
  type MeForPartner,
  type UserExists,
  type UserProperty,
} from '@quavella/qv_api_client/contract/account'
import type { Call } from '@quavella/qv_api_client/contract/call'
import type { SigninProvider } from '@quavella/qv_api_client/contract/fields'
import { type Sent, ServiceApi } from '@quavella/qv_api_client/ServiceApi'
import {
  type StudioUserDetails1,
  studioUserDetails1,
  type User1,
  user1,
} from '@quavella/qv_api_client/users/User1'
import type { AppLocale } from '../../i18n/AppLocale.ts'
import { entranceTimeout } from '../client/entranceTimeout.ts'

const country = record({ code: text, name: text } satisfies MembersOf<Country>)
const meForPartner = record({
  encryptedPartnerUid: text,
  email: optional(text),
} satisfies MembersOf<MeForPartner>)
const userProperty = record({ propertyKey: text, propertyValue: text } satisfies MembersOf<UserProperty>)
const existence = record({ userExists: flag } satisfies MembersOf<UserExists>)

/** What the service says about users. */
export class UserClient extends ServiceApi {
  /** None when nobody is signed in. */
  async getMe1(): Promise<User1 | undefined> {
    try {
      return await this.ask(accountCalls.me, {}, user1, { idempotent: true, timeout: entranceTimeout })
    } catch (error) {
      if (error instanceof ApiException && error.statusCode === 401) return undefined
      throw error
    }
  }

  /** In the order in which to show them. */
  async getCountries1(): Promise<readonly Country[]> {
    return this.ask(accountCalls.countries, {}, list(country), { idempotent: true })
  }

  /** What newcomers answer who can't see the picture. */
  async getCaptchaQuestion(language: AppLocale): Promise<string> {
    return this.ask(accountCalls.captchaQuestion, { language }, text, { idempotent: true })
  }

  /** Makes an account and signs in to it. */
  async emailSignupAgeCheck1(fields: Sent<typeof accountCalls.signup.fields>): Promise<void> {
    await this.send(accountCalls.signup, fields)
  }

  /** The others ask whether somebody with this account at a provider is a user already. */
  async checkSignupByProvider1(providerName: SigninProvider, userId: string): Promise<boolean> {
    return this.askWhetherUserExists(accountCalls.signupByProvider, { providerName, userId })
  }

  async checkSignupApple1(jwt: string): Promise<boolean> {
    return this.askWhetherUserExists(accountCalls.signupByApple, { jwt })
  }

  async checkSignupMicrosoftUser1(code: string): Promise<boolean> {
    return this.askWhetherUserExists(accountCalls.signupByMicrosoft, { code })
  }

  /** The user under the name by which an outside service knows them. */
  async getMeForPartner1(partnerName: 'ga4' | 'braze'): Promise<ReadBy<typeof meForPartner>> {
    return this.ask(accountCalls.meForPartner, { partnerName }, meForPartner, { idempotent: true })
  }

  /** Also answers when nobody is signed in. */
  async getUserDetails1(): Promise<StudioUserDetails1> {
    return this.ask(accountCalls.userDetails, {}, studioUserDetails1, { idempotent: true })
  }

  /** What the app keeps on the service for the user; fails with a `NotFoundException` for what was never set. */
  async getUserProperty1(propertyKey: string): Promise<string> {
    const fields = { propertyKey }
    const { propertyValue } = await this.ask(accountCalls.userProperty, fields, userProperty, {
      idempotent: true,
    })
    return propertyValue
  }

  async setUserProperty1(propertyKey: string, propertyValue: string): Promise<void> {
    await this.send(accountCalls.setUserProperty, { propertyKey, propertyValue }, { idempotent: true })
  }

  private async askWhetherUserExists<Fields extends Codecs>(
    call: Call<Fields, UserExists>,
    fields: Sent<Fields>,
  ): Promise<boolean> {
    const { userExists } = await this.ask(call, fields, existence, { idempotent: true })
    return userExists
  }
}
