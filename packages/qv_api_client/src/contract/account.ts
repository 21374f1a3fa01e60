export const accountPaths = {
  csrfToken: '/api/auth/getCSRFToken1/',
  me: '/api/user/getMe1/',
  login: '/api/auth/login2/',
  tokenLogin: '/api/auth/tokenLogin2/',
  loginAccountExists: '/api/auth/checkLoginAccountExists2/',
  captcha: '/signup/captcha.png',
  signup: '/api/user/signupAgeCheck1/',
  providerSignup: '/api/auth/signupAgeCheck1/',
  signupByProvider: '/api/user/checkSignupByProvider1/',
  signupByApple: '/api/user/checkSignupApple1/',
  signupByMicrosoft: '/api/user/checkSignupMicrosoftUser1/',
  countries: '/api/user/getCountries1/',
  launch: '/lms/:type/lti/',
  logout: '/api/auth/logout1/',
  meForPartner: '/api/user/getMeForPartner1/',
  userProperty: '/api/user/getUserProperty1/',
  setUserProperty: '/api/user/setUserProperty1/',
  userDetails: '/api/studio/getUserDetails1/',
} as const

/** The session's token travels in this header, from `csrfToken` to every POST, PUT and DELETE. */
export const csrfHeader = 'x-authtoken'

/** HttpOnly; the service finds the session by it. */
export const sessionCookie = 'jb_SESSION'
/** Readable by scripts and without a secret: "userId=17" while a user is signed in. */
export const signedInCookie = 'jb_SIGNED_IN'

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

export type SigninProvider = 'googleplus' | 'apple' | 'facebook' | 'microsoft'

export interface Login {
  /** An e-mail address or a user name. */
  readonly email: string
  readonly password: string
}

export interface TokenLogin {
  readonly token: string
  readonly type: SigninProvider
}

export interface LoginAccountExists {
  readonly loginName: string
}

export interface Signup {
  readonly email: string
  readonly password: string
  readonly countryCode: string
  /** yyyy-MM-dd */
  readonly birthDate: string
  readonly captchaCode: string
}

export interface ProviderSignup {
  readonly type: SigninProvider
  readonly token: string
  readonly email: null
  /** The password of the account that already has the provider's address. */
  readonly merge_password?: string | null
  readonly edu: false
  readonly acceptTerms: false
  readonly countryCode: string
  readonly birthDate: string
}

export interface SignupByProviderQuery {
  readonly providerName: SigninProvider
  readonly userId: string
}

export interface SignupByAppleQuery {
  readonly jwt: string
}

export interface SignupByMicrosoftQuery {
  readonly code: string
}

export interface UserExists {
  readonly userExists: boolean
}

export interface MeForPartnerQuery {
  readonly partnerName: 'ga4' | 'braze'
}

export interface MeForPartner extends User1 {
  /** 64 hexadecimal digits. */
  readonly encryptedPartnerUid: string
}

export interface UserPropertyQuery {
  readonly propertyKey: string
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
