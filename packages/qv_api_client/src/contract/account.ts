import { integer, oneOf, optional, textUpTo } from '@quavella/qutils/codecs'
import { answers, type Content, get, post, postForm, put } from './call.ts'
import { id, line, signinProvider } from './fields.ts'
import { longestAddress } from './signupRules.ts'

/** A token or a code from a provider. */
const providerToken = textUpTo(10_000)
/** yyyy-MM-dd */
const birthDate = line

export const accountCalls = {
  /** Gives the session's token in a header, and makes the session when there is none. */
  csrfToken: post('/api/auth/getCSRFToken1/', {}),
  me: get('/api/user/getMe1/', {}, answers<User1>()),
  /** The address may be a user name. */
  login: post('/api/auth/login2/', { email: line, password: line }),
  tokenLogin: post('/api/auth/tokenLogin2/', { token: providerToken, type: signinProvider }),
  loginAccountExists: post('/api/auth/checkLoginAccountExists2/', { loginName: line }, answers<boolean>()),
  captcha: get('/signup/captcha.png', {}, answers<Content>()),
  /** In the place of the picture, for who can't see it. */
  captchaQuestion: get('/signup/question', { language: line }, answers<string>()),
  signup: post('/api/user/signupAgeCheck1/', {
    email: textUpTo(longestAddress),
    password: line,
    countryCode: line,
    birthDate,
    captchaCode: line,
  }),
  providerSignup: post('/api/auth/signupAgeCheck1/', {
    type: signinProvider,
    token: providerToken,
    email: oneOf(null),
    /** The password of the account that already has the provider's address. */
    merge_password: optional(line),
    edu: oneOf(false),
    acceptTerms: oneOf(false),
    countryCode: line,
    birthDate,
  }),
  signupByProvider: get(
    '/api/user/checkSignupByProvider1/',
    { providerName: signinProvider, userId: line },
    answers<UserExists>(),
  ),
  signupByApple: get('/api/user/checkSignupApple1/', { jwt: providerToken }, answers<UserExists>()),
  signupByMicrosoft: get(
    '/api/user/checkSignupMicrosoftUser1/',
    { code: providerToken },
    answers<UserExists>(),
  ),
  countries: get('/api/user/getCountries1/', {}, answers<readonly Country[]>()),
  /** The other fields are the launch token of a learning platform, as it came. */
  launch: postForm('/lms/:type/lti/', { type: id }),
  logout: post('/api/auth/logout1/', {}),
  meForPartner: get(
    '/api/user/getMeForPartner1/',
    { partnerName: oneOf('ga4', 'braze') },
    answers<MeForPartner>(),
  ),
  userProperty: get('/api/user/getUserProperty1/', { propertyKey: id }, answers<UserProperty>()),
  setUserProperty: put('/api/user/setUserProperty1/', { propertyKey: id, propertyValue: textUpTo(500_000) }),
  userDetails: get('/api/studio/getUserDetails1/', {}, answers<StudioUserDetails>()),
  avatar: get('/user-assets/avatar/:id.svg', { id: integer }, answers<Content>()),
}

/** The session's token travels in this header, from `csrfToken` to every POST, PUT and DELETE. */
export const csrfHeader = 'x-authtoken'

/** Times are milliseconds since the epoch. */
export interface User1 {
  readonly id: number
  readonly username: string
  readonly fullName: string
  readonly shortName: string
  readonly lastName: string
  readonly profileIcon: string
  readonly educational: boolean
  readonly roles: readonly string[]
  /** Absent means restricted. */
  readonly aadcRestricted: boolean
  readonly country?: Country | null
  readonly created: number
  readonly email: string
  readonly activated: boolean
  readonly features: readonly string[]
  readonly locale: string
  readonly educationalAccountMembership?: {
    readonly account: { readonly id?: number | null; readonly name?: string | null }
  } | null
}

/** The short form of a user: the author of an entry or a snapshot. */
export interface UserDto {
  readonly id: number
  readonly username: string
  readonly firstName: string
  readonly lastName: string
  readonly profileIcon: string
}

export interface Country {
  readonly code: string
  readonly name: string
}

export interface UserExists {
  readonly userExists: boolean
}

export interface MeForPartner extends User1 {
  /** 64 hexadecimal digits. */
  readonly encryptedPartnerUid: string
}

export interface UserProperty {
  readonly propertyKey: string
  readonly propertyValue: string
}

export interface StudioUserDetails {
  readonly user: User1 | null
  readonly experimentSessionId: string
  readonly authenticity_token: string
  readonly ps: string
  readonly features: readonly string[]
}
