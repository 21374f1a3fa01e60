/** What came of a log-in or a sign-up. */
export type AuthenticationResult =
  | 'success'
  | 'failed'
  /** The text of the picture was wrong. */
  | 'captchaInvalid'
  /** The address has an account already, which its password links with the provider's. */
  | 'accountMergeRequired'
